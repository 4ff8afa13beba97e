/*
 * Asks for one entry of a calendar, be it a working interval, a holiday or an exception date, and
 * runs the list of working hours. Each dialog fills its fields from the entry it is given, checks
 * them in OnOK and writes the entry back after the last check, so a cancelled or refused dialog
 * leaves it as it was. The checks count on Refuse not returning, since the statements after it
 * take the input as valid. The hours list opens the interval dialog and merges the result into its
 * hours, and the exception dialog uses that list on a copy.
 */
#include "scheduler/ui/calendar/entryDialogs.h"

#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/CScrollDialog.h"
#include "scheduler/ui/dialogs/DateField.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLocale>
#include <QRadioButton>
#include <QVBoxLayout>

#include <algorithm>

namespace {

class QXUITimeEditorDlg : public CScrollDialog {
public:
    explicit QXUITimeEditorDlg(QXUITimeInterval& edited)
        : CScrollDialog(QStringLiteral("Time Interval")),
          edited_(edited),
          from_(makeEdit(edited.from)),
          to_(makeEdit(edited.to)) {
        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("&From"), from_);
        form->addRow(QStringLiteral("&To "), to_);
        from_->setFocus();
    }

protected:
    void OnOK() override {
        QXUITimeInterval chosen{minutesOf(from_->read().time()), minutesOf(to_->read().time())};
        // Has to come before the comparison: 22:00 to 00:00 is 1320 to 0 and would be refused as
        // reversed. From 00:00 to 00:00 is left alone and ends up as an empty interval, with the
        // hint about a whole day.
        if (chosen.to == 0 && chosen.from > 0) chosen.to = lastMinute; // midnight, as people write it
        if (chosen.from > chosen.to)
            Refuse(from_, desktop::GetText(txReversedBounds) +
                              QStringLiteral("\nWork past midnight takes two intervals: until 23:59 and from 00:00."));
        const QString allDay = chosen.from == 0 ? QStringLiteral("\nA whole day lasts until 23:59.") : QString();
        if (chosen.from == chosen.to) Refuse(to_, desktop::GetText(txEmptyInterval) + allDay);
        edited_ = {chosen.from, endOfWork(chosen.to)};
    }

private:
    static DateField* makeEdit(int minutes) {
        // The field holds a date with a time, but just the time is shown and read back, so any day
        // would do.
        return new DateField(plainDate({2000, 1, 1}, timeOfDay(minutes)), QStringLiteral("HH:mm"));
    }
    static int minutesOf(const QTime& time) { return time.hour() * 60 + time.minute(); }

    QXUITimeInterval& edited_;
    DateField *from_, *to_;
};

class QXUIHolidayEditorDlg : public CScrollDialog {
public:
    QXUIHolidayEditorDlg(QXUIHoliday& edited, const std::function<bool(const QDate&)>& isTaken)
        : CScrollDialog(QStringLiteral("Holiday Properties")),
          edited_(edited),
          isTaken_(isTaken),
          name_(new QLineEdit(edited.name)),
          date_(new DateField(plainDate(edited.date), monthDayFormat())) {
        name_->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("&Description"), name_);
        form->addRow(QStringLiteral("D&ate"), date_);
        name_->setFocus();
    }

protected:
    void OnOK() override {
        const QDate date = date_->read().date();
        // The entry being edited does not count as taken, so its date can stay while the
        // description changes.
        if (isTaken_(date)) Refuse(date_, desktop::GetText(txHolidayTaken));
        edited_ = {name_->text(), date};
    }

private:
    QXUIHoliday& edited_;
    // Refers to the caller's function, which lives as long as the call that runs the dialog.
    const std::function<bool(const QDate&)>& isTaken_;
    QLineEdit* name_;
    DateField* date_;
};

// A day that differs from the rule: off, working, or with hours of its own.
class QXUIExceptionDateDlg : public CScrollDialog {
public:
    QXUIExceptionDateDlg(QXUIExceptionDate& edited, const QXUICalendar& calendar,
                         const std::function<bool(const QDate&)>& isTaken)
        : CScrollDialog(QStringLiteral("Exception Date Properties")),
          edited_(edited),
          calendar_(calendar),
          isTaken_(isTaken),
          hours_(edited.hours),
          date_(new DateField(plainDate(edited.date), QLocale().dateFormat(QLocale::LongFormat))),
          working_(new QCheckBox(QStringLiteral("&Working Day"))),
          standard_(new QRadioButton(QStringLiteral("&Standard schedule"))),
          changed_(new QRadioButton(QStringLiteral("&Changed schedule"))),
          list_(new HoursList(hours_, [] {})) {
        // The boxes are set before anything is connected, so enable() is called once by hand below
        // to match them.
        working_->setChecked(edited.working);
        list_->giveLetters();
        (hours_.empty() ? standard_ : changed_)->setChecked(true);

        auto* schedule = new QGroupBox(QStringLiteral("Working Hours"));
        auto* rows = new QVBoxLayout(schedule);
        rows->addWidget(standard_);
        rows->addWidget(changed_);
        rows->addWidget(list_);
        // A day off disables the whole group, and the standard schedule just the list.
        const auto enable = [this, schedule] {
            schedule->setEnabled(working_->isChecked());
            list_->setEnabled(changed_->isChecked());
        };
        enable();
        connect(working_, &QCheckBox::toggled, this, enable);
        // The two radio buttons exclude each other, so choosing the standard schedule toggles this
        // one as well and a single connection is enough.
        connect(changed_, &QRadioButton::toggled, this, enable);

        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("&Date"), date_);
        form->addRow(QString(), working_);
        form->addRow(schedule);
        date_->setFocus();
    }

