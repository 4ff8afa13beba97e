#include "scheduler/base/text.h"

#include <algorithm>
#include <array>
#include <string>

// Hexadecimal and octal codes and the escapes that use them.

namespace {

// What each character is worth as a hexadecimal digit, -1 for what is none.
constexpr auto digitValues = [] {
    std::array<signed char, 256> values{};
    values.fill(-1);
    for (signed char i = 0; i < 16; ++i) values["0123456789abcdef"[i]] = values["0123456789ABCDEF"[i]] = i;
    return values;
}();

int digitOf(char c) { return digitValues[static_cast<unsigned char>(c)]; }

bool isHexDigit(char c) { return digitOf(c) >= 0; }

char* writeDigits(char* out, std::uint32_t value, int n) {
    for (int i = n - 1; i >= 0; --i, value >>= 4) out[i] = "0123456789abcdef"[value & 0xF];
    return out;
}

// One escaped character each way: the letter behind the backslash and what it stands for.
struct Escape {
    char letter;
    char character;
};
constexpr Escape escapes[] = {{'a', '\a'}, {'b', '\b'}, {'t', '\t'},  {'n', '\n'}, {'v', '\v'}, {'f', '\f'},
                              {'r', '\r'}, {'"', '"'},  {'\'', '\''}, {'?', '?'},  {'\\', '\\'}};

} // namespace

unsigned char x2c(const char* digits) { return static_cast<unsigned char>(x2n(digits, 2)); }
std::uint16_t x2s(const char* digits) { return std::uint16_t(x2n(digits, 4)); }
std::uint32_t x2l(const char* digits) { return x2n(digits, 8); }

std::uint32_t x2n(const char* digits, int n) {
    std::uint32_t value = 0;
    for (int i = 0; i < n && digits[i]; ++i) value = value << 4 | std::uint32_t(std::max(digitOf(digits[i]), 0));
    return value;
}

char* c2x(char* out, unsigned char value) { return writeDigits(out, value, 2); }
char* s2x(char* out, std::uint16_t value) { return writeDigits(out, value, 4); }
char* l2x(char* out, std::uint32_t value) { return writeDigits(out, value, 8); }

char* n2x(char* out, std::uint32_t value, int n) {
    out[n] = 0;
    return writeDigits(out, value, n);
}

char* b2x(char* out, const char* bytes, int n) {
    for (int i = 0; i < n; ++i) {
        const int nibble = n - 1 - i;
        out[i] = "0123456789abcdef"[bytes[nibble / 2] >> (nibble % 2 * 4) & 0xF];
    }
    return out;
}

char* x2b(const char* digits, char* bytes, int n) {
    std::fill_n(bytes, (n + 1) / 2, 0);
    for (int i = 0; i < n && digits[i]; ++i) {
        const int nibble = n - 1 - i;
        bytes[nibble / 2] = char(bytes[nibble / 2] | std::max(digitOf(digits[i]), 0) << (nibble % 2 * 4));
    }
    return bytes;
}

unsigned char o2c(const char* digits) {
    unsigned value = 0;
    for (; *digits; ++digits) value = value * 8 + unsigned(*digits - '0');
    return static_cast<unsigned char>(value);
}

dstring c2o(unsigned char value) {
    const char digits[] = {char('0' + (value >> 6)), char('0' + (value >> 3 & 7)), char('0' + (value & 7)), 0};
    return digits;
}

// A '%' without two digits behind it stays as it is.
char* unescapeURL(char* text) {
    char* out = text;
    for (const char* p = text; *p; ++p) {
        if (*p == '%' && isHexDigit(p[1]) && isHexDigit(p[2])) {
            *out++ = char(x2c(p + 1));
            p += 2;
        } else {
            *out++ = *p;
        }
    }
    *out = 0;
    return text;
}

namespace {

// Reads the sequence behind a backslash and moves p behind it.
char unescapeOne(const char*& p) {
    const char c = *p;
    if (c >= '0' && c <= '9') {
        std::string digits;
        while (digits.size() < 3 && *p >= '0' && *p <= '9') digits += *p++;
        return char(o2c(digits.c_str()));
    }
    ++p;
    if (c == 'x') {
        const char* end = std::find_if_not(p, p + std::char_traits<char>::length(p), isHexDigit);
        const char* digits = p;
        p = end;
        return char(x2n(digits, int(end - digits)));
    }
    for (const Escape& escape : escapes)
        if (escape.letter == c) return escape.character;
    return c;
}

} // namespace

char* unescapeCPP(char* text) {
    char* out = text;
    for (const char* p = text; *p;) {
        if (*p != '\\') {
            *out++ = *p++;
            continue;
        }
        if (*++p == 0) break;
        *out++ = unescapeOne(p);
    }
    *out = 0;
    return text;
}

dstring& unescapeCPP(dstring& text) {
    if (text.find('\\') < 0) return text;
    unescapeCPP(text.str());
    text.check();
    return text;
}

dstring& escapeCPP(dstring& out, const dstring& in) {
    std::string escaped;
    for (char c : in.view()) {
        const auto* escape =
            std::find_if(std::begin(escapes), std::end(escapes), [c](const Escape& e) { return e.character == c; });
        const bool isControl = (c >= 0 && c < ' ') || c == 0x7F;
        if (escape != std::end(escapes))
            (escaped += '\\') += escape->letter;
        else if (isControl)
            (escaped += '\\') += c2o(static_cast<unsigned char>(c)).view();
        else
            escaped += c;
    }
    return out += escaped.c_str();
}

dstring escapeCPP(const dstring& in) {
    dstring out;
    return escapeCPP(out, in);
}
