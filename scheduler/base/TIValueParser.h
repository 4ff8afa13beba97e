#pragma once

#include "scheduler/base/dstring.h"

struct TIValueFormat;

// Checks a number or an interval that somebody typed ("1_000.5", "[,5]", ".5") and rewrites it in the form that the
// value readers accept. A mistake posts a last error that shows the place.
class TIValueParser {
public:
    TIValueParser();
    explicit TIValueParser(const TIValueFormat& format);

    // True for a sound text, replaced by its canonical form unless `keep` is set.
    bool parse(dstring& text, bool keep = false);

private:
    enum Token : int;

    const TIValueFormat* format_;
    Token token_;
    unsigned position_ = 0; // just behind the current character
    int error_ = 0;
    dstring input_;
    dstring output_;
    dstring marked_; // the input with a mark at the mistake

    char current() const;
    void scan();
    void classify();
    void copyAndScan();
    bool fail(int code);

    bool fullValue();
    bool bracketedValue();
    bool number();
    bool digits(bool marksAllowed);
    bool exponent();
};
