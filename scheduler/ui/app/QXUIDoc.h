#pragma once
// The workspace: the open projects, which of them is active, and the file that says how to open them again.

#include "desktop/Document.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/View.h"
#include "scheduler/ui/session/ProjectRecord.h"

#include <vector>

class QXUISession;
struct ModelHint;

class QXUIDoc : public desktop::Document {
public:
    QXUIDoc();
    static bool isWorkspace(const QString& path); // or something else

    const std::vector<QXUISession*>& getSessions() const { return sessions_; }
    QXUISession* getActive() const { return active_; }
    void setActive(QXUISession* session);
    void addSession(QXUISession& session); // and makes it active
    void removeSession(QXUISession& session);
    void openProjectWindows();
    bool anyProjectModified() const;
    void saveAll();
    void refreshTree();
    // Shows in tree and status bar what happens to one of the projects.
    void follow(QXUISession& session, const ModelHint& hint);

    void SetTitle(const QString& title) override;
    bool OnNewDocument() override;
    bool OnOpenDocument(const QString& path) override;
    bool OnSaveDocument(const QString& path) override;
    void Serialize(desktop::Archive& archive) override;
    void DeleteContents() override;
    bool SaveModified() override;
    void OnCloseDocument() override;

protected:
    QString GetStake() const override;

private:
    std::vector<QXUISession*> sessions_;
    QXUISession* active_ = nullptr;
    std::vector<ProjectRecord> missing_; // projects that couldn't be opened, but may be there again tomorrow
    bool keepsMissing_ = false;          // the user wants that
};

// There is one workspace at a time, shown by the main frame.
class QXUIWSTemplate : public desktop::DocumentTemplate {
public:
    using DocumentTemplate::DocumentTemplate;

    desktop::Document* OpenDocumentFile(const QString& path = {}, bool visible = true) override;
    desktop::ChildFrame* CreateNewFrame(desktop::Document&) override { return nullptr; }
};
