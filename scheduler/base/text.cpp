#include "scheduler/base/text.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <istream>
#include <locale.h>
#include <string>
#include <wctype.h>

dstring& normalize(dstring& text, bool trailingNewline) {
    if (!text) return text;
    std::string plain(text.view());
    std::erase(plain, '\r');
    if (trailingNewline) {
        plain.erase(plain.find_last_not_of('\n') + 1);
        if (!plain.empty()) plain += '\n';
    }
    return text = dstring(plain.c_str());
}

dstring& denormalize(dstring& out, const dstring& in) {
    std::string lines;
    lines.reserve(in.len());
    for (char c : in.view()) {
        if (c == '\n') lines += '\r';
        lines += c;
    }
    return out += dstring(lines.c_str());
}

char* trim(char* text) {
    if (!text) return nullptr;
    const std::size_t blanks = std::strspn(text, " ");
    if (blanks > 0) std::memmove(text, text + blanks, std::strlen(text + blanks) + 1);
    return text;
}

dstring& trim(dstring& text) {
    const std::size_t blanks = std::strspn(text.view().data(), " ");
    return blanks > 0 ? text = text.subString(int(blanks)) : text;
}

std::string_view trimmed(std::string_view text) {
    constexpr std::string_view blanks = " \t\r\n\v\f";
    const std::size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

void skipeol(std::istream& in) {
    while (in.good() && (in.peek() == '\r' || in.peek() == '\n')) in.get();
}

namespace {

enum class Case { Lower, Upper };

unsigned char mapASCII(unsigned char c, Case to) {
    if (to == Case::Lower) return c >= 'A' && c <= 'Z' ? c + 32 : c;
    return c >= 'a' && c <= 'z' ? c - 32 : c;
}

// The letters of the Windows code page 1252 beyond ASCII.
unsigned char mapCodePage(unsigned char c, Case to) {
    struct Letters {
        unsigned char firstUpper, lastUpper, toLower;
    };
    static constexpr Letters ranges[] = {{0xC0, 0xD6, 32}, {0xD8, 0xDE, 32}, {0x8A, 0x8A, 16},
                                         {0x8C, 0x8C, 16}, {0x8E, 0x8E, 16}, {0x9F, 0x9F, 96}};
    for (const Letters& r : ranges) {
        const int shift = to == Case::Lower ? 0 : r.toLower;
        if (c >= r.firstUpper + shift && c <= r.lastUpper + shift)
            return static_cast<unsigned char>(to == Case::Lower ? c + r.toLower : c - r.toLower);
    }
    return mapASCII(c, to);
}

int lengthInUTF8(char32_t c) { return c < 0x80 ? 1 : c < 0x800 ? 2 : c < 0x10000 ? 3 : 4; }

// Reads one character of several bytes; its length, 0 when the bytes are no UTF-8.
int readUTF8(const char* p, const char* end, char32_t& c) {
    const auto byte = [&](int i) { return static_cast<unsigned char>(p[i]); };
    const int length = byte(0) >= 0xF0 ? 4 : byte(0) >= 0xE0 ? 3 : 2;
    if (byte(0) < 0xC2 || byte(0) > 0xF4 || end - p < length) return 0;
    c = byte(0) & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((byte(i) & 0xC0) != 0x80) return 0;
        c = c << 6 | (byte(i) & 0x3F);
    }
    const bool isSurrogate = c >= 0xD800 && c < 0xE000;
    return c > 0x10FFFF || isSurrogate || lengthInUTF8(c) != length ? 0 : length;
}

void writeUTF8(char* p, int length, char32_t c) {
    for (int i = length - 1; i > 0; --i, c >>= 6) p[i] = char(0x80 | (c & 0x3F));
    p[0] = char((0xF00 >> length & 0xFF) | c);
}

bool isUTF8(const char* p, const char* end) {
    char32_t c;
    while (p < end) {
        const int length = *p >= 0 ? 1 : readUTF8(p, end, c);
        if (length == 0) return false;
        p += length;
    }
    return true;
}

char32_t mapLetter(char32_t c, Case to) {
    static const locale_t letters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    if (!letters) return c;
    return to == Case::Lower ? towlower_l(c, letters) : towupper_l(c, letters);
}

char* mapCase(char* text, int n, Case to) {
    if (!text) return nullptr;
    char* const end = text + std::max(n, 0);
    if (!isUTF8(text, end)) {
        for (char* p = text; p < end; ++p) *p = char(mapCodePage(*p, to));
        return text;
    }
    for (char* p = text; p < end;) {
        if (*p >= 0) {
            *p = char(mapASCII(*p, to));
            ++p;
            continue;
        }
        char32_t c;
        const int length = readUTF8(p, end, c);
        const char32_t mapped = mapLetter(c, to);
        if (lengthInUTF8(mapped) == length) writeUTF8(p, length, mapped);
        p += length;
    }
    return text;
}

} // namespace

