#pragma once
// The scheduler program: it makes the session layer, loads providers and messages, owns the kinds of documents, and
// carries out the commands on projects that need no window.

#include "desktop/Application.h"
#include "scheduler/model/IQXVM.h"
#include "scheduler/ui/session/ProjectHost.h"

#include <functional>
#include <optional>

namespace desktop {
class ChildFrame;
}
class CMainFrame;
class QXUIDoc;
class QXUISession;

class QXUIApp : public desktop::Application, public ProjectHost {
public:
    QXUIApp(int& argc, char** argv);
    ~QXUIApp() override;
    static QXUIApp& get() { return static_cast<QXUIApp&>(desktop::Application::Get()); }

    // Makes the window and carries out the command line. False: a given file couldn't be opened.
    bool start(const QStringList& arguments);

    IQXVM& getVM() const override { return vm_; }
    CMainFrame* getFrame() const;
    desktop::ChildFrame* getActiveFrame() const;
    QXUIDoc* getWorkspace() const { return workspace_; }
    void setWorkspace(QXUIDoc* workspace) { workspace_ = workspace; }
    QXUISession* getActiveProject() const override;
    QXUISession* getSelectedProject() const; // by the tree's selection

    desktop::DocumentTemplate& getMultiviewTemplate() const override { return *multiviewTemplate_; }
    desktop::DocumentTemplate& getPERTTemplate() const override { return *pertTemplate_; }
    desktop::DocumentTemplate& getDescriptionTemplate() const override { return *descriptionTemplate_; }
    desktop::DocumentTemplate& getConstraintTextTemplate() const override { return *constraintTextTemplate_; }
    desktop::DocumentTemplate& getCalendarTemplate() const { return *calendarTemplate_; }

    int getDefaultProviderId() override;
    void setDefaultProviderId(int id);
    bool showsDescriptions() const { return showsDescriptions_; }

    std::optional<bool> chooseWorkspaceForProject() override;
    void closeWorkspace() override;
    void setWorkspaceModified(bool modified) override;
    std::vector<QXUISession*> getProjects() const override;
    void addSessionToWorkspace(QXUISession& session) override;
    void removeSessionFromWorkspace(QXUISession& session) override;
    void follow(QXUISession& session, const ModelHint& hint) override;
    void showProgress() override;
    void reveal(const IQXObject& found) override;

    desktop::Document* OpenDocumentFile(const QString& path) override;
    QIcon GetCommandIcon(int command) const override;
    bool SaveAllModified() override;
    void CloseAllDocuments() override;

private:
    using ProjectAction = std::function<void(QXUISession&)>;
    using ProjectTest = std::function<bool(const QXUISession&)>;

    void addTemplates();
    // The key for saving means the workspace, whatever document is in front.
    void addSaving(desktop::CommandTarget& target);
    void reloadCalendars();
    void addFileCommands();
    void addProjectCommands();
    // One command for the active project and one for that of the tree's selection.
    void addPair(int active, int selected, ProjectAction run, ProjectTest enabled);
    void openDocument(desktop::DocumentTemplate& kind);
    bool isProjectFile(const QString& path) const;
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
