// Every dialog on model objects: opened, filled by keys, refused, accepted, opened again.

#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/common/usages.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/DialogUser.h"
#include "scheduler/ui/tests/support/Workshop.h"

#include <QDialogButtonBox>
#include <QMenu>
#include <QPushButton>
#include <QTreeWidget>

// Opens the dialogs on a small workshop model, either by their run functions or by the editing
// commands, and drives them by keys. withDialog opens a dialog with its first argument, runs the
// second while it is open and returns the result; a dialog still open after that counts as
// cancelled. Messages gather in boxes->said and answers come from boxes->answers. dump() gives the
// model as text, so equal dumps before and after show that nothing was left behind. In the keys, a
// tab goes to the next field, \r confirms and letters find an entry.
class Dialogs : public Workshop {
protected:
    // From eight on, Monday to Friday.
    bool countHoursUntil(int evening) {
        QXUICalendar calendar;
        calendar.workingDays = {true, true, true, true, true, false, false};
        calendar.workingHours = {{8 * 60, evening}};
        return calendar.OnSaveDocument(file("shifts.cld")) &&
               session->setCalendarUsage({true, file("shifts.cld"), plainDate({2024, 3, 4}), tuHour, 5});
    }
};

TEST_F(Dialogs, AreFilledRefusedAcceptedAndOpenedAgain) {
    // The new objects are still incomplete, which is what many of the refusals below rest on: a
    // goal without a variable, a usage without a resource or a job.
    IQXStatementClass& rule = project->createConstraintClass();
    IQXParameter& limit = rule.addParameter(ptValue);
    IQXProfile& profile = project->createProfile();
    IQXStatement& order = *project->addStatement(idJobOrderCC);
    IQXStatement& goal = profile.addStatement(*project->findStatementClass(idMinimizeGC));
    IQXResourceUsage& resourceUsage = project->createResourceUsage();
    IQXResourceUsage& poolUsage = project->createResourceUsage();
    IQXResourceUsage& powerUsage = project->createResourceUsage();
    IQXDiscreteUsage& discreteUsage = project->createDiscreteUsage();
    IQXQuantityUsage& quantityUsage = project->createQuantityUsage(ctPerTime);

    // The keys that mend it go on in the field that the refusal leads to.
    struct Case {
        const char* name;
        std::function<bool()> run;
        const char* wrong;
        int refusal;
        const char* mended;
    };
    // In the first case 9 and 3 are reversed bounds. The refusal puts the focus back on the 9, so
    // "2.5" replaces it, "3" is typed over the 3, and the remaining keys fill the fields behind
    // them.
    const Case cases[] = {
        {"resource", [&] { return runStructProperties(*lathe, *session, nullptr, -1, false); }, "Turner\t9\t3\r",
         txReversedBounds, "2.5\t3\t \tnew\t17\r"},
        {"class", [&] { return runClassProperties(*machine, *session, false); }, "Tool\t1,5\r", txIncorrectValue,
         "1.5\r"},
        {"statement class", [&] { return runStatementClassProperties(rule, *session, false); }, "Rule\tnan\r",
         txIncorrectValue, "-INF\t5\r"},
        {"parameter value", [&] { return runParameterValue(limit, *session, false); }, "1e400\r", txIncorrectValue,
         "4\r"},
        {"parameter", [&] { return runParameterProperties(limit, *project, false); }, "Limit\t|\r", txTypeMissing,
         "Res\r"},
        {"variable", [&] { return runVariableProperties("Variable", *volume, *project, false, false); },
         "Parts\tTime\r", txTypeMissing, "Integer\r"},
        {"variable value", [&] { return runVariableValue(*volume, *session, nullptr, false); }, "9999999999\r",
         txIncorrectValue, "12\r"},
        {"job order", [&] { return runStatementArgs(order, *session, false, false); }, "Saw\t\t2\r", txJobArgMissing,
         "Polish\r"},
        {"goal", [&] { return runStatementArgs(goal, *session, true, false); }, "\r", txVariableMissing, "Parts\r"},
        {"pool", [&] { return runPoolProperties(*pool, *project, false); }, "~\r", txNameMissing, "Machines\tMill \r"},
        {"profile", [&] { return runProfileProperties(profile, false); }, "~\r", txNameMissing, "Fast\t \t7\r"},
        {"resource usage",
         [&] {
             return runResourceUsage(resourceUsage, saw, resourceUsage.getResource(), true, *session, nullptr, false);
         },
         "\r", txResourceMissing, "Mill\tcut\r"},
        {"pool usage",
         [&] { return runResourceUsage(poolUsage, polish, poolUsage.getResource(), true, *session, nullptr, false); },
         "Machines\t\t0\r", txUnitsMissing, "2\t \t \tSpeed\tSteel.Q\r"},
        {"power",
         [&] { return runResourceUsage(powerUsage, polish, powerUsage.getResource(), true, *session, nullptr, false); },
         "Turner\t\t\tSpeed\r", txVolumeMissing, "Steel.Q\r"},
        {"discrete usage",
         [&] {
             return runDiscreteUsage(discreteUsage, discreteUsage.getJob(), workers, false, *session, nullptr, false);
         },
         "\r", txJobMissing, "Polish\thands\t\t2\t3\r"},
        {"quantity usage",
         [&] {
             return runQuantityUsage(quantityUsage, saw, quantityUsage.getQuantity(), true, *session, nullptr, false);
         },
         "\r", txResourceMissing, "Steel\t\t2.5\r"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        const std::string before = dump();
        const auto refuse = [&] {
            boxes->said.clear();
            press(each.wrong);
            ASSERT_EQ(boxes->said.size(), 1);
            EXPECT_TRUE(boxes->said.front().startsWith(desktop::GetText(each.refusal))) << boxes->said[0].toStdString();
        };
        // The first round ends after the refusal, so the dialog is cancelled and nothing typed so
        // far may have reached the model.
        EXPECT_FALSE(withDialog(each.run, [&](QDialog&) { refuse(); }));
        EXPECT_EQ(dump(), before) << "Cancel after a refusal";

        QStringList filled;
        EXPECT_TRUE(withDialog(each.run, [&](QDialog& dialog) {
            refuse();
            // The final \r is cut off and pressed separately, because the fields can only be read
            // while the dialog is still open.
            press(QString::fromLatin1(each.mended).chopped(1));
            filled = shownIn(dialog);
            press("\r");
        })) << boxes->said.join(' ').toStdString();
        const std::string after = dump();
        // Without this check, a dialog that accepts the keys but stores nothing would pass the
        // rest.
        EXPECT_NE(after, before);

        // The third round shows that the stored values come back as the same texts and that
        // confirming them changes nothing, for instance by rounding. Ctrl+Return confirms from
        // whatever field has the focus.
        EXPECT_TRUE(withDialog(each.run, [&](QDialog& dialog) {
            EXPECT_EQ(shownIn(dialog).join('|').toStdString(), filled.join('|').toStdString());
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return, Qt::ControlModifier);
        }));
        EXPECT_EQ(dump(), after) << "OK without a touch";
    }
}

