/*
 * Holds one table from number to text, which AddTexts fills and which is split at line breaks when
 * a prompt or tool tip is asked for.
 */
#include "desktop/Texts.h"

#include <QTextDocument>

#include <unordered_map>

namespace desktop {

static std::unordered_map<int, const char*>& Table() {
    static std::unordered_map<int, const char*> table;
    return table;
}

// Only the pointers are kept, so the texts must live as long as the table is used. A number added
// again gets the newer text.
void AddTexts(std::span<const NumberedText> texts) {
    for (const NumberedText& text : texts) Table()[text.number] = text.text;
}

QString GetText(int number) {
    const auto found = Table().find(number);
    return found == Table().end() ? QString() : QString::fromUtf8(found->second);
}

QString GetPrompt(int command) { return GetText(command).section('\n', 0, 0); }
// Empty when the text has no line break.
QString GetToolTip(int command) { return GetText(command).section('\n', 1, 1); }

QString PlainTip(const QString& text) {
    return Qt::mightBeRichText(text) ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text;
}

} // namespace desktop
