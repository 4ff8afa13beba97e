#pragma once

#include "scheduler/engine/PDParse.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/model.h"

#include <array>
#include <functional>
#include <string>

// Texts of the modelling language are stored with identifiers in place of names, so that they survive renaming. An
// identifier is written as a name of the language: id_1a2b3c4d_...
dstring identifierText(const TUid& id); // empty for nil

// Texts of these are in the solver's own notation, which knows names only.
inline constexpr std::array<TUid, 3> solverTextClasses{idFreeHandCC, idClassFreeHandCC, idStructFreeHandCC};
bool isSolverText(const IQXStatement& statement);

// Writes every identifier of a stored text anew; everything else stays to the byte.
dstring replaceIdentifiers(const dstring& text, const std::function<TUid(const TUid&)>& replace);

// What a name or identifier of a text stands for. Names without an owner are looked up in the scope first: the class or
// object whose statement the text belongs to, null for statements of the project.
class TQXTextScope {
public:
    TQXTextScope(const IQXProject& project, const IQXCompound* scope) : project(project), scope(scope) {}

    template <class Key> // a dstring or a TUid
    const IQXComponent* find(const Key& key, int kind) const;
    template <class Key>
    const IQXComponent* findMember(const Key& owner, const Key& member, int kind) const;

private:
    const IQXProject& project;
    const IQXCompound* scope;
};

// Reads the identifiers of stored texts.
TUid identifierOf(const dstring& text);

// The message of the reader, alone and with its line.
dstring syntaxText(const PDParseError& error);
dstring syntaxMessage(const PDParseError& error);

// How a stored text names what the reader misses because it was destroyed; empty for other mistakes.
std::string deletedName(const PDParseError& error);

// Blanks out the first statement with that name and leaves the lines as they are. False: there is none.
bool dropStatement(std::string& text, const std::string& name);
