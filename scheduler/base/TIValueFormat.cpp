/*
 * Derives precisions from digit counts, and an identifier template with the offsets of its fields
 * from the three texts around them.
 */
#include "scheduler/base/TIValueFormat.h"

#include <cmath>

TIValueFormat::TIValueFormat() { setUidFormat("{", "-", "}"); }

TIValueFormat::TIValueFormat(bool emptyNil, const dstring& prefix, const dstring& separator, const dstring& suffix)
    : emptyNil(emptyNil) {
    setUidFormat(prefix, separator, suffix);
}

void TIValueFormat::setRelativeDigits(int n) {
    relativeDigits = n;
    if (n != -1) relativePrecision = 1 / std::pow(10.0, n);
}

void TIValueFormat::setAbsoluteDigits(int n) {
    absoluteDigits = n;
    // With -1 the precision set before stays, so comparisons keep their tolerance; 2 digits give
    // 0.01.
    if (n != -1) absolutePrecision = 1 / std::pow(10.0, n);
}

void TIValueFormat::setUidFormat(const dstring& prefix, const dstring& separator, const dstring& suffix) {
    uidPrefix = prefix;
    uidSeparator = separator;
    uidSuffix = suffix;

    // Three fields of 8, 4 and 4 digits, then two bytes and six bytes of 2 digits each.
    constexpr int lengths[] = {8, 4, 4, 2, 2, 2, 2, 2, 2, 2, 2};
    uidTemplate = uidPrefix;
    for (std::size_t i = 0; i < uidHexOffsets.size(); ++i) {
        const bool beginsGroup = i == 1 || i == 2 || i == 3 || i == 5;
        if (beginsGroup) uidTemplate += uidSeparator;
        // Taken after the separator, so it points at the first digit: with "{", "-" and "}" the
        // offsets begin 1, 10, 15, 20, 22, 25.
        uidHexOffsets[i] = uidTemplate.len();
        uidTemplate.add("xxxxxxxx", lengths[i]);
    }
    uidTemplate += uidSuffix;
}

TIValueFormat& getDefaultFormat() {
    static TIValueFormat format;
    return format;
}
