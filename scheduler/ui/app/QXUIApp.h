#pragma once
// The scheduler program: it makes the session layer, loads providers and messages, owns the kinds of documents, and
// carries out the commands on projects that need no window.

#include "desktop/Application.h"
#include "scheduler/model/IQXVM.h"

#include <functional>
#include <optional>

namespace desktop {
class ChildFrame;
}
class CMainFrame;
class QXUIDoc;
class QXUISession;

class QXUIApp : public desktop::Application {
public:
    QXUIApp(int& argc, char** argv);
    ~QXUIApp() override;
    static QXUIApp& get() { return static_cast<QXUIApp&>(desktop::Application::Get()); }

    // Makes the window and carries out the command line. False: a given file couldn't be opened.
    bool start(const QStringList& arguments);

    IQXVM& getVM() const { return vm_; }
    CMainFrame* getFrame() const;
    desktop::ChildFrame* getActiveFrame() const;
    QXUIDoc* getWorkspace() const { return workspace_; }
    void setWorkspace(QXUIDoc* workspace) { workspace_ = workspace; }
    QXUISession* getActiveProject() const;
    QXUISession* getSelectedProject() const; // by the tree's selection

    desktop::DocumentTemplate& getMultiviewTemplate() const { return *multiviewTemplate_; }
    desktop::DocumentTemplate& getPERTTemplate() const { return *pertTemplate_; }
    desktop::DocumentTemplate& getDescriptionTemplate() const { return *descriptionTemplate_; }
    desktop::DocumentTemplate& getConstraintTextTemplate() const { return *constraintTextTemplate_; }
    desktop::DocumentTemplate& getCalendarTemplate() const { return *calendarTemplate_; }

    int getDefaultProviderId();
    void setDefaultProviderId(int id);
    bool showsDescriptions() const { return showsDescriptions_; }

    // Where a project that is made or opened goes; nothing: cancelled. True: a workspace was made for it.
    std::optional<bool> chooseWorkspaceForProject();
    void addSessionToWorkspace(QXUISession& session);
    void closeWorkspace();
    void saveWorkspace();
    bool isWorkspaceModified() const;
    void onCalendarSaved();

    desktop::Document* OpenDocumentFile(const QString& path) override;
    QIcon GetCommandIcon(int command) const override;
    bool SaveAllModified() override;
    void CloseAllDocuments() override;

private:
    using ProjectAction = std::function<void(QXUISession&)>;
    using ProjectTest = std::function<bool(const QXUISession&)>;

    void addTemplates();
    void addFileCommands();
    void addProjectCommands();
    // One command for the active project and one for that of the tree's selection.
    void addPair(int active, int selected, ProjectAction run, ProjectTest enabled);
    void openDocument(desktop::DocumentTemplate& kind);
    void saveAll();
    void detachProject();
    void dumpModel();
    void toggleTrace();
    void closeAllWindows();
    void showAbout();

    IQXVM& vm_;
    QXUIDoc* workspace_ = nullptr;
    desktop::DocumentTemplate* workspaceTemplate_ = nullptr;
    desktop::DocumentTemplate* multiviewTemplate_ = nullptr;
    desktop::DocumentTemplate* pertTemplate_ = nullptr;
    desktop::DocumentTemplate* descriptionTemplate_ = nullptr;
    desktop::DocumentTemplate* constraintTextTemplate_ = nullptr;
    desktop::DocumentTemplate* calendarTemplate_ = nullptr;
    bool showsDescriptions_ = false;
    IQXSession* traced_ = nullptr;
    int traceHandler_ = -1;
};
