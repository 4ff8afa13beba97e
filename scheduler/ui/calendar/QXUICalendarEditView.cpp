/*
 * Shows a calendar document as one scrolling form and writes each edit straight into it. The form
 * is built from the document in OnUpdate, with boxes for the days and lists for hours, holidays
 * and exceptions. Each list holds a reference to a vector of the calendar and a callback; it
 * changes the vector first and then calls back, whereupon the view marks the document as modified
 * and tells the other views. Holidays and exceptions share one list template that keeps them
 * sorted by date and leaves the dialog and the row text to the derived class.
 */
#include "scheduler/ui/calendar/QXUICalendarEditView.h"

#include "scheduler/ui/calendar/entryDialogs.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/CScrollDialog.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLocale>
#include <QScrollArea>

#include <algorithm>

namespace {

// The entries of a calendar that have a date, sorted by it, with one entry a date.
template <class Entry>
class DateList : public EntryList {
public:
    // The list is not filled here, because describe() is still pure virtual while this constructor
    // runs. Each derived class calls fill(-1) in its own constructor instead.
    DateList(std::vector<Entry>& entries, std::function<void()> changed)
        : EntryList({desktop::GetText(txDate), desktop::GetText(txDescription)}),
          entries_(entries),
          changed_(std::move(changed)) {}

protected:
    virtual Entry makeEntry() const = 0;
    using IsTaken = std::function<bool(const QDate&)>;
    // Lets the user edit the entry and returns whether it was accepted. The dialog asks isTaken
    // whether another entry has the date already.
    virtual bool run(Entry& edited, const IsTaken& isTaken) const = 0;
    virtual Row describe(const Entry& entry) const = 0;

    void onAdd() override {
        Entry made = makeEntry();
        // No index equals -1, so a new entry is checked against all that are there.
        if (run(made, isTakenBeside(-1))) put(made);
    }
    void onRemove(int row) override {
        entries_.erase(entries_.begin() + row);
        // Selects the entry that moved into the gap, or else the new last one: removing row 2 of
        // three selects row 1, and removing the only row gives -1.
        fill(std::min(row, int(entries_.size()) - 1));
        changed_();
    }
    void onEdit(int row) override {
        // A copy is edited, so cancelling leaves the list as it is. The old entry is taken out
        // before put, because a new date may belong elsewhere in the order, and put then calls
        // changed_ once for both steps.
        Entry edited = entries_[std::size_t(row)];
        if (!run(edited, isTakenBeside(row))) return;
        entries_.erase(entries_.begin() + row);
        put(edited);
    }
    void fill(int selected) {
        std::vector<Row> rows;
        for (const Entry& entry : entries_) rows.push_back(describe(entry));
        setRows(rows, selected);
    }

private:
    // The row being edited is passed over; otherwise an entry could not keep its own date.
    IsTaken isTakenBeside(int row) const {
        return [this, row](const QDate& date) {
            for (std::size_t i = 0; i < entries_.size(); ++i)
                if (int(i) != row && entries_[i].date == date) return true;
            return false;
        };
    }
    void put(const Entry& entry) {
        const auto place = std::upper_bound(entries_.begin(), entries_.end(), entry,
                                            [](const Entry& a, const Entry& b) { return a.date < b.date; });
        // Worked out before the insertion, which may move the vector's storage and make the
        // iterator invalid.
        const auto row = place - entries_.begin();
        entries_.insert(place, entry);
        fill(int(row));
        changed_();
    }

