#pragma once

#include <compare>
#include <memory>

class dstring;

// A text in a buffer of fixed capacity that never grows: what does not fit is cut. It suits calls that fill a
// character array.
class fstring {
public:
    struct fsize {
        unsigned value;
        explicit constexpr fsize(unsigned bytes = 120) : value(bytes) {}
    };

    explicit fstring(fsize capacity = fsize());
    fstring(const char* text, fsize capacity = fsize());
    explicit fstring(char c, fsize capacity = fsize());
    explicit fstring(int number, fsize capacity = fsize());
    explicit fstring(unsigned number, fsize capacity = fsize());
    explicit fstring(long number, fsize capacity = fsize());
    explicit fstring(unsigned long number, fsize capacity = fsize());
    explicit fstring(const dstring& text, fsize capacity = fsize()); // grows the capacity to hold the whole text
    fstring(const fstring& other, fsize ignored = fsize());          // takes the other's capacity

    fstring& operator=(const fstring& other);
    fstring& operator=(const char* text);
    fstring& operator=(char c);
    fstring& operator=(int number);
    fstring& operator=(unsigned number);
    fstring& operator=(long number);
    fstring& operator=(unsigned long number);

    // A text appended to itself appends nothing.
    fstring& operator+=(const fstring& other);
    fstring& operator+=(const char* text);
    fstring& operator+=(char c);
    fstring& operator+=(int number);
    fstring& operator+=(unsigned number);
    fstring& operator+=(long number);
    fstring& operator+=(unsigned long number);
    template <class T>
    fstring& operator<<(const T& value) {
        return *this += value;
    }

    char* str() noexcept { return text_.get(); }
    const char* str() const noexcept { return text_.get(); }
    char& operator[](int i) noexcept { return text_[i]; }
    char operator[](int i) const noexcept { return text_[i]; }
    unsigned capacity() const noexcept { return capacity_; }
    unsigned len() const noexcept;
    bool isEmpty() const noexcept { return text_[0] == 0; }
    bool operator!() const noexcept { return isEmpty(); }
    void clear() noexcept { text_[0] = 0; }
    static const fstring& empty();

private:
    std::unique_ptr<char[]> text_;
    unsigned capacity_; // of the buffer in bytes, terminator included

    fstring& write(unsigned at, const char* text);
};

bool operator==(const fstring& a, const fstring& b) noexcept;
bool operator==(const fstring& a, const char* b) noexcept; // a null text equals nothing
std::strong_ordering operator<=>(const fstring& a, const fstring& b) noexcept;
std::strong_ordering operator<=>(const fstring& a, const char* b) noexcept;

// The results have room for both.
fstring operator+(const fstring& a, const fstring& b);
fstring operator+(const fstring& a, const char* b);
fstring operator+(const char* a, const fstring& b);
