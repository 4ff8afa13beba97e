// What holds for every field of every dialog: the wheel passes over it, Tab and Enter leave it as it is, and what it
// refuses comes back marked.

#include "scheduler/ui/dialogs/fields.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/calendar/entryDialogs.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/tests/support/DialogUser.h"
#include "scheduler/ui/tests/support/Workshop.h"

#include <QClipboard>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QWheelEvent>
#include <QWindow>
#include <qtestspontaneevent.h>

#include <set>

namespace {

// Runs the same checks over a table of dialogs, then tests the date field, the object box and the
// check list on their own. Fields::SetUp prepares a calendar and some values, and all() adds the
// remaining objects and returns one entry per dialog, whose run opens it and tells whether it was
// accepted. The tests pass run to withDialog together with what the user does in the open dialog,
// and open the dialog anew for each further Tab until a button is reached. Comparing dump() before
// and after shows whether the model was touched.
struct Dialog {
    const char* name;
    std::function<bool()> run;
};

// The members are what some of the dialogs edit in place. They live here because the entries from
// all() refer to them each time a dialog is opened, long after all() has returned.
class Fields : public Workshop {
protected:
    void SetUp() override {
        // Must come first: it provides the session and the objects that the lines below fill.
        Workshop::SetUp();
        calendar.workingDays = {true, true, true, true, true, false, false};
        // In minutes of the day: 480 to 1020, which is 8:00 to 17:00.
        calendar.workingHours = {{8 * 60, 17 * 60}};
        // The calendar is stored before the session is told to use it, because the usage names it
        // by its file.
        ASSERT_TRUE(calendar.OnSaveDocument(file("office.cld")));
        usage = {true, file("office.cld"), plainDate({2024, 3, 4}), tuHour, 5};
        ASSERT_TRUE(session->setCalendarUsage(usage));
        saw->getSlots().getAt(startSlot)->setValue(TIValue(iint(3, 9)));
        // Six decimals, so that a field which rounds what it shows would change the value on
        // Enter, and the dump would differ.
        lathe->getSlots().getAt(0)->setValue(TIValue(ireal(0.123456, 7)));
    }
    std::vector<Dialog> all();

