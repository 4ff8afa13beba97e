#include "scheduler/base/dstring.h"

#include "scheduler/base/fstring.h"
#include "scheduler/base/text.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <istream>
#include <new>
#include <ostream>
#include <stdexcept>
#include <string>
#include <utility>

namespace {

// A block is a 32-bit count, the characters and a terminator. Sizes grow in steps, coarser for longer texts, so
// appending reallocates only now and then.
constexpr std::size_t countSize = sizeof(std::uint32_t);
constexpr std::size_t longestText = 0xFFFF0000;

std::size_t blockSize(std::size_t n) {
    const int shift = n < 64 ? 4 : n < 256 ? 6 : n < 1024 ? 8 : 12;
    return (((n + countSize + 1) >> shift) + 1) << shift;
}

char* allocate(char* oldText, std::size_t n) {
    void* block = std::realloc(oldText ? oldText - countSize : nullptr, blockSize(n));
    if (!block) throw std::bad_alloc();
    return static_cast<char*>(block) + countSize;
}

std::atomic_ref<std::uint32_t> countOf(char* text) {
    return std::atomic_ref(*reinterpret_cast<std::uint32_t*>(text - countSize));
}

char* newBlock(std::size_t n) {
    char* text = allocate(nullptr, n);
    countOf(text).store(1, std::memory_order_relaxed);
    return text;
}

void release(char* text) {
    if (countOf(text).fetch_sub(1, std::memory_order_acq_rel) == 1) std::free(text - countSize);
}

std::string_view firstOf(const char* text, int n) {
    return text && n > 0 ? std::string_view(text, strnlen(text, n)) : std::string_view();
}

std::string_view firstOf(const dstring& text, int n) { return text.view().substr(0, std::max(n, 0)); }

dstring join(std::string_view a, std::string_view b) {
    dstring result;
    result.len(unsigned(std::min(a.size() + b.size(), longestText)));
    if (!result) return result;
    char* end = std::copy(a.begin(), a.end(), result.str());
    std::copy(b.begin(), b.end(), end);
    return result;
}

} // namespace

bool dstring::isShared() const noexcept { return text_ && countOf(text_).load(std::memory_order_acquire) > 1; }

bool dstring::holds(const char* p) const noexcept {
    return text_ && !std::less<>()(p, text_) && !std::less<>()(text_ + length_, p);
}

// Gives the string a block of its own for n characters; those it has and that still fit stay.
void dstring::resize(std::size_t n) {
    if (n > longestText) throw std::length_error("dstring");
    if (n == 0) return clear();
    if (!text_) {
        text_ = newBlock(n);
    } else if (isShared()) {
        char* own = newBlock(n);
        std::memcpy(own, text_, std::min<std::size_t>(n, length_));
        release(std::exchange(text_, own));
    } else if (blockSize(n) != blockSize(length_)) {
        text_ = allocate(text_, n);
    }
    text_[n] = 0;
    length_ = unsigned(n);
}

// The source may lie inside this string: a second owner then keeps the old block alive and unchanged.
dstring& dstring::assign(std::string_view text) {
    const dstring keep = holds(text.data()) ? *this : dstring();
    resize(text.size());
    if (text_) std::memcpy(text_, text.data(), text.size());
    return *this;
}

dstring& dstring::append(std::string_view text) {
    if (text.empty()) return *this;
    const dstring keep = holds(text.data()) ? *this : dstring();
    const std::size_t end = length_;
    resize(end + text.size());
    std::memcpy(text_ + end, text.data(), text.size());
    return *this;
}

template <class T>
dstring& dstring::assignNumber(T number) {
    clear();
    return appendNumber(number);
}

template <class T>
dstring& dstring::appendNumber(T number) {
    char digits[24];
    return append({digits, std::size_t(std::to_chars(digits, digits + sizeof digits, number).ptr - digits)});
}

dstring::dstring(const dstring& other) noexcept : text_(other.text_), length_(other.length_) {
    if (text_) countOf(text_).fetch_add(1, std::memory_order_relaxed);
}

dstring::dstring(dstring&& other) noexcept
    : text_(std::exchange(other.text_, nullptr)), length_(std::exchange(other.length_, 0)) {}

dstring::dstring(const dstring& other, int n) { assign(firstOf(other, n)); }
dstring::dstring(const fstring& text) { assign(text.str()); }
dstring::dstring(const fstring& text, int n) { assign(firstOf(text.str(), n)); }
dstring::dstring(const char* text) { assign(viewOf(text)); }
dstring::dstring(const char* text, int n) { assign(firstOf(text, n)); }
dstring::dstring(char c) { *this = c; }
dstring::dstring(int number) { appendNumber(number); }
dstring::dstring(unsigned number) { appendNumber(number); }
dstring::dstring(long number) { appendNumber(number); }
dstring::dstring(unsigned long number) { appendNumber(number); }
dstring::dstring(const str_t& words) noexcept : text_(words.text), length_(words.length) {}
dstring::~dstring() { clear(); }

dstring& dstring::operator=(const dstring& other) noexcept { return *this = dstring(other); }

dstring& dstring::operator=(dstring&& other) noexcept {
    if (this == &other) return *this;
    clear();
    text_ = std::exchange(other.text_, nullptr);
    length_ = std::exchange(other.length_, 0);
    return *this;
}

