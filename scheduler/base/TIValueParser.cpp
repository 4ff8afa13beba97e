/*
 * Reads a typed number or interval by recursive descent with one character of lookahead and builds
 * the cleaned text on the way. scan() puts the kind of the current character into token_,
 * classify() refines it inside numbers, and the rules below fullValue() append to output_ what
 * they accept. At a mistake fail() notes code and place, and its false travels up to parse(),
 * which posts the error. The caller's text changes only after the whole input has been accepted.
 */
#include "scheduler/base/TIValueParser.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/TIValueFormat.h"

#include <algorithm>

// The grammar, with '_' and '`' to group digits and blanks anywhere:
//
//     value    = number | number "," number | "[" [number] "," [number] "]"
//     number   = ["+" | "-"] (digits ["." [digits]] | "." digits) [("e" | "E") ["+" | "-"] digits]
//
// The scanner tells numbers from the other characters; within a number each character is classified once more.
enum TIValueParser::Token : int {
    tkOpen,
    tkClose,
    tkExponent,
    tkComma,
    tkPoint,
    tkNumber,
    tkDigit,
    tkMark,
    tkSign,
    tkOther,
    tkEnd
};

namespace {

// Messages of the module "IVPARSER".
enum Mistake {
    // Counting starts at 1 because 0 in error_ stands for no mistake. The numbers go to
    // setLastError, so their order matters.
    msNoCommaAfterLower = 1,
    msNoLower,
    msNoCloseAfterUpper,
    msNoUpper,
    msTextAfterValue,
    msMarkAfterPoint,
    msNoDigitAfterPoint,
    msMarkBeforeNumber,
    msNoNumber,
    msMarkInExponent,
    msTwoMarks,
    msMarkAtEnd,
    msMarkBeforeExponent,
    msNoExponent,
    msNoValue
};

constexpr int misplacedMarks[] = {msTextAfterValue, msMarkAfterPoint, msMarkBeforeNumber,  msMarkInExponent,
                                  msTwoMarks,       msMarkAtEnd,      msMarkBeforeExponent};

} // namespace

TIValueParser::TIValueParser() : TIValueParser(getDefaultFormat()) {}
TIValueParser::TIValueParser(const TIValueFormat& format) : format_(&format), token_(tkEnd) {}

bool TIValueParser::parse(dstring& text, bool keep) {
    position_ = 0;
    error_ = 0;
    output_.clear();
    marked_.clear();
    input_ = text;
    // A blank takes the room of each quote, so the places in an error still match the typed text.
    if (input_.find('"') >= 0) std::replace(input_.str(), input_.str() + input_.len(), '"', ' ');

    scan();
    // Blank input counts as sound and leaves the text as it was.
    if (token_ == tkEnd) return true;
    if (!fullValue()) {
        setLastError("IVPARSER", error_, errError, btnOk, "Parse Number", marked_);
        return false;
    }
    if (keep) return true;
    // A pair typed without brackets gets them here: "1_000.5, 2" has become "1000.5,2" and is
    // returned as "[1000.5,2]".
    const bool isBarePair = output_.find(',') >= 0 && output_.find('[') < 0;
    text = isBarePair ? "[" + output_ + "]" : output_;
    return true;
}

char TIValueParser::current() const { return input_.view().data()[position_ - 1]; }

void TIValueParser::scan() {
    // The scan relies on the zero behind the text as its end; no rule scans on once tkEnd is
    // reached.
    const char* text = input_.view().data();
    while (text[position_] == ' ') ++position_;
    const char c = text[position_++];
    switch (c) {
    case '[':
        token_ = tkOpen;
        break;
    case ']':
        token_ = tkClose;
        break;
    case 'E':
    case 'e':
        token_ = tkExponent;
        break;
    case ',':
        token_ = tkComma;
        break;
    case '\n':
    case 0:
        token_ = tkEnd;
        break;
    default:
        token_ = std::string_view("0123456789+-._`").find(c) != std::string_view::npos ? tkNumber : tkOther;
    }
}