    QXUICalendar calendar;
    CalendarUsage usage;
    QXUITimeInterval hours{8 * 60, 17 * 60};
    QXUIHoliday holiday{"New Year", {2004, 1, 1}};
    QXUIExceptionDate exception{{2024, 3, 4}, QXUIExceptionDate::DayOff, false, {}};
    TimeUnit major = tuDay, minor = tuHour;
    int absolute = 3, relative = -1;
};

// Each call adds another rule, profile, pair of statements and set of usages to the project. So a
// test calls it once, and takes its first dump only afterwards.
std::vector<Dialog> Fields::all() {
    IQXStatementClass& rule = project->createConstraintClass();
    IQXParameter& limit = rule.addParameter(ptValue);
    IQXProfile& profile = project->createProfile();
    IQXStatement& order = *project->addStatement(idJobOrderCC);
    order.getArgs().getAt(firstJobArg)->setObject(saw);
    order.getArgs().getAt(secondJobArg)->setObject(polish);
    IQXStatement& goal = profile.addStatement(*project->findStatementClass(idMinimizeGC));
    goal.getArgs().getAt(0)->setObject(saw->getSlots().getAt(finishSlot));
    IQXBreak& intake = steel->addBreak();
    // The attach methods return const references, while the usage dialogs need objects they can
    // change.
    auto& machineUsage = const_cast<IQXResourceUsage&>(saw->attachResource(*lathe, true, nullptr, nullptr));
    auto& poolUsage = const_cast<IQXResourceUsage&>(saw->attachResource(*pool, 1, true, false, nullptr, nullptr));
    auto& workerUsage = const_cast<IQXDiscreteUsage&>(saw->attachDiscrete(*workers, TIValue(iint(1, 2))));
    auto& steelUsage = const_cast<IQXQuantityUsage&>(saw->attachQuantity(*steel, *volume, ctPerTime));
    // Being static, it can be used in the entries without a capture and is still there when they
    // run.
    static const auto isFree = [](const QDate&) { return false; };
    // The entries capture references such as rule by reference. That binds them to the objects in
    // the project, not to this function's locals, so they stay valid as long as those objects do.
    return {
        {"job", [=, this] { return runStructProperties(*saw, *session, nullptr, -1, false); }},
        {"resource", [=, this] { return runStructProperties(*lathe, *session, nullptr, -1, false); }},
        {"class", [=, this] { return runClassProperties(*machine, *session, false); }},
        {"rule", [&rule, this] { return runStatementClassProperties(rule, *session, false); }},
        {"parameter", [&limit, this] { return runParameterProperties(limit, *project, false); }},
        {"parameter value", [&limit, this] { return runParameterValue(limit, *session, false); }},
        {"variable", [this] { return runVariableProperties("Variable", *volume, *project, false, false); }},
        {"variable value", [this] { return runVariableValue(*volume, *session, nullptr, false); }},
        {"order", [&order, this] { return runStatementArgs(order, *session, false, false); }},
        {"goal", [&goal, this] { return runStatementArgs(goal, *session, true, false); }},
        {"pool", [this] { return runPoolProperties(*pool, *project, false); }},
        {"nested jobs", [this] { return runNestedJobs(*saw, *project, false); }},
        {"profile", [&profile] { return runProfileProperties(profile, false); }},
        {"resource usage",
         [&machineUsage, this] { return runResourceUsage(machineUsage, saw, lathe, true, *session, nullptr, false); }},
        {"pool usage",
         [&poolUsage, this] { return runResourceUsage(poolUsage, saw, pool, true, *session, nullptr, false); }},
        {"discrete usage",
         [&workerUsage, this] { return runDiscreteUsage(workerUsage, saw, workers, true, *session, nullptr, false); }},
        {"consumption",
         [&steelUsage, this] { return runQuantityUsage(steelUsage, saw, steel, true, *session, nullptr, false); }},
        {"intake point", [&intake, this] { return runIntakePoint(intake, *session); }},
        {"precision", [this] { return runPrecision(absolute, relative); }},
        {"calendar usage", [this] { return runCalendarUsage(usage); }},
        {"timescale", [this] { return runTimescale(tuHour, major, minor); }},
        {"interval", [this] { return runTimeInterval(hours); }},
        {"holiday", [this] { return runHoliday(holiday, isFree); }},
        {"exception", [this] { return runException(exception, calendar, isFree); }},
    };
}

// From the window system, with the pointer over the middle of the widget.
void turnWheel(QWidget& widget) {
    const QPoint place = widget.mapTo(widget.window(), widget.rect().center());
    // An angle of -120 is one notch of an ordinary wheel, turned towards the user.
    QWheelEvent wheel(place, widget.window()->mapToGlobal(place), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                      Qt::NoScrollPhase, false);
    // Marks the event as coming from the window system. It is then handed to notify directly,
    // because sendEvent would take the mark away again.
    QSpontaneKeyEvent::setSpontaneous(&wheel);
    // The window gets the event, not the widget, so Qt itself looks for what lies under the
    // pointer and passes on what that ignores.
    qApp->notify(widget.window()->windowHandle(), &wheel);
}

// Something that is filled or marked; of radio buttons the chosen one stands for all.
bool isField(const QWidget& widget) {
    // A widget with a focus proxy never has the focus itself. This leaves out the editor inside a
    // spin box, for which the box counts.
    if (!widget.isVisible() || !widget.isEnabled() || widget.focusProxy()) return false;
    return qobject_cast<const QLineEdit*>(&widget) || qobject_cast<const QAbstractSpinBox*>(&widget) ||
           qobject_cast<const QComboBox*>(&widget) || qobject_cast<const QCheckBox*>(&widget);
}

// Behind the last field
bool isButton(const QWidget* widget) { return qobject_cast<const QDialogButtonBox*>(widget->parentWidget()); }

} // namespace

