#pragma once
// The document of one project: every window and dialog reaches the project through it.
//
// It owns a session of the session layer, with it the project, and a running search. Changes of the model reach the
// windows as hints (hints.h). While a search runs (isSearching) nothing in the project may be changed: dialogs open
// read-only, commands are off, and the operations below refuse.

#include "desktop/Document.h"
#include "scheduler/model/model.h"
#include "scheduler/ui/session/QXUICalendar.h"
#include "scheduler/ui/session/hints.h"

#include <QTimer>

#include <functional>
#include <memory>
#include <vector>

class IQXProvider;
class QXUIDoc;

// How the project counts time: in plain numbers, or in working time of a calendar from the origin on.
struct CalendarUsage {
    bool used = false;
    QString file;
    QDateTime origin = plainNow();
    TimeUnit unit = tuSecond;
    int horizonYears = 5;
};

// What a window that is being made shall show; a view reads it in OnInitialUpdate.
struct WindowSubject {
    IQXSolution* solution = nullptr; // null: the project's own values
    IQXObject* object = nullptr;     // of a description or text window; the root job of a partial PERT chart
    bool readOnly = false;
};

class QXUISession : public desktop::Document {
public:
    QXUISession();
    ~QXUISession() override;

    IQXSession* getSession() const { return session_; }
    IQXProject* getProject() const { return session_ ? &session_->getProject() : nullptr; }
    QXUIDoc* getWorkspace() const { return workspace_; }
    void setWorkspace(QXUIDoc* workspace) { workspace_ = workspace; }
    bool isActive() const;
    bool isSearching() const { return searching_; }

    int getIntInf() const;
    double getRealInf() const;

    // Files and providers
    bool OnNewDocument() override;
    bool OnOpenDocument(const QString& path) override; // existingProject: one that a provider holds
    bool OnSaveDocument(const QString& path) override;
    bool DoFileSave() override { return saveProject(false); }
    bool DoSave(const QString&) override { return saveProject(false); }
    bool SaveModified() override;
    void OnCloseDocument() override;
    void DeleteContents() override;
    // The project's record in a workspace file. Reading throws ArchiveError; without a cause the user knows why, and
    // only this record is lost.
    void writeRecord(desktop::Archive& archive) const;
    void readRecord(desktop::Archive& archive, int version);
    void SetPathName(const QString& path, bool addToRecent = true) override;
    bool CanCloseFrame(desktop::ChildFrame& frame) override;
    static const QString existingProject;

    // Asks for a place when there is none yet, or when `ask` says so. False: cancelled or failed, and the user knows.
    bool saveProject(bool ask);
    // Takes another session, whose project has the same objects; windows and tree follow.
    void replaceSession(IQXSession& session);
    void appendProject(IQXJob* target);
    void updateTitle();
    // A first session, loaded already; the project joins the open workspace.
    void adopt(IQXSession& session);

    // Windows
    const WindowSubject& getSubject() const { return subject_; }
    void openMultiview(IQXSolution* solution = nullptr);
    void openPERT(IQXSolution* solution = nullptr, IQXJob* root = nullptr);
    void openDescription(IQXObject& object, bool readOnly = false);
    void setStatementOpened() { statementOpened_ = true; }
    void refreshViews() { tell(News::Refresh); }
    void tell(const ModelHint& hint) { UpdateAllViews(nullptr, hint); }

    // Search
    struct SearchState {
        qint64 seconds = 0;
        int iterations = 0;
        int found = 0;
    };
    // Both work on a thread of their own; meanwhile nothing in the project changes.
    void startSearch(bool exact);
    void refine();
    void stopSearch(); // returns when the worker has ended
    SearchState getSearchState() const;
    QString getProgressText() const; // of the running or the last search; empty before the first
    // Complete ones only. Windows take them from here: a search adds to the project's own list.
    const std::vector<IQXSolution*>& getSolutions() const { return solutions_; }
    void chooseSolution(IQXSolution& solution);
    void openSolutionAsProject(IQXSolution& solution);
    void destroySolutions();

    // Editing: each opens its dialog; a new object is gone again after Cancel
    void addJob();
    void addResource();
    void addQuantity();
    void addDiscrete();
    void addResourcePool();
    void addProfile();
    void addConstraintClass();
    void addParameter(IQXStatementClass& owner);
    void addJobClass();
    void addResourceClass();
    void addQuantityClass();
    void addDiscreteClass();
    void addSlot(IQXClass& owner);
    void addVariable();
    void addConstraint(IQXCompound& owner);
    void addGoal(IQXProfile& profile);
    // From the job's side or from that of what it uses: the other one is null and chosen in the dialog.
    void addResourceUsage(IQXJob* job, IQXResource* resource = nullptr);
    void addQuantityUsage(IQXStruct* consumer, IQXQuantity* quantity = nullptr);
    void addDiscreteUsage(IQXJob* job, IQXDiscrete* discrete = nullptr);

