/*
 * Stores one value as a tag word, a text and a union, and converts it between its types. The low
 * four bits of the tag name the type and two higher bits mark null or undefined, so a getter looks
 * at the marks first and then picks the member that the type makes current. Setters write tag and
 * content together, which also clears the marks. Changes of type go through convert(), which pairs
 * a getter of the source with the setter of the target type.
 */
#include "scheduler/base/TIValue.h"

#include <bit>
#include <cstring>

// copyToMem and copyFromMem move the bytes of the tag and the numbers as they lie in memory, so a
// big-endian build would write records that other machines misread.
static_assert(std::endian::native == std::endian::little, "flat records are little-endian");

namespace {

constexpr const char* nullText = "\\0";
constexpr const char* undefinedText = "\\1";

} // namespace

TIValue::TIValue(TType type, const TIValueFormat* format) : tag_(type | undefinedBit), format_(&formatOr(format)) {}
TIValue::TIValue(bool value, const TIValueFormat* format) : format_(&formatOr(format)) { asBool(value); }
TIValue::TIValue(TIBool value, const TIValueFormat* format) : format_(&formatOr(format)) { asIBool(value); }
TIValue::TIValue(int value, const TIValueFormat* format) : format_(&formatOr(format)) { asInt(value); }
TIValue::TIValue(const TIInt& value, const TIValueFormat* format) : format_(&formatOr(format)) { asIInt(value); }
TIValue::TIValue(const double& value, const TIValueFormat* format) : format_(&formatOr(format)) { asReal(value); }
TIValue::TIValue(const TIReal& value, const TIValueFormat* format) : format_(&formatOr(format)) { asIReal(value); }
TIValue::TIValue(const TUid& value, const TIValueFormat* format) : format_(&formatOr(format)) { asUid(value); }

TIValue::TIValue(const char* text, TType type, const TIValueFormat* format) : TIValue(dstring(text), type, format) {}
// The delegated constructor has to run first, because asString reads the old value through the tag
// and the format before it stores the new one.
TIValue::TIValue(const dstring& text, TType type, const TIValueFormat* format) : TIValue(type, format) {
    asString(text, type);
}

// A value_t has no room for marks, so the result is neither null nor undefined. Nothing is
// converted, so the type must fit the content.
TIValue::TIValue(const value_t& content, TType type, const TIValueFormat* format)
    : tag_(type), text_(content.text), area_(content.area), format_(&formatOr(format)) {}

// Only the pointer is kept, so the format must outlive the value. Numbers already stored stay as
// they are, and a null pointer selects the process-wide format.
void TIValue::setFormat(const TIValueFormat* format) { format_ = &formatOr(format); }

void TIValue::asBool(bool value) {
    tag_ = ttBool;
    area_.boolean = value;
}

void TIValue::asIBool(TIBool value) {
    tag_ = ttIBool;
    area_.ibool = value;
}

void TIValue::asInt(int value) {
    tag_ = ttInt;
    area_.integer = value;
}

void TIValue::asIInt(const TIInt& value) {
    tag_ = ttIInt;
    area_.iint = value;
}

void TIValue::asReal(const double& value) {
    tag_ = ttReal;
    area_.real = value;
}

void TIValue::asIReal(const TIReal& value) {
    tag_ = ttIReal;
    area_.ireal = value;
}

void TIValue::asUid(const TUid& value) {
    tag_ = ttUid;
    area_.uid = value;
}

// One bound alone changes that bound of what the value was before.
void TIValue::asString(const dstring& text, TType type, TIValueBound bound) {
    // Both intervals are taken while the old tag still tells how to read the content. An undefined
    // value reads as the unrestricted interval, so with the default format a lower bound of 5
    // alone turns it into [5, 2147483647].
    TIInt integers = asIInt();
    TIReal reals = asIReal();
    switch (type) {
    case ttString:
        text_ = text;
        break;
    case ttBool:
        // The setters of the other types write the tag themselves, so only a text goes on to the
        // assignment at the end.
        return asBool(s2b(text));
    case ttIBool:
        return asIBool(s2ib(text));
    case ttInt:
        return asInt(s2i(text, format_));
    case ttIInt:
        if (bound == vbLower) integers.lo = s2i(text, format_);
        if (bound == vbUpper) integers.hi = s2i(text, format_);
        if (bound == vbBoth) integers = s2ii(text, format_);
        return asIInt(integers);
    case ttReal:
        return asReal(s2r(text, format_));
    case ttIReal:
        if (bound == vbLower) reals.lo = s2r(text, format_);
        if (bound == vbUpper) reals.hi = s2r(text, format_);
        if (bound == vbBoth) reals = s2ir(text, format_);
        return asIReal(reals);
    case ttUid:
        return asUid(TUid(text, format_));
    }
    tag_ = type;
}