TEST_F(Fields, AreLeftAloneByWheelTabAndEnter) {
    for (const Dialog& each : all()) {
        SCOPED_TRACE(each.name);
        // Taken inside the loop, after all() has made its additions, so only the dialogs can cause
        // a difference.
        const std::string before = dump();
        withDialog(each.run, [&](QDialog& dialog) {
            const QStringList shown = shownIn(dialog);
            const QWidget* focused = QApplication::focusWidget();
            for (auto* field : dialog.findChildren<QWidget*>()) {
                // The focused field is spared below, since a wheel over the field in use may well
                // change it.
                const bool hasValue = qobject_cast<QAbstractSpinBox*>(field) || qobject_cast<QComboBox*>(field);
                if (hasValue && field->isVisible() && field != focused) turnWheel(*field);
            }
            QTest::keyClick(QApplication::focusWidget(), '7', Qt::AltModifier); // nothing answers to it
            EXPECT_EQ(shownIn(dialog).join('|').toStdString(), shown.join('|').toStdString());
            EXPECT_EQ(QApplication::focusWidget(), focused);

            // Tab is pressed until the focus comes back to a widget seen before. By then the set
            // holds what Tab can reach.
            std::set<const QWidget*> reached;
            while (reached.insert(QApplication::focusWidget()).second) press("\t");
            for (const auto* field : dialog.findChildren<QWidget*>())
                if (isField(*field)) {
                    EXPECT_FALSE(field->objectName().isEmpty()) << "nothing to find it by";
                    EXPECT_TRUE(reached.contains(field)) << field->metaObject()->className();
                }
        });
        // Enter is OK in each field that Tab leads to, and presses a button.
        for (int tabs = 0, left = 1; left; ++tabs) {
            // Ends the test if Tab never leads to the buttons, which would otherwise keep the loop
            // going.
            ASSERT_LT(tabs, 40);
            bool isPressed = false;
            const bool accepted = withDialog(each.run, [&](QDialog& dialog) {
                press(QString(tabs, '\t'));
                left = !isButton(QApplication::focusWidget());
                if (auto* button = qobject_cast<QPushButton*>(QApplication::focusWidget())) {
                    // A button among the fields loses what it normally does and only sets the
                    // flag. Otherwise Enter could open a further dialog here.
                    QObject::disconnect(button, &QPushButton::clicked, nullptr, nullptr);
                    QObject::connect(button, &QPushButton::clicked, &dialog, [&] { isPressed = true; });
                }
                if (left) press("\r");
            });
            // Before the buttons, Enter must do exactly one of two things: accept the dialog or
            // press the focused button. In the last round neither may happen.
            EXPECT_EQ(accepted || isPressed, left != 0) << tabs;
            EXPECT_FALSE(accepted && isPressed) << tabs;
        }
        // Holds for the accepted rounds too: OK without a change writes back the very same values.
        EXPECT_EQ(dump(), before);
        EXPECT_TRUE(boxes->said.isEmpty()) << boxes->said.join('|').toStdString();
    }
}

// Whoever types on replaces what was refused, whatever kind of field it is.
TEST_F(Fields, ComeBackMarkedWhenTheyRefuse) {
    int refusals = 0;
    for (const Dialog& each : all()) {
        SCOPED_TRACE(each.name);
        for (int tabs = 0, left = 1; left; ++tabs) {
            SCOPED_TRACE(tabs);
            withDialog(each.run, [&](QDialog& dialog) {
                press(QString(tabs, '\t'));
                QWidget* field = QApplication::focusWidget();
                // Set before the returns below, so the loop still goes on or ends properly when a
                // field is skipped.
                left = !isButton(field);
                auto* line = qobject_cast<QLineEdit*>(field);
                // A spin box has the focus itself, but its text is in the line edit inside it.
                if (auto* number = qobject_cast<QAbstractSpinBox*>(field)) line = number->findChild<QLineEdit*>();
                // Check boxes and the like have no text to refuse, and a read-only one can't be
                // typed into.
                if (!line || line->isReadOnly()) return;
                line->selectAll();
                press(dynamic_cast<NameField*>(field) ? "~" : "1x2");
                // Forgets earlier messages, so that what is there after Enter was said about this
                // field.
                boxes->said.clear();
                press("\r");
                if (boxes->said.isEmpty()) return; // a text may be anything
                ++refusals;
                ASSERT_TRUE(dialog.isVisible());
                EXPECT_EQ(boxes->said.size(), 1);
                EXPECT_EQ(QApplication::focusWidget(), field);
                // If the refused text weren't selected, the 7 would be added to it, giving for
                // instance 1x27.
                press("7");
                EXPECT_EQ(line->text(), "7");
            });
        }
    }
    // The test would prove nothing if fields accepted whatever is typed, so a good number of
    // refusals is demanded.
    EXPECT_GT(refusals, 30);
}