TEST_F(Dialogs, ListsAndCalendarUsageAreKept) {
    IQXStatement& apart = *project->addStatement(idUnsimultCC);
    // The second and the third entry: letters find it, the space bar marks it.
    const std::string before = dump();
    // Confirming without a mark leaves the list of arguments empty and adds nothing.
    EXPECT_TRUE(withDialog([&] { return runStatementList(apart, *session, false); }, [](QDialog&) { press("\r"); }));
    EXPECT_EQ(dump(), before);
    EXPECT_TRUE(withDialog([&] { return runStatementList(apart, *session, false); },
                           [](QDialog&) {
                               press(" P");
                               // Within Qt's keyboard input interval, a space would be added to
                               // the letter typed before and searched for. Only after the pause
                               // does it mark the entry that P has found.
                               QTest::qWait(QApplication::keyboardInputInterval() + 50);
                               press(" \r");
                           }));
    ASSERT_EQ(apart.getArgs().getCount(), 2);
    EXPECT_EQ(apart.getArgs().getAt(0)->getObject(), saw);
    EXPECT_EQ(apart.getArgs().getAt(1)->getObject(), polish);

    CalendarUsage usage;
    // The file dialog gives this path without asking for a real file, and the usage just has to
    // keep it.
    boxes->files = {"/plans/shifts.cld"};
    EXPECT_TRUE(withDialog([&] { return runCalendarUsage(usage); }, [](QDialog&) { press("|\t\t \t\tD\t3\r"); }));
    EXPECT_TRUE(usage.used);
    EXPECT_EQ(usage.file, "/plans/shifts.cld");
    EXPECT_EQ(usage.unit, tuDay);
    EXPECT_EQ(usage.horizonYears, 3);

    int absolute = 0, relative = -1;
    EXPECT_TRUE(withDialog([&] { return runPrecision(absolute, relative); },
                           [](QDialog& dialog) {
                               QTest::keyClick(QApplication::focusWidget(), Qt::Key_Up);
                               // One step up from 0 means one decimal place, shown as 0.1. The
                               // value -1 is shown as "---", and the key typed on the second field
                               // leaves it there.
                               EXPECT_EQ(shownIn(dialog), (QStringList{"0.1", "---"}));
                               press("\t|\r");
                           }));
    EXPECT_EQ(absolute, 1);
    EXPECT_EQ(relative, -1);
}

