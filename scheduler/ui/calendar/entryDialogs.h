#pragma once
// The dialogs for one entry of a calendar each. They change nothing but the entry, and only on OK.

#include "scheduler/ui/dialogs/EntryList.h"
#include "scheduler/ui/session/QXUICalendar.h"

#include <functional>

bool runTimeInterval(QXUITimeInterval& edited);
// `isTaken` says whether another holiday or exception has that date; then it is refused.
bool runHoliday(QXUIHoliday& edited, const std::function<bool(const QDate&)>& isTaken);
bool runException(QXUIExceptionDate& edited, const QXUICalendar& calendar,
                  const std::function<bool(const QDate&)>& isTaken);

// "5 May" or "May 5", as the user's language has it.
QString monthDayText(const QDate& date);
QString monthDayFormat();

// The working hours of a day, or of every day; `changed` is told after each change.
class HoursList : public EntryList {
public:
    HoursList(WorkingHours& hours, std::function<void()> changed);

protected:
    void onAdd() override;
    void onRemove(int row) override;
    void onEdit(int row) override;

private:
    void put(const QXUITimeInterval& interval);
    void fill(int selected);

    WorkingHours& hours_;
    std::function<void()> changed_;
};