void TIValue::asString(const char* text, TType type, TIValueBound bound) { asString(dstring(text), type, bound); }

void TIValue::asHexString(const dstring& text, TType type) {
    // The type goes in before the tests, since setNull and setUndefined keep the type they find.
    // The null text read as ttInt gives the tag 0x13.
    tag_ = type;
    if (text == nullText) return setNull();
    if (text == undefinedText) return setUndefined();
    switch (type) {
    case ttString:
        text_ = text;
        break;
    case ttBool:
        return asBool(h2b(text));
    case ttIBool:
        return asIBool(h2ib(text));
    case ttInt:
        return asInt(h2i(text));
    case ttIInt:
        return asIInt(h2ii(text));
    case ttReal:
        return asReal(h2r(text));
    case ttIReal:
        return asIReal(h2ir(text));
    case ttUid:
        return asUid(TUid(text));
    }
}

bool TIValue::asBool() const {
    if (isMarked()) return false;
    switch (getType()) {
    case ttString:
        return s2b(text_);
    case ttBool:
        return area_.boolean;
    case ttIBool:
        // Only ibFalse reads as false here; the undefined and the contradictory state read as
        // true.
        return area_.ibool != ibFalse;
    case ttInt:
        return area_.integer != 0;
    case ttIInt:
        // An interval is judged by its lower bound alone, so [0, 5] reads as false and [1, 5] as
        // true.
        return area_.iint.lo != 0;
    case ttReal:
        return area_.real != 0;
    case ttIReal:
        return area_.ireal.lo != 0;
    case ttUid:
        break;
    }
    return false;
}

TIBool TIValue::asIBool() const {
    if (isMarked()) return ibUndefined;
    switch (getType()) {
    case ttString:
        return s2ib(text_);
    case ttBool:
        return area_.boolean ? ibTrue : ibFalse;
    case ttIBool:
        return area_.ibool;
    case ttInt:
        return TIBool(area_.integer);
    case ttIInt:
        return TIBool(area_.iint.lo);
    case ttReal:
        return TIBool(r2i(area_.real, format_));
    case ttIReal:
        return TIBool(r2i(area_.ireal.lo, format_));
    case ttUid:
        break;
    }
    return ibFalse;
}

int TIValue::asInt() const {
    if (isMarked()) return 0;
    switch (getType()) {
    case ttString:
        return s2i(text_, format_);
    case ttBool:
        return area_.boolean;
    case ttIBool:
        return area_.ibool;
    case ttInt:
        return area_.integer;
    case ttIInt:
        return area_.iint.lo;
    case ttReal:
        return r2i(area_.real, format_);
    case ttIReal:
        return r2i(area_.ireal.lo, format_);
    case ttUid:
        break;
    }
    return 0;
}

TIInt TIValue::asIInt() const {
    // A marked value restricts nothing, which asString relies on when it sets a single bound.
    if (isMarked()) return iint(-format_->intInfinity, format_->intInfinity);
    switch (getType()) {
    case ttString:
        return s2ii(text_, format_);
    case ttBool:
        return iint(area_.boolean);
    case ttIBool:
        return ib2ii(area_.ibool);
    case ttInt:
        return iint(area_.integer);
    case ttIInt:
        return area_.iint;
    case ttReal:
        return r2ii(area_.real, format_);
    case ttIReal:
        return ir2ii(area_.ireal, format_);
    case ttUid:
        break;
    }
    return iint(0);
}

double TIValue::asReal() const {
    if (isMarked()) return 0;
    switch (getType()) {
    case ttString:
        return s2r(text_, format_);
    case ttBool:
        return area_.boolean;
    case ttIBool:
        return area_.ibool;
    case ttInt:
        return i2r(area_.integer, format_);
    case ttIInt:
        return i2r(area_.iint.lo, format_);
    case ttReal:
        return area_.real;
    case ttIReal:
        return area_.ireal.lo;
    case ttUid:
        break;
    }
    return 0;
}

