#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iosfwd>
#include <string_view>

class fstring;
class TUid;

// The string type of every signature in the scheduler: a pointer to the characters and a length. Copies share one
// counted block of characters, so passing and returning strings by value is cheap; the first change of a shared
// string gives it a block of its own. The count is atomic: two threads may hold, copy and release copies of one
// string at the same time, as long as each thread changes only its own dstring objects.
//
// A string holds 8-bit characters and never a zero byte; its text always ends with one. New text is UTF-8.
class dstring {
public:
    // The bare words of a string, to hand a block over without counting it.
    struct str_t {
        char* text;
        unsigned length;
    };
    struct token;

    dstring() noexcept = default;
    dstring(const dstring& other) noexcept;
    dstring(dstring&& other) noexcept;
    dstring(const dstring& other, int n); // the first n characters
    dstring(const fstring& text);
    dstring(const fstring& text, int n);
    dstring(const char* text); // null gives the empty string
    dstring(const char* text, int n);
    explicit dstring(char c);
    explicit dstring(int number);
    explicit dstring(unsigned number);
    explicit dstring(long number);
    explicit dstring(unsigned long number);
    explicit dstring(const TUid& id); // the identifier's text in the default format
    explicit dstring(const str_t& words) noexcept;
    ~dstring();

    dstring& operator=(const dstring& other) noexcept;
    dstring& operator=(dstring&& other) noexcept;
    dstring& operator=(const char* text);
    dstring& operator=(char c);
    dstring& operator=(int number);
    dstring& operator=(unsigned number);
    dstring& operator=(long number);
    dstring& operator=(unsigned long number);

    // Appending a string to itself leaves it as it is.
    dstring& operator+=(const dstring& other);
    dstring& operator+=(const char* text);
    dstring& operator+=(char c);
    dstring& operator+=(int number);
    dstring& operator+=(unsigned number);
    dstring& operator+=(long number);
    dstring& operator+=(unsigned long number);

    template <class T>
    dstring& set(const T& value) {
        return *this = value;
    }
    template <class T>
    dstring& add(const T& value) {
        return *this += value;
    }
    template <class T>
    dstring& operator<<(const T& value) {
        return *this += value;
    }

    // At most the first n characters.
    dstring& set(const char* text, int n);
    dstring& set(const dstring& text, int n);
    dstring& add(const char* text, int n);
    dstring& add(const dstring& text, int n);

    const char* str() const noexcept { return text_ ? text_ : ""; }
    char* str(); // writable, except for the empty string
    char operator[](int i) const noexcept { return str()[i]; }
    char& operator[](int i) { return str()[i]; }
    std::string_view view() const noexcept { return {str(), length_}; }
    explicit operator str_t() const noexcept { return {text_, length_}; }

    unsigned len() const noexcept { return length_; }
    unsigned size() const noexcept { return length_ + 1; }
    bool isEmpty() const noexcept { return length_ == 0; }
    bool operator!() const noexcept { return length_ == 0; }
    static const dstring& empty() noexcept;

    void clear() noexcept;
    void len(unsigned n); // cuts the text, or makes room that the caller fills through str()
    void check();         // takes the length anew, up to the first zero byte
    dstring& lower();
    dstring& upper();

    // Position of the first occurrence, or -1.
    int find(const dstring& text, bool caseSensitive = true) const;
    int find(char c, bool caseSensitive = true) const;

    dstring subString(int from, int to = -1) const; // up to, not including, `to`; -1 takes the rest
    dstring trimLeft() const;
    dstring trimRight() const;
    dstring trim() const;

    // Appends the next line of the stream, without its delimiter. The stream fails when it had no more lines, so
    // `while (line.clear(), line.getLine(in))` reads them all.
    std::istream& getLine(std::istream& in, char delimiter = '\n');

    // Walk this string piece by piece; the pieces come in the token's value. getLine cuts at every delimiter,
    // getToken skips runs of them.
    bool getLine(token& t, char delimiter) const;
    bool getLine(token& t, const dstring& delimiter) const;
    bool getToken(token& t, const dstring& delimiters) const;

    // Flat records: the characters and a zero byte. The last two return the place behind them.
    unsigned getMemSize() const noexcept { return length_ + 1; }
    char* copyToMem(char* p) const;
    const char* copyFromMem(const char* p);

private:
    char* text_ = nullptr; // behind the block's 32-bit count; null for the empty string
    unsigned length_ = 0;

    bool isShared() const noexcept;
    bool holds(const char* p) const noexcept;
    void resize(std::size_t n);
    dstring& assign(std::string_view text);
    dstring& append(std::string_view text);
    bool nextPiece(token& t, std::string_view delimiter) const;
    template <class T>
    dstring& assignNumber(T number);
    template <class T>
    dstring& appendNumber(T number);
};

struct dstring::token {
    unsigned pos = 0;
    dstring value;

    void init() {
        pos = 0;
        value.clear();
    }
};

// Texts compare byte by byte as unsigned values, so a prefix sorts first. A null text reads as the empty one.
inline std::string_view viewOf(const char* text) { return text ? std::string_view(text) : std::string_view(); }

inline bool operator==(const dstring& a, const dstring& b) noexcept { return a.view() == b.view(); }
inline bool operator==(const dstring& a, const char* b) noexcept { return a.view() == viewOf(b); }
inline std::strong_ordering operator<=>(const dstring& a, const dstring& b) noexcept { return a.view() <=> b.view(); }
inline std::strong_ordering operator<=>(const dstring& a, const char* b) noexcept { return a.view() <=> viewOf(b); }

dstring operator+(const dstring& a, const dstring& b);
dstring operator+(const dstring& a, const char* b);
dstring operator+(const char* a, const dstring& b);

std::ostream& operator<<(std::ostream& out, const dstring& text);

template <>
struct std::hash<dstring> {
    std::size_t operator()(const dstring& text) const noexcept { return std::hash<std::string_view>()(text.view()); }
};
