/*
 * Turns what the user typed into a cell into a value of the type that the slot already holds, and
 * stores it. storeCellText leaves unchanged text alone, readCell picks the reader by type, and
 * readBounds splits an interval into its two ends by a regular expression. A Reading carries
 * either the value or the number of the message to show, so nothing reaches the slot unless the
 * text was understood. Reals are read after desktop::WithDecimalPoint has been applied to the
 * text.
 */
#include "scheduler/ui/views/cellValue.h"

#include "desktop/Dialog.h"
#include "scheduler/model/model.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/session/ProjectTime.h"

#include <QRegularExpression>

#include <optional>
#include <type_traits>

namespace {

template <class Number>
struct Bounds {
    Number lower, upper;
};

// Beyond the infinities there are no numbers.
template <class Number>
std::optional<Number> toNumber(const QString& text, Number infinity) {
    // An int that overflows leaves valid false, and a NaN fails both comparisons, so neither gets
    // through. The infinity itself is accepted.
    bool valid = false;
    const auto value = Number(std::is_same_v<Number, int> ? text.toInt(&valid) : text.toDouble(&valid));
    return valid && value >= -infinity && value <= infinity ? std::optional(value) : std::nullopt;
}

// The present interval and how the cell writes its ends.
template <class Number>
struct Present {
    Bounds<Number> bounds;
    QString lower, upper;
};

// A number or an infinity, and after a minus sign perhaps another one, with blanks or without. The end of an interval
// whose text is still the same stays exact, however it was rounded.
template <class Number>
std::optional<Bounds<Number>> readBounds(const QString& text, const char* number, Number infinity,
                                         const Present<Number>& present) {
    // The form uses this twice and reads captures 1 and 2, so a number pattern may contain only
    // non-capturing groups.
    const QString bound = QStringLiteral("([+-]?INF|%1)").arg(QLatin1String(number));
    const QRegularExpression form(QStringLiteral("^\\s*%1\\s*(?:-\\s*%1\\s*)?$").arg(bound),
                                  QRegularExpression::CaseInsensitiveOption);
    // "1-7" gives 1 and 7, "-3--1" gives -3 and -1, since a sign belongs to its bound and the
    // minus between them is matched apart.
    const QRegularExpressionMatch match = form.match(text);
    const auto read = [&](const QString& word) -> std::optional<Number> {
        if (word.endsWith('F', Qt::CaseInsensitive)) return word.startsWith('-') ? -infinity : infinity;
        return toNumber(word, infinity);
    };
    if (!match.hasMatch()) return {};
    const QString first = match.captured(1), second = match.captured(2);
    const auto lower = read(first), upper = second.isEmpty() ? lower : read(second);
    if (!lower || !upper) return {};
    if (second.isEmpty()) return Bounds<Number>{*lower, *upper};
    // If 1.23456 is shown as 1.23, changing "1.23 - 8" to "1.23 - 9" keeps 1.23456 and replaces
    // only the upper end.
    return Bounds<Number>{first == present.lower ? present.bounds.lower : *lower,
                          second == present.upper ? present.bounds.upper : *upper};
}

constexpr const char *integer = "[+-]?\\d+", *real = "[+-]?(?:\\d+\\.?\\d*|\\.\\d+)(?:[eE][+-]?\\d+)?";

// The new value, or the number of the text that says why there is none.
struct Reading {
    std::optional<TIValue> value;
    int refusal = txIncorrectValue;
};

template <class Number, class Make>
Reading readInterval(const QString& text, const char* number, Number infinity, const Present<Number>& present,
                     Make make) {
    const auto bounds = readBounds(text, number, infinity, present);
    if (!bounds) return {};
    // "7 - 1" is well formed but refused with a message of its own; equal ends pass.
    if (bounds->lower > bounds->upper) return {{}, txReversedBounds};
    return {TIValue(make(bounds->lower, bounds->upper))};
}

Reading readCell(const QString& text, const TIValue& value, const ProjectTime& projectTime) {
    const TIValue::TType type = value.getType();
    const auto shown = [&](TIValueBound bound) { return toQString(value.asString(bound, projectTime.getFormat())); };
    const QString word = text.trimmed();
    switch (type) {
    case TIValue::ttBool:
    case TIValue::ttIBool:
        for (const TIBool state : {ibFalse, ibTrue, ibUndefined}) {
            // Only ttIBool can be undefined; a plain bool stops before that word is tried.
            if (state == ibUndefined && type == TIValue::ttBool) break;
            if (word == toQString(ib2s(state)))
                return {type == TIValue::ttBool ? TIValue(state == ibTrue) : TIValue(state)};
        }
        return {};
    case TIValue::ttIInt:
        // Ints aren't rounded, so the shown texts stay empty. They never equal a captured bound,
        // which has at least one character, and the typed ends count.
        return readInterval(text, integer, projectTime.getIntInf(), {{value.asIInt().lo, value.asIInt().hi}, {}, {}},
                            [](int lower, int upper) { return iint(lower, upper); });
    case TIValue::ttIReal:
        return readInterval(desktop::WithDecimalPoint(text), real, projectTime.getRealInf(),
                            {{value.asIReal().lo, value.asIReal().hi}, shown(vbLower), shown(vbUpper)},
                            [](double lower, double upper) { return ireal(lower, upper); });
    case TIValue::ttInt: {
        const auto number = toNumber(word, projectTime.getIntInf());
        return number ? Reading{TIValue(*number)} : Reading{};
    }
    case TIValue::ttReal: {
        const QString typed = desktop::WithDecimalPoint(word);
        const auto number = QRegularExpression(QStringLiteral("^%1$").arg(QLatin1String(real))).match(typed).hasMatch()
                                ? toNumber(typed, projectTime.getRealInf())
                                : std::nullopt;
        return number ? Reading{TIValue(*number)} : Reading{};
    }
    default:
        return {TIValue(toDstring(text), type)};
    }
}

// How to write what a cell of this type takes.
QString exampleOf(TIValue::TType type) {
    switch (type) {
    case TIValue::ttBool:
    case TIValue::ttIBool:
        return toQString(ib2s(ibFalse)) + QStringLiteral(" or ") + toQString(ib2s(ibTrue));
    case TIValue::ttInt:
        return QStringLiteral("12");
    case TIValue::ttReal:
        return QStringLiteral("1.5");
    case TIValue::ttIReal:
        return QStringLiteral("1.5 - 8");
    default:
        return QStringLiteral("2 - 8");
    }
}

} // namespace

bool storeCellText(IQXVariable& slot, const QString& text, const ProjectTime& projectTime) {
    // Leaving a cell without a change mustn't write the rounded text over the exact value.
    if (text == projectTime.getValueText(slot, nullptr)) return true;
    const Reading read = readCell(text, slot.getValue(), projectTime);
    if (!read.value) {
        const bool isUnreadable = read.refusal == txIncorrectValue;
        showText(read.refusal, isUnreadable
                                   ? QStringLiteral("\nWrite it like this: ") + exampleOf(slot.getValue().getType())
                                   : QString());
        return false;
    }
    // showRefusal runs only when the slot itself rejects the value, and its result is then the
    // answer.
    return slot.setValue(*read.value) || showRefusal();
}