TIReal TIValue::asIReal() const {
    if (isMarked()) return ireal(-format_->realInfinity, format_->realInfinity);
    switch (getType()) {
    case ttString:
        return s2ir(text_, format_);
    case ttBool:
        return ireal(area_.boolean);
    case ttIBool:
        return ib2ir(area_.ibool);
    case ttInt:
        return i2ir(area_.integer, format_);
    case ttIInt:
        return ii2ir(area_.iint, format_);
    case ttReal:
        return ireal(area_.real);
    case ttIReal:
        return area_.ireal;
    case ttUid:
        break;
    }
    return ireal(0);
}

TUid TIValue::asUid() const {
    if (isMarked()) return {};
    if (getType() == ttString) return TUid(text_, format_);
    return getType() == ttUid ? TUid(area_.uid) : TUid();
}

dstring TIValue::asString(TIValueBound bound, const TIValueFormat* format) const {
    // Null and undefined both come out as the empty text and can no longer be told apart;
    // asHexString keeps them distinct.
    if (isMarked()) return {};
    if (!format) format = format_;
    switch (getType()) {
    case ttString:
        return text_;
    case ttBool:
        return b2s(area_.boolean, format);
    case ttIBool:
        return ib2s(area_.ibool, format);
    case ttInt:
        return i2s(area_.integer, format);
    case ttIInt:
        return ii2s(area_.iint, format, bound);
    case ttReal:
        return r2s(area_.real, format);
    case ttIReal:
        return ir2s(area_.ireal, format, bound);
    case ttUid:
        return TUid(area_.uid).asString(format);
    }
    return {};
}

dstring TIValue::asHexString() const {
    if (isNull()) return nullText;
    if (isUndefined()) return undefinedText;
    switch (getType()) {
    case ttString:
        return text_;
    case ttBool:
        return b2h(area_.boolean);
    case ttIBool:
        return ib2h(area_.ibool);
    case ttInt:
        return i2h(area_.integer);
    case ttIInt:
        return ii2h(area_.iint);
    case ttReal:
        return r2h(area_.real);
    case ttIReal:
        return ir2h(area_.ireal);
    case ttUid:
        return TUid(area_.uid).asString();
    }
    return {};
}

bool TIValue::isEqual(const TIValue& other) const {
    // Type and marks must match before any content is compared: the integer 1 differs from the
    // real 1, and null differs from undefined.
    if (tag_ != other.tag_) return false;
    if (isMarked()) return true;
    switch (getType()) {
    case ttString:
        return text_ == other.text_;
    case ttBool:
        return area_.boolean == other.area_.boolean;
    case ttIBool:
        return area_.ibool == other.area_.ibool;
    case ttInt:
        return area_.integer == other.area_.integer;
    case ttIInt:
        return area_.iint.lo == other.area_.iint.lo && area_.iint.hi == other.area_.iint.hi;
    case ttReal:
        // The tolerance comes from this value's format; the other's format is not consulted.
        return ::isEqual(area_.real, other.area_.real, format_);
    case ttIReal:
        return ::isEqual(area_.ireal, other.area_.ireal, format_);
    case ttUid:
        return area_.uid == other.area_.uid;
    }
    return false;
}

bool TIValue::isSame(const TIValue& other) const { return tag_ == other.tag_ && asHexString() == other.asHexString(); }

// setType turns what is empty into undefined, so this decides which values survive a change of
// type. A false boolean and a zero are empty, but ibFalse is not, since that type has ibUndefined
// for it.
bool TIValue::isEmpty() const {
    if (isMarked()) return true;
    switch (getType()) {
    case ttString:
        return text_.isEmpty();
    case ttBool:
        return !area_.boolean;
    case ttIBool:
        return area_.ibool == ibUndefined;
    case ttInt:
        return area_.integer == 0;
    case ttIInt:
        return ::isEmpty(area_.iint, format_);
    case ttReal:
        return area_.real == 0;
    case ttIReal:
        return ::isEmpty(area_.ireal, format_);
    case ttUid:
        return TUid(area_.uid).isEmpty();
    }
    return true;
}

bool TIValue::isExact() const {
    if (isMarked()) return true;
    switch (getType()) {
    case ttIBool:
        return area_.ibool == ibFalse || area_.ibool == ibTrue;
    case ttIInt:
        return area_.iint.lo == area_.iint.hi;
    case ttIReal:
        return ::isExact(area_.ireal, format_);
    default:
        return true;
    }
}