TEST_F(Fields, TakeDatesInAnyUsualForm) {
    // Parts that the pattern doesn't show are taken from here: the time 8:00 for a pattern with
    // only a date, the day for one with only a time.
    const QDateTime given = plainDate({2024, 3, 4}, {8, 0});
    const QString dated = "dd.MM.yyyy HH:mm", named = "dddd, d MMMM yyyy", american = "MM/dd/yyyy";
    // An empty result means refused. The pattern settles the order: 5/6/2025 is 5 June where the
    // day comes first, and 06/05/2025 is the same day in the American form. Without a year, 5.6.
    // is refused if the pattern shows one, while 29 February under "d MMMM" takes 2024 from the
    // given date and so exists. Where '00' is fixed text in the pattern, 10:00 passes and 10:30
    // doesn't.
    const std::tuple<QString, const char*, QDateTime> cases[] = {
        {dated, "05.06.2025 10:30", plainDate({2025, 6, 5}, {10, 30})},
        {dated, "5.6.25 9", plainDate({2025, 6, 5}, {9, 0})},
        {dated, "5/6/2025", plainDate({2025, 6, 5})},
        {dated, "2025-06-05 10:30", plainDate({2025, 6, 5}, {10, 30})},
        {dated, "5 June 2025", plainDate({2025, 6, 5})},
        {dated, "٥.٦.٢٠٢٥", plainDate({2025, 6, 5})},
        {dated, "30.02.2025", {}},
        {dated, "5.6.", {}},
        {dated, "soon", {}},
        {dated, "5.6.2025 10:30 11", {}},
        {dated, "5.6.2025 25:00", {}},
        {named, "Thursday, 5 June 2025", plainDate({2025, 6, 5}, {8, 0})},
        {named, "5.6.2025", plainDate({2025, 6, 5}, {8, 0})},
        {american, "06/05/2025", plainDate({2025, 6, 5}, {8, 0})},
        {"HH:mm", "9:05", plainDate({2024, 3, 4}, {9, 5})},
        {"HH:mm", "17", plainDate({2024, 3, 4}, {17, 0})},
        {"HH:mm", "5:30 pm", plainDate({2024, 3, 4}, {17, 30})},
        {"HH:mm", "5:30p", plainDate({2024, 3, 4}, {17, 30})},
        {"HH:mm", "5:30 p. m.", plainDate({2024, 3, 4}, {17, 30})},
        {"HH:mm", "12 a.m.", plainDate({2024, 3, 4}, {0, 0})},
        {"dd.MM.yyyy HH:'00'", "05.06.2025 10:00", plainDate({2025, 6, 5}, {10, 0})},
        {"dd.MM.yyyy HH:'00'", "05.06.2025 10:30", {}},
        {"d MMMM", "29 February", plainDate({2024, 2, 29}, {8, 0})},
        {dated, "Thu 5th of June 2025 at 17h", plainDate({2025, 6, 5}, {17, 0})},
        {dated, "2025-06-05T10:30", plainDate({2025, 6, 5}, {10, 30})},
        {dated, "am 5.6.2025 um 17 Uhr", plainDate({2025, 6, 5}, {17, 0})},
        {dated, "5.6.2025 10h30min", plainDate({2025, 6, 5}, {10, 30})},
        {dated, "05.06.2025 1O:30", {}},
        {dated, "05.06.2025 10:30x", {}},
        {"HH:mm", "IO:00", {}},
        {dated, "5 Jule 2025", {}},
    };
    // A refusal becomes an invalid QDateTime, which equals the empty ones in the table.
    for (const auto& [pattern, typed, wanted] : cases)
        EXPECT_EQ(DateField(given, pattern).parse(typed).value_or(QDateTime()), wanted) << typed;
}

