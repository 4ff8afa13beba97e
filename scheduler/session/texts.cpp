/*
 * Carries constraint texts between the form that a user writes and the form that a statement
 * stores. A text in the modelling language is stored with identifiers in place of names, through
 * PDParse and a finder that looks into a TQXTextScope, and is turned back the same way for
 * display. A solver text is stored with its names, so a renaming has to be carried into it by
 * followName(). parseModel() and unparseModel() choose the way by the class of the statement. The
 * other functions word the refusals and cut out statements that name something deleted.
 */
#include "scheduler/base/TError.h"
#include "scheduler/base/TIValueFormat.h"
#include "scheduler/model/visit.h"
#include "scheduler/session/EngineModel.h"
#include "scheduler/session/TQXSession.h"
#include "scheduler/session/modelTexts.h"
#include "scheduler/session/solverNames.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

static constexpr int namesDeleted = 421; // a message

// ---- identifiers

static const TIValueFormat& identifierFormat() {
    // The prefix and the underscores let an identifier stand in a text as a single word, so that
    // the reader takes it for a name.
    static const TIValueFormat format(true, "id_", "_", "");
    return format;
}

// An empty identifier gives an empty text, which is also what the finders below answer when
// nothing is found.
dstring identifierText(const TUid& id) { return id.isEmpty() ? dstring() : id.asString(&identifierFormat()); }

bool isSolverText(const IQXStatement& statement) {
    return std::find(solverTextClasses.begin(), solverTextClasses.end(), statement.getBaseClass().getID()) !=
           solverTextClasses.end();
}

// Text of another form gives an empty identifier, and the callers here use isEmpty() to tell the
// two apart.
TUid identifierOf(const dstring& text) { return TUid(text, &identifierFormat()); }

// Copies the text piece by piece and puts the identifier that replace() returns in place of each
// one found. If replace() returns an empty one, nothing is written there.
dstring replaceIdentifiers(const dstring& text, const std::function<TUid(const TUid&)>& replace) {
    static const std::size_t length = identifierFormat().getUidTemplate().len();
    const std::string_view all = text.view();
    std::string out;
    std::size_t copied = 0;
    // The search goes on one character after each find, so an identifier is still found right
    // behind an id_ that began none.
    for (std::size_t at = all.find("id_"); at != all.npos; at = all.find("id_", at + 1)) {
        // Passes over a find inside an identifier that was just replaced, or too near the end:
        // with length 40, one at 12 in a text of 50 would need 52 characters.
        if (at < copied || at + length > all.size()) continue;
        const TUid id = identifierOf(dstring(all.data() + at, int(length)));
        if (id.isEmpty()) continue;
        out.append(all, copied, at - copied).append(identifierText(replace(id)).view());
        copied = at + length;
    }
    return (out += all.substr(copied)).c_str();
}

// ---- names

namespace {

// What the reader of the language looks for.
enum NameKind {
    // The reader hands these over as plain int, so the numbers are fixed. Those without an entry,
    // such as 10 to 12, find nothing.
    anyStruct = 0,
    job = 1,
    resource = 2,
    quantity = 3,
    discrete = 4,
    anyClass = 5,
    jobClass = 6,
    resourceClass = 7,
    quantityClass = 8,
    discreteClass = 9,
    variable = 13,
    ownedVariable = 14,
    resourcePool = 15,
};

} // namespace

// Key is a name or an identifier, so both directions of the translation look in the same places by
// the same rules.
template <class Key>
const IQXComponent* TQXTextScope::find(const Key& key, int kind) const {
    // Inside a constraint class only its parameters can be named. There is no way on to the
    // project's objects, and the kinds above discrete, apart from variable, find nothing.
    if (const auto* statementClass = dynamic_cast<const IQXStatementClass*>(scope))
        return kind <= discrete || kind == variable ? project.findParameter(*statementClass, key) : nullptr;
    switch (kind) {
    case anyStruct:
        return project.findStruct(key);
    case job:
        return project.findJob(key);
    case resource:
        return project.findResource(key);
    case quantity:
        return project.findQuantity(key);
    case discrete:
        return project.findDiscrete(key);
    case anyClass:
        return project.findClass(key);
    case jobClass:
        return project.findJobClass(key);
    case resourceClass:
        return project.findResourceClass(key);
    case quantityClass:
        return project.findQuantityClass(key);
    case discreteClass:
        return project.findDiscreteClass(key);
    case resourcePool:
        return project.findResourcePool(key);
    case variable: {
        // The slots of the owner come first, so a slot hides a project variable of the same name.
        // Without a scope both casts give null and only the project's variables are left.
        const IQXComponent* found = nullptr;
        if (const auto* owner = dynamic_cast<const IQXClass*>(scope)) found = project.findClassSlot(*owner, key);
        if (const auto* owner = dynamic_cast<const IQXStruct*>(scope)) found = project.findSlot(*owner, key);
        return found ? found : project.findVariable(key);
    }
    default:
        return nullptr;
    }
}