TEST_F(Dialogs, OfferOnlyWhatIsPossible) {
    IQXJob& part = addJob(*session, "Part", 1);
    IQXJob& detail = addJob(*session, "Detail", 1);
    saw->attachJob(part);
    part.attachJob(detail);
    withDialog([&] { return runNestedJobs(detail, *project, false); },
               [](QDialog& dialog) {
                   // Detail lies in Part and Part in Saw. Offering one of those two, or Detail
                   // itself, would let a job contain itself, so only Polish is left.
                   EXPECT_EQ(shownIn(dialog), (QStringList{"Polish=0", "0"}));
               });

    const IQXResourceUsage& first = saw->attachResource(*lathe, true, nullptr, nullptr);
    const auto offered = [&](IQXResourceUsage& usage) {
        QStringList names;
        withDialog([&] { return runResourceUsage(usage, saw, usage.getResource(), true, *session, nullptr, false); },
                   [&](QDialog&) {
                       // The resource box has the focus when the dialog opens. Its entries are
                       // read at once and the dialog is then cancelled.
                       auto* box = qobject_cast<QComboBox*>(QApplication::focusWidget());
                       ASSERT_TRUE(box);
                       for (int i = 0; i < box->count(); ++i) names << box->itemText(i);
                   });
        return names;
    };
    // Saw uses Lathe already, so a new usage doesn't offer it again. The usage that holds Lathe
    // must still offer it, or opening the dialog would lose the choice.
    EXPECT_EQ(offered(project->createResourceUsage()), (QStringList{"Mill", "Tools"}));
    EXPECT_EQ(offered(const_cast<IQXResourceUsage&>(first)), (QStringList{"Lathe", "Mill", "Tools"}));
}

TEST_F(Dialogs, ReadOnlyOnesChangeNothing) {
    saw->attachJob(*polish);
    IQXStatement& order = *project->addStatement(idJobOrderCC);
    const std::string before = dump();
    const std::function<bool()> all[] = {
        [&] { return runStructProperties(*lathe, *session, nullptr, -1, true); },
        [&] { return runStructProperties(*lathe, *session, &project->createSolution(false), -1, false); },
        [&] { return runClassProperties(*project->getJobClasses().getAt(0), *session, false); },
        [&] { return runNestedJobs(*saw, *project, true); },
        [&] { return runPoolProperties(*pool, *project, true); },
        [&] { return runStatementArgs(order, *session, false, true); },
        [&] {
            return runVariableProperties("Slot", *project->getJobClasses().getAt(0)->getSlots().getAt(startSlot),
                                         *project, false, false);
        },
    };
    for (const auto& run : all)
        EXPECT_TRUE(withDialog(run, [](QDialog& dialog) {
            // The keys try to change the first three fields. OK must still close the dialog with
            // success, though there is nothing to store.
            press("x\t5\t7");
            dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
        }));
    // The second entry made a solution in the project. That is a change by the test and not by a
    // dialog, so it is cleared before the dumps are compared.
    project->initSolutions();
    EXPECT_EQ(dump(), before);
}

