#pragma once
// The icons of model objects and commands, drawn at the screen's resolution. The number of an object's image is also
// the kind of its tree item.

#include <QFont>
#include <QIcon>
#include <QPalette>

inline constexpr int objectImageCount = 74;

const QIcon& objectImage(int image);
QIcon commandIcon(int command); // empty: it has none
// The open (2) and closed (1) marks of table rows; none for 0.
const QIcon& rowStateImage(int state);

// Behind a selected row: light enough for everything that is drawn over it.
QColor selectionColour(const QPalette& palette, bool focused);

// For the name of what a diagram shows, for texts of constraints.
QFont labelFont();
QFont constraintTextFont();
