// Workspace files: of all versions, damaged, moved, and with projects that are out of reach.

#include "desktop/Archive.h"
#include "desktop/commands.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/files.h"
#include "scheduler/ui/tests/support/shop.h"

#include <QBuffer>
#include <QDir>

using desktop::Archive;
using desktop::BoxAnswer;

namespace {

// One project entry of a workspace file. An empty path makes an entry without any properties,
// which is what the tests use for projects of the memory provider.
struct Record {
    int provider;
    QString title;
    QString path;
};

// Writes the file field by field rather than through the program's own saving, so that layouts
// which differ by version can be made here. The order of the writes is the file format; a line
// moved or left out shifts everything that is read after it.
QByteArray workspaceFile(int version, const std::vector<Record>& records) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    Archive archive(buffer, Archive::Mode::Store);
    archive.WriteBytes("SCHD");
    archive.WriteInt(version);
    archive.WriteInt(int(records.size()));
    // Only version 5 has this extra number after the count. The tests expect nothing from its
    // value, only that the reader gets past it.
    if (version == 5) archive.WriteInt(77);
    for (const Record& record : records) {
        // Up to version 3 each record starts with one more number, which also has to be skipped.
        if (version < 4) archive.WriteInt(99);
        archive.WriteInt(0);
        archive.WriteText({});
        archive.WriteDate(plainDate({2024, 3, 1}));
        // The unit and the 7 come back in the test below as the unit and the horizon years of the
        // session's time usage.
        archive.WriteInt(tuHour);
        archive.WriteInt(7);
        // Version 1 knows no titles, so a project from such a file is expected to be called
        // "Noname".
        if (version >= 2) archive.WriteText(record.title.toUtf8());
        if (version >= 3) {
            // Kept from version 3 on. The test expects 2 absolute digits afterwards, so the two
            // numbers differ to show up a mix-up.
            archive.WriteInt(2);
            archive.WriteInt(3);
        }
        archive.WriteInt(record.provider);
        archive.WriteText("Some provider");
        // The count of properties that follow: none, or just the file name.
        archive.WriteInt(record.path.isEmpty() ? 0 : 1);
        if (record.path.isEmpty()) continue;
        archive.WriteText("FileName");
        archive.WriteInt(1);
        archive.WriteText(record.path.toUtf8());
    }
    return buffer.data();
}

} // namespace

TEST_F(Program, OpensWorkspacesOfAllVersions) {
    for (int version = 1; version <= 6; ++version) {
        SCOPED_TRACE(version);
        // Each round writes over the same file, so the workspace of the round before has to be
        // closed by then.
        const QString path = file("old.qxw");
        store(path, workspaceFile(version, {{memoryProvider, "First", {}}, {memoryProvider, "Second", {}}}));
        ASSERT_TRUE(app().OpenDocumentFile(path));
        const auto& sessions = app().getWorkspace()->getSessions();
        ASSERT_EQ(sessions.size(), 2u);
        EXPECT_EQ(sessions[0]->GetTitle(), version == 1 ? "Noname" : "First");
        EXPECT_EQ(app().getActiveProject(), app().getActiveFrame()->GetDocument()) << "commands go to what is in front";
        EXPECT_EQ(sessions[0]->getTime().getUsage().unit, tuHour);
        EXPECT_EQ(sessions[0]->getTime().getUsage().horizonYears, 7);
        if (version >= 3) {
            EXPECT_EQ(sessions[0]->getSession()->getFormat().getAbsoluteDigits(), 2);
        }
        app().closeWorkspace();
        settle();
    }
    // The file has no records, so it can be refused for nothing but its version.
    store(file("new.qxw"), workspaceFile(7, {}));
    EXPECT_FALSE(app().OpenDocumentFile(file("new.qxw")));
    // The whole list is compared: the six openings before must not have shown a message either.
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(txWorkspaceTooNew)));
}

TEST_F(Program, LeavesOutProjectsThatDontOpen) {
    // One entry with an unknown provider, one whose file doesn't exist and one that opens. The
    // good one comes last, to prove that loading goes on after a failure.
    store(file("part.qxw"),
          workspaceFile(
              6, {{77, "Gone", "..\\x.qxp"}, {fileProvider, "Missing", "no\\such.qxp"}, {memoryProvider, "Here", {}}}));
    ASSERT_TRUE(app().OpenDocumentFile(file("part.qxw")));
    ASSERT_EQ(app().getWorkspace()->getSessions().size(), 1u);
    EXPECT_EQ(app().getActiveProject()->GetTitle(), "Here");
    // Leaving entries out makes the workspace differ from its file, so it counts as changed right
    // after opening.
    EXPECT_TRUE(app().getWorkspace()->IsModified());
    ASSERT_EQ(boxes->said.size(), 2);
    // The number 77 would tell a user nothing, so the message ends with the provider's name as the
    // file gives it.
    EXPECT_TRUE(boxes->said[0].endsWith("Some provider"));
    EXPECT_TRUE(boxes->said[1].startsWith("Missing") && boxes->said[1].contains("such.qxp"))
        << boxes->said[1].toStdString();
}