char lower(char c) { return *lower(&c, 1); }
char upper(char c) { return *upper(&c, 1); }
char* lower(char* text, int n) { return mapCase(text, n, Case::Lower); }
char* upper(char* text, int n) { return mapCase(text, n, Case::Upper); }

dstring toUTF8(const dstring& text) {
    // The characters 0x80 to 0x9F; all others have their own number. Five places are not used.
    static constexpr char16_t named[] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                         0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                         0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                         0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};
    const std::string_view old = text.view();
    if (isUTF8(old.data(), old.data() + old.size())) return text;
    std::string converted;
    for (unsigned char c : old) {
        const char32_t character = c >= 0x80 && c < 0xA0 ? named[c - 0x80] : c;
        if (character < 0x80) {
            converted += char(c);
            continue;
        }
        char bytes[4];
        const int length = lengthInUTF8(character);
        writeUTF8(bytes, length, character);
        converted.append(bytes, std::size_t(length));
    }
    return converted.c_str();
}

char* memrev(char* bytes, int n) {
    std::reverse(bytes, bytes + n);
    return bytes;
}

std::string& encodeToCSV(std::string& out, std::string_view value, char separator) {
    if (value.find('"') == value.npos && value.find(separator) == value.npos) return out += value;
    out += '"';
    for (char c : value) {
        if (c == '"') out += '"';
        out += c;
    }
    return out += '"';
}

dstring& encodeToCSV(dstring& out, const dstring& value, char separator) {
    std::string text;
    return out += encodeToCSV(text, value.view(), separator).c_str();
}

dstring& encodeToCSV(dstring& out, const TDArray<dstring>& cells, char separator) {
    for (int i = 0; i < cells.getCount(); ++i) {
        if (i > 0) out += separator;
        if (const dstring* cell = cells.getAt(i)) encodeToCSV(out, *cell, separator);
    }
    return out;
}

namespace {

// A line without quotes has no cell behind a separator at its end; a line with quotes has one.
template <class Take>
void cutCells(std::string_view line, char separator, Take take) {
    if (line.find('"') == line.npos) {
        for (std::size_t start = 0, end; start < line.size(); start = end + 1) {
            end = std::min(line.find(separator, start), line.size());
            take(line.substr(start, end - start));
        }
        return;
    }
    std::string cell;
    bool isQuoted = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (isQuoted && line.substr(i, 2) == "\"\"") {
            cell += line[++i];
        } else if (line[i] == '"') {
            isQuoted = !isQuoted;
        } else if (line[i] == separator && !isQuoted) {
            take(cell);
            cell.clear();
        } else {
            cell += line[i];
        }
    }
    take(cell);
}

} // namespace

void decodeFromCSV(const dstring& line, TDArray<dstring>& cells, char separator) {
    const dstring text = line; // the line may be one of the cells
    cells.clear();
    cutCells(text.view(), separator,
             [&](std::string_view cell) { cells.append(new dstring(cell.data(), int(cell.size()))); });
}

void decodeFromCSV(std::string_view line, std::vector<std::string>& cells, char separator) {
    std::size_t count = 0;
    cutCells(line, separator, [&](std::string_view cell) {
        if (count == cells.size()) cells.emplace_back();
        cells[count++] = cell;
    });
    cells.resize(count);
}

namespace {

std::size_t nameLength(const dstring& text) { return text.view().find_last_not_of("0123456789") + 1; }

} // namespace

dstring extractName(const dstring& text, const dstring& fallback) {
    const std::size_t length = nameLength(text);
    return length == 0 ? fallback : text.subString(0, int(length));
}

int extractNum(const dstring& text, int fallback) {
    const std::size_t length = nameLength(text);
    return length == text.len() ? fallback : leadingInt(text.view().substr(length));
}

int leadingInt(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    long number = 0;
    for (const char c : text) {
        if (c < '0' || c > '9') break;
        number = std::min(number * 10 + (c - '0'), -long(INT_MIN));
    }
    return int(isNegative ? -number : std::min<long>(number, INT_MAX));
}
