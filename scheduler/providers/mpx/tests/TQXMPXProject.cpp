/*
 * Runs the provider through real files: a test writes a text or builds a plan, loads or saves it,
 * and looks at the project or at the bytes on disk. Many save and load once more with a second
 * store, since what counts is that a plan survives the round trip. The tests use one path per
 * process, which the fixture removes after each of them. Expected times are in the unit that the
 * import chose for that text, so the same duration may be 8 in one test and 720 in another.
 */
#include "scheduler/providers/mpx/TQXMPXProject.h"

#include "scheduler/base/TError.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/providers/common/tests/support/Store.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

class MPXProject : public testing::Test {
protected:
    struct Plan : Store {
        using Store::Store;
        // The lower bound of the slot's interval. Places are 0 for the start, 1 for the finish and
        // 2 for the duration. The job has to exist.
        int slot(const char* job, int place) {
            return project().findJob(job)->getSlots().getAt(place)->getValue().asIInt().lo;
        }
        // "A1-B0+2": the finish of A and two units before the start of B.
        std::vector<std::string> orders() {
            std::vector<std::string> all;
            for (const IQXStatement& statement : project().getStatements()) {
                const auto name = [&](int i) {
                    return std::string(
                        dynamic_cast<const IQXJob*>(statement.getArgs().getAt(i)->getObject())->getName().view());
                };
                const auto number = [&](int i) {
                    return std::to_string(statement.getArgs().getAt(i)->getValue().asInt());
                };
                // Orders that are read have relation 0; the text made below doesn't show it, so it
                // is checked here.
                EXPECT_EQ(number(3), "0");
                all.push_back(name(0) + number(1) + "-" + name(4) + number(5) + "+" + number(2));
            }
            return all;
        }
    };