TEST_F(Dialogs, FortySlotsScrollBesideTheButtons) {
    for (int i = 0; i < 40; ++i) machine->addSlot(vkCommon, vtReal);
    withDialog([&] { return runStructProperties(*lathe, *session, nullptr, -1, false); },
               [&](QDialog& dialog) {
                   // A widget cut off by the scroll area has a visible region smaller than its own
                   // rectangle. The last condition also rules out one that sticks out of the
                   // dialog.
                   const auto inSight = [&dialog](const QWidget* widget) {
                       return !widget->visibleRegion().isEmpty() &&
                              widget->visibleRegion().boundingRect() == widget->rect() &&
                              dialog.rect().contains(QRect(widget->mapTo(&dialog, QPoint()), widget->size()));
                   };
                   EXPECT_LE(dialog.height(), dialog.screen()->availableSize().height());
                   const auto fields = dialog.findChildren<QLineEdit*>();
                   EXPECT_FALSE(inSight(fields.back()));
                   // Moving the focus by tabs has to scroll the field into view. The limit of 60
                   // ends the loop if the focus never gets there.
                   for (int tabs = 0; tabs < 60 && QApplication::focusWidget() != fields.back(); ++tabs) press("\t");
                   QTest::qWait(10);
                   EXPECT_TRUE(inSight(fields.back()));
                   // The buttons stay in sight at the far end of the scrolling too, so they can't
                   // be part of the scrolled area.
                   for (const auto* button : dialog.findChild<QDialogButtonBox*>()->buttons())
                       EXPECT_TRUE(inSight(button));
               });
}

TEST_F(Dialogs, IntakeKeepsItsListUntilTheInnerDialogAgrees) {
    const std::string before = dump();
    const auto edit = [&](const char* keys) {
        withDialog([&] { return runIntake(*steel, *session, false); },
                   [&](QDialog&) {
                       // The list must be remembered before the key is sent, since the inner
                       // dialog takes the focus as soon as it opens.
                       QWidget* list = QApplication::focusWidget();
                       withDialog([&] { QTest::keyClick(list, Qt::Key_Insert); }, [&](QDialog&) { press(keys); });
                   });
    };
    // Without \r the inner dialog is cancelled, and no half-filled entry may remain.
    edit("5\tINF");
    EXPECT_EQ(dump(), before);
    // Only the inner dialog is confirmed here; the list around it is cancelled each time. The
    // entry is kept all the same, because the inner OK writes it to the model at once.
    edit("5\tINF\t2.5\r");
    ASSERT_EQ(steel->getBreaks().getCount(), 1);
    const IQXBreak& made = *steel->getBreaks().getAt(0);
    EXPECT_EQ(made.getTime().asIInt().lo, 5);
    // INF is stored as the largest time of the session and not as a number of its own.
    EXPECT_EQ(made.getTime().asIInt().hi, session->getTime().getIntInf());
    EXPECT_EQ(made.getAddition().asIReal().hi, 2.5);
    withDialog([&] { return runIntake(*steel, *session, false); },
               [&](QDialog&) {
                   QWidget* list = QApplication::focusWidget();
                   QTest::keyClick(list, Qt::Key_Down); // to the only one
                   withDialog([&] { QTest::keyClick(list, Qt::Key_F2); }, [&](QDialog&) { press("6\r"); });
               });
    EXPECT_EQ(made.getTime().asIInt().lo, 6);
    // Only the time is typed, so the amount stays without bounds. The new entry is the second row,
    // hence index 1 below.
    edit("7\r");
    withDialog([&] { return runIntake(*steel, *session, false); },
               [](QDialog& dialog) {
                   const QString amount = dialog.findChild<QTreeWidget*>()->topLevelItem(1)->text(1);
                   EXPECT_EQ(amount, "-INF - INF") << "the search takes any amount";
               });
}

