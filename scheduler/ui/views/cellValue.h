#pragma once
// Texts that users type into the cells of a table.

#include <QString>

class IQXVariable;
class ProjectTime;

// Takes the text as the slot's new value: "5", "1 - 7" or "1 - INF" for intervals. False: it will not do, and the user
// knows why.
bool storeCellText(IQXVariable& slot, const QString& text, const ProjectTime& projectTime);