protected:
    void OnOK() override {
        QXUIExceptionDate chosen;
        chosen.date = date_->read().date();
        chosen.working = working_->isChecked();
        if (changed_->isChecked()) chosen.hours = hours_;
        // The answer that holds without the exception, against which the choice is measured. A
        // free Sunday becomes WorkingDay; a regular Monday becomes OwnHours if it is worked and
        // DayOff if not.
        const bool isRegular = calendar_.isWorkingDay(chosen.date, false);
        chosen.kind = !isRegular       ? QXUIExceptionDate::WorkingDay
                      : chosen.working ? QXUIExceptionDate::OwnHours
                                       : QXUIExceptionDate::DayOff;
        // An empty list, or one equal to the calendar's hours, changes nothing about a regular day
        // and does not count as hours of its own.
        const bool hasOwnHours = !chosen.hours.empty() && chosen.hours != calendar_.workingHours;
        // Refuses what makes no difference: a regular day worked at the usual hours, or a free day
        // marked as off. A free day that is to be worked passes with standard hours too. This also
        // catches the free day off that the lines above have labelled WorkingDay.
        if (chosen.working ? isRegular && !hasOwnHours : !isRegular)
            Refuse(working_, desktop::GetText(txNoException) +
                                 QStringLiteral("\nWithout it the calendar says the same about this day."));
        if (isTaken_(chosen.date)) Refuse(date_, desktop::GetText(txExceptionTaken));
        edited_ = std::move(chosen);
    }

private:
    QXUIExceptionDate& edited_;
    const QXUICalendar& calendar_;
    const std::function<bool(const QDate&)>& isTaken_;
    // A copy, so that edits in the list are lost on cancelling. It must be declared before list_,
    // which is constructed with a reference to it.
    WorkingHours hours_;
    DateField* date_;
    QCheckBox* working_;
    QRadioButton *standard_, *changed_;
    HoursList* list_;
};

} // namespace

// True means that the dialog was accepted and edited holds the new value; otherwise edited is
// untouched.
bool runTimeInterval(QXUITimeInterval& edited) { return QXUITimeEditorDlg(edited).exec() == QDialog::Accepted; }

bool runHoliday(QXUIHoliday& edited, const std::function<bool(const QDate&)>& isTaken) {
    return QXUIHolidayEditorDlg(edited, isTaken).exec() == QDialog::Accepted;
}

bool runException(QXUIExceptionDate& edited, const QXUICalendar& calendar,
                  const std::function<bool(const QDate&)>& isTaken) {
    return QXUIExceptionDateDlg(edited, calendar, isTaken).exec() == QDialog::Accepted;
}

QString monthDayFormat() {
    // The weekday goes first, as its letters would be taken for the day: "dddd, MMMM d, yyyy"
    // would seem to begin with the day, but without "dddd" the M comes first and the result is
    // "MMMM d".
    const QString full = QLocale().dateFormat(QLocale::LongFormat).remove(QStringLiteral("dddd"));
    const bool dayFirst = full.indexOf(QLatin1Char('d')) < full.indexOf(QLatin1Char('M'));
    return dayFirst ? QStringLiteral("d MMMM") : QStringLiteral("MMMM d");
}

QString monthDayText(const QDate& date) { return QLocale().toString(date, monthDayFormat()); }

HoursList::HoursList(WorkingHours& hours, std::function<void()> changed)
    : EntryList({desktop::GetText(txFrom), desktop::GetText(txTo)}), hours_(hours), changed_(std::move(changed)) {
    fill(-1);
}

void HoursList::onAdd() {
    QXUITimeInterval made;
    if (runTimeInterval(made)) put(made);
}

void HoursList::onRemove(int row) {
    hours_.erase(hours_.begin() + row);
    // Keeps the selection at the same place or moves it to the new last row; an emptied list gives
    // -1.
    fill(std::min(row, int(hours_.size()) - 1));
    changed_();
}

void HoursList::onEdit(int row) {
    QXUITimeInterval edited = hours_[std::size_t(row)];
    // An interval accepted without a change ends here too, so the calendar is not reported as
    // changed.
    if (!runTimeInterval(edited) || edited == hours_[std::size_t(row)]) return;
    // The old interval must go before the new one is merged in. Otherwise 08:00 to 12:00,
    // shortened to 11:00, would grow together with its former self.
    hours_.erase(hours_.begin() + row);
    put(edited);
}

// It may have grown together with its neighbours; the one that holds it is selected.
void HoursList::put(const QXUITimeInterval& interval) {
    addWorkingHours(hours_, interval);
    // The position can't be known beforehand, since merging may have removed rows, so the interval
    // is looked up by what it touches.
    const auto holder = std::find_if(hours_.begin(), hours_.end(),
                                     [&](const QXUITimeInterval& each) { return each.touches(interval); });
    fill(int(holder - hours_.begin()));
    changed_();
}

void HoursList::fill(int selected) {
    std::vector<Row> rows;
    for (const QXUITimeInterval& each : hours_) rows.push_back({{timeOfDayText(each.from), timeOfDayText(each.to)}});
    setRows(rows, selected);
}
