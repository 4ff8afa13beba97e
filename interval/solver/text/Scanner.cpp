/*
 * Turns the text of a model into a flat list of tokens, in one pass from left to right. `scan`
 * alternates between `skip`, which moves past blanks and comments, and picking the next token by
 * its first character, with `number` for numerals. Token texts are views into the input, which
 * therefore has to outlive them; `placeIn` works out line and column from the address of such a
 * view.
 */
#include "interval/solver/text/Scanner.h"
#include <algorithm>
#include <array>
#include <charconv>

namespace interval {

namespace {

// The first match wins, so a sign must stand before any shorter one that it begins with: with `-`
// ahead of `->`, an arrow would be cut into `-` and `>`.
constexpr std::array<std::string_view, 26> signs{"<->", "->", "<=", ">=", "!=", "..", "<", ">", "=",
                                                 "+",   "-",  "*",  "/",  "^",  "&",  "|", "!", "(",
                                                 ")",   "[",  "]",  "{",  "}",  ",",  ";", ":"};

bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }

// Blanks and comments; an open comment is left as it stands.
std::size_t skip(std::string_view text, std::size_t at) {
    for (;;) {
        const std::string_view rest = text.substr(at);
        if (rest.starts_with("//"))
            at = std::min(text.find('\n', at), text.size());
        else if (rest.starts_with("/*") && text.find("*/", at + 2) != text.npos)
            at = text.find("*/", at + 2) + 2;
        else if (!rest.empty() && (rest[0] == ' ' || (rest[0] >= '\t' && rest[0] <= '\r')))
            ++at;
        else
            return at;
    }
}

Token number(std::string_view rest) {
    std::size_t length = 0;
    const auto digits = [&] {
        while (length < rest.size() && isDigit(rest[length])) ++length;
    };
    digits();
    // A point belongs to the number unless it begins a range, as in 1..5.
    bool real = false;
    if (length < rest.size() && rest[length] == '.' && !rest.substr(length).starts_with("..")) {
        real = true;
        ++length;
        digits();
    }
    // An exponent counts only with a digit behind it: `2e5` is one number, while `2e` is the
    // number 2 and then the name `e`.
    if (length < rest.size() && (rest[length] == 'e' || rest[length] == 'E')) {
        std::size_t exponent = length + 1;
        if (exponent < rest.size() && (rest[exponent] == '+' || rest[exponent] == '-')) ++exponent;
        if (exponent < rest.size() && isDigit(rest[exponent])) {
            real = true;
            length = exponent;
            digits();
        }
    }
    Token token{real ? Token::real : Token::whole, rest.substr(0, length)};
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + length, token.value);
    constexpr double exact = 9007199254740992; // whole numbers up to here are what they say
    // A number out of range becomes `unknown` but keeps its full text, so that a message can quote
    // it.
    if (error != std::errc() || end != rest.data() + length || (!real && token.value > exact))
        token.kind = Token::unknown;
    return token;
}

} // namespace

std::vector<Token> scan(std::string_view text) {
    std::vector<Token> tokens;
    for (std::size_t at = skip(text, 0);; at = skip(text, at)) {
        const std::string_view rest = text.substr(at);
        if (rest.empty()) {
            // This empty view still points to the end of the text, so `placeIn` can name a place
            // there.
            tokens.push_back({Token::end, rest});
            return tokens;
        }
        // What nothing below recognises stays one unknown character, so `at` moves on in every
        // round. For an open comment that is its `/`.
        Token token{Token::unknown, rest.substr(0, 1)};
        if (isLetter(rest[0])) {
            const auto last =
                std::find_if_not(rest.begin(), rest.end(), [](char c) { return isLetter(c) || isDigit(c); });
            token = {Token::name, rest.substr(0, last - rest.begin())};
        } else if (isDigit(rest[0]) || (rest[0] == '.' && rest.size() > 1 && isDigit(rest[1]))) {
            token = number(rest);
        } else if (!rest.starts_with("/*")) {
            for (const std::string_view sign : signs)
                if (rest.starts_with(sign)) {
                    token = {Token::sign, rest.substr(0, sign.size())};
                    break;
                }
        }
        tokens.push_back(token);
        at += token.text.size();
    }
}

std::string placeIn(std::string_view text, const Token& token) {
    const std::string_view before = text.substr(0, token.text.data() - text.data());
    const auto line = std::count(before.begin(), before.end(), '\n') + 1;
    const std::size_t start = before.rfind('\n');
    // Columns count bytes from 1. In "x = 1;\n  y = 2;" the `y` has 9 bytes before it and the
    // newline is at 6, which gives 9 - 7 + 1 = 3.
    const std::size_t column = before.size() - (start == before.npos ? 0 : start + 1) + 1;
    return "line " + std::to_string(line) + ", column " + std::to_string(column);
}

} // namespace interval
