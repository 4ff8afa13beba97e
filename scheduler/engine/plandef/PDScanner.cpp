/*
 * Cuts a text into tokens in one pass, leaving out blanks and comments but counting the lines in
 * both. PDScan() runs a Scanner, whose next() finds where a token begins and leaves it to word()
 * to choose between name, number and sign. The list ends with a single token that is either an end
 * or a mistake, and PDReader relies on that. Tokens are views, so the text has to outlive them.
 */
#include "scheduler/engine/plandef/PDScanner.h"

#include <algorithm>

namespace {

// `code` tells apart words that the grammar treats alike, such as `sum` and `max`, which are both
// aggregates.
struct Fixed {
    std::string_view text;
    PDWord word;
    int code = 0;
};

constexpr Fixed keywords[] = {
    {"AssignedResources", PDWord::members, pmAssignedResources},
    {"ConsumedResources", PDWord::members, pmConsumedResources},
    {"Resources", PDWord::members, pmResources},
    {"Subjobs", PDWord::members, pmSubjobs},
    {"all", PDWord::aggregate, paAll},
    {"and", PDWord::both},
    {"bool", PDWord::type, ptBool},
    {"constraint", PDWord::constraint},
    {"exists", PDWord::aggregate, paExists},
    {"false", PDWord::truth, 0},
    {"for", PDWord::each},
    {"in", PDWord::in},
    {"indef", PDWord::truth, 2},
    {"int", PDWord::type, ptInt},
    {"max", PDWord::aggregate, paMaximum},
    {"min", PDWord::aggregate, paMinimum},
    {"not", PDWord::negation},
    {"or", PDWord::either},
    {"prod", PDWord::aggregate, paProduct},
    {"real", PDWord::type, ptReal},
    {"set", PDWord::type, ptSet},
    {"sum", PDWord::aggregate, paSum},
    {"true", PDWord::truth, 1},
};

constexpr Fixed signs[] = {
    // longer ones first
    {"<=", PDWord::lessEqual},  {">=", PDWord::greaterEqual}, {"!=", PDWord::notEqual}, {"->", PDWord::implies},
    {"..", PDWord::range},      {"<", PDWord::less},          {">", PDWord::greater},   {"=", PDWord::equal},
    {"+", PDWord::plus},        {"-", PDWord::minus},         {"*", PDWord::times},     {"/", PDWord::divide},
    {"^", PDWord::power},       {"&", PDWord::both},          {"|", PDWord::either},    {"!", PDWord::negation},
    {"\\", PDWord::difference}, {";", PDWord::semicolon},     {",", PDWord::comma},     {".", PDWord::dot},
    {"(", PDWord::openBracket}, {")", PDWord::closeBracket},  {"{", PDWord::openBrace}, {"}", PDWord::closeBrace},
};

// These become the code of the mistake token, which PDReader::refuseSyntax() passes on in its
// PDError.
constexpr int unclosedComment = 10020, unknownCharacter = 10021;

// Plain comparisons don't depend on a locale. A letter beyond ASCII is therefore an unknown
// character, unless it stands in a comment.
bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }

class Scanner {
public:
    explicit Scanner(std::string_view text) : text(text) {}

    std::vector<PDToken> run() {
        std::vector<PDToken> tokens;
        do tokens.push_back(next());
        while (tokens.back().word != PDWord::end && tokens.back().word != PDWord::mistake);
        return tokens;
    }

private:
    std::string_view text;
    std::size_t at = 0;
    int line = 1;

    // Past the end it answers a zero, which is neither digit nor letter, so the loops that use it
    // stop there without a check of their own.
    char ahead(std::size_t distance) const { return at + distance < text.size() ? text[at + distance] : '\0'; }

    PDToken token(PDWord word, std::size_t length, int code = 0) {
        PDToken made;
        made.word = word;
        made.code = code;
        made.line = line;
        made.text = text.substr(at, length);
        at += length;
        return made;
    }

    PDToken next() {
        while (at < text.size()) {
            const char c = text[at];
            if (c == '\n') ++line;
            if (c == ' ' || c == '\t' || c == '\r' || c == '\n')
                ++at;
            else if (text.substr(at, 2) != "/*")
                return word();
            else if (!skipComment())
                return token(PDWord::mistake, text.size() - at, unclosedComment);
        }
        return token(PDWord::end, 0);
    }

    bool skipComment() {
        const std::size_t end = text.find("*/", at + 2), behind = end == text.npos ? text.size() : end + 2;
        line += int(std::count(text.begin() + std::ptrdiff_t(at), text.begin() + std::ptrdiff_t(behind), '\n'));
        if (end == text.npos) return false;
        at = behind;
        return true;
    }

    PDToken word() {
        if (isLetter(text[at])) return name();
        // A dot begins a number only before a digit: `.5` is one, but in `a.b` the dot is a sign.
        if (isDigit(text[at]) || (text[at] == '.' && isDigit(ahead(1)))) return number();
        for (const Fixed& sign : signs)
            if (text.substr(at, sign.text.size()) == sign.text) return token(sign.word, sign.text.size());
        return token(PDWord::mistake, 1, unknownCharacter);
    }

    PDToken name() {
        std::size_t length = 1;
        while (isLetter(ahead(length)) || isDigit(ahead(length))) ++length;
        const std::string_view found = text.substr(at, length);
        // Keywords are compared with the whole name, so `index` is an identifier although it
        // starts with `in`.
        for (const Fixed& keyword : keywords)
            if (keyword.text == found) return token(keyword.word, length, keyword.code);
        return token(PDWord::identifier, length);
    }

    // In 1..5 the dots are no part of the number.
    PDToken number() {
        PDWord word = PDWord::integer;
        std::size_t length = digits(0);
        // `1.` is already real, with no digit needed behind the dot.
        if (ahead(length) == '.' && (length == 0 || ahead(length + 1) != '.')) {
            word = PDWord::real;
            length = digits(length + 1);
        }
        if (ahead(length) == 'e' || ahead(length) == 'E') {
            const std::size_t sign = ahead(length + 1) == '+' || ahead(length + 1) == '-' ? 1 : 0;
            // An exponent counts only if it has a digit: `2e+` gives the whole number 2, a name
            // `e` and a plus.
            if (isDigit(ahead(length + 1 + sign))) {
                word = PDWord::real;
                length = digits(length + 1 + sign);
            }
        }
        return token(word, length);
    }

    std::size_t digits(std::size_t from) const {
        while (isDigit(ahead(from))) ++from;
        return from;
    }
};

} // namespace

std::vector<PDToken> PDScan(std::string_view text) { return Scanner(text).run(); }
