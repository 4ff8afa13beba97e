// Files that somebody else sent: opening one says what is wrong and does nothing else.

#include "desktop/Archive.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/tests/support/Program.h"

#include <QDirIterator>
#include <QElapsedTimer>
#include <QFile>

#include <sys/stat.h>
#include <unistd.h>

using desktop::Archive;
using desktop::BoxAnswer;

namespace {

void store(const QString& path, const QByteArray& content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
}

// A workspace whose projects lie at these places.
void storeWorkspace(const QString& path, int provider, const QStringList& places) {
    // Writes the fields one by one in the order in which the program reads a workspace. Nothing
    // checks the places, so a test can name ones that the program itself would not have stored.
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    Archive archive(file, Archive::Mode::Store);
    archive.WriteBytes("SCHD");
    archive.WriteInt(6);
    archive.WriteInt(int(places.size()));
    for (const QString& place : places) {
        archive.WriteInt(0); // no calendar
        archive.WriteText({});
        archive.WriteDate(plainDate({2024, 3, 1}));
        archive.WriteInt(tuHour);
        archive.WriteInt(5);
        archive.WriteText("Plan");
        archive.WriteInt(4);
        archive.WriteInt(-1);
        archive.WriteInt(provider);
        archive.WriteText("Provider");
        archive.WriteInt(1);
        // The name of the parameter that holds the place depends on the provider: a data source
        // for databases, a file name for everything else.
        archive.WriteText(provider == databaseProvider ? "DataSourceName" : "FileName");
        archive.WriteInt(0);
        archive.WriteText(place.toUtf8());
    }
}

QByteArray sessionFile(const QString& dataSource) {
    return "[PROVIDER]\r\nID=3\r\n\r\n[PARAMS]\r\nDataSourceName=" + dataSource.toUtf8() + "\r\n\r\n";
}

QStringList allFiles(const QString& folder) {
    QStringList names;
    // System entries are included so that pipes and broken links are seen too. The iterator
    // promises no order, so the names are sorted to make two lists comparable.
    for (QDirIterator each(folder, QDir::AllEntries | QDir::NoDotAndDotDot | QDir::System,
                           QDirIterator::Subdirectories);
         each.hasNext();)
        names << each.next();
    names.sort();
    return names;
}

} // namespace

TEST_F(Program, AStrangersDataSourceDoesNothing) {
    // Without the additions this is a usable source, so when one is refused it is because of what
    // was added.
    const QString place = "Driver=SQLite3;Database=" + file("plans.db") + ';', written = file("written");
    const QStringList sources = {place + "LoadExt=" + written,
                                 place + "TraceFile=" + written,
                                 place + "JournalMode=x",
                                 "Driver=" + file("library.so") + ";Database=x",
                                 "FILEDSN=" + written,
                                 "Driver=PostgreSQL Unicode;Servername=localhost;pqopt={hostaddr=127.0.0.1}",
                                 "Driver=PostgreSQL Unicode;Servername=localhost;ConnSettings=SELECT 1",
                                 "Driver=PostgreSQL Unicode;Servername=localhost;{PWD}=secret"};
    for (const QString& source : sources) {
        SCOPED_TRACE(source.toStdString());
        storeWorkspace(file("theirs.qxw"), databaseProvider, {source});
        // Each source is tried by both ways in: as a project of a workspace and as a session file.
        store(file("theirs.qxs"), sessionFile(source));
        // Taken after both files are stored, so a difference later can only come from opening
        // them.
        const QStringList before = allFiles(folder().path());
        for (const char* name : {"theirs.qxw", "theirs.qxs"}) {
            boxes->said.clear();
            QElapsedTimer clock;
            clock.start();
            app().OpenDocumentFile(file(name));
            // Opening has to give up at once rather than wait for a driver or a server.
            EXPECT_LT(clock.elapsed(), 1000);
            EXPECT_EQ(boxes->said.size(), 1) << boxes->said.join('|').toStdString();
            EXPECT_FALSE(app().getActiveProject());
            EXPECT_EQ(allFiles(folder().path()), before);
            // A workspace may be open even though its project isn't. Marked as unmodified, it
            // closes without a question that would add to the boxes.
            if (app().getWorkspace()) app().getWorkspace()->SetModified(false);
            app().closeWorkspace();
            settle();
        }
    }
}

namespace {

// A class of many slots and as many jobs of it.
QByteArray hugeProject() {
    // 5000 slots for each of 5000 jobs make 25 million values out of a file with only about 10,000
    // rows.
    constexpr int many = 5000;
    const auto id = [](int kind, int number) {
        // Both numbers are written in hexadecimal and padded with zeros: id(3, 5000) gives
        // {00000003-0000-4000-8000-000000001388}. The kind, 1 for slots, 2 for the class and 3 for
        // jobs, keeps equal numbers apart.
        return QStringLiteral("{%1-0000-4000-8000-%2}").arg(kind, 8, 16, QChar('0')).arg(number, 12, 16, QChar('0'));
    };
    const QString jobClass = QString::fromUtf8(TUid(idStandardJC).asString().str());
    QString slotRows, jobs;
    for (int i = 1; i <= many; ++i) {
        slotRows += id(1, i) + ",S" + QString::number(i) + ",," + id(2, 1) + "," + QString::number(i) + ",0,1\n";
        jobs += id(3, i) + ",J" + QString::number(i) + ",," + id(2, 1) + ",0\n";
    }
    // The main job is the first of the job rows below, so the reference can be resolved.
    return ("# This is the generated Scheduler Data file\n\n[COMMON]\nVersion=17\nMainJobID=" + id(3, 1) +
            "\n\n[CLASSES]\n" + id(2, 1) + ",Big,," + jobClass + "\n\n[SLOTS]\n" + slotRows + "\n[JOBS]\n" + jobs)
        .toUtf8();
}

QByteArray endlessPlan() {
    // 1000 tasks follow, each with a list of 1001 ones in quotes, which keep its commas within one
    // field. That makes about a million entries in some 2 MB.
    QByteArray plan = "MPX,Planner,4.0,ANSI\r\n61,90,1,70\r\n70,1,First,\r\n";
    for (int task = 2; task <= 1001; ++task)
        plan += "70," + QByteArray::number(task) + ",Task,\"" + QByteArray("1,").repeated(1000) + "1\"\r\n";
    return plan;
}

} // namespace