bool TIValue::isValid() const {
    if (isMarked()) return true;
    switch (getType()) {
    case ttIBool:
        return area_.ibool >= ibFalse && area_.ibool <= ibContradictory;
    case ttInt:
        return ::isValid(area_.integer, format_);
    case ttIInt:
        return ::isValid(area_.iint, format_);
    case ttReal:
        return ::isValid(area_.real, format_);
    case ttIReal:
        return ::isValid(area_.ireal, format_);
    default:
        return true;
    }
}

void TIValue::check() {
    if (isMarked()) return;
    switch (getType()) {
    case ttInt:
        return ::check(area_.integer, format_);
    case ttIInt:
        return ::check(area_.iint.lo, format_), ::check(area_.iint.hi, format_);
    case ttReal:
        return ::check(area_.real, format_);
    case ttIReal:
        return ::check(area_.ireal.lo, format_), ::check(area_.ireal.hi, format_);
    default:
        return;
    }
}

// The text case leaves the tag alone, so callers must have put the bare type there. They must also
// keep marked sources away, which would otherwise arrive as an ordinary 0 or false.
void TIValue::convert(const TIValue& other) {
    switch (getType()) {
    case ttString:
        text_ = other.asString();
        break;
    case ttBool:
        return asBool(other.asBool());
    case ttIBool:
        return asIBool(other.asIBool());
    case ttInt:
        return asInt(other.asInt());
    case ttIInt:
        return asIInt(other.asIInt());
    case ttReal:
        return asReal(other.asReal());
    case ttIReal:
        return asIReal(other.asIReal());
    case ttUid:
        return asUid(other.asUid());
    }
}

TIValue& TIValue::set(const TIValue& other) {
    if (this == &other) return *this;
    // This value keeps its own type and takes only the marks. A real, type 5, set from a null
    // integer with the tag 0x13 gets 0x15 and skips the conversion.
    tag_ = getType() | (other.tag_ & ~typeBits);
    if (!isMarked()) convert(other);
    return *this;
}

void TIValue::setType(TType type) {
    // Without this exit, a zero that already has the right type would turn undefined, and so would
    // a null.
    if (type == getType()) return;
    // The copy keeps tag and area together; once the new tag is set, the bytes would be read as
    // another member of the union.
    const TIValue old = *this;
    tag_ = type;
    if (old.isEmpty())
        setUndefined();
    else
        convert(old);
}

// Bytes of the value area that the type uses.
unsigned TIValue::areaSize() const {
    // The union's members all begin at its first byte, so this count from the start covers the
    // current one. A text gives 0 because it measures and copies itself.
    switch (getType()) {
    case ttBool:
        return 1;
    case ttIBool:
    case ttInt:
        return 4;
    case ttIInt:
    case ttReal:
        return 8;
    case ttIReal:
    case ttUid:
        return 16;
    default:
        return 0;
    }
}

unsigned TIValue::getMemSize() const {
    // A marked value has no content in its record, which makes it 4 bytes long; an interval of
    // reals takes 4 + 16 = 20.
    if (isMarked()) return sizeof tag_;
    return sizeof tag_ + (getType() == ttString ? text_.getMemSize() : areaSize());
}

// The buffer needs at least getMemSize() bytes. The returned place lets records be written back to
// back, aligned or not.
char* TIValue::copyToMem(char* p) const {
    std::memcpy(p, &tag_, sizeof tag_);
    p += sizeof tag_;
    if (isMarked()) return p;
    if (getType() == ttString) return text_.copyToMem(p);
    std::memcpy(p, &area_, areaSize());
    return p + areaSize();
}

const char* TIValue::copyFromMem(const char* p) {
    // The tag has to be read first, because it tells whether content follows and how long it is.
    // The record has no format, so the value keeps its own.
    std::memcpy(&tag_, p, sizeof tag_);
    p += sizeof tag_;
    if (isMarked()) return p;
    if (getType() == ttString) return text_.copyFromMem(p);
    std::memcpy(static_cast<void*>(&area_), p, areaSize());
    return p + areaSize();
}

// Built once on first use. Its type is ttIReal, and isEqual compares types, so ask isNull() rather
// than compare with this value when the type may differ.
const TIValue& TIValue::null() {
    static const TIValue value = [] {
        TIValue result;
        result.setNull();
        return result;
    }();
    return value;
}

const TIValue& TIValue::undefined() {
    static const TIValue value;
    return value;
}