template <class Key>
const IQXComponent* TQXTextScope::findMember(const Key& owner, const Key& member, int kind) const {
    switch (kind) {
    case anyStruct:
        return project.findSlot(owner, member);
    case anyClass:
        return project.findClassSlot(owner, member);
    case ownedVariable:
        return project.findVariable(owner, member);
    default:
        return nullptr;
    }
}

// The bodies of the templates stand in this file, so the versions that other files link to have to
// be made here.
template const IQXComponent* TQXTextScope::find(const dstring&, int) const;
template const IQXComponent* TQXTextScope::find(const TUid&, int) const;
template const IQXComponent* TQXTextScope::findMember(const dstring&, const dstring&, int) const;
template const IQXComponent* TQXTextScope::findMember(const TUid&, const TUid&, int) const;

namespace {

class NamesToIdentifiers : public QXEFindName {
public:
    explicit NamesToIdentifiers(const TQXTextScope& scope) : scope(scope) {}
    dstring find(const dstring& name, int& kind) override { return idOf(scope.find(name, kind)); }
    dstring findMember(const dstring& owner, const dstring& member, int& kind) override {
        return idOf(scope.findMember(owner, member, kind));
    }

private:
    static dstring idOf(const IQXComponent* found) { return found ? identifierText(found->getID()) : dstring(); }
    // Only a reference, so the scope has to outlive the finder; parseModel() declares it first for
    // that reason.
    const TQXTextScope& scope;
};

class IdentifiersToNames : public QXEFindName {
public:
    explicit IdentifiersToNames(const TQXTextScope& scope) : scope(scope) {}
    dstring find(const dstring& id, int& kind) override { return nameOf(scope.find(identifierOf(id), kind)); }
    dstring findMember(const dstring& owner, const dstring& member, int& kind) override {
        return nameOf(scope.findMember(identifierOf(owner), identifierOf(member), kind));
    }

private:
    static dstring nameOf(const IQXComponent* found) { return found ? found->getName() : dstring(); }
    const TQXTextScope& scope;
};

// How the text of a statement is written, by the class of the statement.
enum class Notation { none, solver, language };

// Gives none for a class whose statements hold no text; parseModel() then refuses and
// unparseModel() does nothing.
Notation notationOf(const IQXStatement& statement) {
    if (isSolverText(statement)) return Notation::solver;
    const TUid id = statement.getBaseClass().getID();
    for (const TUid& language :
         {TUid(idPlandefCC), TUid(idClassPlandefCC), TUid(idStructPlandefCC), TUid(idUserPlandefCC)})
        if (id == language) return Notation::language;
    return Notation::none;
}

const IQXCompound* scopeOf(const IQXStatement& statement) {
    // A text of the project has no scope and sees only what the project holds. The others also see
    // the slots or parameters of the compound they belong to.
    return statement.getBaseClass().getID() == idPlandefCC ? nullptr : statement.getCompound();
}

} // namespace

dstring syntaxText(const PDParseError& error) {
    // For something deleted the text holds just an identifier, which would say little in the usual
    // message, so that case has its own.
    const bool isGone = !deletedName(error).empty();
    std::string message(isGone ? loadMessage("QXVM", namesDeleted).view() : loadMessage("PDPARSER", error.code).view());
    // Stands in when no message was found, with two places for the arguments as below.
    if (message.empty()) message = "Message " + std::to_string(error.code) + " of the modelling language: %s, %s";
    // Each argument fills the first %s that is left, text before extra. A null argument is passed
    // over, and so is one for which no place remains.
    for (const char* argument : {error.text, error.extra})
        if (const std::size_t place = message.find("%s"); argument && place != message.npos)
            message.replace(place, 2, argument);
    return message.c_str();
}

dstring syntaxMessage(const PDParseError& error) { return "Line " + dstring(error.line) + ": " + syntaxText(error); }

// What is destroyed leaves its identifier in the texts.
std::string deletedName(const PDParseError& error) {
    if (!error.text || identifierOf(error.text).isEmpty()) return {};
    // The member is added only if it is an identifier as well. The dot gives the form in which the
    // stored text writes it, so the result can be searched for there.
    const bool isMember = error.extra && !identifierOf(error.extra).isEmpty();
    return isMember ? std::string(error.text) + "." + error.extra : error.text;
}

// Statements end with a semicolon; those of a function stand in its braces.
bool dropStatement(std::string& text, const std::string& name) {
    // Counts open braces. A semicolon ends a statement only at depth 0, so a function with its
    // body is one statement; the braces of a set such as {0..9} cancel out before its semicolon.
    int depth = 0;
    for (std::size_t at = 0, start = 0; at < text.size(); ++at) {
        if (text.compare(at, 2, "/*") == 0) at = std::min(text.find("*/", at + 2), text.size() - 2) + 1;
        depth += (text[at] == '{') - (text[at] == '}');
        if (text[at] != ';' || depth > 0) continue;
        // Looks only between the last semicolon and this one; a find further on, or none at all,
        // is not below at.
        if (text.find(name, start) < at) {
            // Blanks the statement instead of erasing it and keeps the line ends, so the lines
            // reported for the rest stay right. Only the first statement with the name goes;
            // further ones take further calls.
            std::replace_if(
                text.begin() + start, text.begin() + at + 1, [](char each) { return each != '\n'; }, ' ');
            return true;
        }
        start = at + 1;
    }
    return false;
}