    // Belongs to the calendar, which has to outlive the list.
    std::vector<Entry>& entries_;
    std::function<void()> changed_;
};

class HolidayList : public DateList<QXUIHoliday> {
public:
    HolidayList(QXUICalendar& calendar, std::function<void()> changed)
        : DateList(calendar.holidays, std::move(changed)) {
        fill(-1);
    }

protected:
    QXUIHoliday makeEntry() const override { return {}; }
    bool run(QXUIHoliday& edited, const IsTaken& isTaken) const override { return runHoliday(edited, isTaken); }
    Row describe(const QXUIHoliday& holiday) const override { return {{monthDayText(holiday.date), holiday.name}}; }
};

class ExceptionList : public DateList<QXUIExceptionDate> {
public:
    ExceptionList(QXUICalendar& calendar, std::function<void()> changed)
        : DateList(calendar.exceptions, std::move(changed)), calendar_(calendar) {
        fill(-1);
    }

protected:
    QXUIExceptionDate makeEntry() const override {
        QXUIExceptionDate made;
        made.date = QDate::currentDate();
        // The dialog opens with what the calendar says about today.
        made.working = calendar_.isWorkingDay(made.date);
        return made;
    }
    bool run(QXUIExceptionDate& edited, const IsTaken& isTaken) const override {
        return runException(edited, calendar_, isTaken);
    }
    Row describe(const QXUIExceptionDate& exception) const override {
        QStringList description;
        if (exception.kind == QXUIExceptionDate::DayOff) description << desktop::GetText(txDayOff);
        if (exception.kind == QXUIExceptionDate::WorkingDay) description << desktop::GetText(txWorkingDay);
        // Can stand beside the text for a working day: a free Sunday worked from 10:00 to 14:00
        // shows both, a regular Monday with those hours shows this one alone.
        if (!exception.hours.empty()) description << desktop::GetText(txChangedHours);
        return {{monthDayText(exception.date), description.join(QStringLiteral(", "))},
                QLocale().toString(exception.date, QLocale::LongFormat)};
    }

private:
    const QXUICalendar& calendar_;
};

class QXUICalendarEditView : public desktop::View {
public:
    QXUICalendarEditView() {
        area_->setWidgetResizable(true);
        area_->setFrameShape(QFrame::NoFrame);
        area_->setFocusPolicy(Qt::NoFocus);
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins({});
        layout->addWidget(area_);
    }

    // The fields are made for the calendar as it is now.
    void OnUpdate(desktop::View*, const desktop::Hint&) override {
        // Built anew on each update; setWidget at the end deletes the form it replaces, together
        // with its lists.
        auto* fields = new QWidget;

        auto& calendar = static_cast<QXUICalendar&>(*GetDocument());
        // The calendar has been changed by the time this is called. The view names itself as the
        // sender, because its own OnUpdate would replace all fields, including the one whose
        // signal is being handled.
        const auto changed = [this, &calendar] {
            calendar.touch();
            calendar.SetModified();
            calendar.UpdateAllViews(this);
        };
        auto* days = new QGroupBox(QStringLiteral("Working days"));
        auto* dayBoxes = new QHBoxLayout(days);
        // Their letters are none of the menu bar's.
        const char* const names[] = {"&Monday", "Tuesda&y",  "We&dnesday", "Thu&rsday",
                                     "Fr&iday", "&Saturday", "S&unday"};
        // Index 0 is Monday, in the calendar as in the names, so both must have the same length
        // and order.
        for (std::size_t day = 0; day < calendar.workingDays.size(); ++day) {
            auto* box = new QCheckBox(QLatin1String(names[day]));
            // Set before the signal is connected, so that showing the stored state does not count
            // as an edit.
            box->setChecked(calendar.workingDays[day]);
            QObject::connect(box, &QCheckBox::toggled, this, [&calendar, changed, day](bool on) {
                calendar.workingDays[day] = on;
                changed();
            });
            dayBoxes->addWidget(box);
            // The scroll area takes no focus itself, so the keyboard starts at the first day. A
            // rebuild deletes that box, hence the proxy is set each time.
            if (day == 0) setFocusProxy(box);
        }

        auto* grid = new QGridLayout(fields);
        grid->addWidget(days, 0, 0, 1, 2);
        grid->addWidget(framed("Working hours", new HoursList(calendar.workingHours, changed)), 1, 0);
        grid->addWidget(framed("Holidays", new HolidayList(calendar, changed)), 1, 1);
        grid->addWidget(framed("Exceptions", new ExceptionList(calendar, changed)), 2, 0, 1, 2);
        // Only the lists grow with the window; the row of days keeps its height.
        grid->setRowStretch(1, 1);
        grid->setRowStretch(2, 1);
        grid->setColumnStretch(0, 2);
        grid->setColumnStretch(1, 3);
        frameMarks(*fields);
        area_->setWidget(fields);
    }

private:
    static QGroupBox* framed(const char* title, QWidget* list) {
        auto* group = new QGroupBox(QLatin1String(title));
        (new QVBoxLayout(group))->addWidget(list);
        return group;
    }

    QScrollArea* area_ = new QScrollArea;
};

} // namespace

std::unique_ptr<desktop::View> makeCalendarEditView() { return std::make_unique<QXUICalendarEditView>(); }