TEST_F(Dialogs, AClassTakesItsObjectsAlongOnlyWhenTheUserAgrees) {
    const std::string before = dump();
    // One answer for each attempt: No must leave the class and its objects alone, Yes deletes them
    // together.
    boxes->answers = {desktop::BoxAnswer::No, desktop::BoxAnswer::Yes};
    EXPECT_FALSE(editing::destroyObject(*session, *machine));
    EXPECT_TRUE(boxes->said.value(0).contains(QStringLiteral("Lathe\n\u2022 Mill")))
        << boxes->said.join('|').toStdString();
    EXPECT_EQ(dump(), before);
    EXPECT_TRUE(editing::destroyObject(*session, *machine));
    EXPECT_EQ(project->getResources().getCount(), 0);
    IQXStatementClass& rule = project->createConstraintClass();
    // The rule is now used by a statement inside a job, and deleting it must ask although no other
    // object is of this class.
    saw->addStatement(rule);
    boxes->answers = {desktop::BoxAnswer::No};
    EXPECT_FALSE(editing::destroyObject(*session, rule)) << "a constraint within a job";
    EXPECT_TRUE(editing::destroyObject(*session, *saw)) << "without a question";
    // Two questions about the class and one about the rule. The job and the statement within it
    // went without a fourth.
    EXPECT_EQ(boxes->said.size(), 3);
}

TEST_F(Dialogs, WhatOthersUseIsDeletedOnlyWhenTheUserAgrees) {
    // From here on each object gets a user of another kind: a pool, a job, a resource, a slot
    // value, a goal or a constraint. Slots count as used once an object has a value in them, so
    // the price is set on Mill and the note is left empty.
    saw->attachResource(*pool, 1, true, false, nullptr, nullptr);
    polish->attachDiscrete(*workers, TIValue(2));
    mill->attachQuantity(*steel, TIValue(1.0), ctPerTime);
    saw->attachQuantity(*steel, *volume, ctPerTime);
    constexpr int note = 2, price = 3;
    mill->getSlots().getAt(price)->setValue(TIValue(5.0));
    IQXProfile& fast = project->createProfile();
    fast.setName("Fast");
    IQXSlot* end = saw->getSlots().getAt(finishSlot);
    // The goal names the end of Saw and not Saw itself. Deleting the job must still find it, as
    // the slot goes with the job.
    fast.addStatement(*project->findStatementClass(idMinimizeGC)).getArgs().getAt(0)->setObject(end);
    IQXStatement& order = project->addStatement(*project->findStatementClass(idJobOrderCC));
    order.getArgs().getAt(firstJobArg)->setObject(saw);
    order.getArgs().getAt(secondJobArg)->setObject(polish);
    // The objects are really deleted one after another, so the order counts: each line names the
    // user that is left when its turn comes. Polish goes before Saw, for example, while the
    // constraint still names both.
    const std::pair<IQXObject*, const char*> usedBy[] = {{lathe, "Tools"},
                                                         {volume, "Saw: Consumption of Steel"},
                                                         {pool, "Saw"},
                                                         {workers, "Polish"},
                                                         {steel, "Mill"},
                                                         {machine->getSlots().getAt(price), "Mill"},
                                                         {polish, "JobsOrder: Saw, Polish"},
                                                         {saw, "Fast"}};
    for (const auto& [used, user] : usedBy) {
        const std::string before = dump();
        boxes->answers = {desktop::BoxAnswer::No, desktop::BoxAnswer::Yes};
        EXPECT_FALSE(editing::destroyObject(*session, *used));
        // The users are listed with bullets, so the end of the message is the last user.
        EXPECT_TRUE(boxes->said.back().endsWith(QStringLiteral("\u2022 ") + user)) << boxes->said.back().toStdString();
        EXPECT_EQ(dump(), before);
        EXPECT_TRUE(editing::destroyObject(*session, *used));
    }
    EXPECT_TRUE(editing::destroyObject(*session, *machine->getSlots().getAt(note))) << "without a question";
    // The pool and the usages that tied Mill to other objects are gone by now.
    EXPECT_TRUE(editing::destroyObject(*session, *mill)) << "nor here";
}

