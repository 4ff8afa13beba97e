#pragma once
// The document of one project: every window and dialog reaches the project through it.
//
// It owns a session of the session layer, with it the project, and a running search. Changes of the model reach the
// windows as hints (hints.h). While a search runs (isSearching) nothing in the project may be changed: dialogs open
// read-only, commands are off, and the operations below refuse.

#include "desktop/Document.h"
#include "scheduler/model/model.h"
#include "scheduler/ui/session/ProjectRecord.h"
#include "scheduler/ui/session/ProjectSearch.h"
#include "scheduler/ui/session/hints.h"

#include <functional>
#include <vector>

class IQXProvider;
class ProjectHost;

// What a window that is being made shall show; a view reads it in OnInitialUpdate.
struct WindowSubject {
    IQXSolution* solution = nullptr; // null: the project's own values
    IQXObject* object = nullptr;     // of a description or text window; the root job of a partial PERT chart
    bool readOnly = false;
};

class QXUISession : public desktop::Document {
public:
    explicit QXUISession(ProjectHost& host);
    ~QXUISession() override;

    IQXSession* getSession() const { return session_; }
    IQXProject* getProject() const { return session_ ? &session_->getProject() : nullptr; }
    bool isActive() const;
    bool isSearching() const { return search_.isRunning(); }

    // Files and providers
    bool OnNewDocument() override;
    bool OnOpenDocument(const QString& path) override; // existingProject: one that a provider holds
    bool OnSaveDocument(const QString& path) override;
    bool DoFileSave() override { return saveProject(false); }
    bool DoSave(const QString&) override { return saveProject(false); }
    bool SaveModified() override;
    bool IsModified() const override { return Document::IsModified() || hasTypedCell(); }
    void OnCloseDocument() override;
    void DeleteContents() override;
    ProjectRecord getRecord() const;
    // False: there is nothing to open at its place, or it is open already; whom it tells knows why.
    bool open(const ProjectRecord& record, bool tells);
    void SetPathName(const QString& path, bool addToRecent = true) override;
    bool CanCloseFrame(desktop::ChildFrame& frame) override;
    static const QString existingProject;

    // Asks for a place when there is none yet, or when `ask` says so. False: cancelled or failed, and the user knows.
    // A file for other planning programs holds a part of the project only, and doesn't become its place.
    bool saveProject(bool ask);
    bool isStoredIn(const QString& file) const;
    // Takes another session, whose project has the same objects; windows and tree follow.
    void replaceSession(IQXSession& session);
    void appendProject(IQXJob* target);
    void updateTitle();
    // A first session, loaded already; the project joins the open workspace.
    void adopt(IQXSession& session);

    // Windows
    void comeUp();
    const WindowSubject& getSubject() const { return subject_; }
    void openMultiview(IQXSolution* solution = nullptr);
    void openPERT(IQXSolution* solution = nullptr, IQXJob* root = nullptr);
    // An object has one text window of each kind, which comes to the front.
    void openDescription(IQXObject& object, bool readOnly = false);
    void openConstraintText(IQXStatement& statement, bool readOnly);
    void refreshViews() { tell(News::Refresh); }
    void tell(const ModelHint& hint); // the windows and the program

    // Search
    // Both work on a thread of their own; meanwhile nothing in the project changes.
    void startSearch(bool exact);
    void refine();
    void stopSearch(); // returns when the worker has ended
    QString getProgressText() const { return search_.getProgressText(); }
    // Complete ones only. Windows take them from here: a search adds to the project's own list.
    const std::vector<IQXSolution*>& getSolutions() const { return solutions_; }
    void chooseSolution(IQXSolution& solution);
    void openSolutionAsProject(IQXSolution& solution);
    void destroySolutions();

    // No search runs; says so otherwise.
    bool mayChange();

    // How the project counts time
    const ProjectTime& getTime() const { return time_; }
    // Both tell which dates have moved. The first loads the calendar that it names; false, and nothing changed, when
    // that fails.
    bool setCalendarUsage(const CalendarUsage& usage);
    void reloadCalendar();
    void setDigits(int absolute, int relative); // that are shown of values

private:
    static void onNotification(TQXActionType action, const IQXObject* object, TQXObjectType type,
                               const IQXObject* other, TQXObjectType otherType, void* document);
    void onNotification(TQXActionType action, IQXObject& object, IQXObject* other);
    void registerCallbacks();
    void unregisterCallbacks();
    void tellDestroyed(IQXObject& object);
    void noteCreatedSolution(IQXSolution& solution);
    void setInfinityTexts();
    void remapObjects(IQXProject& before, IQXProject& now);
    // Windows that show it show the first answer of the search now. A dialog may be about it and closes first.
    void dropPreview(const TUid& id);
    IQXSession* chooseProvider(bool requireWrite);
    // Asks for other details of a database that refuses. False: it isn't stored, and the user knows why.
    bool store(IQXSession& target);
    void sayWhatIsLeftOut(); // once
    bool mayLeaveOut();      // asks once
    bool openPlace(const std::function<IQXSession*()>& open);
    IQXSession* openFile(const QString& path) const;
    QXUISession* findOpen(IQXSession& place) const;
    bool hasTypedCell() const; // a new text stands in the editor of a cell
    bool hasFinishEstimate() const;
    void start(ProjectSearch::Work work);
    void openWindow(desktop::DocumentTemplate& from, const WindowSubject& subject);
    template <class Window>
    void openText(desktop::DocumentTemplate& from, IQXObject& object, bool readOnly);
    void onSearchTick();
    void onSearchEnded(const ProjectSearch::Outcome& outcome);
    void forgetSearch();
    QStringList listPromisedDates() const;
    void sayWhatMoved(const QStringList& before) const; // of them, with the calendar

    ProjectHost& host_;
    IQXSession* session_ = nullptr; // its provider owns it
    int handler_ = -1;
    bool ignoring_ = false; // notifications, while a project is set up or closes
    bool unplaced_ = false; // made from a solution, not stored yet
    bool knowsWhatIsLeftOut_ = false;
    WindowSubject subject_;

    ProjectTime time_;

    ProjectSearch search_{
        {[this] { onSearchTick(); }, [this](const ProjectSearch::Outcome& outcome) { onSearchEnded(outcome); }}};
    std::vector<IQXSolution*> solutions_;
};
