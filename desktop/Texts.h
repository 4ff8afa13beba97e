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

} // namespace desktop