// What comes on Tuesday at eight isn't there on Monday evening, nor a little earlier where days hold half hours.
TEST_F(Dialogs, AnIntakeIsThereFromItsDateOn) {
    // With nine hours a day, Monday holds the hours 0 to 8 and hour 9 begins on Tuesday at 08:00.
    // With eight and a half, Tuesday at 08:00 lies in the middle of hour 8. It is rounded up to 9,
    // which begins at 08:30; rounding down would bring the goods on Monday at 16:00.
    const std::pair<int, const char*> shownFor[] = {{17 * 60, "05.03.2024 08:00 - INF"},
                                                    {16 * 60 + 30, "05.03.2024 08:30 - INF"}};
    IQXBreak& intake = steel->addBreak();
    for (const auto& [evening, shown] : shownFor) {
        ASSERT_TRUE(countHoursUntil(evening));
        // The bounds are opened again in each round, so the 9 comes from the keys and not from the
        // round before.
        intake.setTime(TIValue(TIInt{0, session->getTime().getIntInf()}));
        withDialog([&] { return runIntakePoint(intake, *session); }, [&](QDialog&) { press("05.03.2024 08:00\r"); });
        EXPECT_EQ(intake.getTime().asIInt().lo, 9);
        withDialog([&] { return runIntake(*steel, *session, false); },
                   [&, shown = shown](QDialog& dialog) {
                       EXPECT_EQ(dialog.findChild<QTreeWidget*>()->topLevelItem(0)->text(0), shown);
                   });
    }
    IQXBreak& delivery = steel->addBreak(); // nothing is known of it
    withDialog([&] { return runIntakePoint(delivery, *session); }, [](QDialog&) { press("05.03.2024 08:00\r"); });
    // With no time known before, the entry becomes a single point, while the intake above kept its
    // open end.
    EXPECT_EQ(session->getTime().timeIntervalText(delivery.getTime(), vkTime, true), "05.03.2024 08:30");
}

// Though a milestone reads as the end of the work before it.
TEST_F(Dialogs, AMilestoneIsNoEarlierThanItsDate) {
    ASSERT_TRUE(countHoursUntil(16 * 60 + 30));
    // A length of 0 makes the job a milestone. Tuesday at 08:00 is again 8.5 working hours after
    // the start, so its earliest start must be 9 and not 8.
    saw->getSlots().getAt(durationSlot)->setValue(TIValue(iint(0)));
    // The 0 puts the focus on the first slot, the start, so the date can be typed without passing
    // the name; -1 elsewhere begins at the name.
    withDialog([&] { return runStructProperties(*saw, *session, nullptr, 0, false); },
               [](QDialog&) { press("05.03.2024 08:00\r"); });
    EXPECT_EQ(saw->getSlots().getAt(startSlot)->getValue().asIInt().lo, 9) << "eight hours and a half are over";
}

TEST_F(Dialogs, ShowWhatASolutionFound) {
    IQXSolution& solution = project->createSolution(false);
    solution.addObject(*saw->getSlots().getAt(startSlot), *new TIValue(iint(4, 6)));
    withDialog([&] { return runStructProperties(*saw, *session, &solution, 0, false); },
               [&](QDialog& dialog) {
                   // The solution holds only the start, so 4 and 6 come from it and the other
                   // fields show what the project says.
                   EXPECT_EQ(shownIn(dialog), (QStringList{"Saw", "4", "6", "0", "INF", "3", ""}));
                   // Field 0 is the name, so field 1 is the lower bound of the start, the slot
                   // asked for.
                   EXPECT_EQ(QApplication::focusWidget(), dialog.findChildren<QLineEdit*>()[1]);
               });
}

TEST_F(Dialogs, UsagesSayWhoUsesWhat) {
    IQXResourceUsage& usage = saw->attachResource(*pool, 2, true, false, nullptr, nullptr);
    usage.setName("Cutting");
    // With true the text names the job that uses the resource, with false what is used. "Possibly"
    // and the amount of 2 belong to the open usage; once a resource is given, the text names it
    // and the pool it was taken from.
    EXPECT_EQ(formatResourceUsage(usage, nullptr, true), "Possibly Cutting in Saw");
    EXPECT_EQ(formatResourceUsage(usage, nullptr, false), "Cutting: 2 from Tools");
    EXPECT_EQ(formatResourceUsage(usage, lathe, true), "Cutting in Saw, choosed from Tools");
    EXPECT_EQ(formatResourceUsage(usage, lathe, false), "Cutting: Lathe, choosed from Tools");
}

