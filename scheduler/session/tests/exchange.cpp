// Plans that travel through the exchange format keep their meaning: what counts are the times that a calculation leaves
// to each task, in the file's own days and hours.

#include "scheduler/session/tests/support/OpenSession.h"

#include <fstream>
#include <map>
#include <random>
#include <unistd.h>

namespace {

// Gives the tests one file for saving and loading, named after the process so that runs at the
// same time don't meet. Sessions on it are compared by their windows and files by their bytes.
class Exchange : public OpenSession {
protected:
    void SetUp() override {
        path = std::filesystem::temp_directory_path() / ("exchange" + std::to_string(getpid()) + ".mpx");
    }
    void TearDown() override { std::filesystem::remove(path); }

    // From 0 to n - 1, so n must be at least 1.
    int below(int n) { return std::uniform_int_distribution<int>(0, n - 1)(random); }

    // A new session on the same file each time: what one of them saved, the next one loads.
    IQXSession& openPlan() {
        IQXSession& session = open(exchangeProvider);
        session.getParams().getAt(0)->setValue(path.c_str());
        return session;
    }
    std::string bytes() {
        // Binary, so that line ends count in the comparison as they are in the file.
        std::ifstream in(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }

    // Earliest and latest start, finish and duration of each job, in minutes; nothing when the plan is contradictory.
    using Windows = std::map<std::string, std::array<std::pair<double, double>, 3>>;
    static Windows windows(IQXSession& session) {
        const IQXProject& project = session.getProject();
        const TIValue* unit = project.findProperty("ExchangeUnit");
        // The project counts in its own unit, taken as an hour if it names none. In minutes, plans
        // with different units can be compared.
        const double minutes = unit ? unit->asReal() : 60;
        Windows all;
        // An empty result equals only that of another contradictory plan, so a plan that becomes
        // solvable on its way through the file is noticed.
        if (!session.calculate()) return all;
        const auto add = [&](const IQXJob& job) {
            // The slot numbers also serve as indices into the array of three.
            for (const JobSlot slot : {startSlot, finishSlot, durationSlot}) {
                const TIInt time = project.getSolutions().getAt(0)->findObject(*job.getSlots().getAt(slot))->asIInt();
                all[job.getName().str()][slot] = {time.lo * minutes, time.hi * minutes};
            }
        };
        add(project.getMainJob());
        for (const IQXJob& job : project.getJobs()) add(job);
        return all;
    }

    std::mt19937 random;
    std::filesystem::path path;
};

TEST_F(Exchange, OrdersMeanTheSameWhateverTheirRelation) {
    int solvable = 0;
    for (int round = 0; round < 200; ++round) {
        random.seed(round);
        IQXSession& session = openPlan();
        IQXProject& project = session.getProject();
        for (int i = 0; i < 5; ++i) addJob(project, ("J" + std::to_string(i)).c_str(), below(9));
        for (int i = 0; i < 4; ++i) {
            // The second job differs from the first: 1 to 4 places are added, modulo 5. From job 3
            // that leads to 4, 0, 1 or 2.
            const int first = below(5);
            order(project, *project.getJobs().getAt(first), *project.getJobs().getAt((first + 1 + below(4)) % 5),
                  below(15) - 7);
            // The orders are the only statements so far, so number i is the one just made. Its
            // ends and relation are drawn anew, to cover starts, finishes and the five relations.
            auto& args = project.getStatements().getAt(i)->getArgs();
            args.getAt(firstSlotArg)->setValue(TIValue(below(2)));
            args.getAt(relationArg)->setValue(TIValue(below(5)));
            args.getAt(secondSlotArg)->setValue(TIValue(below(2)));
        }
        finishBy(project, 40);
        ASSERT_TRUE(session.save());
        IQXSession& other = openPlan();
        ASSERT_TRUE(other.load());
        // The same limit on both sides, or their latest times would differ for that reason alone.
        finishBy(other.getProject(), 40);
        const Windows before = windows(session);
        EXPECT_EQ(windows(other), before) << round << bytes();
        solvable += !before.empty();
        vm.initSessions();
    }
    // Two contradictory plans are equal without proving much, so more than 50 of the 200 rounds
    // must have times.
    EXPECT_GT(solvable, 50);
}

// One plan in the ways of several planners.
struct Planner {
    // Holds a "%" where the test puts the number of the default unit.
    const char* head; // the first line, money, units, dates, calendar and the project's record
    char separator;
    const char* point;
    const char* dates[2]; // a Tuesday in working hours, and a Thursday after it
};

// The planners differ in separator, decimal sign, line ends, currency and way of writing dates.
// The last one leaves out most records, so that defaults must do.
constexpr Planner planners[] = {
    {"MPX,Planner,4.0,ANSI\r\n10,$,0,2,\",\",.\r\n11,%,0,1,8.00,40.00,$10/h,$15/h,1,0\r\n"
     "12,0,0,480,/,:,am,pm,0,0\r\n20,Standard,0,1,1,1,1,1,0\r\n25,1\r\n25,2,8:00 AM,12:00 PM,1:00 PM,5:00 PM\r\n"
     "26,4/6/98,4/6/98,0\r\n30,Site,Firm,Ann,Standard,4/1/98 8:00 AM,6/1/98 5:00 PM,0\r\n",
     ',',
     ".",
     {"4/7/98 10:00 AM", "5/14/98 3:00 PM"}},
    {"MPX;Planer;4,0;1252\n10;DM;2;2;.;,\n11;%;0;1;7,50;37,50;DM 10/h;0;1;0\n12;1;1;450;.;:;;;9\n"
     "20;Werk;0;1;1;1;1;1;0\n25;2;7:30;12:00;13:00;16:00\n25;3;7:30;12:00;13:00;16:00\n25;4;7:30;12:00;13:00;16:00\n"
     "25;5;7:30;12:00;13:00;16:00\n25;6;7:30;12:00;13:00;16:00\n30;Haus;;;Werk;01.04.1998 7:30\n",
     ';',
     ",",
     {"07.04.1998 09:30", "14.05.1998 15:00"}},
    {"MPX;Old;3.0\n11;%;0;1;8.00;40.00\n12;2;1;480;-;:;;;\n", ';', ".", {"1998-04-07 10:00", "1998-05-14 14:00"}},
};

TEST_F(Exchange, PlansOfOtherPlannersKeepTheirTimesAndUnits) {
    for (const Planner& planner : planners)
        for (int unit = 0; unit < 4; ++unit)
            for (const bool hasDates : {false, true}) {
                // Durations and lags in the file's own unit, in others and in parts; a milestone; a summary with 0.
                const std::string half = std::string("1") + planner.point + "5", s(1, planner.separator);
                std::string text = planner.head;
                // Has to happen before the other lines are added, and replaces the first "%" only:
                // the one in the lag of Paint stays.
                text.replace(text.find('%'), 1, std::to_string(unit));
                // Quotes a cell that contains the separator: "2FS+1h,2SS" needs it with a comma,
                // but a duration of 1,5 doesn't with a semicolon. The first cell must not be
                // empty, or the separator behind it would be missing.
                const auto line = [&](std::initializer_list<std::string> cells) {
                    std::string joined;
                    for (const std::string& cell : cells) {
                        const bool quoted = cell.find(planner.separator) != cell.npos;
                        joined += (joined.empty() ? "" : s) + (quoted ? '"' + cell + '"' : cell);
                    }
                    text += joined + "\n";
                };
                line({"41", "40", "1", "41", "42"});
                line({"50", "1", "Ann", "1", "$10/h"});
                line({"50", "2", "Crew", "3", "$0/h"});
                // Names the columns of the lines that begin with 70, whose cells have to keep this
                // order.
                line({"61", "90", "1", "40", "70", "3", "58", "56"});
                line({"70", "0", "Site", "0d", "", "0", "", ""});
                line({"70", "1", "Shell", "0", "", "1", "", ""});
                line({"70", "2", "Dig", "2", "", "2", "", hasDates ? planner.dates[0] : ""});
                line({"75", "1", "1"});
                line({"70", "3", "Pour", half + "d", "2FS+1h" + s + "2SS", "2", "", ""});
                line({"75", "2", "2"});
                line({"70", "4", "Done", "0", "3", "1", "", ""});
                line({"70", "5", "Paint", half, "4FS-50%" + s + "3FF+" + half + "d", "1", "",
                      hasDates ? planner.dates[1] : ""});
                line({"70", "6", "Clean", "30m", "5SF+2w", "1", "", ""});
                std::ofstream(path, std::ios::binary) << text;

                SCOPED_TRACE(text);
                IQXSession& read = openPlan();
                ASSERT_TRUE(read.load());
                const Windows before = windows(read);
                // Six tasks and the main job. A contradictory plan would have none, and the
                // comparisons below would say nothing.
                ASSERT_EQ(before.size(), 7u);
                // A milestone must not gain a duration from rounding or from a change of units.
                EXPECT_EQ(before.at("Done")[durationSlot], std::pair(0.0, 0.0));
                ASSERT_TRUE(read.save());
                const std::string first = bytes();
                IQXSession& again = openPlan();
                ASSERT_TRUE(again.load());
                // The times are compared with those of the text as it was read, across one save
                // and one load.
                EXPECT_EQ(windows(again), before) << first;
                ASSERT_TRUE(again.save());
                // The text itself may be spelt differently from what is saved, so the two saved
                // files are compared: from the first save on, nothing may change.
                EXPECT_EQ(bytes(), first);
                // The file keeps its unit: what was typed as 2 is 2.
                EXPECT_NE(first.find("Dig"), first.npos);
                // The rest of the line from the name on, where the duration follows as a cell of
                // its own.
                const std::string dig =
                    first.substr(first.find("Dig"), first.find('\n', first.find("Dig")) - first.find("Dig"));
                EXPECT_NE(dig.find(s + "2" + s), dig.npos) << dig;
                vm.initSessions();
            }
}

} // namespace
