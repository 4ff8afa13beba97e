// Every way to save, on a full disk: the user is told, the old file stays, and what isn't saved counts as changed.

#include "desktop/tests/support/FullDisk.h"
#include "scheduler/ui/session/QXUICalendar.h"
#include "scheduler/ui/tests/support/Program.h"
#include "scheduler/ui/tests/support/files.h"

// Saves first with room on the disk and then without, and checks that the failed attempt is
// reported and leaves the stored content byte for byte as it was. The first test does this for the
// documents of the user interface, the second for provider sessions used directly. In both, the
// full disk lasts only as long as a FullDisk object is in scope, and the same save must succeed
// right after it.
TEST_F(Program, AFullDiskKeepsWhatWasSaved) {
    QXUISession& session = newProject();
    // Used up in this order by the three saves below that ask for a name.
    boxes->files = {file("plan.qxp"), file("plan.qxw"), file("office.cld")};
    ASSERT_TRUE(session.saveProject(true));
    QXUIDoc& workspace = *app().getWorkspace();
    ASSERT_TRUE(workspace.DoFileSave());
    ASSERT_TRUE(app().Execute(cmdNewCalendar));
    auto& calendar = static_cast<QXUICalendar&>(*app().getActiveFrame()->GetDocument());
    ASSERT_TRUE(calendar.DoFileSave());
    ASSERT_TRUE(session.OnSaveDocument(file("plan.qxs")));

    struct Way {
        const char* file;
        desktop::Document& document;
        std::function<bool()> save;
    };
    const std::vector<Way> ways = {{"plan.qxp", session, [&] { return session.saveProject(false); }},
                                   {"plan.qxs", session, [&] { return session.OnSaveDocument(file("plan.qxs")); }},
                                   {"plan.qxw", workspace, [&] { return workspace.DoFileSave(); }},
                                   {"office.cld", calendar, [&] { return calendar.DoFileSave(); }}};
    // Makes the project differ from its file, so a save that got through would be noticed.
    addJob(session, "Dig", 3);
    for (const Way& way : ways) {
        SCOPED_TRACE(way.file);
        const QByteArray before = contentOf(file(way.file));
        // The workspace and the calendar have no change of their own, so each document is marked
        // before its turn.
        way.document.SetModified();
        boxes->said.clear();
        {
            const FullDisk full;
            EXPECT_FALSE(way.save());
        }
        EXPECT_EQ(boxes->said.size(), 1);
        EXPECT_TRUE(way.document.IsModified());
        EXPECT_EQ(contentOf(file(way.file)), before);
        EXPECT_TRUE(way.save());
        EXPECT_FALSE(way.document.IsModified());
    }
}

TEST_F(Program, AFullDiskKeepsWhatIsStored) {
    const std::pair<int, QString> stores[] = {{3, "Driver=SQLite3;Database=" + file("plan.db")}, {4, file("plan.mpx")}};
    for (const auto& [provider, place] : stores) {
        SCOPED_TRACE(place.toStdString());
        // The part after the last equals sign: the database file from the connection string, or
        // the whole place if it has none.
        const QString path = place.section('=', -1);
        IQXSession& session = app().getVM().findProvider(provider, 0, 0)->createSession();
        ASSERT_TRUE(session.getParams().getAt(0)->setValue(toDstring(place)));
        session.getProject().createJob(nullptr).setName("Dig");
        ASSERT_TRUE(session.save());
        const QByteArray before = contentOf(path);
        // A second job gives the failing save something new to write.
        session.getProject().createJob(nullptr).setName("Pour");
        {
            const FullDisk full;
            EXPECT_FALSE(session.save());
        }
        // Without a window to show it, the reason is fetched from here.
        EXPECT_FALSE(takeRefusal().isEmpty());
        EXPECT_EQ(contentOf(path), before);
        EXPECT_TRUE(session.save());
        session.getProvider().destroySession(session);
    }
}