// What the commands of the program do around the dialogs.
TEST_F(Dialogs, CommandsUndoWhatIsCancelled) {
    IQXStatement& order = *project->addStatement(idJobOrderCC);
    order.getArgs().getAt(firstJobArg)->setObject(saw);
    order.getArgs().getAt(secondJobArg)->setObject(polish);
    const std::string before = dump();
    // Some of the keys end in \r and are still cancelled: the dialog refuses them, stays open and
    // is then closed without OK. Only input that the dialog accepts is kept.
    const auto cancelled = [](const std::function<void()>& run, const char* keys) {
        withDialog(run, [&](QDialog&) { press(keys); });
    };
    // The commands create the object before its dialog opens, so cancelling has to remove it
    // again. 9 and 3 are reversed bounds and "Length" lacks a type.
    cancelled([&] { editing::addJob(*session); }, "Drill\t9\t3\r");
    cancelled([&] { editing::addVariable(*session); }, "Length\r");
    cancelled([&] { editing::addResourcePool(*session); }, "Others\tLathe ");
    cancelled([&] { editing::addResourceUsage(*session, saw); }, "Lathe\tcut");
    cancelled([&] { editing::editProperties(*session, lathe); }, "Turner\t9\t3\r");
    cancelled([&] { editing::editProperties(*session, machine); }, "Tool\t9\t3\r");
    cancelled([&] { editing::editIntake(*session, *steel); }, "");
    EXPECT_EQ(dump(), before);

    IQXProfile& profile = project->createProfile();
    // The new profile has changed the session, so the flag is cleared first. Then only the dialogs
    // could set it.
    session->SetModified(false);
    for (IQXObject* object : std::initializer_list<IQXObject*>{saw, &order, machine, &profile})
        cancelled([&] { editing::editProperties(*session, object); }, "\r");
    EXPECT_FALSE(session->IsModified()) << "who only looks isn't asked to save";
    IQXStatementClass& rule = project->createConstraintClass();
    const std::pair<IQXObject*, const char*> changes[] = {{&profile, "\t \r"}, // a heuristic
                                                          {&rule.addParameter(ptValue), "\t\tReal\r"},
                                                          {&rule.addParameter(ptObject), "\t\t|\r"}};
    for (const auto& [object, keys] : changes) {
        // Each round starts from a clean flag, or the first change would hide that a later one
        // goes unnoticed.
        session->SetModified(false);
        cancelled([&, object = object] { editing::editProperties(*session, object); }, keys);
        EXPECT_TRUE(session->IsModified()) << "who changes a choice is: " << object->getObjectType();
    }
    // The rule and the profile were made after the first dump and must go before the model can be
    // compared with it.
    project->destroyConstraintClass(rule);
    project->destroyProfile(profile);
    // The end from 8 to 7 is reversed. The new name was typed before it and must not be stored
    // alone.
    cancelled([&] { editing::editProperties(*session, saw); }, "Cut\t\t\t8\t7\r"); // refused
    EXPECT_EQ(dump(), before);
    // The same job with valid bounds shows that an accepted command does keep the name and the
    // start from 2 to 4.
    cancelled([&] { editing::editProperties(*session, saw); }, "Cut\t2\t4\r");
    EXPECT_EQ(nameOf(saw), "Cut");
    EXPECT_EQ(saw->getSlots().getAt(startSlot)->getValue().asIInt().hi, 4);
}

TEST_F(Dialogs, WhatTheModelRefusesIsTakenBack) {
    IQXStatement& order = *project->addStatement(idJobOrderCC);
    const std::string before = dump();
    const auto refused = [&](const std::function<bool()>& run, const char* keys) {
        boxes->said.clear();
        EXPECT_FALSE(withDialog(run, [&](QDialog&) { press(keys); }));
        EXPECT_EQ(boxes->said.size(), 1);
        EXPECT_EQ(dump(), before);
    };
    // The fields are valid by themselves; only the model knows that Mill exists. The dialog must
    // then report failure, say so once and undo what it has already written, here the 5 and below
    // the 7.
    refused([&] { return runStructProperties(*lathe, *session, nullptr, -1, false); }, "Mill\t5\r"); // a taken name
    refused([&] { return runStatementArgs(order, *session, false, false); },
            "Saw\t\t7\t\tSaw\r"); // one job twice
}

