#include "scheduler/providers/mpx/codePages.h"

#include "scheduler/base/text.h"

#include <algorithm>
#include <cctype>
#include <iconv.h>

static std::string systemName(const std::string& page) {
    const bool isNumber =
        !page.empty() && std::all_of(page.begin(), page.end(), [](unsigned char c) { return std::isdigit(c); });
    if (page == "65001") return "UTF-8";
    return page == "MAC" ? "MACINTOSH" : isNumber ? "CP" + page : "CP1252";
}

static std::optional<std::string> convert(std::string_view text, const std::string& from, const std::string& to) {
    const iconv_t converter = iconv_open(to.c_str(), from.c_str());
    if (converter == iconv_t(-1)) return std::nullopt;
    std::string made(3 * text.size(), 0); // a character of one byte has up to three in UTF-8
    char *in = const_cast<char*>(text.data()), *out = made.data();
    std::size_t left = text.size(), room = made.size();
    const bool isWhole = iconv(converter, &in, &left, &out, &room) != std::size_t(-1);
    iconv_close(converter);
    made.resize(out - made.data());
    return isWhole ? std::optional(made) : std::nullopt;
}

std::string fromCodePage(std::string_view bytes, const std::string& page) {
    const dstring guess = toUTF8(dstring(bytes.data(), int(bytes.size())));
    if (guess.view() == bytes) return std::string(bytes);
    return convert(bytes, systemName(page), "UTF-8").value_or(guess.str());
}

std::optional<std::string> toCodePage(std::string_view text, const std::string& page) {
    return convert(text, "UTF-8", systemName(page));
}