// Languages put words between the parts of a date, join them, use digits of their own, or have months of two words.
TEST_F(Fields, DatesAreReadAndChangedInEveryLanguage) {
    // A copy of the default locale, to be put back at the end, since setDefault holds for the
    // whole program.
    const QLocale before;
    for (const char* name :
         {"en_US", "de_DE", "es_ES", "pt_BR", "ca_ES", "ru_RU", "he_IL", "ar_EG", "th_TH", "ja_JP", "zh_CN", "vi_VN"}) {
        SCOPED_TRACE(name);
        const QLocale locale(name);
        QLocale::setDefault(locale);
        for (const QString& pattern : {locale.dateFormat(QLocale::LongFormat), monthDayFormat()}) {
            // The 14th can't be mistaken for a month and exists in every month. From 31 March, one
            // month up would give 30 April, and one down again 30 March, not the start.
            const QDateTime given = plainDate({2024, 3, 14});
            DateField field(given, pattern);
            EXPECT_EQ(field.parse(field.text()), given);
            // From the first part to the last, each is changed once.
            std::set<QDateTime> changed;
            QTest::keyClick(&field, Qt::Key_Home);
            // Down undoes Up before Right moves on, so each part is changed from the same date.
            // The results go into a set because languages order the parts differently.
            for (int i = 0; i < 3; ++i) {
                QTest::keyClick(&field, Qt::Key_Up);
                changed.insert(field.read());
                QTest::keyClick(&field, Qt::Key_Down);
                QTest::keyClick(&field, Qt::Key_Right);
            }
            // Only day and month are demanded, in whichever order they came.
            EXPECT_TRUE(changed.contains(given.addDays(1)) && changed.contains(given.addMonths(1)));
            EXPECT_EQ(field.read(), given);
        }
    }
    QLocale::setDefault(before);
}

TEST_F(Fields, TimesOfAJobDifferHoweverLongItsNameIs) {
    // Ninety wide letters don't fit into the box, so the text has to be shortened somewhere.
    saw->setName(dstring(std::string(90, 'w').c_str()));
    ObjectBox box;
    // Draws the same box with another slot chosen. Comparing pictures tests what can be seen: if
    // the end of the text were cut off, start and finish would look alike.
    const auto picture = [&](int slot) {
        ObjectEntries entries;
        addVariables(entries, *project, false, true, std::nullopt);
        box.setEntries(entries, saw->getSlots().getAt(slot));
        return box.grab().toImage();
    };
    EXPECT_NE(picture(startSlot), picture(finishSlot));
}

TEST_F(Fields, LongListsShowMoreAtOnce) {
    const auto height = [](int count) {
        ObjectEntries entries;
        for (int i = 0; i < count; ++i) entries.push_back({nullptr, QString::number(i), ikJob, false});
        return CheckList(std::move(entries), false).sizeHint().height();
    };
    // Fifteen rows must fit without scrolling, each at least as high as a line of text.
    EXPECT_GT(height(15), 15 * QFontMetrics(QApplication::font()).height());
    // The height has stopped growing by 20 entries at the latest.
    EXPECT_EQ(height(300), height(20)) << "the others are scrolled to";
}