void TIValueParser::classify() {
    // Other tokens pass unchanged, so the rules may call this after any scan.
    if (token_ != tkNumber) return;
    switch (current()) {
    case '.':
        token_ = tkPoint;
        break;
    case '_':
    case '`':
        token_ = tkMark;
        break;
    case '+':
    case '-':
        token_ = tkSign;
        break;
    default:
        token_ = tkDigit;
    }
}

void TIValueParser::copyAndScan() {
    output_ += current();
    scan();
}

// The place shows as "^" or, for a misplaced digit mark, as "»" in front of the current character.
bool TIValueParser::fail(int code) {
    const bool isMark =
        std::find(std::begin(misplacedMarks), std::end(misplacedMarks), code) != std::end(misplacedMarks);
    // position_ is already one further. For "1__0" the second mark is at place 2, which shows as
    // "1_»_0".
    const int place = int(position_) - 1;
    error_ = code;
    marked_ = input_.subString(0, place) + (isMark ? "»" : "^") + input_.subString(place);
    return false;
}

bool TIValueParser::fullValue() {
    if (token_ == tkOpen) {
        if (!bracketedValue()) return false;
    } else if (token_ == tkNumber) {
        if (!number()) return false;
        if (token_ == tkComma) {
            copyAndScan();
            if (!number()) return false;
        }
    } else {
        return fail(msNoValue);
    }
    return token_ == tkEnd || fail(msTextAfterValue);
}

bool TIValueParser::bracketedValue() {
    copyAndScan();
    if (token_ == tkComma) {
        // A missing bound is written out as infinity, so "[,5]" becomes "[-1e19,5]" with the
        // default format.
        output_ += format_->minusInfinityText;
    } else {
        if (token_ != tkNumber) return fail(msNoLower);
        if (!number()) return false;
        if (token_ != tkComma) return fail(msNoCommaAfterLower);
    }
    copyAndScan();
    if (token_ == tkClose) {
        output_ += format_->plusInfinityText;
    } else {
        if (token_ != tkNumber) return fail(msNoUpper);
        if (!number()) return false;
        if (token_ != tkClose) return fail(msNoCloseAfterUpper);
    }
    copyAndScan();
    return true;
}

bool TIValueParser::number() {
    classify();
    if (token_ == tkSign) {
        // A plus is dropped here, while exponent() keeps it.
        if (current() == '-') output_ += '-';
        scan();
        classify();
    }
    if (token_ == tkMark) return fail(msMarkBeforeNumber);
    if (token_ != tkDigit && token_ != tkPoint) return fail(msNoNumber);

    // A zero is added on the bare side of the point: ".5" becomes "0.5" and "5." becomes "5.0",
    // but a lone point is refused.
    const bool beginsWithPoint = token_ == tkPoint;
    if (beginsWithPoint)
        output_ += '0';
    else if (!digits(true))
        return false;

    if (token_ == tkPoint) {
        copyAndScan();
        classify();
        if (token_ == tkMark) return fail(msMarkAfterPoint);
        if (token_ == tkDigit) {
            if (!digits(true)) return false;
        } else if (beginsWithPoint) {
            return fail(msNoDigitAfterPoint);
        } else {
            output_ += '0';
        }
    }
    return exponent();
}

bool TIValueParser::digits(bool marksAllowed) {
    bool afterMark = false;
    // scan() only reports tkNumber, so each step must classify again before the condition is
    // tested.
    for (; token_ == tkDigit || token_ == tkMark; classify()) {
        if (token_ == tkMark && !marksAllowed) return fail(msMarkInExponent);
        if (token_ == tkMark && afterMark) return fail(msTwoMarks);
        afterMark = token_ == tkMark;
        if (afterMark)
            scan();
        else
            copyAndScan();
    }
    // A mark must stand between two digits; "1_" and "1_.5" both fail here.
    return !afterMark || fail(msMarkAtEnd);
}

bool TIValueParser::exponent() {
    if (token_ != tkExponent) return true;
    output_ += 'e';
    scan();
    classify();
    if (token_ == tkSign) {
        copyAndScan();
        classify();
    }
    if (token_ == tkMark) return fail(msMarkBeforeExponent);
    if (token_ != tkDigit) return fail(msNoExponent);
    return digits(false);
}
