#pragma once

#include "scheduler/base/TDArray.h"
#include "scheduler/base/dstring.h"

#include <cstdint>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

// Functions on 8-bit texts. Those that take a dstring& and return it change that string in place.

// Line ends and blanks.
dstring& normalize(dstring& text, bool trailingNewline); // drops CR; on request ends with exactly one LF
dstring& denormalize(dstring& out, const dstring& in);   // appends `in`, each LF as CR LF
char* trim(char* text);                                  // without the leading blanks
dstring& trim(dstring& text);
std::string_view trimmed(std::string_view text); // without the blanks and line ends at either end
void skipeol(std::istream& in);

// Case, for the letters of all alphabets. The length never changes: a letter whose other form has another length
// stays as it is. Text that is no UTF-8 reads as the Windows code page 1252.
char lower(char c);
char upper(char c);
char* lower(char* text, int n);
char* upper(char* text, int n);

// The text as UTF-8, for display: other text is converted from the code page.
dstring toUTF8(const dstring& text);

char* memrev(char* bytes, int n);

// Comma-separated values with any separator. A value is quoted when it holds the separator or a double quote.
dstring& encodeToCSV(dstring& out, const dstring& value, char separator);
dstring& encodeToCSV(dstring& out, const TDArray<dstring>& cells, char separator);
std::string& encodeToCSV(std::string& out, std::string_view value, char separator);
void decodeFromCSV(const dstring& line, TDArray<dstring>& cells, char separator);
void decodeFromCSV(std::string_view line, std::vector<std::string>& cells, char separator);

// Digits in either case are read, lower case is written, the most significant digit first. What is no digit
// counts as 0. Writers return the buffer and, unless said otherwise, write no terminator.
unsigned char x2c(const char* digits);
std::uint16_t x2s(const char* digits);
std::uint32_t x2l(const char* digits);
std::uint32_t x2n(const char* digits, int n); // up to n digits, stopping at the terminator
char* c2x(char* out, unsigned char value);
char* s2x(char* out, std::uint16_t value);
char* l2x(char* out, std::uint32_t value);
char* n2x(char* out, std::uint32_t value, int n);  // n digits and a terminator
char* b2x(char* out, const char* bytes, int n);    // n digits of a little-endian number
char* x2b(const char* digits, char* bytes, int n); // the inverse; returns the bytes
unsigned char o2c(const char* digits);
dstring c2o(unsigned char value);

// Escapes.
char* unescapeURL(char* text);
char* unescapeCPP(char* text);
dstring& unescapeCPP(dstring& text);
dstring& escapeCPP(dstring& out, const dstring& in); // appends
dstring escapeCPP(const dstring& in);

// A name and its trailing number: "Job12" is "Job" and 12.
dstring extractName(const dstring& text, const dstring& fallback);
int extractNum(const dstring& text, int fallback);

// The decimal number at the start of a text: leading white space, a sign, digits; 0 when there is none. Numbers
// out of range give the nearest int.
int leadingInt(std::string_view text);
inline int leadingInt(const char* text) { return leadingInt(viewOf(text)); }
inline int leadingInt(const dstring& text) { return leadingInt(text.view()); }
