#pragma once

#include "scheduler/ui/session/timeUnits.h"

#include <optional>

class IQXProject;
class ProjectTime;

// Lets other planning programs find the project's times on the same dates: a file for them holds its calendar, too.
void describeCalendar(IQXProject& project, const ProjectTime& time);
// What the times of a project count that came from such a file; nothing for others, and for weeks.
std::optional<TimeUnit> getExchangeUnit(const IQXProject& project);
// And from which day on.
std::optional<QDateTime> getExchangeStart(const IQXProject& project);