dstring& dstring::operator=(const char* text) { return text && text == text_ ? *this : assign(viewOf(text)); }
dstring& dstring::operator=(char c) { return assign({&c, std::size_t(c != 0)}); }
dstring& dstring::operator=(int number) { return assignNumber(number); }
dstring& dstring::operator=(unsigned number) { return assignNumber(number); }
dstring& dstring::operator=(long number) { return assignNumber(number); }
dstring& dstring::operator=(unsigned long number) { return assignNumber(number); }

dstring& dstring::operator+=(const dstring& other) { return &other == this ? *this : append(other.view()); }
dstring& dstring::operator+=(const char* text) { return text && text == text_ ? *this : append(viewOf(text)); }
dstring& dstring::operator+=(char c) { return append({&c, std::size_t(c != 0)}); }
dstring& dstring::operator+=(int number) { return appendNumber(number); }
dstring& dstring::operator+=(unsigned number) { return appendNumber(number); }
dstring& dstring::operator+=(long number) { return appendNumber(number); }
dstring& dstring::operator+=(unsigned long number) { return appendNumber(number); }

dstring& dstring::set(const char* text, int n) { return text && text == text_ ? *this : assign(firstOf(text, n)); }
dstring& dstring::set(const dstring& text, int n) { return &text == this ? *this : assign(firstOf(text, n)); }
dstring& dstring::add(const char* text, int n) { return text && text == text_ ? *this : append(firstOf(text, n)); }
dstring& dstring::add(const dstring& text, int n) { return &text == this ? *this : append(firstOf(text, n)); }

char* dstring::str() {
    if (!text_) return const_cast<char*>("");
    if (isShared()) resize(length_);
    return text_;
}

const dstring& dstring::empty() noexcept {
    static const dstring none;
    return none;
}

void dstring::clear() noexcept {
    if (text_) release(text_);
    text_ = nullptr;
    length_ = 0;
}

void dstring::len(unsigned n) { resize(n); }

void dstring::check() {
    if (text_) resize(std::strlen(text_));
}

dstring& dstring::lower() {
    if (text_) ::lower(str(), int(length_));
    return *this;
}

dstring& dstring::upper() {
    if (text_) ::upper(str(), int(length_));
    return *this;
}

int dstring::find(const dstring& text, bool caseSensitive) const {
    if (!text_) return -1;
    if (!caseSensitive) return dstring(*this).lower().find(dstring(text).lower());
    return int(view().find(text.view()));
}

int dstring::find(char c, bool caseSensitive) const {
    if (!caseSensitive) return dstring(*this).lower().find(::lower(c));
    return int(view().find(c));
}

dstring dstring::subString(int from, int to) const {
    const int end = int(length_);
    from = std::clamp(from, 0, end);
    to = to == -1 ? end : std::clamp(to, 0, end);
    if (from >= to) return {};
    if (to - from == end) return *this;
    return dstring(str() + from, to - from);
}

namespace {
bool isBlank(char c) { return static_cast<unsigned char>(c) <= ' '; }
} // namespace

dstring dstring::trimLeft() const {
    const std::string_view text = view();
    return subString(int(std::find_if_not(text.begin(), text.end(), isBlank) - text.begin()));
}

dstring dstring::trimRight() const {
    const std::string_view text = view();
    return subString(0, int(text.rend() - std::find_if_not(text.rbegin(), text.rend(), isBlank)));
}

dstring dstring::trim() const { return trimLeft().trimRight(); }

std::istream& dstring::getLine(std::istream& in, char delimiter) {
    std::string line;
    std::getline(in, line, delimiter);
    append(line.c_str()); // a zero byte ends the text
    return in;
}

bool dstring::getLine(token& t, char delimiter) const { return nextPiece(t, {&delimiter, 1}); }
bool dstring::getLine(token& t, const dstring& delimiter) const { return nextPiece(t, delimiter.view()); }

bool dstring::nextPiece(token& t, std::string_view delimiter) const {
    if (t.pos >= length_) return false;
    const std::size_t found = delimiter.empty() ? std::string_view::npos : view().find(delimiter, t.pos);
    if (found == std::string_view::npos) {
        t.value = subString(int(t.pos));
        t.pos = length_;
    } else {
        t.value = subString(int(t.pos), int(found));
        t.pos = unsigned(found + delimiter.size());
    }
    return true;
}

bool dstring::getToken(token& t, const dstring& delimiters) const {
    const std::size_t start = view().find_first_not_of(delimiters.view(), t.pos);
    if (start == std::string_view::npos) {
        t.init();
        return false;
    }
    const std::size_t end = std::min<std::size_t>(view().find_first_of(delimiters.view(), start), length_);
    t.value = subString(int(start), int(end));
    t.pos = unsigned(end);
    return true;
}

char* dstring::copyToMem(char* p) const {
    std::memcpy(p, str(), size());
    return p + size();
}

const char* dstring::copyFromMem(const char* p) {
    assign(p);
    return p + size();
}

dstring operator+(const dstring& a, const dstring& b) { return !a ? b : !b ? a : join(a.view(), b.view()); }
dstring operator+(const dstring& a, const char* b) { return join(a.view(), viewOf(b)); }
dstring operator+(const char* a, const dstring& b) { return join(viewOf(a), b.view()); }

std::ostream& operator<<(std::ostream& out, const dstring& text) { return out << text.view(); }
