#pragma once
// The program's texts by number. Under a command's number stands "prompt\ntool tip".

#include <QString>

#include <span>

namespace desktop {

struct NumberedText {
    int number;
    const char* text; // UTF-8
};

void AddTexts(std::span<const NumberedText> texts);
QString GetText(int number); // empty when there is none
QString GetPrompt(int command);
QString GetToolTip(int command);
// A text of a file as a tool tip shows it. Tips take tags for a format, and would open the files that these name.
QString PlainTip(const QString& text);

} // namespace desktop
