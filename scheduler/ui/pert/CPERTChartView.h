#pragma once
// The PERT chart of a project, of a schedule, or of one job's sub-jobs (QXUISession::getSubject says which). It shows
// the root with every job nested in it and what joins them (PERTDiagram), brought up to date once for a round of
// events.

#include "desktop/View.h"
#include "desktop/menus.h"
#include "scheduler/ui/pert/PERTDiagram.h"
#include "scheduler/ui/pert/RootHistory.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/session/ShownObject.h"

#include <QPointer>
#include <QTimer>

#include <optional>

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

    const PERTDiagram& getDiagram() const { return diagram_; }
    CPERTVertex* getFocusedBox() const { return focusedBox_; }
    void focusBox(CPERTVertex* box);
    void moveBox(CPERTVertex& box, const QPoint& place);
    QWidget* getCanvas() const;

protected:
    void changeEvent(QEvent* event) override;

private:
    class Canvas;

    void takeLook(const QPalette& palette);
    void compare(IQXProject& project); // the diagram with the model; what is still there keeps the focus
    QString getTimePattern() const;    // empty: plain numbers
    void runLayouter();
    void removeObject(const IQXObject* object);
    void exchangeObject(const IQXObject* old, IQXObject* now);
    void closeSoon();
    void showTitle();
    QRectF getPrintedArea() const;

    // What the user does
    void focusLink(CPERTLink* link);
    void pressKey(QKeyEvent& event);
    void showMenu(std::optional<QPoint> clicked);
    std::vector<IQXJob*> getParents() const; // of the root, the main job last
    std::vector<desktop::MenuEntry> levelUpMenu() const;

    void addCommands();
    void addJobCommand(int command, std::function<bool(IQXJob&)> fits, std::function<void(IQXJob&)> run);
    void addStatementCommands();
    void addViewCommands();
    void addRootCommands();
    CPERTJob* getFocusedJob() const { return dynamic_cast<CPERTJob*>(focusedBox_); }
    IQXStatement* getFocusedStatement() const;
    bool mayEdit() const;
    void addHere(const std::function<void()>& add);
    static QToolBar* getToolBar();
    static void showToolBar();

    PERTDiagram diagram_;
    Canvas* canvas_;
    CPERTTamrel* key_;
    PERTLook look_;

    ShownObject<IQXJob> root_;
    ShownObject<IQXSolution> solution_;
    RootHistory history_;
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
};

std::unique_ptr<desktop::View> makePERTChartView();
