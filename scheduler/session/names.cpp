// Names of model objects: identifiers of the modelling language, unique among the objects of a type.

#include "scheduler/base/TError.h"
#include "scheduler/base/text.h"
#include "scheduler/session/TQXSession.h"

#include <algorithm>
#include <string>

namespace {

enum NameError { badStart = 400, badCharacter = 401, taken = 402, empty = 403 };

bool isLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_'; }
bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isNameCharacter(char c) { return isLetter(c) || isDigit(c); }

// Sets the last error and gives false, so that a check can leave with "return refuse(...)".
bool refuse(NameError error) {
    setLastError("QXVM", error, errError);
    return false;
}

} // namespace

// A project that takes in another one may find thousands of names taken: each search goes on behind the numbers that
// the one before it has seen.
dstring TQXSession::findFreeName(const dstring& candidate, TQXObjectType type, const IQXObject* scope) const {
    if (!project->haveObject(type, candidate, scope)) return candidate;
    const dstring base = extractName(candidate, namePrefixes[type]);
    // The search begins one behind the candidate's own number, as that one is known to be taken.
    const unsigned first = unsigned(extractNum(candidate, nameCounters[type])) + 1;
    TakenNumbers none;
    // The record of seen numbers outlives this call while loading; otherwise it is an empty one
    // that ends with the call.
    TakenNumbers& taken = loading ? takenNumbers[{type, scope, base}] : none;
    // A number right at the end still extends the record. With 6 to 8 recorded as {6, 9}, a search
    // from 6 jumps to 9; if 9 is taken too, it gives 10 and leaves {6, 10}. A search from outside
    // replaces the record.
    const bool isAmongThem = taken.first <= first && first <= taken.end;
    unsigned number = first;
    while (taken.has(number) || project->haveObject(type, base + dstring(number), scope))
        number = taken.has(number) ? taken.end : number + 1;
    taken = {isAmongThem ? taken.first : first, number};
    return base + dstring(number);
}

void TQXSession::getNextName(dstring& out, TQXObjectType type, const IQXObject* scope) {
    // Moves prefix and counter on to the name found, where the next proposal starts.
    out = findFreeName(namePrefixes[type] + dstring(nameCounters[type]), type, scope);
    setNextName(type, out);
}

void TQXSession::setNextName(TQXObjectType type, const dstring& text) {
    namePrefixes[type] = extractName(text, namePrefixes[type]);
    nameCounters[type] = extractNum(text, 1);
}

void TQXSession::findNextName(dstring& out, TQXObjectType type, const dstring& proposal, const IQXObject* scope) const {
    std::string text(proposal.view());
    // A digit can't begin a name: "3D view" becomes "_3D_view".
    if (!text.empty() && isDigit(text[0])) text.insert(text.begin(), '_');
    std::replace_if(
        text.begin(), text.end(), [](char c) { return !isNameCharacter(c); }, '_');
    out = findFreeName(text.c_str(), type, scope);
}

bool TQXSession::checkName(TQXObjectType type, const dstring& text, const IQXObject* scope) const {
    const std::string_view characters = text.view();
    // Has to come first, since the next check reads the first character.
    if (characters.empty()) return refuse(empty);
    if (!isLetter(characters[0])) return refuse(badStart);
    if (!std::all_of(characters.begin(), characters.end(), isNameCharacter)) return refuse(badCharacter);
    if (project->haveObject(type, text, scope)) return refuse(taken);
    return true;
}