TEST_F(Dialogs, OutliveTheMenuBeforeThem) {
    desktop::ChildFrame& frame = *app().getActiveFrame();
    frame.systemMenu()->popup({});
    frame.systemMenu()->close();
    settle();
    // The test means something only if Qt still takes the closed menu for the active window, so
    // this is required and not just expected.
    ASSERT_TRUE(QApplication::activeWindow() == frame.systemMenu()) << "though it has closed";
    const auto closeWindow = [&](const QDialog& dialog) {
        // In Qt a child dies with its parent. A dialog that took the menu for its parent would
        // vanish with this window while it is still in use.
        frame.Destroy();
        settle();
        EXPECT_TRUE(dialog.isVisible());
    };
    withDialog([] { app().Execute(cmdAddJob); }, closeWindow);
}

TEST_F(Dialogs, ChoicesAreFoundByTheirLetters) {
    auto& classes = project->getResourceClasses();
    EXPECT_EQ(withDialog([&] { return runClassChoice("Classes", 25, classes); }, [](QDialog&) { press("Ma\r"); }),
              machine);
    // Leaving without a choice gives no class, so callers must expect a null pointer.
    EXPECT_EQ(withDialog([&] { return runClassChoice("Classes", 25, classes); }, [](QDialog&) {}), nullptr);
    const QStringList kinds = {"Minimize", "Maximize"};
    EXPECT_EQ(withDialog([&] { return runStringChoice("Goals", kinds); }, [](QDialog&) { press("\r"); }), 0);
    // Upper and lower case don't matter, and the second letter counts: "m" alone fits both
    // entries.
    EXPECT_EQ(withDialog([&] { return runStringChoice("Goals", kinds); }, [](QDialog&) { press("ma\r"); }), 1);
}

// By its letter, or by typing on it.
TEST_F(Dialogs, AChoiceLeadsToTheFieldBesideIt) {
    IQXQuantityUsage& usage = saw->attachQuantity(*steel, *steel->getSlots().getAt(1), ctPerTime);
    // Returns the fixed consumption, or 0 if the usage takes its amount from a variable, so a 0
    // also tells that the switch to a value failed.
    const auto edit = [&](const std::function<void()>& user) {
        EXPECT_TRUE(withDialog([&] { return runQuantityUsage(usage, saw, steel, true, *session, nullptr, false); },
                               [&](QDialog&) { user(); }));
        return usage.getType() == qutValue ? usage.getConsumptionValue().asReal() : 0;
    };
    // The usage begins with a variable. Alt+C switches to the fixed value and moves the focus into
    // its field, so the number can follow at once.
    EXPECT_EQ(edit([] {
                  QTest::keyClick(QApplication::focusWidget(), Qt::Key_C, Qt::AltModifier);
                  press("2.5\r");
              }),
              2.5);
    // Here the tab stops on the choice itself. The digit typed there must go on into the field
    // beside it, where it replaces the 2.5.
    EXPECT_EQ(edit([] { press("Steel\t7\r"); }), 7);
    edit([] {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_V, Qt::AltModifier);
        press("|\r"); // the next variable, not the next choice
    });
    EXPECT_EQ(usage.getType(), qutVariable);
}

// A usage and a goal may name what the lists don't offer: a file or a text brought it.
TEST_F(Dialogs, WhatIsChosenStaysPossible) {
    // The usage and the goal are given slots directly, past the dialogs and their lists.
    IQXQuantityUsage& usage = saw->attachQuantity(*steel, *steel->getSlots().getAt(1), ctPerTime);
    IQXStatement& goal = project->createProfile().addStatement(*project->findStatementClass(idMinimizeGC));
    goal.getArgs().getAt(0)->setObject(workers->getSlots().getAt(0));
    const std::string before = dump();
    EXPECT_TRUE(withDialog([&] { return runQuantityUsage(usage, saw, steel, true, *session, nullptr, false); },
                           [](QDialog& dialog) {
                               // The dialog has to add the present choice to its list. Otherwise
                               // the box would show another entry or none, and a plain OK would
                               // replace what the user never touched.
                               EXPECT_TRUE(shownIn(dialog).contains("Steel.Quantity"));
                               press("\r");
                           }));
    EXPECT_TRUE(withDialog([&] { return runStatementArgs(goal, *session, true, false); },
                           [](QDialog& dialog) {
                               EXPECT_EQ(shownIn(dialog), QStringList("Workers.Capacity"));
                               press("\r");
                           }));
    // Both dialogs were confirmed and not cancelled, so equal dumps show that the unusual choices
    // were written back unchanged.
    EXPECT_EQ(dump(), before);
}