    // By the object's type. With a solution: its values, read-only. fromResourceSide: a usage listed below its
    // resource.
    void editProperties(IQXObject* object, IQXSolution* solution = nullptr, bool fromResourceSide = false,
                        int focusSlot = -1);
    void editParameterValue(IQXParameter& parameter);
    void editVariableValue(IQXVariable& variable, IQXSolution* solution = nullptr);
    void editIntake(IQXQuantity& quantity);
    void editStatement(IQXStatement& statement, bool readOnly = false);
    void manageNestedJobs(IQXJob& job);
    void editUsageJobProperties(IQXObject& usage, IQXSolution* solution);
    void editUsageResourceProperties(IQXObject& usage, IQXObject* chosenResource, IQXSolution* solution);
    void editConsumerProperties(IQXObject& usage, IQXSolution* solution);

    // Deletes by the object's type, usages too. False: it may not go, or a search runs.
    bool destroyObject(IQXObject& object);
    void detachJob(IQXJob& parent, IQXJob& child);
    void detachResource(IQXResourcePool& pool, IQXResource& resource);
    void setActiveProfile(IQXProfile& profile);

    bool hasResources() const; // or pools
    bool hasDiscretes() const;
    bool hasConsumers() const;
    bool canAssignResource(const IQXResource& resource) const; // some job doesn't use it yet
    bool canAssignDiscrete(const IQXDiscrete& discrete) const;
    int getJobCount() const;

    // Working time: 32-bit times in project units; see workingTime.cpp
    const CalendarUsage& getCalendarUsage() const { return usage_; }
    bool usesCalendar() const { return usage_.used && calendar_; }
    bool isMinusInf(int time) const;
    bool isPlusInf(int time) const;

    int toWorkingTime(qint64 count, TimeUnit unit, bool* endsInWork = nullptr) const;
    int toElapsedTime(int workingTime, bool preferStart) const;
    bool addWorkingDuration(int& end, int start, int duration, bool preferStart) const;
    std::optional<QDateTime> timeToDate(int workingTime, bool preferStart) const; // nothing for infinite times
    QDateTime offsetToDate(qint64 offset, TimeUnit unit) const;
    int dateToWorkingTime(const QDateTime& date) const;
    TimeSituation classifyDate(const QDateTime& date, TimeUnit unit, qint64& length) const;

    // With the calendar a time reads as a date and a duration as "3 hour(s) 5 minute(s)".
    QString timeText(int time, TQXVariableKind kind, bool preferStart = false) const;
    QString timeIntervalText(const TIValue& value, TQXVariableKind kind, bool preferStart = false) const;
    QString getValueText(const IQXVariable& variable, const IQXSolution* solution) const;
    // That reads as the date at which work goes on (preferStart), all other times as that at which it ended.
    static bool isStartOfJob(const IQXVariable& variable);
    QString getDateTimePattern() const; // for a QDateTimeEdit
    QString getTimeUnitName() const;    // "hours"

    void editCalendarUsage();
    // Loads the calendar that it names. False, and nothing changed, when that fails.
    bool setCalendarUsage(const CalendarUsage& usage);
    bool loadCalendar(const QString& file);
    void reloadCalendar();
    void editValuesFormat();

private:
    struct Search;
    enum class Work { Refine, Subdefinite, Exact };

    static void onNotification(TQXActionType action, const IQXObject* object, TQXObjectType type,
                               const IQXObject* other, TQXObjectType otherType, void* document);
    void onNotification(TQXActionType action, IQXObject& object, IQXObject* other);
    void registerCallbacks();
    void unregisterCallbacks();
    void tellDestroyed(IQXObject& object);
    void noteCreatedSolution(IQXSolution& solution);
    void setInfinityTexts();
    void remapObjects(IQXProject& before, IQXProject& now);
    IQXSession* chooseProvider(bool requireWrite);
    bool openPlace(const std::function<IQXSession*()>& open);
    bool mayChange(); // no search runs; says so otherwise
    bool hasFinishEstimate() const;
    void start(Work work);
    void openWindow(desktop::DocumentTemplate& from, const WindowSubject& subject);
    void onSearchTick();
    void endSearch();
    void forgetSearch();
    void onCalendarChanged();
    int bounded(qint64 count) const;
    qint64 projectUnitSeconds() const;
    QDateTime workBegin() const;

    IQXClass* chooseClass(int title, int image, IQXObjectContainer<IQXClass>& classes);
    template <class T, class Edit, class Destroy>
    void addEdited(T& made, Edit edit, Destroy destroy);
    void addClass(int title, int image, IQXObjectContainer<IQXClass>& bases);
    template <class T>
    void addStruct(int title, int image, IQXObjectContainer<IQXClass>& classes, T& (IQXProject::*create)(IQXClass*),
                   bool (IQXProject::*destroy)(const T&));
    template <class T>
    void editStruct(T& object, IQXSolution* solution, int focusSlot);
    bool editStatementArgs(IQXStatement& statement, bool copy, bool readOnly);

    IQXSession* session_ = nullptr; // its provider owns it
    QXUIDoc* workspace_ = nullptr;
    int handler_ = -1;
    bool ignoring_ = false; // notifications, while a project is set up or closes
    bool unplaced_ = false; // made from a solution, not stored yet
    bool statementOpened_ = false;
    bool wasModified_ = false; // before the present operation, which Cancel may take back
    WindowSubject subject_;

    CalendarUsage usage_;
    std::unique_ptr<QXUICalendar> calendar_;

    std::unique_ptr<Search> search_; // the running one
    QTimer searchTimer_;
    bool searching_ = false;
    SearchState lastSearch_;
    bool searchedBefore_ = false;
    std::vector<IQXSolution*> solutions_;
};
