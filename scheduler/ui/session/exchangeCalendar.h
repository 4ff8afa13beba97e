#pragma once

class IQXProject;
class ProjectTime;

// Lets other planning programs find the project's times on the same dates: a file for them holds its calendar, too. One
// that came from such a file keeps the calendar that it had there.
void describeCalendar(IQXProject& project, const ProjectTime& time);