TEST_F(Program, ProjectsOutOfReachStayInTheirWorkspace) {
    // The names are handed out in this order: the first to saving the project, the second to
    // saving the workspace.
    boxes->files = {file("away.qxp"), file("trip.qxw")};
    QXUISession& session = newProject();
    session.getProject()->getMainJob().setName("Roof");
    ASSERT_TRUE(session.saveProject(true));
    // Set after the project was saved, so the 7 expected further down can only come from the
    // workspace's entry.
    session.getSession()->getFormat().setAbsoluteDigits(7);
    ASSERT_TRUE(app().getWorkspace()->DoSave({}));

    const auto openWorkspace = [&] {
        app().closeWorkspace();
        settle();
        return app().OpenDocumentFile(file("trip.qxw")) != nullptr;
    };
    const auto count = [] { return app().getWorkspace()->getSessions().size(); };
    ASSERT_TRUE(QFile::rename(file("away.qxp"), file("else.qxp")));
    ASSERT_TRUE(openWorkspace());
    EXPECT_EQ(count(), 0u);
    // No keeps the entry of the missing project in the file that is written; Yes, further down,
    // takes it out.
    boxes->answers = {BoxAnswer::No};
    app().getWorkspace()->DoFileSave();
    EXPECT_TRUE(boxes->said.back().contains("Roof")) << boxes->said.back().toStdString();
    // With the file back in its place, the entry that was kept must open again, including its
    // format.
    ASSERT_TRUE(QFile::rename(file("else.qxp"), file("away.qxp")));
    ASSERT_TRUE(openWorkspace());
    ASSERT_EQ(count(), 1u);
    EXPECT_EQ(app().getActiveProject()->getSession()->getFormat().getAbsoluteDigits(), 7);

    ASSERT_TRUE(QFile::remove(file("away.qxp")));
    ASSERT_TRUE(openWorkspace());
    boxes->answers = {BoxAnswer::Yes};
    app().getWorkspace()->DoFileSave();
    // Opening has already complained about the missing project. Without this the last check would
    // see the old messages.
    boxes->said.clear();
    ASSERT_TRUE(openWorkspace());
    EXPECT_TRUE(boxes->said.isEmpty()) << "it was taken out";
}

TEST_F(Program, AFileWithTwoNamesIsOneProject) {
    boxes->files = {file("named.qxp")};
    ASSERT_TRUE(newProject().saveProject(true));
    ASSERT_TRUE(QFile::link(file("named.qxp"), file("linked.qxp")));
    app().closeWorkspace();
    // Two entries with different paths that lead to one file: the second must not open the project
    // again.
    store(file("names.qxw"), workspaceFile(6, {{fileProvider, "A", "named.qxp"}, {fileProvider, "A", "linked.qxp"}}));
    ASSERT_TRUE(app().OpenDocumentFile(file("names.qxw")));
    EXPECT_EQ(app().getWorkspace()->getSessions().size(), 1u);
    // The entry that was dropped as a duplicate must not be asked about on saving as if its
    // project were lost.
    boxes->said.clear();
    app().getWorkspace()->DoFileSave();
    EXPECT_TRUE(boxes->said.isEmpty()) << "it isn't missing: " << boxes->said.join('|').toStdString();
}

TEST_F(Program, WhatSomebodyElseSavesWhileAWorkspaceLoadsIsNotReplacedUnasked) {
    // Changes the workspace's file at the moment a message is shown, which is in the middle of
    // loading.
    struct Colleague : Answers {
        desktop::BoxAnswer Show(const QString& text, desktop::BoxIcon icon, desktop::BoxButtons buttons) override {
            QFile shared(Program::file("slow.qxw"));
            EXPECT_TRUE(shared.open(QFile::ReadWrite));
            // Nine seconds ahead, so that the new time differs clearly from the one at the start
            // of loading, even where a file system keeps coarse times.
            EXPECT_TRUE(shared.setFileTime(QDateTime::currentDateTime().addSecs(9), QFile::FileModificationTime));
            return Answers::Show(text, icon, buttons);
        }
    };
    store(file("slow.qxw"), workspaceFile(6, {{77, "Gone", "x.qxp"}}));
    auto colleague = std::make_unique<Colleague>();
    // Taken before the pointer is moved away, as the messages are still needed afterwards.
    Answers& asked = *colleague;
    desktop::InstallBoxes(std::move(colleague));
    ASSERT_TRUE(app().OpenDocumentFile(file("slow.qxw"))); // says that a provider is missing
    ASSERT_EQ(asked.said.size(), 1);
    app().getWorkspace()->DoFileSave();
    EXPECT_TRUE(asked.said[1].contains("Somebody else")) << asked.said.join('|').toStdString();
}

