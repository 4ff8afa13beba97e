#pragma once
#include <string>
#include <string_view>
#include <vector>

// Cuts the text of a model into words, numbers and signs.
namespace interval {

struct Token {
    enum Kind : char { end, name, whole, real, sign, unknown };
    Kind kind;
    std::string_view text;
    double value = 0; // of a number

    bool is(std::string_view word) const { return (kind == name || kind == sign) && text == word; }
};

// The last token is `end`. Comments run from /* to */ or from // to the end of the line.
std::vector<Token> scan(std::string_view text);

// "line 3, column 7" of a place within the text.
std::string placeIn(std::string_view text, const Token& token);

} // namespace interval