TEST_F(Program, NothingHangsOrFillsTheMemory) {
    // Opening a pipe for reading blocks until somebody writes to it, and nobody does.
    ASSERT_EQ(mkfifo(file("pipe.qxp").toUtf8(), 0600), 0);
    // This one never ends, so reading it whole would fill the memory.
    ASSERT_EQ(symlink("/dev/zero", file("zero.qxp").toUtf8()), 0);
    store(file("huge.qxp"), hugeProject());
    store(file("endless.mpx"), endlessPlan());
    QXUISession& own = newProject();
    boxes->files = {file("own.qxp")};
    // A project that does open, for the case that names it a thousand times.
    ASSERT_TRUE(own.saveProject(true));
    struct Case {
        int provider;
        QStringList places;
        // How many projects are open afterwards. A thousand copies of one file count once.
        std::size_t opened;
    };
    const QStringList missing(1000, file("gone.qxp")), copies(1000, file("own.qxp"));
    const std::vector<Case> cases = {{fileProvider, {file("pipe.qxp")}, 0},
                                     {fileProvider, {file("zero.qxp")}, 0},
                                     {fileProvider, {file("huge.qxp")}, 0},
                                     {exchangeProvider, {file("endless.mpx")}, 0},
                                     {fileProvider, missing, 0},
                                     {fileProvider, copies, 1}};
    for (const Case& each : cases) {
        SCOPED_TRACE(each.places.front().toStdString());
        app().getWorkspace()->SetModified(false);
        app().closeWorkspace();
        storeWorkspace(file("theirs.qxw"), each.provider, each.places);
        boxes->said.clear();
        QElapsedTimer clock;
        clock.start();
        // The workspace itself opens even if none of its projects can be.
        ASSERT_TRUE(app().OpenDocumentFile(file("theirs.qxw")));
        std::cout << each.places.front().toStdString() << ' ' << clock.elapsed() << " ms\n";
        EXPECT_EQ(app().getWorkspace()->getSessions().size(), each.opened);
        EXPECT_GE(boxes->said.size(), 1);
        // The number of boxes must not grow with the number of projects: a thousand missing files
        // still make four at most.
        EXPECT_LE(boxes->said.size(), 4);
        if (each.opened) {
            EXPECT_TRUE(boxes->said[0].contains("in this workspace twice"));
        }
        // Saving must not list all thousand places in a box either.
        app().getWorkspace()->DoFileSave();
        EXPECT_LT(boxes->said.back().size(), 1000) << "the box fits the screen";
    }
    app().getWorkspace()->SetModified(false);
    app().closeWorkspace();
    // The pipes are now opened directly, as the other kinds of file that the program takes.
    for (const char* name : {"pipe.qxw", "pipe.cld", "pipe.qxs"}) {
        ASSERT_EQ(mkfifo(file(name).toUtf8(), 0600), 0);
        boxes->said.clear();
        app().OpenDocumentFile(file(name));
        EXPECT_EQ(boxes->said.size(), 1) << name;
    }
}

TEST_F(Program, AsksOnceBeforeItConnects) {
    const QString source = "Driver=SQLite3;Database=" + file("own.db");
    const QString path = file("own.qxw");
    QXUISession& session = newProject();
    addJob(session, "Dig", 3);
    IQXSession& kept = app().getVM().findProvider(databaseProvider, 0, 0)->createSession();
    ASSERT_TRUE(kept.getParams().getAt(0)->setValue(toDstring(source)));
    ASSERT_TRUE(kept.copyFrom(*session.getSession()));
    ASSERT_TRUE(kept.save());
    // The database keeps the project, but this session on it is given up, so opening the workspace
    // has to connect anew.
    kept.getProvider().destroySession(kept);
    session.SetModified(false);
    storeWorkspace(path, databaseProvider, {source});

    // After a No the workspace is open but has no project.
    boxes->answers = {BoxAnswer::No};
    app().OpenDocumentFile(path);
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_TRUE(boxes->said[0].contains(source)) << "shows what it would connect to";
    EXPECT_FALSE(app().getActiveProject());
    app().getWorkspace()->SetModified(false);

    boxes->answers = {BoxAnswer::Yes};
    // Only one Yes is queued for two openings. The second must get by without asking.
    for (int times = 0; times < 2; ++times) {
        app().closeWorkspace();
        ASSERT_TRUE(app().OpenDocumentFile(path));
        ASSERT_TRUE(app().getActiveProject());
        EXPECT_TRUE(app().getActiveProject()->getProject()->findJob("Dig"));
    }
    // One box for the No and one for the first Yes.
    EXPECT_EQ(boxes->said.size(), 2) << "asked again for what the user knows";
}
