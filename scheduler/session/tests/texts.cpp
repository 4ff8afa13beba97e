/*
 * Checks constraint texts by writing them into a small project, changing what they name and
 * looking at them again. Two jobs, Cut of length 5 and Weld of length 2, are there from the start.
 * write() stores a text that has to be accepted, shown() gives it back with the present names, and
 * earliest() calculates, so a test sees whether the meaning has survived and not just the wording.
 * Other tests read the session's outcome, which tells how a calculation ended and which texts it
 * left out.
 */
#include "scheduler/base/TError.h"
#include "scheduler/session/tests/support/OpenSession.h"

#include <map>

// Constraint texts in the solver's notation, which hold names: what becomes of them when things are renamed, deleted
// and copied, and what a calculation tells of those that it can't use.
namespace {

class Texts : public OpenSession {
protected:
    // The members are initialised in this order and each needs the one before: the project comes
    // from the session and the jobs from the project.
    IQXSession& session = open();
    IQXProject& project = session.getProject();
    IQXJob &cut = addJob(project, "Cut", 5), &weld = addJob(project, "Weld", 2);

    void SetUp() override {
        finishBy(project, 30);
        // The tests compare the wording of refusals, so the messages have to be loaded first.
        loadMessages(std::filesystem::read_symlink("/proc/self/exe").parent_path().c_str());
    }

