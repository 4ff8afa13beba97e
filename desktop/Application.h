#pragma once
// The program as a whole: documents by template, the way of commands, one guard around every event, and waits that keep
// the windows alive.

#include "desktop/Boxes.h"
#include "desktop/CommandTarget.h"
#include "desktop/Profile.h"
#include "desktop/commands.h"

#include <QApplication>
#include <QIcon>
#include <QPointer>
#include <QTimer>

#include <chrono>
#include <functional>
#include <memory>
#include <set>
#include <vector>

class QPrinter;
class QSessionManager;

namespace desktop {

class Document;
class DocumentTemplate;
class MainFrame;

// An editor inside a view that holds an unfinished text.
class OpenEditor {
public:
    // Takes the text over and closes; false when the text can't be taken.
    virtual bool EndEdit() = 0;

protected:
    ~OpenEditor() = default;
};

// How a program names exceptions that are no std::exception, and takes back what a failed handler began.
struct ExceptionHooks {
    std::function<QString()> describe;          // called inside a catch block; empty: unknown to it
    std::function<quint64()> mark;              // cheap: called before every event
    std::function<void(quint64)> undoSinceMark; // called after a failure
};

class Application : public QApplication, public CommandTarget {
public:
    Application(int& argc, char** argv, const QString& company, const QString& name, int recentFiles);
    ~Application() override;
    static Application& Get();

    Profile& GetProfile() { return profile_; }
    QPrinter& GetPrinter();

    // The first one given is the program's window; it lives as long as the application.
    void SetMainFrame(std::unique_ptr<MainFrame> frame);
    MainFrame* GetMainFrame() const { return mainFrame_.get(); }

    // Documents ------------------------------------------------------------------------------------------------------
    // Only offered templates open files by their extension.
    DocumentTemplate& AddTemplate(std::unique_ptr<DocumentTemplate> added, bool offered = true);
    // Brings up the window of a file that is open already. A file that can't be opened leaves the recent ones.
    virtual Document* OpenDocumentFile(const QString& path);
    virtual bool SaveAllModified();
    virtual void CloseAllDocuments();
    // Asks about what isn't saved, unless the user has just decided that for the session manager.
    bool MayLeave();
    // From then on the file manager opens the files of offered templates with this program.
    void RegisterFileTypes() const;
    // Gives the files of the command line to the program that runs in this session already. False: there is none, and
    // from now on it is this one, or it doesn't answer.
    bool HandOver();

    // Commands -------------------------------------------------------------------------------------------------------
    // From the focused widget outwards; without one, from the active view. While the menu bar has the focus, what had
    // it before is meant.
    std::vector<CommandTarget*> Route() const;
    CommandState Query(int command) const;
    // False: disabled, unknown, or an open editor refused.
    bool Execute(int command);
    void SetOpenEditor(OpenEditor* editor) { openEditor_ = editor; }
    OpenEditor* GetOpenEditor() const { return openEditor_; }
    virtual QIcon GetCommandIcon(int /*command*/) const { return {}; }

    // Failures -------------------------------------------------------------------------------------------------------
    void SetExceptionHooks(ExceptionHooks hooks) { hooks_ = std::move(hooks); }
    // Runs the action; a failure is undone and reported, and answers false.
    bool Guard(const std::function<void()>& action);

    // Workers --------------------------------------------------------------------------------------------------------
    // Runs the work on a thread of its own and returns when it has ended; meanwhile the windows answer. A close that
    // arrives calls `stop` and is carried out once the handler that waits has returned. An exception of the work is
    // thrown here. Windows don't even answer while the work takes no longer than `unnoticed`.
    void RunAndWait(const std::function<void()>& work, const std::function<void()>& stop = {},
                    std::chrono::milliseconds unnoticed = std::chrono::milliseconds(20));
    // True: something runs; the window closes by itself afterwards.
    bool PostponeClose(QWidget* window);

    bool notify(QObject* receiver, QEvent* event) override;
    bool event(QEvent* event) override;

private:
    void KeepHintsReadable();
    QString DescribeException() const;
    void ReportPaintFailure(const QObject* receiver);
    void CarryOutCloses();
    void WatchForEnding();
    void SettleWith(QSessionManager& manager);
    void CloseSoon();
    void Listen(const QString& place);
    void ComeUp();
    void OpenArrived();

    Profile profile_;
    std::unique_ptr<QPrinter> printer_;
    std::vector<std::unique_ptr<DocumentTemplate>> templates_;
    std::vector<DocumentTemplate*> offered_;
    std::unique_ptr<MainFrame> mainFrame_;
    OpenEditor* openEditor_ = nullptr;
    ExceptionHooks hooks_;
    std::set<QString> reportedPaintFailures_;
    std::vector<std::function<void()>> stops_;
    std::vector<QPointer<QWidget>> postponedCloses_;
    QStringList arrived_; // files that other starts of the program have handed over
    QTimer updateTimer_;
    QPointer<QWidget> focusBeforeMenu_;
    int depth_ = 0;
    bool hasSettled_ = false; // the user has decided about every change, and touched nothing since
};

class WaitCursor {
public:
    WaitCursor() { QApplication::setOverrideCursor(Qt::WaitCursor); }
    ~WaitCursor() { QApplication::restoreOverrideCursor(); }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
};

} // namespace desktop
