/*
 * Collects the variables of a web request: from QUERY_STRING for GET, from standard input for
 * POST. Both ways cut the text at '&' and give each piece to append, which decodes it and parts
 * name from value. Other methods leave the list empty.
 */
#include "scheduler/base/CGIQuery.h"

#include "scheduler/base/text.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <string>

CGIQuery::CGIQuery(bool parse) {
    if (parse) parseVariables();
}

void CGIQuery::parseVariables() {
    variables_.clear();
    const dstring method = std::getenv("REQUEST_METHOD");
    isQuery_ = method == "GET" || method == "POST";
    if (method == "GET") parseQueryString();
    if (method == "POST") parseBody();
}

void CGIQuery::parseQueryString() {
    const dstring query = std::getenv("QUERY_STRING");
    dstring::token piece;
    while (query.getLine(piece, '&')) append(piece.value);
    if (!query.isEmpty()) setenv("QUERY_STRING", "", 1); // a request is read once
}

void CGIQuery::parseBody() {
    int left = leadingInt(std::getenv("CONTENT_LENGTH"));
    while (left > 0 && std::cin.peek() != std::istream::traits_type::eof()) {
        std::string piece;
        char c = 0;
        // Separators count towards the stated length too; a body that ends early stops both loops.
        while (left > 0 && std::cin.get(c)) {
            --left;
            if (c == '&') break;
            piece += c;
        }
        append(piece.c_str());
    }
}

// The escapes are undone first, so an escaped '=' parts name and value too.
void CGIQuery::append(dstring piece) {
    if (!piece.isEmpty()) {
        // Before the escapes are undone, so that an escaped plus, %2B, stays a plus.
        std::replace(piece.str(), piece.str() + piece.len(), '+', ' ');
        unescapeURL(piece.str());
        piece.check();
    }
    // A piece without '=' becomes a name with an empty value.
    const int end = piece.find('=');
    variables_.append(end < 0 ? piece : piece.subString(0, end), end < 0 ? dstring() : piece.subString(end + 1));
}