    // The process number keeps test programs that run at the same time apart.
    void SetUp() override { file = fs::temp_directory_path() / ("plan" + std::to_string(getpid()) + ".mpx"); }
    void TearDown() override { fs::remove(file); }
    // Binary, so that line ends and bytes beyond ASCII reach the disk as given. The stream ends
    // with the statement, so the file is complete before a store opens it.
    void write(const std::string& text) { std::ofstream(file, std::ios::binary) << text; }
    std::string read() {
        std::ifstream in(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }

    fs::path file;
};

using Orders = std::vector<std::string>;

// Two texts hold one plan with other separators, another order of columns and other words for the
// durations. With 8 hours a day and 40 a week everything is whole in days: 16h is 2, 1ew is 5,
// 24,0h is 3, and a lag of 8h is 1.
TEST_F(MPXProject, ReadsTheSamePlanHoweverItIsWritten) {
    const std::string comma = "MPX,Some Planner,4.0,ANSI\n10,$,0,2,\",\",.\n11,2,0,1,8.00,40.00,$10/h,$15/h,1,0\n"
                              "61,90,1,40,70,3\n70,1,Build,8d,,1\n70,2,Dig,5d,,2\n70,3,Pour,3d,2,2\n"
                              "70,4,Inspect,16h,1FS+1d,1\n";
    // The record with the decimal comma stands last, behind the "24,0h" that needs it, so a reader
    // can't interpret the tasks line by line.
    const std::string german = "MPX;Planer;4.0;1252\n11;2;0;1;8,00;40,00;0;0;1;0\n"
                               "61;3;70;40;1;90\n70;1;;\"8 days\";\"Build\";1\n70;2;;1ew;Dig;2\n70;2;2;24,0h;Pour;3\n"
                               "70;1;1FS+8h;2 days;Inspect;4\n10;DM;3;2;.;,\n";
    // Here the columns are given by name, the task with number 0 names the main job, and the 0
    // behind "480m" mustn't disturb the duration of one day.
    const std::string named = "MPX,Old,3.0\n60,ID,Name,Duration,Predecessors,Outline Level\n11,2,0,1,8.00,40.00\n"
                              "70,0,Site,,,0\n70,1,Build,480m0,,1\n";
    for (std::string text : {comma, german}) {
        for (const bool windows : {false, true}) {
            std::string lines;
            // Each text is read with both kinds of line ends; a return left in the last cell would
            // spoil the outline level.
            for (const char c : text) lines += c == '\n' && windows ? "\r\n" : std::string(1, c);
            write(lines);
            Plan store(file);
            ASSERT_TRUE(store.load());
            const std::map<std::string, int> durations{{"Build", 8}, {"Dig", 5}, {"Pour", 3}, {"Inspect", 2}};
            for (const auto& [name, length] : durations) EXPECT_EQ(store.slot(name.c_str(), 2), length) << name;
            // A bare number such as Pour's "2" means finish to start without a lag.
            EXPECT_EQ(store.orders(), (Orders{"Dig1-Pour0+0", "Build1-Inspect0+1"}));
            EXPECT_FALSE(store.project().getStatements().getAt(1)->getName().isEmpty());
            // Dig and Pour are one level deeper than Build and follow it, so they are its inner
            // jobs, while Inspect returns to the outermost level.
            EXPECT_EQ(store.project().findJob("Build")->getJobs().getCount(), 2);
            EXPECT_TRUE(store.project().findJob("Inspect")->isForemost());
        }
    }
    write(named);
    Plan store(file);
    ASSERT_TRUE(store.load());
    EXPECT_EQ(store.project().getMainJob().getName(), "Site");
    EXPECT_EQ(store.slot("Build", 2), 1);
}

// 1.5 days is 12 hours, which would be whole in hours, but the lag of 30 minutes isn't, so the
// whole plan is counted in minutes. The percentage is of the predecessor: half of A's 720 is 360,
// where half of B would be 1200.
TEST_F(MPXProject, TakesAFinerUnitWhenAValueIsNotWhole) {
    write("MPX,X,4.0\n11,2,0,1,8.00,40.00\n61,90,1,40,70\n70,1,A,1.5d,\n70,2,B,1w,\"1SS-50%,1FF+30m\"\n");
    Plan store(file);
    ASSERT_TRUE(store.load());
    EXPECT_EQ(store.slot("A", 2), 720);
    EXPECT_EQ(store.slot("B", 2), 2400);
    EXPECT_EQ(store.orders(), (Orders{"A0-B0+-360", "A1-B1+30"}));
}

// The unit is a day. Friday is day 0, the weekend and the holiday don't count, so Tuesday the 7th
// begins at 1.
TEST_F(MPXProject, DatesCountWorkingTimeSinceTheStart) {
    // Friday 3 April 1998 to the next week; Monday is a holiday; the day comes first.
    const std::string text = "MPX,X,4.0\n11,2,0,1,8.00,40.00\n12,1,1,480,.,:,am,pm,0\n20,Std,0,1,1,1,1,1,0\n"
                             "25,6,8:00,12:00,13:00,17:00\n26,06.04.98,06.04.98,0\n30,P,,,Std,03.04.98 8:00\n"
                             "61,90,1,58,59,40\n70,1,A,07.04.98 8:00,08.04.98 17:00,3d\n70,2,B,03.04.98,,\n";
    write(text);
    Plan store(file);
    ASSERT_TRUE(store.load());
    EXPECT_EQ(store.project().getMainJob().getName(), "P");
    EXPECT_EQ(store.slot("A", 0), 1);
    // Start 1 and duration 3 give 4, although the file's finish on the evening of the 8th would be
    // 3.
    EXPECT_EQ(store.slot("A", 1), 4) << "start and duration count";
    // B's date has no time and takes the 480 minutes of the file, 8:00, which is just the start of
    // the project.
    EXPECT_EQ(store.slot("B", 0), 0);
    EXPECT_EQ(store.project().findProperty(exchangeStartProperty)->asInt(), 10319) << "days after 1 January 1970";
}

// The unit is an hour. The project starts at 9:00 by the default time, but hours are counted from
// 8:00, where the day begins, so the first hour passes unused and A starts at 1. B starts at 8,
// after one whole working day.
TEST_F(MPXProject, APlanThatBeginsDuringADayKeepsItsHours) {
    // Dates without a time mean 9:00, and work begins at 8:00.
    write("MPX;X;4.0\n11;1\n12;1;1;540;.;:\n30;P;;;;04.01.2027\n61;90;1;56;57;40\n70;1;A;04.01.2027;;4h\n"
          "70;2;B;05.01.2027 8:00;;3h\n");
    Plan store(file);
    ASSERT_TRUE(store.load());
    EXPECT_EQ(store.project().getMainJob().getSlots().getAt(startSlot)->getValue().asInt(), 1) << "not before";
    EXPECT_EQ(store.slot("A", startSlot), 1);
    EXPECT_EQ(store.slot("A", durationSlot), 4);
    EXPECT_EQ(store.slot("B", startSlot), 8);
    ASSERT_TRUE(store.save());
    // The dates are written with their time, so they no longer depend on the default of 9:00.
    EXPECT_NE(read().find("A;1;;4;;1;04.01.2027 09:00;\n"), std::string::npos) << read();
    EXPECT_NE(read().find("B;8;;3;;1;05.01.2027 08:00;\n"), std::string::npos) << read();

    // The saved file must give the same hour again, not one that is shifted by the late start.
    Plan again(file);
    ASSERT_TRUE(again.load());
    EXPECT_EQ(again.slot("A", startSlot), 1);
}

// Work goes from 0:00 to 6:00 and from 22:00 to 24:00, the end being written as 0:00. That is 8
// hours each day, so the second day begins at 8 and the third at 16. Were the 0:00 taken as the
// start of the same day, the last two hours would be lost.
TEST_F(MPXProject, ANightShiftWorksUntilMidnight) {
    std::string text = "MPX;X;4.0\n11;1\n12;1;1;0;.;:\n20;Std;1;1;1;1;1;1;1\n";
    for (const char day : {'1', '2', '3', '4', '5', '6', '7'})
        text += std::string("25;") + day + ";0:00;6:00;22:00;0:00\n";
    write(text + "30;P;;;Std;01.04.2024 0:00\n61;90;1;58;59;40\n70;1;A;02.04.2024 0:00;03.04.2024 0:00;8h\n");
    Plan store(file);
    ASSERT_TRUE(store.load());
    EXPECT_EQ(store.slot("A", startSlot), 8);
    EXPECT_EQ(store.slot("A", finishSlot), 16);
    ASSERT_TRUE(store.save());
    // The finish is the end of 2 April, which has to be written as 0:00 of the next day.
    EXPECT_NE(read().find(";02.04.2024 00:00;03.04.2024 00:00\n"), std::string::npos) << read();
}

// An assignment belongs to the task above it. Ann, of whom there is one, becomes a resource; Crew
// and Vans, with more than one, become discrete ones. The last assignment names a resource 9 that
// the file doesn't have, and loading has to succeed all the same.
TEST_F(MPXProject, AssignmentsDecideWhatKindAResourceIs) {
    write("MPX,X,4.0\n10,$,1,2,\",\",.\n41,40,1,41,42\n50,1,Ann,1,$10/h\n50,2,Crew,3,20$/h\n50,3,Vans,2\n"
          "61,90,1,40\n70,1,\"Shell, first\",1d\n75,1,1\n75,2,2\n70,2,B,1d\n75,1,0\n75,9,1\n");
    Plan store(file);
    ASSERT_TRUE(store.load());
    IQXProject& project = store.project();
    // The quotes keep the comma inside the cell; it and the blank each become an underscore.
    const IQXJob& job = *project.findJob("Shell__first");
    EXPECT_TRUE(job.getResources().getAt(0)->isExclusive());
    // An assignment of 0 units still ties Ann to the job, but not exclusively.
    EXPECT_FALSE(project.findJob("B")->getResources().getAt(0)->isExclusive());
    EXPECT_EQ(project.findDiscrete("Crew")->getSlots().getAt(0)->getValue().asInt(), 3);
    EXPECT_EQ(project.findDiscrete("Vans")->getSlots().getAt(0)->getValue().asInt(), 2) << "nobody takes them yet";
    EXPECT_EQ(job.getDiscretes().getAt(0)->getConsumptionValue().asInt(), 2);
    // The currency may stand on either side of the number.
    EXPECT_EQ(project.findSlot("Ann", "standartRate")->getValue().asReal(), 10);
    EXPECT_EQ(project.findSlot("Crew", "standartRate")->getValue().asReal(), 20);
    EXPECT_EQ(project.findQuantity("Money")->getSlots().getCount(), 3);
}

// Discrete amounts are whole numbers, so half a person has to be counted in parts, and the rate
// has to shrink with them. The test checks proportions and costs rather than the number of parts,
// which the import may choose.
TEST_F(MPXProject, PartsOfPeopleAndRatesOfADayComeBack) {
    write("MPX;X;4.0\n10;$;1;2;.;,\n11;2;0;1;8,00;40,00\n41;40;1;41;42\n50;1;Ann;1;$100/d\n50;2;Crew;2,5;$7/h\n"
          "50;3;Guard;0,5\n61;90;1;40\n70;1;Dig;1,5mon\n75;1;0,5\n75;2;2\n");
    Plan store(file);
    ASSERT_TRUE(store.load());
    // One and a half months are 6 weeks of 5 days.
    EXPECT_EQ(store.slot("Dig", durationSlot), 30) << "days";
    const auto capacity = [&](const char* name) {
        return store.project().findDiscrete(name)->getSlots().getAt(0)->getValue().asInt();
    };
    const IQXJob& job = *store.project().findJob("Dig");
    // Half of Ann is taken, so her capacity is twice that.
    EXPECT_EQ(capacity("Ann"), 2 * job.getDiscretes().getAt(0)->getConsumptionValue().asInt());
    // 2 of 2.5 are taken: counted in halves, that is 4 of 5, and 4 times 5 equals 5 times 4.
    EXPECT_EQ(4 * capacity("Crew"), 5 * job.getDiscretes().getAt(1)->getConsumptionValue().asInt());
    const auto cost = [&](int place) { // each unit that a job takes consumes what its resource does
        const IQXDiscreteUsage& usage = *job.getDiscretes().getAt(place);
        const IQXVariable* rate = usage.getDiscrete()->getQuantities().getAt(0)->getConsumptionVariable();
        return usage.getConsumptionValue().asInt() * rate->getValue().asReal();
    };
    EXPECT_DOUBLE_EQ(cost(0), 50) << "half of Ann";
    // Half of 100 a day stays a sum per day, while the 14 below is 2 times 7 per hour.
    EXPECT_DOUBLE_EQ(cost(1), 14);
    ASSERT_TRUE(store.save());
    // The file must show the people and rates as they were given, not the parts and their smaller
    // rates.
    for (const char* wanted : {";Ann;1;$100/d\n", ";Crew;2,5;$7/h\n", ";Guard;0,5;", "\n75;1;0,5;", "\n75;2;2;"})
        EXPECT_NE(read().find(wanted), std::string::npos) << wanted << read();
}

// Builds a plan that no file has shaped. The innermost job is created first, so the order of
// creation differs from the outline: Job2 holds Job3, which holds Job1, and they are written as
// tasks 1, 2 and 3.
TEST_F(MPXProject, WritesWhatItReadsAgain) {
    Plan store(file);
    IQXProject& project = store.project();
    IQXJob& inner = project.createJob(nullptr);
    IQXJob& outer = project.createJob(nullptr);
    IQXJob& middle = project.createJob(nullptr);
    outer.attachJob(middle);
    middle.attachJob(inner);
    inner.getSlots().getAt(durationSlot)->setValue(TIValue(5));
    IQXResource& resource = project.createResource(nullptr);
    inner.attachResource(resource, true, nullptr, nullptr);
    IQXDiscrete& discrete = project.createDiscrete(nullptr);
    discrete.getSlots().getAt(0)->setValue(TIValue(4));
    middle.attachDiscrete(discrete, TIValue(2));
    // An amount may also come from a variable; the file can hold only its value, so it comes back
    // as the plain number 3.
    IQXVariable& amount = project.createVariable(vkCommon, vtInteger);
    amount.setValue(TIValue(3));
    outer.attachDiscrete(discrete, amount);
    const auto order = [&](int firstSlot, int secondSlot, int relation, int lag) {
        auto& args = project.addStatement(idJobOrderCC)->getArgs();
        args.getAt(firstJobArg)->setObject(&inner);
        args.getAt(firstSlotArg)->setValue(TIValue(firstSlot));
        args.getAt(lagArg)->setValue(TIValue(lag));
        args.getAt(relationArg)->setValue(TIValue(relation));
        args.getAt(secondJobArg)->setObject(&middle);
        args.getAt(secondSlotArg)->setValue(TIValue(secondSlot));
    };
    order(1, 0, 0, 2);
    order(0, 0, 0, -3);
    // The reverse relation: it is written from the other side, as "2SF" at Job1, and so comes back
    // with its two jobs exchanged and relation 0.
    order(1, 0, 1, 0);
    ASSERT_TRUE(project.save(store.session.params));
    const std::string text = read();
    // Both predecessors of Job3 share a cell. It is quoted because the separator between them is
    // that of the cells too.
    for (const char* wanted : {"\n30;MainJob;;;Standard\n", "\n50;1;1;", ";4;$0/h\n", "\n70;0;0;MainJob;",
                               "\n70;3;3;Job1;;;5;2SF;3\n", ";\"3FS+2;3SS-3\";2\n"})
        EXPECT_NE(text.find(wanted), text.npos) << wanted << text;
    EXPECT_EQ(text.find("2147483646"), text.npos);

    Plan other(file);
    ASSERT_TRUE(other.load());
    EXPECT_EQ(other.slot("Job1", 2), 5);
    EXPECT_EQ(other.project().findJob("Job2")->getJobs().getAt(0)->getJobs().getAt(0)->getName(), "Job1");
    // Orders come back by the successor's place in the file, Job3 before Job1, not in the order in
    // which they were added.
    EXPECT_EQ(other.orders(), (Orders{"Job11-Job30+2", "Job10-Job30+-3", "Job30-Job11+0"}));
    EXPECT_TRUE(other.project().findJob("Job1")->getResources().getAt(0)->isExclusive());
    EXPECT_EQ(other.project().findJob("Job3")->getDiscretes().getAt(0)->getConsumptionValue().asInt(), 2);
    EXPECT_EQ(other.project().findJob("Job2")->getDiscretes().getAt(0)->getConsumptionValue().asInt(), 3);
}

// The job asks for one mason of the pool, and Ben is already chosen. What is read again is a
// single usage of Ben himself; a file that named the pool or both masons would lose the choice.
TEST_F(MPXProject, WhoeverAScheduleChoseFromAPoolIsNamed) {
    Plan store(file);
    IQXProject& project = store.project();
    IQXResourcePool& masons = project.createResourcePool();
    for (const char* name : {"Ann", "Ben"}) {
        IQXResource& mason = project.createResource(nullptr);
        mason.setName(name);
        masons.attachResource(mason);
    }
    IQXJob& job = project.createJob(nullptr);
    job.attachResource(masons, 1, true, false, nullptr, nullptr).attachResource(*project.findResource("Ben"));
    ASSERT_TRUE(store.save());
    Plan other(file);
    ASSERT_TRUE(other.load());
    const auto& usages = other.project().getJobs().getAt(0)->getResources();
    ASSERT_EQ(usages.getCount(), 1);
    EXPECT_EQ(usages.getAt(0)->getResource()->getName(), "Ben");
}

// Of the Windows code page, which the file names. Here they are made of letters, digits and underscores.
TEST_F(MPXProject, OtherPlannersFindTheirNamesAgain) {
    write("MPX;X;4.0;1252\n41;40;1\n50;1;M\xFCller & Co.\n61;90;1;40\n70;0;Haus am See;\n70;1;W\xE4nde;1d\n"
          "70;2;W\xE4nde;2d\n70;3;Dach decken;3d\n");
    Plan store(file);
    ASSERT_TRUE(store.load());
    // Both walls would be called W_nde, so the second one gets a number. It must not show up in
    // the saved file, where the two names are equal again.
    EXPECT_EQ(store.project().getJobs().getAt(1)->getName(), "W_nde2");
    // After renaming, the kept name belongs to a name that the job no longer has, so the new one
    // is written.
    store.project().findJob("Dach_decken")->setName("Dach_decken2");
    ASSERT_TRUE(store.save());
    for (const char* wanted : {"\n30;Haus am See\n", ";M\xFCller & Co.;", "\n70;0;0;Haus am See;", "\n70;1;1;W\xE4nde;",
                               "\n70;2;2;W\xE4nde;", "\n70;3;3;Dach_decken2;"})
        EXPECT_NE(read().find(wanted), std::string::npos) << wanted << read();
}

// Whatever way the plan went meanwhile. Some stores keep UTF-8 only.
TEST_F(MPXProject, EachPlanIsInItsOwnCodePage) {
    const struct {
        // The page, the blank that separates thousands in it, a name in its bytes and the same
        // name in UTF-8. The "c" is written as \x63 because, being a hexadecimal digit, it would
        // otherwise be taken into the escape before it.
        std::string page, blank, name, readable;
    } cases[] = {{"ANSI", "\xA0", "K\xFC\x63he 5 \x80", "Küche 5 €"},
                 {"ANSI", "\xA0", "\x8F\xEB\xE0\xED", "\xC2\x8Fëàí"}, // in truth from Serbia
                 {"1251", "\xA0", "\xCA\xF3\xF5\xED\xFF", "Кухня"},
                 {"850", "\xFF", "K\x81\x63he", "Küche"},
                 {"", "\xA0", "K\xFC\x63he", "Küche"},
                 {"65001", "\xC2\xA0", "Küche", "Küche"}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.page);
        write("MPX;X;4.0;" + each.page + "\n10;$;1;2;" + each.blank + ";,\n61;90;1;40\n70;1;" + each.name + ";1" +
              each.blank + "000h\n");
        Plan store(file);
        ASSERT_TRUE(store.load());
        IQXJob& job = *store.project().getJobs().getAt(0);
        // 1000 hours at 8 a day, read with a separator that is one byte in most pages and two in
        // UTF-8.
        EXPECT_EQ(job.getSlots().getAt(durationSlot)->getValue().asInt(), 125);
        // The property holds the name here, a line break and the file's name, which must be UTF-8
        // whatever page it came from.
        const std::string kept = job.getProperties().getAt(0)->getValue().asString().str();
        EXPECT_EQ(kept, job.getName().str() + ("\n" + each.readable));
        ASSERT_TRUE(store.save());
        // The first line names the page as it was given, even when that is empty, and the name has
        // its old bytes.
        EXPECT_NE(read().find(";" + each.page + "\n"), std::string::npos) << read();
        EXPECT_NE(read().find(";" + each.name + ";"), std::string::npos) << read();
        // A plan that got jobs of another one.
        job.addProperty("ExchangeName", TIValue(job.getName() + "\nКüche", TIValue::ttString));
        ASSERT_TRUE(store.save());
        // The first letter is Cyrillic and the second a German one. No page of single bytes among
        // the cases has both, so the file must turn to UTF-8 and say so.
        EXPECT_NE(read().find(";65001\n"), std::string::npos) << read();
        EXPECT_NE(read().find(";Кüche;"), std::string::npos) << read();
    }
}