void TQXSession::followName(const IQXComponent& component, const dstring& before) {
    // before is the name that the texts still hold. During a load they are left alone.
    if (!loading) followNames(*this, {{&component, before}}, [](const IQXStatement&) { return true; });
}

// The solver's notation writes Weld_Start for what the modelling language calls Weld.Start, and capitals count. Who
// mixes them up learns it with the refusal.
static void explainName(const IQXProject& project, const std::string& text, char separator) {
    // Weld_Start, Weld.Start and weld.start all give weldstart, so a word finds the name it was
    // meant to be. The characters are unsigned because tolower() must not get a negative value.
    const auto keyOf = [](std::string_view name) {
        std::string key;
        for (const unsigned char c : name)
            if (c != '.' && c != '_') key += char(std::tolower(c));
        return key;
    };
    std::unordered_map<std::string, std::string> names; // as this text has to write them
    // Names that are right as they stand. A word found here is never corrected, even if its key is
    // also that of a slot.
    std::unordered_set<std::string> known;
    for (const IQXVariable& variable : project.getVariables()) known.insert(variable.getName().str());
    forEachStruct(project, [&](const IQXStruct& owner) {
        known.insert(owner.getName().str());
        for (const IQXSlot& slot : owner.getSlots()) {
            const std::string name = std::string(owner.getName().view()) + separator + slot.getName().str();
            names[keyOf(name)] = name;
            known.insert(name);
        }
    });
    // The dot belongs to a word, so Weld.Start is looked up as a whole; a number such as 1.5 is a
    // word too but normally matches no slot.
    const auto isInName = [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '.'; };
    for (auto end = text.begin(); end != text.end();) {
        const auto start = std::find_if(end, text.end(), isInName);
        end = std::find_if_not(start, text.end(), isInName);
        const std::string word(start, end);
        const auto meant = names.find(keyOf(word));
        if (meant == names.end() || known.contains(word)) continue;
        // Adds the hint to the refusal that is already set, and does nothing if there is none. So
        // the caller has to set the error first.
        if (const TErrorPtr refusal = getLastError())
            setLastError(refusal->text + ("\nWrite " + meant->second + " for " + word + '.').c_str(), refusal->type,
                         refusal->buttons, refusal->caption, refusal->argument);
        return;
    }
}

// What the reader or the solver refuses is kept as the user wrote it, for correction.
bool TQXSession::parseModel(IQXStatement& statement, const dstring& text) {
    const Notation notation = notationOf(statement);
    // Here and when an owner is missing below, the statement keeps its old text and its old state.
    if (notation == Notation::none) return false;
    bool accepted = false;
    // Stays the user's own text unless the language reader accepts it and supplies the
    // translation.
    dstring stored = text;
    if (notation == Notation::solver) {
        const bool ofProject = statement.getBaseClass().getID() == idFreeHandCC;
        if (!ofProject && !statement.getCompound()) return false;
        EngineModel model(*this);
        accepted = model.check(text, ofProject ? nullptr : statement.getCompound(), statement.getName());
    } else {
        PDParseError error;
        const TQXTextScope scope(*project, scopeOf(statement));
        NamesToIdentifiers names(scope);
        dstring translated;
        accepted = PDParse(text, names, translated, &error);
        if (accepted)
            stored = translated;
        else
            setLastError("Line %s: " + syntaxText(error), errError, btnOk, "Syntax Error", dstring(error.line));
    }
    // Has to come after the error is set, since it only extends it. The separator is the one of
    // the text's own notation.
    if (!accepted) explainName(*project, text.str(), notation == Notation::solver ? '_' : '.');
    // Also done for a refused text, which setParsed() then marks as not usable. The false stores
    // the words without asking for another parse.
    statement.setModel(stored, false);
    statement.setParsed(accepted);
    return accepted;
}

// An object that is gone stays in the text as its identifier.
void TQXSession::unparseModel(const IQXStatement& statement, dstring& text) {
    const Notation notation = notationOf(statement);
    // For such a class the caller's text is left as it was.
    if (notation == Notation::none) return;
    dstring stored;
    statement.getModel(stored, false);
    if (notation == Notation::solver) {
        // Stored with names already, so there is nothing to translate.
        text = stored;
        return;
    }
    PDParseError error;
    const TQXTextScope scope(*project, scopeOf(statement));
    IdentifiersToNames names(scope);
    dstring written;
    // The answer isn't looked at: whatever was written is shown, even if the text no longer
    // passes.
    PDParse(stored, names, written, &error);
    text = written;
}
