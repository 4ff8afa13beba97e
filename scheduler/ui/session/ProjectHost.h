#pragma once
// What the document of a project needs of the program around it, which implements this: where projects are kept, the
// workspace that lists them, and the windows that show them. So projects know neither the main window nor the tree.

#include <optional>
#include <vector>

class IQXObject;
class IQXVM;
class QXUISession;
struct ModelHint;
namespace desktop {
class DocumentTemplate;
}

class ProjectHost {
public:
    virtual IQXVM& getVM() const = 0;
    virtual int getDefaultProviderId() = 0; // -1: none

    // Where a project that is made or opened goes; nothing: cancelled. True: a workspace was made for it.
    virtual std::optional<bool> chooseWorkspaceForProject() = 0;
    virtual void closeWorkspace() = 0;
    virtual void setWorkspaceModified(bool modified) = 0;
    virtual std::vector<QXUISession*> getProjects() const = 0; // of the workspace
    virtual QXUISession* getActiveProject() const = 0;         // null: there is none
    virtual void addSessionToWorkspace(QXUISession& session) = 0;
    virtual void removeSessionFromWorkspace(QXUISession& session) = 0;

    virtual desktop::DocumentTemplate& getMultiviewTemplate() const = 0;
    virtual desktop::DocumentTemplate& getPERTTemplate() const = 0;
    virtual desktop::DocumentTemplate& getDescriptionTemplate() const = 0;
    virtual desktop::DocumentTemplate& getConstraintTextTemplate() const = 0;

    // The same that the windows of a project are told.
    virtual void follow(QXUISession& session, const ModelHint& hint) = 0;
    // A search has gone on, or has found that.
    virtual void showProgress() = 0;
    virtual void reveal(const IQXObject& found) = 0;

protected:
    ~ProjectHost() = default;
};