// Destroying the outer job leaves the inner one in the project without a place in the outline. An
// export that only walked down from the outer jobs would drop it silently.
TEST_F(MPXProject, WritesJobsThatLostTheirOuterJob) {
    Plan store(file);
    IQXJob& outer = store.project().createJob(nullptr);
    IQXJob& inner = store.project().createJob(nullptr);
    outer.attachJob(inner);
    store.project().destroyJob(outer);
    ASSERT_TRUE(store.save());
    EXPECT_NE(read().find(";" + std::string(inner.getName().view()) + ";"), std::string::npos);
}

TEST_F(MPXProject, OtherFilesAreRefusedAndDamagedOnesReadAsFarAsTheyGo) {
    Plan store(file);
    // Among them are texts too short for the mark and one that begins with MPX but goes on with a
    // letter.
    for (const char* text : {"", "MP", "hello", "MPXtra", "[COMMON]\nVersion=17\n"}) {
        write(text);
        EXPECT_FALSE(store.load()) << text;
        const TErrorPtr error = getLastError();
        // A missing error counts as 0, so the test fails instead of using a null pointer.
        EXPECT_EQ(error ? error->messageId : 0, 10000);
    }
    // Has nearly each kind of record once, so that the damage below reaches them all. The smallest
    // int as a day of the week must not become an index.
    const std::string sound =
        "MPX,X,4.0\n10,$,0,2,\",\",.\n11,2,0,1,8.00,40.00\n12,1,1,480,.,:,am,pm,0\n20,S,0,1\n"
        "25,6,8:00,12:00\n25,-2147483648,8:00,12:00\n26,06.04.98,,0\n30,P,,,S,03.04.98\n41,40,1,41\n50,1,R,1\n"
        "61,90,1,58,40,70,3\n70,1,A,07.04.98,3d,,1\n75,1,1\n70,2,B,,1w,\"1FS+2d\",2\n";
    // Cuts the text at each place. Whether such a piece loads is left open; it only has to come to
    // an end without a crash.
    for (std::size_t at = 0; at < sound.size(); ++at) {
        write(sound.substr(0, at));
        Store(file).load();
        // A 9 makes numbers large or wrong, a minus makes them negative, and a comma shifts the
        // cells behind it or breaks the quotes.
        for (const char c : {'9', '-', ','}) {
            std::string damaged = sound;
            damaged[at] = c;
            write(damaged);
            Store store(file);
            // Whatever was understood is written in a form that reads again.
            const bool isRead = store.load() && c == '9';
            EXPECT_TRUE(!isRead || (store.save() && Store(file).load()));
        }
    }
}

} // namespace
