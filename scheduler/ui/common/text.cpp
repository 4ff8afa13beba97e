/*
 * Turns the last error into a box or a text and shortens long lists, so that callers can report a
 * refusal in one step.
 */
#include "scheduler/ui/common/text.h"

#include "scheduler/base/TError.h"

bool showRefusal() {
    showLastError(getLastError());
    return false;
}

QString takeRefusal() { return toQString(parseLastError(getLastError())); }

QString listText(const char* heading, const QStringList& lines) {
    constexpr int most = 10;
    if (lines.isEmpty()) return {};
    QString text = QStringLiteral("\n\n") + QLatin1String(heading);
    for (const QString& line : lines.mid(0, most)) text += QStringLiteral("\n\u2022 ") + line;
    // 12 lines show ten, then "and 2 more".
    if (lines.size() > most) text += QStringLiteral("\nand %1 more").arg(lines.size() - most);
    return text;
}
