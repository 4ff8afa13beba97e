#pragma once

class QWidget;

namespace desktop {

// Gives every field of a dialog that has none a name after what the user reads beside it, "Start" or "Name". Screen
// readers say it, tests find the field by it. Fields with one text are numbered: "Start", "Start 2".
void NameFields(QWidget& dialog);

} // namespace desktop
