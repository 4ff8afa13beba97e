/*
 * Converts whole texts between UTF-8 and the code page that a file names. The western page goes
 * through the program's own table, the others through iconv. Reading always gives a text, if need
 * be by taking the bytes as western; writing gives nothing when one character can't be expressed,
 * so the caller has to choose another page.
 */
#include "scheduler/providers/mpx/codePages.h"

#include "scheduler/base/text.h"

#include <algorithm>
#include <cctype>
#include <iconv.h>
#include <map>

static constexpr const char* westernPage = "CP1252";

// "1251" becomes "CP1251". "ANSI", an empty name and anything unknown count as western.
static std::string systemName(const std::string& page) {
    const bool isNumber =
        !page.empty() && std::all_of(page.begin(), page.end(), [](unsigned char c) { return std::isdigit(c); });
    if (page == "65001") return "UTF-8";
    return page == "MAC" ? "MACINTOSH" : isNumber ? "CP" + page : westernPage;
}

static std::optional<std::string> convert(std::string_view text, const std::string& from, const std::string& to) {
    const iconv_t converter = iconv_open(to.c_str(), from.c_str());
    if (converter == iconv_t(-1)) return std::nullopt;
    std::string made(3 * text.size(), 0); // a character of one byte has up to three in UTF-8
    char *in = const_cast<char*>(text.data()), *out = made.data();
    std::size_t left = text.size(), room = made.size();
    // iconv stops with -1 at a character that it can't read or express, or at one cut short at the
    // end. A part is never returned.
    const bool isWhole = iconv(converter, &in, &left, &out, &room) != std::size_t(-1);
    iconv_close(converter);
    made.resize(out - made.data());
    return isWhole ? std::optional(made) : std::nullopt;
}

// The system knows no letters for five of the bytes, but files that say "ANSI" may be in the code page of any Windows:
// each byte has to come back.
static std::optional<std::string> toWestern(std::string_view text) {
    // Made once, by converting each upper byte as fromCodePage() does, so the way back matches it
    // byte for byte.
    static const auto bytes = [] {
        std::map<std::string, char, std::less<>> all;
        for (int byte = 0x80; byte < 0x100; ++byte) all[toUTF8(dstring(char(byte))).str()] = char(byte);
        return all;
    }();
    std::string made;
    for (std::size_t at = 0, end; at < text.size(); at = end) {
        // Bytes of the form 10xxxxxx continue a character, so this finds where the next one
        // begins.
        end = at + 1;
        while (end < text.size() && (text[end] & 0xC0) == 0x80) ++end;
        const auto found = bytes.find(text.substr(at, end - at));
        const bool isPlain = (text[at] & 0x80) == 0;
        if (!isPlain && found == bytes.end()) return std::nullopt;
        made += isPlain ? text[at] : found->second;
    }
    return made;
}

std::string fromCodePage(std::string_view bytes, const std::string& page) {
    // The conversion leaves a text unchanged when it is UTF-8 already, and plain ASCII too; then
    // the named page no longer matters.
    const std::string western = toUTF8(dstring(bytes.data(), int(bytes.size()))).str();
    if (western == bytes || systemName(page) == westernPage) return western;
    // Western is also the answer for a page that iconv lacks or bytes that the page doesn't
    // define.
    return convert(bytes, systemName(page), "UTF-8").value_or(western);
}

std::optional<std::string> toCodePage(std::string_view text, const std::string& page) {
    const std::string name = systemName(page);
    return name == westernPage ? toWestern(text) : convert(text, "UTF-8", name);
}
