// A project's database may be in use by others. The windows go on answering, and the user needn't wait.

#include "scheduler/ui/tests/support/Program.h"

#include <QDialog>
#include <QPushButton>
#include <QTimer>

#include <csignal>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Another program that writes into an SQLite database: it has locked the bytes that stand for that.
class Writer {
public:
    // Returns only after the child has reported on its lock, so the database is locked from the
    // next line of the test on. It takes a process of its own, since these locks never conflict
    // within one process.
    explicit Writer(const QString& database) {
        // SQLite keeps its pending, reserved and shared locks in the 512 bytes from this offset
        // on.
        constexpr off_t firstLock = 0x40000000, locks = 512;
        const QByteArray path = QFile::encodeName(database);
        int ready[2];
        if (pipe(ready) != 0) return;
        child_ = fork();
        if (child_ == 0) {
            struct flock all = {F_WRLCK, SEEK_SET, firstLock, locks, 0};
            const int file = ::open(path.constData(), O_RDWR);
            const char answer = file >= 0 && fcntl(file, F_SETLKW, &all) == 0;
            // The lock lasts as long as the process, so the child sleeps until it is killed.
            if (write(ready[1], &answer, 1) == 1) pause();
            // Leaves without running the exit handlers and destructors copied from the parent.
            _exit(0);
        }
        char answer = 0;
        EXPECT_EQ(read(ready[0], &answer, 1), 1);
        EXPECT_TRUE(answer);
        ::close(ready[0]);
        ::close(ready[1]);
    }
    ~Writer() { finish(); }
    Writer(const Writer&) = delete;
    Writer& operator=(const Writer&) = delete;

    void finish() {
        // Makes a second call harmless, as when the destructor follows an explicit finish(). It
        // also covers a failed fork: kill() with -1 would signal every process it may.
        if (child_ <= 0) return;
        kill(child_, SIGKILL);
        // After waitpid() the child is gone and its lock with it.
        waitpid(std::exchange(child_, -1), nullptr, 0);
    }

private:
    pid_t child_ = -1;
};

// Does something as soon as a dialog shows that the program waits.
void whenWaiting(const std::function<void(QDialog&)>& act) {
    // Looks again every 10 ms until there is a modal dialog. It has to be set up before the call
    // that blocks, whose dialog then runs the timer.
    QTimer::singleShot(10, qApp, [act] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        dialog ? act(*dialog) : whenWaiting(act);
    });
}

void stop(QDialog& dialog) { dialog.findChild<QPushButton*>()->click(); }

} // namespace

TEST_F(Program, WaitingForADatabaseCanBeStopped) {
    const QString path = file("shared.db");
    QXUISession& session = newProject();
    addJob(session, "Weld", 2);
    IQXSession& place = app().getVM().findProvider(databaseProvider, 0, 0)->createSession();
    ASSERT_TRUE(place.getParams().getAt(0)->setValue(toDstring("Driver=SQLite3;Database=" + path)));
    ASSERT_TRUE(place.copyFrom(*session.getSession()));
    ASSERT_TRUE(place.save());
    session.replaceSession(place);

    addJob(session, "Paint", 1);
    session.SetModified();
    {
        const Writer writer(path);
        whenWaiting(stop);
        // A stopped save fails and leaves the project modified, so nothing counts as stored that
        // isn't.
        EXPECT_FALSE(session.saveProject(false));
    }
    EXPECT_TRUE(session.IsModified());
    {
        Writer writer(path);
        // Here the lock goes away while the dialog waits, and the same save has to succeed by
        // itself.
        whenWaiting([&](QDialog&) { writer.finish(); });
        EXPECT_TRUE(session.saveProject(false));
    }
    EXPECT_FALSE(session.IsModified());

    EXPECT_EQ(boxes->said, QStringList()) << "who stops it knows";

    boxes->files = {file("shared.qxw")};
    ASSERT_TRUE(app().getWorkspace()->DoSave({}));
    app().closeWorkspace();
    boxes->answers.assign(2, desktop::BoxAnswer::Yes); // the database was never opened here
    {
        const Writer writer(path);
        whenWaiting(stop);
        app().OpenDocumentFile(file("shared.qxw"));
    }
    EXPECT_FALSE(app().getActiveProject());
    // The one box is the question whether to connect; stopping adds none.
    EXPECT_EQ(boxes->said.size(), 1) << boxes->said.join('|').toStdString();
    app().closeWorkspace();
    app().OpenDocumentFile(file("shared.qxw"));
    ASSERT_TRUE(app().getActiveProject());
    // Paint was added after the first save, so finding it shows that the save that had to wait was
    // written.
    EXPECT_TRUE(app().getActiveProject()->getProject()->findJob("Paint"));
}