TEST_F(Program, SurvivesDamagedWorkspaces) {
    const QByteArray whole = workspaceFile(6, {{memoryProvider, "First", {}}, {memoryProvider, "Second", {}}});
    const QString path = file("damaged.qxw");
    // Cuts the file at every third length, beginning with an empty one. Each piece must be refused
    // and leave no workspace behind.
    for (int length = 0; length < whole.size(); length += 3) {
        store(path, whole.left(length));
        EXPECT_FALSE(app().OpenDocumentFile(path)) << length;
        EXPECT_EQ(app().getWorkspace(), nullptr);
    }
    for (int place = 4; place < whole.size(); place += 5) {
        QByteArray changed = whole;
        // Flips the highest and the lowest bit, so a 0x00 becomes 0x81 and a small count turns
        // very large or negative.
        changed[place] = char(changed[place] ^ 0x81);
        store(path, changed);
        // The result isn't checked: a changed byte may just alter a title and leave a file that
        // opens well.
        app().OpenDocumentFile(path);
        app().closeWorkspace();
        settle();
    }
}

TEST_F(Program, WhatIsNoWorkspaceLeavesTheOpenOne) {
    // The same name twice: once for saving the project, once for choosing it in the open command
    // below.
    boxes->files = {file("shed.qxp"), file("shed.qxp")};
    newProject().getProject()->getMainJob().setName("Shed");
    ASSERT_TRUE(app().getActiveProject()->DoFileSave());
    app().closeWorkspace();

    ASSERT_TRUE(app().Execute(desktop::FileNew));
    const QXUIDoc* workspace = app().getWorkspace();
    store(file("note.qxw"), "Monday: paint");
    // One file that doesn't exist and one with plain text. Both must fail before the open
    // workspace is given up.
    for (const char* name : {"gone.qxw", "note.qxw"}) {
        EXPECT_FALSE(app().OpenDocumentFile(file(name)));
        EXPECT_EQ(app().getWorkspace(), workspace) << name;
    }
    ASSERT_TRUE(app().Execute(desktop::FileOpen)); // and chooses a project there
    EXPECT_EQ(app().getWorkspace(), workspace);
    ASSERT_TRUE(app().getActiveProject());
    EXPECT_EQ(app().getActiveProject()->GetTitle(), "Shed");
}

TEST_F(Program, ProjectsMoveWithTheirWorkspace) {
    QDir().mkpath(file("a/plans"));
    QDir().mkpath(file("a/Data"));
    QXUISession& session = newProject();
    addShop(session);
    QXUICalendar calendar;
    calendar.workingDays.fill(true);
    calendar.workingHours = {{8 * 60, 17 * 60}};
    ASSERT_TRUE(calendar.OnSaveDocument(file("a/plans/office.cld")));
    // Relative to the current directory. Once the folder is renamed this path leads nowhere, so
    // the calendar is found only if the workspace stored its place in another way.
    const QString typed = QDir::current().relativeFilePath(file("a/plans/office.cld"));
    ASSERT_TRUE(session.setCalendarUsage({true, typed, plainDate({2026, 1, 5}), tuHour, 5}));
    boxes->files = {file("a/Data/shop.qxp"), file("a/plans/shop.qxw")};
    ASSERT_TRUE(session.saveProject(false));
    boxes->answers = {BoxAnswer::Cancel};
    EXPECT_FALSE(app().getWorkspace()->SaveModified());
    EXPECT_TRUE(boxes->said.back().endsWith("calendar usage of " + session.GetTitle() + '.'));
    ASSERT_TRUE(app().getWorkspace()->DoSave({}));
    // From the workspace's folder one level up and down again, with backslashes on every platform.
    EXPECT_TRUE(contentOf(file("a/plans/shop.qxw")).contains("..\\Data\\shop.qxp"));
    app().closeWorkspace();
    settle();
    // Renames the folder above both files, so their places relative to each other stay the same.
    ASSERT_TRUE(QDir().rename(file("a"), file("b")));
    const QString workspace = file("b/plans/shop.qxw"), there = file("b/plans/office.cld"), away = file("away.cld");
    ASSERT_TRUE(app().OpenDocumentFile(workspace));
    EXPECT_EQ(app().getActiveProject()->getProject()->getJobs().getCount(), 3);
    EXPECT_TRUE(app().getActiveProject()->getTime().usesCalendar());

    // A calendar that is out of reach for a day isn't forgotten.
    const auto openAgain = [&] {
        app().closeWorkspace();
        settle();
        return app().OpenDocumentFile(workspace) && app().getActiveProject()->getTime().usesCalendar();
    };
    ASSERT_TRUE(QFile::rename(there, away));
    EXPECT_FALSE(openAgain());
    // Saves while the calendar can't be found. The path has to survive this, or the last opening
    // would come up without a calendar.
    ASSERT_TRUE(app().getWorkspace()->DoSave(workspace));
    ASSERT_TRUE(QFile::rename(away, there));
    EXPECT_TRUE(openAgain());
}
