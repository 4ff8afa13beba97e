/*
 * Keeps text in a buffer whose size is fixed at construction. Constructors, assignments and
 * appends all end in write(), which cuts the text to the room left and sets the terminator;
 * numbers pass through Digits on the way. The length is not stored but counted up to the zero
 * byte, so code may fill the buffer through str() as long as it leaves a terminator inside.
 */
#include "scheduler/base/fstring.h"

#include "scheduler/base/dstring.h"

#include <algorithm>
#include <charconv>
#include <cstring>

namespace {

// A 64-bit number takes at most 20 characters with its sign. to_chars writes no terminator, so one
// byte is held back for it. The temporary lives until the end of the calling expression, long
// enough for write() to copy it.
struct Digits {
    char text[24];
    template <class T>
    explicit Digits(T number) {
        *std::to_chars(text, text + sizeof text - 1, number).ptr = 0;
    }
};

// The length to cut a text to, so that no UTF-8 character is left half.
std::size_t wholeCharacters(const char* text, std::size_t n) {
    // Steps back over continuation bytes to the lead byte, which tells the length. In 61 C3 A9 cut
    // to 2 bytes, C3 at position 1 needs 2 bytes, 1 + 2 exceeds 2, and the cut moves to 1. Three
    // steps are enough, as an incomplete character has at most three bytes.
    const auto byte = [text](std::size_t i) { return static_cast<unsigned char>(text[i]); };
    for (std::size_t start = n; start > 0 && n - start < 3;) {
        if (byte(--start) < 0x80) break;
        if (byte(start) < 0xC0) continue;
        const std::size_t length = byte(start) >= 0xF0 ? 4 : byte(start) >= 0xE0 ? 3 : 2;
        return start + length > n ? start : n;
    }
    return n;
}

} // namespace

// Writes as much of the text as fits. The text may lie inside this buffer.
fstring& fstring::write(unsigned at, const char* text) {
    // Needs at < capacity_, or the subtraction wraps around. A null text counts as empty:
    // assigning it clears, appending it changes nothing.
    std::size_t n = text ? strnlen(text, capacity_ - 1 - at) : 0;
    // A nonzero byte at n means that the text was cut there.
    if (n > 0 && text[n] != 0) n = wholeCharacters(text, n);
    // memmove, since source and target may overlap when the text lies in this buffer.
    std::memmove(text_.get() + at, text ? text : "", n);
    text_[at + n] = 0;
    return *this;
}

// At least one byte, for the terminator; the buffer starts zeroed and thus empty.
fstring::fstring(fsize capacity)
    : text_(new char[std::max(capacity.value, 1u)]()), capacity_(std::max(capacity.value, 1u)) {}
fstring::fstring(const char* text, fsize capacity) : fstring(capacity) { write(0, text); }
fstring::fstring(char c, fsize capacity) : fstring(capacity) { *this = c; }
fstring::fstring(int number, fsize capacity) : fstring(Digits(number).text, capacity) {}
fstring::fstring(unsigned number, fsize capacity) : fstring(Digits(number).text, capacity) {}
fstring::fstring(long number, fsize capacity) : fstring(Digits(number).text, capacity) {}
fstring::fstring(unsigned long number, fsize capacity) : fstring(Digits(number).text, capacity) {}
fstring::fstring(const dstring& text, fsize capacity)
    : fstring(text.str(), fsize(std::max(capacity.value, text.size()))) {}
// The sums below return a copy of a temporary, and this constructor keeps the enlarged capacity
// for it.
fstring::fstring(const fstring& other, fsize) : fstring(other.str(), fsize(other.capacity_)) {}

fstring& fstring::operator=(const fstring& other) { return write(0, other.str()); }
fstring& fstring::operator=(const char* text) { return write(0, text); }
fstring& fstring::operator=(char c) {
    const char text[] = {c, 0};
    return write(0, text);
}
fstring& fstring::operator=(int number) { return write(0, Digits(number).text); }
fstring& fstring::operator=(unsigned number) { return write(0, Digits(number).text); }
fstring& fstring::operator=(long number) { return write(0, Digits(number).text); }
fstring& fstring::operator=(unsigned long number) { return write(0, Digits(number).text); }

fstring& fstring::operator+=(const fstring& other) { return *this += other.str(); }
// Only the start of the buffer counts as the text itself; a pointer further in appends the tail
// from there.
fstring& fstring::operator+=(const char* text) { return text == text_.get() ? *this : write(len(), text); }
fstring& fstring::operator+=(char c) {
    const char text[] = {c, 0};
    return write(len(), text);
}
fstring& fstring::operator+=(int number) { return write(len(), Digits(number).text); }
fstring& fstring::operator+=(unsigned number) { return write(len(), Digits(number).text); }
fstring& fstring::operator+=(long number) { return write(len(), Digits(number).text); }
fstring& fstring::operator+=(unsigned long number) { return write(len(), Digits(number).text); }

// Counts anew on each call, so its cost grows with the text.
unsigned fstring::len() const noexcept { return unsigned(std::strlen(text_.get())); }

const fstring& fstring::empty() {
    static const fstring none;
    return none;
}

bool operator==(const fstring& a, const fstring& b) noexcept { return std::strcmp(a.str(), b.str()) == 0; }
bool operator==(const fstring& a, const char* b) noexcept { return b && std::strcmp(a.str(), b) == 0; }
std::strong_ordering operator<=>(const fstring& a, const fstring& b) noexcept { return a <=> b.str(); }
// Null sorts like the empty text here, while == holds it equal to nothing.
std::strong_ordering operator<=>(const fstring& a, const char* b) noexcept { return viewOf(a.str()) <=> viewOf(b); }

fstring operator+(const fstring& a, const fstring& b) {
    // Each capacity already includes a terminator, so the sum has a byte to spare.
    return fstring(a.str(), fstring::fsize(a.capacity() + b.capacity())) += b.str();
}
fstring operator+(const fstring& a, const char* b) {
    // With the default capacity of 120, appending "cd" gives 2 + 120 + 1 = 123 bytes, however
    // short the text in a is.
    return fstring(a.str(), fstring::fsize(unsigned(viewOf(b).size()) + a.capacity() + 1)) += b;
}
fstring operator+(const char* a, const fstring& b) {
    return fstring(a, fstring::fsize(unsigned(viewOf(a).size()) + b.capacity() + 1)) += b.str();
}
