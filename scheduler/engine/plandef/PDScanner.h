#pragma once

#include <string>
#include <string_view>
#include <vector>

enum class PDWord : unsigned char {
    end,
    mistake, // nothing that the language knows; the code is the message
    identifier,
    integer,
    real,
    type,      // the code is a PDType
    aggregate, // a PDAggregate
    members,   // a PDMembers
    truth,     // 1, 0 or 2 for "indef"
    constraint,
    each, // "for"
    in,
    both, // "and"
    either,
    negation,
    implies,
    difference,
    less,
    lessEqual,
    greater,
    greaterEqual,
    notEqual,
    equal,
    plus,
    minus,
    times,
    divide,
    power,
    range,
    semicolon,
    comma,
    dot,
    openBracket,
    closeBracket,
    openBrace,
    closeBrace,
};

enum PDType : int { ptUnknown = 0, ptBool = 1, ptInt = 2, ptReal = 3, ptSet = 4, ptObject = 5 };
enum PDAggregate : int { paAll, paExists, paSum, paProduct, paMinimum, paMaximum };
enum PDMembers : int { pmSubjobs, pmResources, pmAssignedResources, pmConsumedResources };

// What stands behind a word when the text is written anew.
enum class PDLayout : unsigned char { tight, spaceBehind, spaces, lineBehind };

struct PDToken {
    PDWord word = PDWord::end;
    PDLayout layout = PDLayout::tight;
    int code = 0;
    int line = 0;          // on which the token ends
    std::string_view text; // a part of the text that was read
    std::string written;   // to write instead; empty: the text
};

// Cuts a text into tokens. The longest match wins; blanks and comments only part tokens. The last token is `end`, or
// the mistake that stopped the scanner.
std::vector<PDToken> PDScan(std::string_view text);
