/*
 * Lets the reader go through a text while the overrides look up new names and put them into
 * `written` of their tokens. Once reading has ended, write() goes over the tokens that were taken
 * and joins their words, layout and the comments between them. Where grammar stopped the reading,
 * the remainder is copied unchanged.
 */
#include "scheduler/engine/plandef/PDRewriter.h"

namespace {

dstring textOf(const PDToken& token) { return dstring(token.text.data(), int(token.text.size())); }

// What stands between two tokens is blanks and comments.
void writeComments(std::string& out, std::string_view between) {
    // The closing sign is always found: an unclosed comment makes the scanner end with a mistake,
    // so none lies between tokens that were read.
    for (std::size_t at = between.find("/*"); at != between.npos;) {
        const std::size_t end = between.find("*/", at + 2) + 2;
        out += between.substr(at, end - at);
        at = between.find("/*", end);
    }
}

std::string_view wordOf(const PDToken& token) {
    if (!token.written.empty()) return token.written;
    switch (token.word) {
    case PDWord::both:
        return "and";
    case PDWord::either:
        return "or";
    case PDWord::negation:
        return "not";
    default:
        return token.text;
    }
}

void writeToken(std::string& out, const PDToken& token) {
    if (token.layout == PDLayout::spaces) out += ' ';
    out += wordOf(token);
    if (token.layout == PDLayout::spaces || token.layout == PDLayout::spaceBehind) out += ' ';
    if (token.layout == PDLayout::lineBehind) out += "\r\n";
}

} // namespace

std::string PDRewriter::write() {
    bool complete = true;
    try {
        read();
    } catch (const PDError& error) {
        refuse(error);
        complete = false;
    }
    std::string out;
    std::size_t behind = 0;
    // The text of a token stays a view into text_ even when the token is renamed, so the distance
    // of the pointers is its place.
    const auto placeOf = [this](const PDToken& token) { return std::size_t(token.text.data() - text_.data()); };
    for (std::size_t i = 0; i < at_; ++i) {
        const std::size_t place = placeOf(tokens_[i]);
        writeComments(out, text_.substr(behind, place - behind));
        behind = place + tokens_[i].text.size();
        writeToken(out, tokens_[i]);
    }
    const std::string_view rest = text_.substr(behind);
    if (complete) {
        writeComments(out, rest);
        return out;
    }
    // From here on it stays as it is, with its own blanks; only a sign that became a word may need one more.
    if (at_ > 0) {
        const PDToken& last = tokens_[at_ - 1];
        out.erase(out.find_last_not_of(" \r\n") + 1);
        // In `x&;` the `&` is written as `and`, and the blank behind it was erased just now, so
        // the result is `x and ;`.
        if (last.written.empty() && wordOf(last) != last.text && !rest.starts_with(' ')) out += ' ';
    }
    out += rest;
    return out;
}

void PDRewriter::refuse(const PDError& error) {
    // Reading goes on after a refused name, so a later mistake of grammar doesn't replace it.
    if (!error_) error_ = error;
}

// The first kind with an answer wins. An empty answer leaves the word as it was, because wordOf()
// then falls back on the text.
std::string PDRewriter::find(const PDToken& name, std::initializer_list<int> kinds) {
    for (int kind : kinds)
        if (const dstring found = find_.find(textOf(name), kind); !found.isEmpty()) return std::string(found.view());
    return {};
}

void PDRewriter::variable(PDToken& name) {
    name.written = find(name, {pdVariable});
    if (name.written.empty()) PDReader::refuse(pmeVariable, name);
}

void PDRewriter::objectClass(PDToken& name) {
    name.written = find(name, {pdClass});
    if (name.written.empty()) PDReader::refuse(pmeClass, name);
}

void PDRewriter::argument(PDToken& name, const PDParameter& parameter) {
    name.written = parameter.kind == pdVariable ? find(name, {pdVariable, pdAny, pdResourcePool})
                                                : find(name, {pdAny, pdResourcePool, pdVariable});
    if (name.written.empty()) PDReader::refuse(pmeArgument, name);
}

void PDRewriter::member(PDToken& owner, PDToken& member, const PDLocal* local) {
    int kind = pdMember;
    // A local is looked up by its declared class. One without a class leaves this null, and its
    // member is refused.
    const PDToken* named = local ? local->className : &owner;
    if (!local) owner.written = find(owner, {pdAny});
    if (named && (local || !owner.written.empty()))
        member.written = find_.findMember(textOf(*named), textOf(member), kind).view();
    if (member.written.empty()) refuse({pmeMember, member.line, std::string(owner.text), std::string(member.text)});
}
