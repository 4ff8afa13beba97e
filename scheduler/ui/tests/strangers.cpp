// Files that somebody else sent: opening one says what is wrong and does nothing else.

#include "desktop/Archive.h"
#include "scheduler/ui/tests/support/Program.h"

#include <QDirIterator>
#include <QElapsedTimer>
#include <QFile>

#include <sys/stat.h>

using desktop::Archive;
using desktop::BoxAnswer;

namespace {

enum ProviderId { fileProvider = 2, databaseProvider = 3 };

void store(const QString& path, const QByteArray& content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
}

// A workspace whose projects lie at these places.
void storeWorkspace(const QString& path, int provider, const QStringList& places) {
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
    for (QDirIterator each(folder, QDir::AllEntries | QDir::NoDotAndDotDot | QDir::System,
                           QDirIterator::Subdirectories);
         each.hasNext();)
        names << each.next();
    names.sort();
    return names;
}

} // namespace

TEST_F(Program, AStrangersDataSourceDoesNothing) {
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
        store(file("theirs.qxs"), sessionFile(source));
        const QStringList before = allFiles(folder().path());
        for (const char* name : {"theirs.qxw", "theirs.qxs"}) {
            boxes->said.clear();
            QElapsedTimer clock;
            clock.start();
            app().OpenDocumentFile(file(name));
            EXPECT_LT(clock.elapsed(), 1000);
            EXPECT_EQ(boxes->said.size(), 1) << boxes->said.join('|').toStdString();
            EXPECT_FALSE(app().getActiveProject());
            EXPECT_EQ(allFiles(folder().path()), before);
            if (app().getWorkspace()) app().getWorkspace()->SetModified(false);
            app().closeWorkspace();
            settle();
        }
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
    kept.getProvider().destroySession(kept);
    session.SetModified(false);
    storeWorkspace(path, databaseProvider, {source});

    boxes->answers = {BoxAnswer::No};
    app().OpenDocumentFile(path);
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_TRUE(boxes->said[0].contains(source)) << "shows what it would connect to";
    EXPECT_FALSE(app().getActiveProject());
    app().getWorkspace()->SetModified(false);

    boxes->answers = {BoxAnswer::Yes};
    for (int times = 0; times < 2; ++times) {
        app().closeWorkspace();
        ASSERT_TRUE(app().OpenDocumentFile(path));
        ASSERT_TRUE(app().getActiveProject());
        EXPECT_TRUE(app().getActiveProject()->getProject()->findJob("Dig"));
    }
    EXPECT_EQ(boxes->said.size(), 2) << "asked again for what the user knows";
}
