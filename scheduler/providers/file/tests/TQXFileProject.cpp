/*
 * Tests the file provider through Store: what survives a save and a load, which files are refused,
 * what a damaged row costs, and how saves behave beside other savers, on a full disk or when
 * killed. The tests share a fixture whose folder bears the process number and is removed after
 * each test. Some tests fork; those children end by _exit or by a kill, so they don't run the
 * fixture's clean-up on the parent's folder. The box function outlives a store, so it is reset to
 * null.
 */
#include "scheduler/providers/file/TQXFileProject.h"

#include "scheduler/base/boxes.h"
#include "scheduler/model/tests/support/sampleProject.h"
#include "scheduler/providers/common/tests/support/Store.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

std::string readFile(const fs::path& path) {
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

// Binary mode, so that the "\n" or "\r\n" that a test has chosen gets into the file unchanged.
void writeFile(const fs::path& path, const std::string& text) { std::ofstream(path, std::ios::binary) << text; }

class FileProject : public testing::Test {
protected:
    void SetUp() override {
        folder = fs::temp_directory_path() / ("qxfile" + std::to_string(getpid()));
        fs::create_directories(folder);
        file = folder / "plan.qxp";
        getLastError();
    }
    void TearDown() override {
        // A failed ASSERT leaves a test before its own reset. The function set there may refer to
        // local variables that are gone by now.
        setBoxFunction(nullptr);
        fs::remove_all(folder);
    }

    // 0 stands for no error; the provider's own codes start at 10000.
    static int lastErrorCode() {
        const TErrorPtr error = getLastError();
        return error ? error->messageId : 0;
    }

    fs::path folder, file;
};

TEST_F(FileProject, KeepsEverything) {
    Store store(file);
    fillSampleProject(store.project());
    ASSERT_TRUE(store.save());
    const std::string bytes = readFile(file);

    Store other(file);
    ASSERT_TRUE(other.load());
    EXPECT_FALSE(other.project().isModified());
    EXPECT_EQ(other.dump(), store.dump());
    ASSERT_TRUE(other.save());
    // The same bytes again: what is saved depends on the project alone, not on the time or on
    // whether it was built or loaded.
    EXPECT_EQ(readFile(file), bytes);

    // Loading again replaces what is there.
    ASSERT_TRUE(other.load());
    EXPECT_EQ(other.dump(), store.dump());
}

TEST_F(FileProject, NewProjectHasNoSectionsForEmptyTables) {
    Store store(file);
    ASSERT_TRUE(store.save());
    const std::string text = readFile(file);
    for (const char* there : {"[COMMON]", "Version=17", "[JOBS]", "[VALUES]", "[PROFILES]", "[HEURISTICS]"})
        EXPECT_NE(text.find(there), text.npos) << there;
    for (const char* absent : {"[CLASSES]", "[SOLUTIONS]", "[STATEMENTS]"})
        EXPECT_EQ(text.find(absent), text.npos) << absent;
}

// The prefix lacks its last digit and the closing brace. The tests add them, as in job + "5}", and
// so make several identifiers from one text.
const std::string job = "{11111111-0000-4000-8000-00000000000", jobClass = "{00000001-0001-3000-8000-000000000001}";

// What each older version wrote otherwise.
TEST_F(FileProject, ReadsOlderVersions) {
    const std::string variable = "{22222222-0000-4000-8000-000000000001}", resource = job + "5}", pool = job + "6}",
                      usage = job + "7}", profile = job + "8}";
    // Version 17 is the current one, so the loop covers the accepted versions before it, each with
    // both kinds of line end.
    for (int version = 11; version <= 16; ++version) {
        for (const std::string end : {"\n", "\r\n"}) {
            std::string text = "[COMMON]\nVersion=" + std::to_string(version) + "\nMainJobID=" + job + "0}\n";
            // Version 11 goes without the identifier. That the project has one after the load
            // shows that load gave it one.
            if (version > 11) text += "ProjectID=" + job + "9}\n";
            text += "ActiveProfileID=" + profile + "\n\n";
            text += "[VARIABLES]\n" + variable + ",Amount,,0,3\n\n[VALUES]\n{0},";
            // Before version 14 the variable comes first and the {0} after the type; since then
            // they have changed places.
            text += version < 14 ? variable + ",8,{0}," : "{0},8," + variable + ",";
            // 0000002A is the value in hexadecimal, the 42 that is expected below.
            text += "0000002A\n\n[RESOURCES]\n" + resource + ",Saw,,{0}\n\n[RESOURCEPOOLS]\n" + pool + ",Saws,\n\n";
            // The pool section bears its old name in each round, as the new one came with version
            // 17.
            text += "[POOLUSAGES]\n" + pool + "," + resource + "\n\n[JOBS]\n" + job + "0},MainJob,,{0},0\n";
            text += job + "1},Cut,,{0},0\n\n[RESOURCEUSAGES]\n" + usage + ",,,{0}," + job + "1}," + pool + ",1,1,1,";
            // Version 13 put one more column before the three empty identifiers. Its 1 is what
            // isArbitrary reports below; a file of version 11 or 12 gives false.
            text += version < 13 ? "{0},{0},{0}," : "1,{0},{0},{0},";
            text += variable + "\n\n[PROFILES]\n" + profile + ",Mine,,3,9\n\n";
            text += (version < 15 ? "[EURISTICS]\n" : "[HEURISTICS]\n") + profile + ",5,1\n";
            std::string lines;
            // The text is put together with plain "\n"; here each of them becomes the line end of
            // this round.
            for (const char c : text) lines += c == '\n' ? end : std::string(1, c);
            writeFile(file, lines);

            SCOPED_TRACE(version);
            Store store(file);
            ASSERT_TRUE(store.load());
            IQXProject& project = store.project();
            // Nobody has edited the project, but load marks it as modified because its file has an
            // older version.
            EXPECT_TRUE(project.isModified());
            EXPECT_FALSE(project.getID().isEmpty());
            EXPECT_EQ(project.findVariable("Amount")->getValue().asInt(), 42);
            EXPECT_EQ(project.findResourcePool("Saws")->getResources().getCount(), 1);
            const IQXResourceUsage& read = *project.findJob("Cut")->getResources().getAt(0);
            EXPECT_EQ(read.getVolume(), project.findVariable("Amount"));
            EXPECT_TRUE(read.isExclusive());
            EXPECT_EQ(read.isArbitrary(), version >= 13);
            EXPECT_EQ(project.getActiveProfile()->getName(), "Mine");
            EXPECT_TRUE(project.getActiveProfile()->findHeuristic(htPoolsFirst)->getState());
        }
    }
}

TEST_F(FileProject, RefusedFilesLeaveTheOpenProject) {
    Store store(file);
    fillSampleProject(store.project());
    const std::string before = store.dump();
    // 10 and 18 lie just outside the versions 11 to 17 that load accepts. The fourth text names a
    // main job without a row for it. As it doesn't promise an end section either, it is the test
    // for the main job that refuses it.
    const struct {
        const char* text;
        int code;
    } rows[] = {{"[COMMON]\nVersion=10\n", 10002},
                {"[COMMON]\nVersion=18\n", 10003},
                {"[COMMON]\nProjectID={0}\n", 10004},
                {"[COMMON]\nVersion=17\nMainJobID={11111111-0000-4000-8000-000000000000}\n", 10005},
                {"", 10004}};
    for (const auto& row : rows) {
        writeFile(file, row.text);
        EXPECT_FALSE(store.load());
        EXPECT_EQ(lastErrorCode(), row.code);
        EXPECT_EQ(store.dump(), before);
    }
    fs::remove(file);
    EXPECT_FALSE(store.load());
    EXPECT_EQ(lastErrorCode(), 10000);
    EXPECT_EQ(store.dump(), before);
}

TEST_F(FileProject, OneBadRowCostsOnlyItself) {
    bool isTold = false;
    // The turned file no longer matches its checksum, so its load already ends up here, not only
    // those of the damaged files further down.
    setBoxFunction([&](auto...) {
        isTold = true;
        return boxPressedOk;
    });
    Store store(file);
    fillSampleProject(store.project());
    ASSERT_TRUE(store.save());
    const std::string sound = readFile(file);

    // Rows in the reverse order: every object is there with its values, only lists are turned round.
    std::istringstream in(sound);
    std::string line, turned, section;
    while (std::getline(in, line)) {
        if (line.empty()) {
            turned += section + "\n";
            section.clear();
        } else if (line[0] == '[' || line[0] == '#' || line[0] == ';' || section.empty()) {
            section += line + "\n";
        } else {
            // Each row goes in right behind the first line of its section, so the rows a, b, c
            // come out as c, b, a.
            section.insert(section.find('\n') + 1, line + "\n");
        }
    }
    // What follows the last empty line is still in section and has to be added.
    writeFile(file, turned + section);
    Store other(file);
    ASSERT_TRUE(other.load());
    const auto sorted = [](const std::string& text) {
        std::istringstream lines(text);
        std::vector<std::string> all;
        for (std::string each; std::getline(lines, each);) all.push_back(each);
        std::sort(all.begin(), all.end());
        return all;
    };
    EXPECT_EQ(sorted(other.dump()).size(), sorted(store.dump()).size()) << "as many lines";
    EXPECT_EQ(other.project().findJob("Weld")->getSlots().getCount(),
              store.project().findJob("Weld")->getSlots().getCount());
    EXPECT_EQ(other.project().findQuantity("Steel")->getBreaks().getAt(0)->getTime().asInt(), 5);
    EXPECT_EQ(other.project().findVariable("Motto")->getValue().asString(), "first\r\nsecond, \"third\"");

    // Bytes changed everywhere, and cut off everywhere: no part of a project passes for the whole, and whoever opens
    // another one than was saved is told.
    const std::size_t end = sound.find_last_not_of("\r\n");
    // Tries about 200 places spread over the file, and each single byte of the last 40 or so,
    // where the end section lies. With 10000 bytes the step is 51 until shortly before the end,
    // then 1.
    for (std::size_t at = 0; at <= end; at += at + 40 > end ? 1 : 1 + sound.size() / 200) {
        std::string damaged = sound;
        // Has to differ from what was there, so a "1" becomes a comma and everything else a "1".
        damaged[at] = damaged[at] == '1' ? ',' : '1';
        writeFile(file, damaged);
        isTold = false;
        Store read(file);
        // Refused, told or the same project after all: a change may pass in silence only if it
        // made no difference.
        EXPECT_TRUE(!read.load() || isTold || read.dump() == store.dump()) << at;
        writeFile(file, sound.substr(0, at));
        // The end key is written last. Even the longest cut, which takes just the final 1 from it,
        // leaves a key that reads as 0, and load finds the promised end missing.
        EXPECT_FALSE(Store(file).load()) << at;
    }
    // The counterpart: the undamaged file loads without the box, so the box in the loop does come
    // from the damage.
    isTold = false;
    writeFile(file, sound);
    EXPECT_TRUE(Store(file).load());
    EXPECT_FALSE(isTold);
    setBoxFunction(nullptr);
}

// An object that lost the rest of its row, its identifier or its type: the next save keeps it as it is shown.
TEST_F(FileProject, WhatIsLeftOfARowStays) {
    setBoxFunction([](auto...) { return boxPressedOk; });
    Store store(file);
    fillSampleProject(store.project());
    ASSERT_TRUE(store.save());
    const std::string sound = readFile(file);
    // Puts something that is no identifier before the first comma and leaves the other cells
    // alone.
    const auto loseIdentifier = [](std::string& row) { row.replace(0, row.find(','), "{?}"); };
    // Each entry has a text that finds the row in the saved file, and the damage that is done to
    // that row.
    const std::pair<const char*, void (*)(std::string & row)> damages[] = {
        {",Weld,", [](std::string& row) { row.erase(row.find(',')); }}, // nothing but its identifier
        {",Steel,", loseIdentifier},                                    // others that use nothing would use it
        {",Lathes,", loseIdentifier},                                   // a schedule chose from it
        {",Amount,,0,5", [](std::string& row) { row.replace(row.rfind(','), 2, ",25"); }}, // no such type
        {",Rods,", [](std::string& row) { row.replace(row.rfind(",4,3"), 4, ",99,-3"); }}, // of a class's slot
    };
    for (const auto& [mark, damage] : damages) {
        SCOPED_TRACE(mark);
        // The row begins behind the line end before the mark and stops at the next one, so a
        // damage gets it without its line end and can't run into its neighbours.
        const std::size_t found = sound.find(mark), begin = sound.rfind('\n', found) + 1;
        const std::size_t length = sound.find_first_of("\r\n", found) - begin;
        std::string row = sound.substr(begin, length), damaged = sound;
        damage(row);
        damaged.replace(begin, length, row);
        // Guards the test itself: a damage that no longer fits the sample project would change
        // nothing and prove nothing.
        ASSERT_NE(damaged, sound);
        writeFile(file, damaged);
        Store read(file), again(file);
        ASSERT_TRUE(read.load());
        // Whatever row was damaged, no usage record of a schedule may be left without its
        // resource.
        for (const IQXSolution& solution : read.project().getSolutions())
            for (const IQXSolutionUsage& usage : solution.getUsages())
                for (const IQXResourceUsage& record : usage.getUsages()) EXPECT_TRUE(record.getResource());
        // The first store shows what was left of the row and saves it; the second has to show the
        // same, so nothing more gets lost or changes its meaning on the way.
        ASSERT_TRUE(read.save() && again.load());
        EXPECT_EQ(again.dump(), read.dump());
    }
}

TEST_F(FileProject, AsksBeforeAColleagueLosesHisWork) {
    std::vector<std::string> questions;
    BoxResult answer = boxPressedNo;
    setBoxFunction([&](void*, const dstring& text, const dstring&, unsigned short) {
        questions.emplace_back(text.view());
        return answer;
    });
    Store ann(file), ben(file), chosen(file);
    // No question is due here: each saver finds the file as he himself loaded or saved it last.
    ASSERT_TRUE(ann.save() && ann.save() && ben.load() && ben.save() && ben.save());
    EXPECT_TRUE(questions.empty());
    const std::string bens = readFile(file);
    fillSampleProject(ann.project());
    IQXParam& place = *ann.session.params.getAt(0);
    // Ann saves a copy elsewhere and comes back to the first file, which Ben has written since her
    // last save there. The copy raises no question, the return does; the No makes her save fail
    // and leaves Ben's file as it is.
    place.setValue((folder / "copy.qxp").c_str());
    EXPECT_TRUE(ann.save());
    place.setValue(file.c_str());
    EXPECT_FALSE(ann.save());
    EXPECT_EQ(questions.size(), 1u);
    EXPECT_EQ(readFile(file), bens);
    answer = boxPressedYes;
    // The Yes covers the first of these saves. The second finds Ann's own file again, so the count
    // goes from 1 to 2 and not to 3.
    EXPECT_TRUE(ann.save() && ann.save());
    EXPECT_EQ(questions.size(), 2u) << "one question is enough";
    EXPECT_TRUE(chosen.save()) << "the dialog has asked whether to replace the file";
    // With the file gone there is nothing to lose, so Ben isn't asked, although Ann was the last
    // to change it.
    fs::remove(file);
    EXPECT_TRUE(ben.save());
    EXPECT_EQ(questions.size(), 2u);
    setBoxFunction(nullptr);
}

TEST_F(FileProject, OfTwoWhoSaveAtOnceOneIsAsked) {
    for (int round = 0; round < 10; ++round) {
        ASSERT_TRUE(Store(file).save());
        // Over ready each child reports with one byte that it has loaded. Nothing is ever written
        // to start: its end of file is the signal to go, and it reaches both children at once.
        int ready[2], start[2];
        ASSERT_EQ(pipe(ready) + pipe(start), 0);
        char mark = 0;
        pid_t savers[2];
        for (pid_t& saver : savers) {
            saver = fork();
            // The parent goes on to the next fork; the rest of the loop runs in a child alone.
            if (saver != 0) continue;
            setBoxFunction([](auto...) { return boxPressedNo; });
            Store store(file);
            const bool isLoaded = store.load();
            store.project().createJob(nullptr);
            // The child has inherited this write end. As long as it holds it open, its own read on
            // start would never see the end of file.
            close(start[1]);
            const bool isStarted = write(ready[1], &mark, 1) == 1 && read(start[0], &mark, 1) == 0;
            // The exit status is 1 for a save that went through. The child that is asked answers
            // No, so its save fails and gives 0.
            _exit(isLoaded && isStarted && store.save());
        }
        // Both have now loaded the same state of the file, before either may save.
        for (int i = 0; i < 2; ++i) ASSERT_EQ(read(ready[0], &mark, 1), 1);
        for (const int end : {ready[0], ready[1], start[0], start[1]}) close(end); // now they go
        int saved = 0;
        for (const pid_t saver : savers) {
            int status = 0;
            waitpid(saver, &status, 0);
            saved += WEXITSTATUS(status);
        }
        // Two would mean that one save was lost unnoticed, none that both were refused.
        ASSERT_EQ(saved, 1);
    }
}

TEST_F(FileProject, FailedSavesKeepTheOldFile) {
    Store store(file);
    ASSERT_TRUE(store.save());
    const std::string old = readFile(file);
    fillSampleProject(store.project());

    // A full disk: no file may grow beyond a few bytes.
    if (const pid_t child = fork(); child == 0) {
        // Otherwise the signal would kill the child at the first write beyond the limit; ignored,
        // it lets the write fail with an error that save can report.
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{1000, 1000};
        setrlimit(RLIMIT_FSIZE, &limit);
        // 0 is the expected failure to save, 1 a save that went through against expectation, and 2
        // a failure with some other error.
        _exit(store.save() ? 1 : lastErrorCode() == 10001 ? 0 : 2);
    } else {
        int status = -1;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
    EXPECT_EQ(readFile(file), old);

    // Killed at any moment.
    setBoxFunction([](auto...) { return boxPressedYes; }); // the one before has changed the file
    for (int delay = 0; delay < 3000; delay += 150) {
        const pid_t child = fork();
        if (child == 0) {
            for (;;) store.save();
        }
        // The kills come between 1000 and 3850 microseconds after the fork, 20 in all, to hit the
        // endless saves at different steps.
        usleep(1000 + delay);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        // Whichever step the kill has hit, a whole file has to be there, be it the old or the new
        // one.
        ASSERT_TRUE(Store(file).load());
    }
    setBoxFunction(nullptr);

    Store elsewhere(folder / "missing" / "plan.qxp");
    EXPECT_FALSE(elsewhere.save());
    EXPECT_EQ(lastErrorCode(), 10001);
}

} // namespace
