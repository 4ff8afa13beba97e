#pragma once
// The PERT chart of a project, of a schedule, or of one job's sub-jobs (QXUISession::getSubject says which). It shows
// the root with every job nested in it, who is nested where, which job follows which, and what else constrains several
// jobs.
//
// The chart is compared with the model once for a round of events: boxes that are still wanted stay where they are, new
// ones get a place, links are made anew. Only objects that die or are exchanged are looked after at once.

#include "desktop/View.h"
#include "desktop/menus.h"
#include "scheduler/ui/pert/CPERTLink.h"
#include "scheduler/ui/pert/layouters.h"
#include "scheduler/ui/session/QXUISession.h"

#include <QGraphicsScene>
#include <QPointer>
#include <QTimer>

#include <unordered_map>

class CPERTTamrel;
class QToolBar;

class CPERTChartView : public desktop::View {
public:
    CPERTChartView();
    ~CPERTChartView() override;

    void OnInitialUpdate() override;
    void OnUpdate(desktop::View* sender, const desktop::Hint& hint) override;
    void OnActivateView(bool active) override;
    int GetPageCount(QPrinter& printer) override;
    void OnPrint(QPainter& painter, QPrinter& printer, int page) override;

    QXUISession* getSession() const; // null once the window is closed: no hint arrives any more
    IQXSolution* getSolution() const { return solution_; }
    IQXJob* getRoot() const { return root_; }
    const PERTLook& getLook() const { return look_; }

    void synchronise();                // with the model, at once
    void showSubdiagram(IQXJob* root); // null: the main job

    const std::vector<std::unique_ptr<CPERTVertex>>& getBoxes() const { return boxes_; }
    const std::vector<std::unique_ptr<CPERTLink>>& getLinks() const { return links_; }
    CPERTVertex* findBox(const IQXObject* object) const;
    CPERTVertex* getFocusedBox() const { return focusedBox_; }
    void focusBox(CPERTVertex* box);
    void moveBox(CPERTVertex& box, const QPoint& place);
    QWidget* getCanvas() const;

protected:
    void changeEvent(QEvent* event) override;

private:
    class Canvas;
    enum Direction { Left, Right, Up, Down };

    // Building
    void takeLook(const QPalette& palette);
    void build();
    CPERTVertex& wantBox(IQXObject& object);
    void clearLinks();
    void collectJobs();
    void collectStatements();
    void addLink(IQXObject* object, PERTLinkClass& linkClass, CPERTVertex& first, CPERTVertex& second);
    void updateVisibility();
    PERTGraph makeGraph() const;
    void applyLayout(const PERTGraph& graph);
    QString getTimePattern() const; // empty: plain numbers
    void runLayouter();
    void growTo(const QRect& rect);
    void removeObject(const IQXObject* object);
    void exchangeObject(const IQXObject* old, IQXObject* now);
    void closeSoon();
    void showTitle();
    void enterHistory();

    // What the user does
    void focusLink(CPERTLink* link);
    CPERTVertex* findNeighbour(const CPERTVertex& box, Direction direction) const;
    void pressKey(QKeyEvent& event);
    void showMenu(const QPoint& place, bool byKeyboard);
    std::vector<IQXJob*> getParents() const; // of the root, the main job last
    std::vector<desktop::MenuEntry> levelUpMenu() const;

    void addCommands();
    void addJobCommand(int command, std::function<bool(IQXJob&)> fits, std::function<void(IQXJob&)> run);
    void addStatementCommands();
    CPERTJob* getFocusedJob() const { return dynamic_cast<CPERTJob*>(focusedBox_); }
    IQXStatement* getFocusedStatement() const;
    bool mayEdit() const;
    void addHere(const std::function<void()>& add);
    static QToolBar* getToolBar();
    static void showToolBar();

    QGraphicsScene scene_;
    Canvas* canvas_;
    CPERTLinkFactory factory_;
    CPERTTamrel* key_;
    PERTLook look_;

    IQXJob* root_ = nullptr;
    const IQXObject* rootKey_ = nullptr; // the same, for comparing only
    IQXSolution* solution_ = nullptr;
    const IQXObject* solutionKey_ = nullptr;

    std::vector<std::unique_ptr<CPERTVertex>> boxes_; // in the order of the model, the root first
    std::unordered_map<const IQXObject*, CPERTVertex*> byObject_;
    std::vector<std::unique_ptr<CPERTLink>> links_;
    std::unordered_map<const IQXObject*, CPERTLink*> linksByObject_; // but those of nested jobs
    std::unordered_map<const CPERTVertex*, std::unordered_map<const CPERTVertex*, int>> parallels_;
    int pass_ = 0;
    int layouter_ = layouterCount - 1;
    QTimer refresh_;
    QString laidOutFor_; // times of this pattern: others give the boxes other widths

    CPERTVertex* focusedBox_ = nullptr;
    CPERTLink* focusedLink_ = nullptr;
    std::optional<QPoint> movedFrom_; // of the focused box, while the arrow keys move it
    bool scrolling_ = false;
    QPoint menuPlace_;
    std::optional<QPoint> newPlace_;  // where the next new box stands
    IQXObject* createdJob_ = nullptr; // by the chart's own command

    struct ShownRoot {
        IQXJob* job;
        const IQXObject* key; // the same, for comparing only
    };
    std::vector<ShownRoot> history_;
    int historyPlace_ = -1;
};

std::unique_ptr<desktop::View> makePERTChartView();
