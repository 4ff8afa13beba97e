#pragma once

#include "scheduler/base/TIValueFormat.h"
#include "scheduler/base/TUid.h"
#include "scheduler/base/intervals.h"

// One value of any property, parameter or solution: a text, a boolean, a number, an interval or an identifier, or
// the mark "null" or "undefined" instead. It converts between its types and writes itself as its format says.
class TIValue {
public:
    enum TType : int { ttString, ttBool, ttIBool, ttInt, ttIInt, ttReal, ttIReal, ttUid };

    union Area {
        TIReal ireal{0, 0};
        double real;
        bool boolean;
        TIBool ibool;
        int integer;
        TIInt iint;
        XPUuid uid;
        Area() {}
    };
    // A value's content without its type and format.
    struct value_t {
        dstring text;
        Area area;
    };

    explicit TIValue(TType type = ttIReal, const TIValueFormat* format = nullptr); // undefined
    explicit TIValue(bool value, const TIValueFormat* format = nullptr);
    explicit TIValue(TIBool value, const TIValueFormat* format = nullptr);
    explicit TIValue(int value, const TIValueFormat* format = nullptr);
    explicit TIValue(const TIInt& value, const TIValueFormat* format = nullptr);
    explicit TIValue(const double& value, const TIValueFormat* format = nullptr);
    explicit TIValue(const TIReal& value, const TIValueFormat* format = nullptr);
    explicit TIValue(const TUid& value, const TIValueFormat* format = nullptr);
    TIValue(const char* text, TType type, const TIValueFormat* format = nullptr); // the text read as that type
    TIValue(const dstring& text, TType type, const TIValueFormat* format = nullptr);
    TIValue(const value_t& content, TType type, const TIValueFormat* format = nullptr);
    TIValue(const void*, const TIValueFormat* = nullptr) = delete; // a text needs its type
    TIValue(const TIValue&) = default;
    TIValue& operator=(const TIValue&) = default; // type, content and format
    explicit operator value_t() const { return {text_, area_}; }

    TType getType() const { return TType(tag_ & typeBits); }
    void setType(TType type);           // converts; an empty value becomes undefined
    TIValue& set(const TIValue& other); // takes the other's content, converted to this type
    const TIValueFormat* getFormat() const { return format_; }
    void setFormat(const TIValueFormat* format);

    void setNull() { tag_ = getType() | nullBit; }
    bool isNull() const { return tag_ & nullBit; }
    void setUndefined() { tag_ = getType() | undefinedBit; }
    bool isUndefined() const { return tag_ & undefinedBit; }

    // Setters change the type to that of their argument.
    void asBool(bool value);
    void asIBool(TIBool value);
    void asInt(int value);
    void asIInt(const TIInt& value);
    void asReal(const double& value);
    void asIReal(const TIReal& value);
    void asUid(const TUid& value);
    void asString(const dstring& text, TType type = ttString, TIValueBound bound = vbBoth);
    void asString(const char* text, TType type = ttString, TIValueBound bound = vbBoth);
    void asHexString(const dstring& text, TType type);

    // Getters convert. Null and undefined read as false, 0, nil, the empty text or the unrestricted interval.
    bool asBool() const;
    TIBool asIBool() const;
    int asInt() const;
    TIInt asIInt() const;
    double asReal() const;
    TIReal asIReal() const;
    TUid asUid() const;
    dstring asString(TIValueBound bound = vbBoth, const TIValueFormat* format = nullptr) const;
    dstring asHexString() const; // loses nothing: the form for files

    bool isEqual(const TIValue& other) const; // reals within the format's precision
    friend bool operator==(const TIValue& a, const TIValue& b) { return a.isEqual(b); }
    bool isSame(const TIValue& other) const; // to the last digit
    bool isEmpty() const;
    bool isExact() const;
    bool isValid() const; // posts a last error when false
    void check();         // clamps numbers between the infinities

    // Flat little-endian record: the type and marks, then the content. The last two return the place behind it.
    unsigned getMemSize() const;
    char* copyToMem(char* p) const;
    const char* copyFromMem(const char* p);

    static const TIValue& null();
    static const TIValue& undefined();

private:
    static constexpr unsigned typeBits = 0xF;
    static constexpr unsigned nullBit = 0x10;
    static constexpr unsigned undefinedBit = 0x20;

    std::uint32_t tag_;
    dstring text_;
    Area area_;
    const TIValueFormat* format_;

    bool isMarked() const { return tag_ & (nullBit | undefinedBit); }
    unsigned areaSize() const;
    void convert(const TIValue& other);
};
