#pragma once

#include "scheduler/base/dstring.h"

#include <array>

// How values are written: what counts as infinite, how many digits a reader wants to see, and the texts around
// bounds and identifiers. Copy a format to change it; the default one serves everywhere else.
struct TIValueFormat {
    using UidOffsets = std::array<unsigned, 11>;

    int intInfinity = 2147483647; // its negation is minus infinity
    double realInfinity = 1e19;
    dstring minusInfinityText = "-1e19";
    dstring plusInfinityText = "1e19";
    dstring separator = ", ";    // between the bounds of an interval
    bool brackets = false;       // around them
    int digits = 12;             // reals are printed with one significant digit more
    bool scaledAbsolute = false; // the absolute digits count significant digits
    bool emptyNil = true;        // the nil identifier is written "{0}"

    TIValueFormat();
    TIValueFormat(bool emptyNil, const dstring& prefix, const dstring& separator, const dstring& suffix);

    // Rounding of printed numbers; -1 switches it off. The absolute precision is also the tolerance of comparisons.
    void setRelativeDigits(int n);
    void setAbsoluteDigits(int n);
    int getRelativeDigits() const { return relativeDigits; }
    int getAbsoluteDigits() const { return absoluteDigits; }
    double getRelativePrecision() const { return relativePrecision; }
    double getAbsolutePrecision() const { return absolutePrecision; }

    // The texts around and between the groups of an identifier. The template holds an "x" for every hexadecimal
    // digit; the offsets are the places of its fields and bytes.
    void setUidFormat(const dstring& prefix, const dstring& separator, const dstring& suffix);
    const dstring& getUidTemplate() const { return uidTemplate; }
    const UidOffsets& getUidHexOffsets() const { return uidHexOffsets; }

private:
    double relativePrecision = 1e-4;
    double absolutePrecision = 1e-4;
    int relativeDigits = 4;
    int absoluteDigits = 4;
    dstring uidPrefix;
    dstring uidSeparator;
    dstring uidSuffix;
    dstring uidTemplate;
    UidOffsets uidHexOffsets;
};

// The process-wide format, used wherever a function gets none.
TIValueFormat& getDefaultFormat();
inline const TIValueFormat& formatOr(const TIValueFormat* format) { return format ? *format : getDefaultFormat(); }
