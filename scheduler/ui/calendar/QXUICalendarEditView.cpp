#include "scheduler/ui/calendar/QXUICalendarEditView.h"

std::unique_ptr<desktop::View> makeCalendarEditView() { return std::make_unique<desktop::View>(); }