    static IQXStatement& write(IQXCompound& owner, const TUid& statementClass, const char* text) {
        IQXStatement& statement = *owner.addStatement(statementClass);
        EXPECT_TRUE(statement.setModel(text, true)) << text;
        return statement;
    }
    static std::string shown(const IQXStatement& statement) {
        dstring text;
        // With true the text comes back with names. It is copied because the view points into
        // text, which ends with this function.
        return std::string(statement.getModel(text, true).view());
    }
    std::string earliest(const IQXJob& job) {
        // Each call calculates anew, so solutions and outcome always belong to the project as it
        // is now.
        session.calculate();
        const TQXOutcome& outcome = session.getOutcome();
        // A text that was left out fails the test, since the time below would then be right only
        // by chance.
        for (const auto& text : outcome.leftOut) ADD_FAILURE() << text.name << ": " << text.reason;
        return outcome ? std::to_string(
                             project.getSolutions().getAt(0)->findObject(*job.getSlots().getAt(startSlot))->asIInt().lo)
                       : "none";
    }
};

TEST_F(Texts, FollowTheNamesInThem) {
    IQXVariable& gap = project.createVariable(vkCommon, vtInteger);
    gap.setName("Gap");
    gap.setValue(TIValue(3));
    const IQXStatement& statement =
        write(project, idFreeHandCC, "// Cut_Finish first\r\nWeld_Start >= Cut_Finish + Gap; /* Gap */ Gap >= 1e0;");
    // Cut runs from 0 to 5 and Gap adds 3, so Weld can start at 8.
    EXPECT_EQ(earliest(weld), "8");

    // Names change places; one changes as a dialog does it, by a copy.
    weld.setName("Join");
    // Cut takes the name that Weld has just given up. The text must go on meaning the same two
    // jobs, although the word Weld now stands for the other one.
    cut.setName("Weld");
    IQXVariable& edited = gap.clone();
    edited.setName("Pause");
    gap.copy(edited);
    edited.destroy();
    // Only names that the notation reads have changed. Cut_Finish and Gap inside the remarks stay
    // as typed, and so do the line end and the number 1e0.
    EXPECT_EQ(shown(statement), "// Cut_Finish first\r\nJoin_Start >= Weld_Finish + Pause; /* Gap */ Pause >= 1e0;");
    EXPECT_EQ(earliest(weld), "8");
}

TEST_F(Texts, RefusalsTellHowTimesAreWritten) {
    const struct {
        TUid notation;
        // An answer corrects only the first wrong word: Cut.Finish in the first case is wrong too
        // but isn't mentioned.
        const char *text, *place, *answer;
    } cases[] = {{idFreeHandCC, "Weld.Start >= Cut.Finish;", "line 1, column ", "\nWrite Weld_Start for Weld.Start."},
                 {idFreeHandCC, "Weld_Start >= cut_finish;", "line 1, column ", "\nWrite Cut_Finish for cut_finish."},
                 {idFreeHandCC, "Weld_Start >= ;", "line 1, column ", ""},
                 {idFreeHandCC, "weldstart >= ;", "line 1, column ", ""},
                 {idPlandefCC, "Weld.Start >=\n Cut_Finish;", "Line 2: ", "\nWrite Cut.Finish for Cut_Finish."},
                 {idPlandefCC, "Weld.start >= 1.5;", "Line 1: ", "\nWrite Weld.Start for Weld.start."}};
    // Weld_Start without separator and capitals is weldstart too. As a variable has this name, the
    // word is right as it stands and must not be corrected.
    project.createVariable(vkTime, vtInteger).setName("weldstart");
    for (const auto& [notation, text, place, answer] : cases) {
        EXPECT_FALSE(project.addStatement(notation)->setModel(text, true));
        const std::string refusal = parseLastError(getLastError()).str();
        EXPECT_TRUE(refusal.starts_with(place)) << refusal;
        EXPECT_TRUE(refusal.ends_with(answer)) << refusal;
        // The hint has to appear exactly when an answer is expected; an empty answer means that
        // there must be none.
        EXPECT_EQ(refusal.find("Write ") == refusal.npos, !*answer) << refusal;
    }
}

// Words of the notation itself are nobody's names.
TEST_F(Texts, KeepTheWordsOfTheirNotation) {
    IQXVariable& least = project.createVariable(vkCommon, vtInteger);
    least.setName("max");
    least.setValue(TIValue(9));
    IQXVariable& gap = project.createVariable(vkCommon, vtInteger);
    gap.setName("true");
    // The first max is the function and the second the variable; true is the constant, although a
    // variable has that name too.
    const IQXStatement& text = write(project, idFreeHandCC, "Weld_Start >= max (Cut_Finish, max) or not true;");
    least.setName("Least");
    gap.setName("Gap");
    EXPECT_EQ(shown(text), "Weld_Start >= max (Cut_Finish, Least) or not true;");
    // The larger of 5 and 9 is 9, and not true is false, so the other side of the or doesn't help.
    EXPECT_EQ(earliest(weld), "9");
    least.setName("false"); // which the text would read as 0
    EXPECT_FALSE(text.isParsed());
    EXPECT_EQ(shown(text), "Weld_Start >= max (Cut_Finish, Least) or not true;");
}

TEST_F(Texts, OfAClassFollowItsSlots) {
    IQXClass& sewing = project.createClass(*project.getJobClasses().getAt(0));
    IQXClassSlot& seams = sewing.addSlot(vkCommon, vtInteger);
    seams.setName("Seams");
    IQXJob& coat = project.createJob(&sewing);
    coat.setName("Coat");
    // Start, finish and duration are slots 0 to 2, so 3 is the slot that was added to the class.
    coat.getSlots().getAt(3)->setValue(TIValue(4));
    IQXVariable& outside = project.createVariable(vkCommon, vtInteger);
    outside.setName("Start"); // hidden by the slot
    const IQXStatement& ofClass = write(sewing, idClassFreeHandCC, "Start >= 2 * Seams;");
    const IQXStatement& ofObject = write(coat, idStructFreeHandCC, "Start >= Seams + Cut_Finish;");
    const IQXStatement& ofProject = write(project, idFreeHandCC, "Weld_Start >= Coat_Start + Coat_Seams;");
    // The class asks for 2 * 4 = 8 and the job itself for 4 + 5 = 9, and the later time counts.
    EXPECT_EQ(earliest(coat), "9");
    // Start of Coat plus its Seams: 9 + 4 = 13.
    EXPECT_EQ(earliest(weld), "13");

    seams.setName("Lines");
    // Start in the texts means the slot, so renaming the variable that it hides must leave them
    // alone.
    outside.setName("Begin");
    cut.setName("Trim");
    EXPECT_EQ(shown(ofClass), "Start >= 2 * Lines;");
    EXPECT_EQ(shown(ofObject), "Start >= Lines + Trim_Finish;");
    EXPECT_EQ(shown(ofProject), "Weld_Start >= Coat_Start + Coat_Lines;");
    EXPECT_EQ(earliest(coat), "9");
    EXPECT_EQ(earliest(weld), "13");
}

TEST_F(Texts, AreToldWhenTheyCantBeUsed) {
    IQXVariable& rate = project.createVariable(vkCommon, vtInteger);
    rate.setName("Rate");
    // The text declares a Speed of its own, so Rate can't be followed once it is renamed to Speed
    // below.
    IQXStatement& clash = write(project, idFreeHandCC, "int Speed; Speed = 2; Rate >= Speed;");
    IQXStatement& gone = write(project, idFreeHandCC, "Weld_Start >= Cut_Finish;");
    IQXStatement& goneInLanguage =
        write(project, idPlandefCC, "Weld.Start >= 1;\r\n/* ; */ Weld.Start >= Cut.Finish;\r\nWeld.Start >= 4;");
    IQXStatement& wrong = *project.addStatement(idFreeHandCC);
    EXPECT_FALSE(wrong.setModel("Weld_Start >= ;", true));
    project.addStatement(idFreeHandCC); // nothing is written yet
    IQXStatement& own = project.addStatement(project.createConstraintClass());
    rate.setName("Speed");
    // Takes Cut away from two texts, one in each notation.
    project.destroyJob(cut);

    // Texts that can't be used are reported but don't make the calculation fail.
    EXPECT_TRUE(session.calculate());
    const TQXOutcome& outcome = session.getOutcome();
    EXPECT_EQ(outcome.end, TQXOutcome::End::Done);
    std::map<TUid, std::string> told;
    for (const auto& text : outcome.leftOut) {
        EXPECT_NE(text.name.find(project.findStatement(project, text.statement)->getName()), -1);
        told[text.statement] = text.reason.view();
    }
    // The clash, the two that named Cut, the refused one and the one of the empty class. The
    // statement without a text isn't told.
    EXPECT_EQ(told.size(), 5u);
    EXPECT_NE(told[gone.getID()].find("Cut_Finish"), std::string::npos) << told[gone.getID()];
    EXPECT_EQ(told[goneInLanguage.getID()], "Line 2: This statement names something that was deleted. "
                                            "The other statements of the text hold.");
    const IQXSlot& start = *weld.getSlots().getAt(startSlot);
    // Only the second statement of the language text is dropped. The first and third still hold,
    // and the larger of 1 and 4 is 4.
    EXPECT_EQ(project.getSolutions().getAt(0)->findObject(start)->asIInt().lo, 4);
    EXPECT_TRUE(told.contains(clash.getID()) && told.contains(wrong.getID()));
    EXPECT_NE(told[own.getID()].find("PDFreeHand"), std::string::npos);
}

TEST_F(Texts, KeepTheirOtherStatementsWhenOneNamesWhatWasDeleted) {
    IQXJob& gone = addJob(project, "Gone", 1);
    // Each text keeps one statement that puts Weld at 4 or later. The semicolons and braces in
    // sets, remarks and a function body must not mislead the search for the one to drop.
    const char* texts[] = {
        "Weld.Start in {0..9} and Gone.Start >= 1; Weld.Start >= 4;",
        "Weld.Start >= 4; Gone.Start in {1, 2} or Gone.Start > 5; Weld.Start < 20;",
        "/* one; *//* two; */ Gone.Start >= 1; Weld.Start >= 4;",
        "bool constraint late(int x) { int least = 4; late = (x >= least); }; Gone.Start >= 1; late(Weld.Start);",
    };
    for (const char* text : texts) write(project, idPlandefCC, text);
    project.destroyJob(gone);
    for (int i = 0; i < project.getStatements().getCount(); ++i) {
        SCOPED_TRACE(texts[i]);
        // Only text i takes part in each round. With the others active, their 4 would hide that
        // this one had lost its good statement.
        for (int j = 0; j < project.getStatements().getCount(); ++j)
            project.getStatements().getAt(j)->setParsed(i == j);
        ASSERT_TRUE(session.calculate());
        EXPECT_EQ(project.getSolutions().getAt(0)->findObject(*weld.getSlots().getAt(startSlot))->asIInt().lo, 4);
    }
}

// A slot hides what has its name outside, so that name can't get into or stay in the texts of its class.
TEST_F(Texts, OfAClassNeverChangeToAnotherSlot) {
    IQXClass& sewing = project.createClass(*project.getJobClasses().getAt(0));
    IQXClassSlot& seams = sewing.addSlot(vkCommon, vtInteger);
    IQXVariable& gap = project.createVariable(vkCommon, vtInteger);
    // Two ways to the same clash: first the slot takes the name of the variable that the text
    // means, then the variable takes the name of the slot.
    for (IQXComponent* renamed : {static_cast<IQXComponent*>(&seams), static_cast<IQXComponent*>(&gap)}) {
        // The round before has changed one of the names, so both are set again.
        seams.setName("Seams");
        gap.setName("Gap");
        const IQXStatement& text = write(sewing, idClassFreeHandCC, "Start >= Gap;");
        renamed->setName(renamed == &gap ? "Seams" : "Gap");
        // Gap would now mean the slot, or Seams would have to be written for the variable and mean
        // the slot too. So the text keeps its words and is no longer used.
        EXPECT_EQ(shown(text), "Start >= Gap;");
        EXPECT_FALSE(text.isParsed());
        sewing.initStatements();
    }
}

TEST_F(Texts, NeverChangeToWhatGetsTheSameName) {
    IQXVariable& delivery = project.createVariable(vkCommon, vtInteger);
    delivery.setName("Paint_Start");
    const IQXStatement& ofVariable = write(project, idFreeHandCC, "Weld_Start >= Paint_Start;");
    const IQXStatement& ofJob = write(project, idFreeHandCC, "Weld_Start >= Cut_Start;");
    const IQXStatement& ofOthers = write(project, idFreeHandCC, "Weld_Start >= Cut_Finish;");
    // Paint_Start now means both the variable and the start of the job, so neither text that needs
    // it can be used. Paint_Finish means one thing only, and that text follows.
    cut.setName("Paint");
    EXPECT_FALSE(ofVariable.isParsed());
    EXPECT_FALSE(ofJob.isParsed());
    EXPECT_TRUE(ofOthers.isParsed());
    EXPECT_EQ(shown(ofOthers), "Weld_Start >= Paint_Finish;");
}

TEST_F(Texts, OfAnAppendedProjectBindItsOwnObjects) {
    IQXSession& other = open();
    IQXProject& appended = other.getProject();
    appended.getMainJob().setName("House");
    // The same names as in the first project but with length 1, so a text bound to the wrong Cut
    // gives another time.
    addJob(appended, "Cut", 1);
    addJob(appended, "Weld", 1);
    write(appended, idFreeHandCC, "Weld_Start >= Cut_Finish + 7; House_Finish <= 20;");
    const IQXStatement& own = write(project, idFreeHandCC, "Weld_Start >= Cut_Finish;");
    ASSERT_TRUE(session.appendFrom(other, nullptr));
    EXPECT_EQ(shown(own), "Weld_Start >= Cut_Finish;");
    EXPECT_EQ(earliest(weld), "5");
    // Jobs 0 and 1 are the project's own and 2 and 3 the appended ones. The appended Cut ends at
    // 1, and 1 + 7 = 8.
    EXPECT_EQ(earliest(*project.getJobs().getAt(3)), "8");
    const IQXSolution& refined = *project.getSolutions().getAt(0);
    // House_Finish in the appended text has come to mean this project's main job and lowers its
    // limit from 30 to 20.
    EXPECT_EQ(refined.findObject(*project.getMainJob().getSlots().getAt(finishSlot))->asIInt().hi, 20);
}

TEST_F(Texts, AnOutcomeTellsHowACalculationEnded) {
    using End = TQXOutcome::End;
    struct Stop : TQXAbortProc {
        bool isAbortRequested() override { return true; }
    } stop;
    ownProfile(project, 1);
    EXPECT_TRUE(session.findSolutions(true));
    EXPECT_EQ(session.getOutcome().end, End::Done);
    EXPECT_FALSE(session.findSolutions(false));
    EXPECT_EQ(session.getOutcome().end, End::Undecided);
    session.setAbortProc(&stop);
    EXPECT_TRUE(session.findSolutions(true));
    EXPECT_EQ(session.getOutcome().end, End::Stopped);
    // stop is a local object, so the session has to let go of it before the test ends.
    session.setAbortProc(nullptr);
    // Cut alone takes 5, so nothing can be finished by 4.
    finishBy(project, 4);
    EXPECT_FALSE(session.calculate());
    EXPECT_EQ(session.getOutcome().end, End::Contradictory);
}

} // namespace