// What was clicked is replaced; separators and full numbers lead on.
TEST_F(Fields, ReplaceThePartOfADateThatWasClicked) {
    DateField field(plainDate({2024, 3, 4}, {8, 0}), "dd.MM.yyyy HH:mm");
    field.resize(400, 30);
    field.show();
    // The keys and clicks below rely on the focus, which needs an active window.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&field));
    QLineEdit& line = *field.findChild<QLineEdit*>();
    // The width of the text before the position, plus a few pixels, lands on the character there.
    // In "04.03.2024 08:00" position 4 is the 3 of the month; 8 is in the year and 12 in the hour.
    const auto click = [&](int position) {
        const int x = line.fontMetrics().horizontalAdvance(line.text().left(position)) + 4;
        QTest::mouseClick(&line, Qt::LeftButton, {}, {x, line.height() / 2});
    };
    const auto type = [&](const char* keys) {
        QTest::keyClicks(&field, keys);
        return field.text().toStdString();
    };
    // From here on each step starts from the text that the one before has left in the field.
    click(4);
    EXPECT_EQ(line.selectedText(), "03");
    // Two digits fill the month, so the selection moves on and the next digits go to the year
    // without another click.
    EXPECT_EQ(type("12"), "04.12.2024 08:00");
    EXPECT_EQ(type("2025"), "04.12.2025 08:00") << "on to the year";
    click(12);
    // A single 9 may still get a second digit, so the field stays in the hour and leaves the text
    // as typed; the colon then leads on to the minutes.
    EXPECT_EQ(type("9"), "04.12.2025 9:00");
    EXPECT_EQ(type(":45"), "04.12.2025 9:45");
    QTest::keyClick(&field, Qt::Key_Home);
    EXPECT_EQ(type("5.6.2026 07:30"), "5.6.2026 07:30");
    EXPECT_EQ(field.read(), plainDate({2026, 6, 5}, {7, 30}));

    DateField named(plainDate({2024, 3, 4}), "dddd, d MMMM yyyy");
    QTest::keyClick(&named, Qt::Key_Home);
    QTest::keyClicks(&named, "5.6.2026");
    // The pattern has the month as a word, but a complete date in digits is understood all the
    // same.
    EXPECT_EQ(named.read(), plainDate({2026, 6, 5}));
    DateField other(plainDate({2024, 3, 4}), "dddd, d MMMM yyyy");
    QTest::keyClick(&other, Qt::Key_Home);
    QTest::keyClicks(&other, "12");
    // The weekday isn't typed: it follows the day, from Monday the 4th to Tuesday the 12th.
    EXPECT_EQ(other.text(), "Tuesday, 12 March 2024");

    QTest::keyClick(&field, Qt::Key_Home);
    QTest::keyClick(&field, Qt::Key_Up);
    // Up rewrites the text in the full pattern, so the 5.6. typed before is now padded with zeros.
    EXPECT_EQ(field.text(), "06.06.2026 07:30");
    QApplication::clipboard()->setText("2027-01-02 03:04");
    QTest::keyClick(&field, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(field.text(), "02.01.2027 03:04");
    QTest::keyClick(&field, Qt::Key_Home);
    // Four digits at the start are taken as the year although the pattern begins with the day. The
    // time wasn't typed and stays.
    EXPECT_EQ(type("2028-03-04"), "04.03.2028 03:04") << "the year first, part by part";
    EXPECT_EQ(type(" 16:45"), "04.03.2028 16:45");
    click(8);
    EXPECT_EQ(type("2027 10:30"), "04.03.2027 10:30") << "a year and a time";
    QTest::keyClick(&field, Qt::Key_Home);
    type("2029");
    // Pressing Shift alone must not end the entry, or the slash after it would no longer continue
    // the date begun with 2029.
    QTest::keyClick(&field, Qt::Key_Shift); // leads to the separator on some keyboards
    EXPECT_EQ(type("/05/06"), "06.05.2029 10:30");
    QTest::keyClick(&field, Qt::Key_Home);
    type("5.6.2027 5 pm");
    EXPECT_EQ(field.read(), plainDate({2027, 6, 5}, {17, 0})) << field.text().toStdString();
}
