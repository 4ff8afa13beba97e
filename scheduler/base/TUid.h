#pragma once

#include "scheduler/base/dstring.h"
#include "scheduler/base/platform.h"

struct TIValueFormat;

// The 128-bit identifier of every object in the scheduler. It is nil, unique (made at random), or named: built from
// four numbers, so that a predefined object has the same identifier in every installation.
class TUid {
public:
    using uid_t = XPUuid;

    constexpr TUid() = default;
    constexpr TUid(const uid_t& bytes) : fields_(bytes) {}
    explicit TUid(const char* text, const TIValueFormat* format = nullptr);
    explicit TUid(const dstring& text, const TIValueFormat* format = nullptr);
    explicit TUid(std::string_view text, const TIValueFormat* format = nullptr);
    constexpr TUid(std::uint32_t type1, std::uint16_t type2, std::uint16_t type3, std::uint32_t space) {
        generateNamed(type1, type2, type3, space);
    }
    constexpr operator uid_t() const { return fields_; }

    constexpr void generateEmpty() { fields_ = {}; }
    void generateUnique();
    constexpr void generateNamed(std::uint32_t type1, std::uint16_t type2, std::uint16_t type3, std::uint32_t space) {
        fields_ = {type1,
                   type2,
                   std::uint16_t(0x3000 + (type3 & 0xFFF)),
                   {0x80, 0, 0, 0, std::uint8_t(space >> 24), std::uint8_t(space >> 16), std::uint8_t(space >> 8),
                    std::uint8_t(space)}};
    }

    constexpr std::uint32_t getType1() const { return fields_.field1; }
    constexpr std::uint16_t getType2() const { return fields_.field2; }
    constexpr std::uint16_t getType3() const { return fields_.field3 & 0xFFF; }
    constexpr std::uint32_t getSpace() const { return 0; } // the space is not read back

    constexpr bool isEmpty() const { return fields_ == uid_t(); }
    constexpr bool operator!() const { return isEmpty(); }
    constexpr bool isNamed() const { return (fields_.field3 & 0x3000) == 0x3000; }

    // By the three leading fields as numbers, then by the bytes.
    friend constexpr bool operator==(const TUid&, const TUid&) = default;
    friend constexpr auto operator<=>(const TUid&, const TUid&) = default;

    dstring asString(const TIValueFormat* format = nullptr) const;
    // False, and nil, without an identifier.
    bool asString(std::string_view text, const TIValueFormat* format = nullptr);
    bool asString(const dstring& text, const TIValueFormat* format = nullptr) { return asString(text.view(), format); }
    bool asString(const char* text, const TIValueFormat* format = nullptr) { return asString(viewOf(text), format); }

    static const TUid& null();

private:
    uid_t fields_;
};

template <>
struct std::hash<TUid> {
    std::size_t operator()(const TUid& id) const noexcept;
};
