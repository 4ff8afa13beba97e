/*
 * Puts statements in the modelling language into a project and checks both the text they show and
 * the times they lead to. Each test fills a freshly opened session with jobs, hands a text to
 * setModel, reads it back through shown and calculates a range through calculated. Renaming, a
 * faulty text, class statements and appending a project come in between, so that the second
 * reading shows whether a statement is tied to its objects or merely to their names. The expected
 * ranges follow from the durations, the latest finish and the statement under test.
 */
#include "scheduler/base/TError.h"
#include "scheduler/session/tests/support/OpenSession.h"

#include <memory>

// Texts of the modelling language in whole projects: written, kept, renamed, copied and calculated.
namespace {

class Plandef : public OpenSession {
protected:
    // The order of these two members matters: project is initialized from session, so session has
    // to be declared first.
    IQXSession& session = open();
    IQXProject& project = session.getProject();

    // The result is copied into a std::string because the buffer that getModel fills ends with
    // this call.
    static std::string shown(const IQXStatement& statement) {
        dstring text;
        return std::string(statement.getModel(text, true).view());
    }
    // The range of a job's start or finish after a calculation.
    std::string calculated(const IQXJob& job, int slot) {
        // "none" equals no expected range, so a failed calculation shows up as a plain mismatch in
        // the calling test.
        if (!session.calculate()) return "none";
        return time(*project.getSolutions().getAt(0), job, slot);
    }
};

TEST_F(Plandef, TextsFollowTheirObjectsWhenThoseAreRenamed) {
    IQXJob &build = addJob(project, "Build", 5), &test = addJob(project, "Test", 2);
    finishBy(project, 20);
    IQXStatement& statement = *project.addStatement(idPlandefCC);
    ASSERT_TRUE(statement.setModel("/* cool down */ Test.Start>=Build.Finish+3;", true));
    EXPECT_EQ(shown(statement), "/* cool down */Test.Start >= Build.Finish + 3;");
    // Build takes 5 and the gap is 3, so Test starts at 8 at the earliest; it takes 2 and has to
    // end by 20, so at 18 at the latest.
    EXPECT_EQ(calculated(test, 0), "[8, 18]");

    // Build gives up its name before Test takes it. A statement that kept mere names would now
    // point at the wrong job.
    build.setName("Weld");
    test.setName("Build");
    EXPECT_EQ(shown(statement), "/* cool down */Build.Start >= Weld.Finish + 3;");
    // Reading the shown text back has to find the same two jobs under their new names, hence the
    // unchanged range below.
    EXPECT_TRUE(statement.setModel(shown(statement).c_str(), true));
    EXPECT_EQ(calculated(test, 0), "[8, 18]");
}

TEST_F(Plandef, AMistakeIsShownWithItsLineAndTheTextStays) {
    // The .msg files lie beside the test program; without them the numbers of the errors couldn't
    // be turned into the sentences compared below.
    loadMessages(std::filesystem::read_symlink("/proc/self/exe").parent_path().c_str());
    IQXJob& job = addJob(project, "A", 5);
    finishBy(project, 20);
    IQXStatement& statement = *project.addStatement(idPlandefCC);
    const std::pair<const char*, const char*> texts[] = {
        {"A.Start >= 3;\r\n\r\nB.Start >= A.Finish;", "Line 3: There is no B.Start."},
        {"A.Start >= 3;\r\n\r\nA.Start > ;", "Line 3: Something is missing or misplaced here (parse error). "
                                             "Each statement ends with a semicolon."},
    };
    for (const auto& [text, message] : texts) {
        EXPECT_FALSE(statement.setModel(text, true));
        const TErrorPtr error = getLastError();
        ASSERT_TRUE(error);
        EXPECT_EQ(error->argument, "3") << "whoever asked leads there";
        // parseLastError takes over the error it is given, so it gets a copy.
        const std::string told(parseLastError(std::make_unique<const TError>(*error)).view());
        EXPECT_EQ(told, message);
        EXPECT_FALSE(statement.isParsed());
        std::string compact = shown(statement);
        // Spacing may change when a text is shown, so both sides are compared without blanks and
        // line ends.
        std::erase_if(compact, [](char c) { return c == ' ' || c == '\r' || c == '\n'; });
        std::string expected = text;
        std::erase_if(expected, [](char c) { return c == ' ' || c == '\r' || c == '\n'; });
        EXPECT_EQ(compact, expected) << "nothing is lost";
        // The valid first line would give [3, 15]. A start from 0 shows that no part of a faulty
        // text takes effect.
        EXPECT_EQ(calculated(job, 0), "[0, 15]") << "it says nothing yet";
    }
}

TEST_F(Plandef, TextsOfAClassHoldForEachObjectBeforeAndAfterARename) {
    IQXClass& welding = project.createClass(*project.getJobClasses().getAt(0));
    welding.setName("Welding");
    IQXClassSlot& seams = welding.addSlot(vkCommon, vtInteger);
    seams.setName("Seams");
    std::vector<IQXJob*> jobs;
    for (const int count : {1, 4}) {
        jobs.push_back(&project.createJob(&welding));
        // Start, finish and duration fill the slots 0 to 2, so the slot added to the class is
        // number 3.
        jobs.back()->getSlots().getAt(3)->setValue(TIValue(count));
    }
    finishBy(project, 100);
    IQXStatement& statement = *welding.addStatement(idClassPlandefCC);
    ASSERT_TRUE(statement.setModel("Duration = 2 * Seams + 1;", true));
    // The same class statement gives 2 * 1 + 1 = 3 here and 2 * 4 + 1 = 9 for the other job.
    EXPECT_EQ(calculated(*jobs[0], 2), "3");
    EXPECT_EQ(calculated(*jobs[1], 2), "9");
    seams.setName("Lines");
    EXPECT_EQ(shown(statement), "Duration = 2 * Lines + 1;");
    EXPECT_EQ(calculated(*jobs[1], 2), "9");

    IQXStatement& all = *project.addStatement(idPlandefCC);
    ASSERT_TRUE(all.setModel(("for Welding w in Subjobs(" + std::string(project.getMainJob().getName().view()) +
                              ") all w.Start >= 5 * w.Lines;")
                                 .c_str(),
                             true));
    // With 4 lines the start is at least 5 * 4 = 20; the job takes 9 and ends by 100, so 91 is the
    // latest.
    EXPECT_EQ(calculated(*jobs[1], 0), "[20, 91]");
    welding.setName("Soldering");
    EXPECT_EQ(shown(all).substr(0, 15), "for Soldering w");
    EXPECT_EQ(calculated(*jobs[0], 0), "[5, 97]");
}

TEST_F(Plandef, AppendedProjectsNameTheirOwnObjects) {
    IQXSession& other = open();
    IQXProject& appended = other.getProject();
    addJob(project, "A", 1);
    addJob(project, "B", 1);
    // The same names with other durations: 2 instead of 1 tells in the ranges below which pair of
    // jobs a statement is about.
    addJob(appended, "A", 2);
    addJob(appended, "B", 2);
    finishBy(project, 100);
    ASSERT_TRUE(appended.addStatement(idPlandefCC)->setModel("B.Start >= A.Finish + 7;", true));
    ASSERT_TRUE(session.appendFrom(other, nullptr));
    ASSERT_EQ(project.getJobs().getCount(), 4);
    const auto newName = [&](int i) { return std::string(project.getJobs().getAt(i)->getName().view()); };
    const IQXStatement& copy = *project.getStatements().getAt(0);
    EXPECT_EQ(shown(copy), newName(3) + ".Start >= " + newName(2) + ".Finish + 7;");
    EXPECT_NE(newName(3), "B");
    // The copied A ends at 2 at the earliest, and 2 + 7 = 9; the copied B takes 2, so it starts by
    // 98. The project's own B, below, isn't held back.
    EXPECT_EQ(calculated(*project.getJobs().getAt(3), 0), "[9, 98]");
    EXPECT_EQ(calculated(*project.getJobs().getAt(1), 0), "[0, 99]");
}

} // namespace
