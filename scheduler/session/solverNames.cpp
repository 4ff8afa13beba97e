/*
 * Carries the new names of objects, slots and variables into stored solver texts. followNames
 * builds one NewWords from the renamings and sends the text of the statements that its caller
 * picks through rewrite. There WordScanner splits the text into words and the gaps between them,
 * and NewWords tells how a word is written now or that it can't follow. The project must have its
 * new names by then, because the table pairs them with those from before and looks them up in the
 * project.
 */
#include "scheduler/session/solverNames.h"

#include "scheduler/model/IQXSession.h"
#include "scheduler/model/visit.h"
#include "scheduler/session/modelTexts.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

namespace {

// An object gives its class and a class itself; for other compounds, or none, the result is null.
const IQXClass* classOf(const IQXCompound* compound) {
    const auto* item = dynamic_cast<const IQXStruct*>(compound);
    return item ? &item->getBaseClass() : dynamic_cast<const IQXClass*>(compound);
}

class NewWords {
public:
    NewWords(const IQXProject& project, const std::vector<TQXRenaming>& renamings) : project(project) {
        // Filled completely before the second loop, which joins old names of objects and slots:
        // both may be renamed in the same call. The views point into the renamings, which have to
        // outlive this object.
        for (const TQXRenaming& renaming : renamings) before[renaming.component] = renaming.before.view();
        for (const TQXRenaming& renaming : renamings) {
            const IQXComponent& component = *renaming.component;
            // A renamed slot changes a joined word for the objects of its class, a renamed object
            // one for each of its slots: with Saw now Mill, Saw_Start becomes Mill_Start.
            if (const auto* slot = dynamic_cast<const IQXClassSlot*>(&component))
                forEachStruct(project, [&](const IQXStruct& item) {
                    if (&item.getBaseClass() == &slot->getClass()) addSlot(item, *slot);
                });
            else if (const auto* item = dynamic_cast<const IQXStruct*>(&component))
                for (const IQXSlot& own : item->getSlots()) addSlot(*item, own.getBaseSlot());
            else if (dynamic_cast<const IQXVariable*>(&component))
                add(std::string(nameBefore(component)), std::string(component.getName().view()));
        }
    }

    // How a word of a text is written now. The text is of that class, whose slots hide everything outside that has
    // their names, or of none. Nothing when the new spelling means something else there.
    std::optional<std::string_view> renew(std::string_view word, const IQXClass* of) const {
        // The text's own slots come first because they hide outer names, even one that was renamed
        // too.
        if (of)
            for (const IQXClassSlot& slot : of->getSlots())
                if (nameBefore(slot) == word) return slot.getName().view();
        const auto renamed = outer.find(word);
        const std::string_view now = renamed == outer.end() ? word : renamed->second;
        // An empty entry is an ambiguous new word. The other case is a word that kept its spelling
        // but is now the new name of something else: if Cost becomes Price, a text that said Price
        // before would change its meaning. Two variables that swap names pass, as both have an
        // entry.
        if (now.empty() || (renamed == outer.end() && taken.contains(word))) return std::nullopt;
        // Inside the class, a slot of that name would hide the outer object that is meant.
        if (of)
            for (const IQXClassSlot& slot : of->getSlots())
                if (slot.getName().view() == now) return std::nullopt;
        return now;
    }

private:
    std::string_view nameBefore(const IQXComponent& component) const {
        const auto found = before.find(&component);
        return found == before.end() ? component.getName().view() : found->second;
    }
    void addSlot(const IQXStruct& item, const IQXClassSlot& slot) {
        add(std::string(nameBefore(item)).append("_").append(nameBefore(slot)),
            std::string(item.getName().view()).append("_").append(slot.getName().view()));
    }
    void add(const std::string& old, const std::string& now) {
        // Stores the new word if it has exactly one meaning. If there are a variable A_B and an
        // object A with a slot B, the count is 2 and the entry stays empty.
        outer[old] = countMeanings(now) == 1 ? now : std::string();
        taken.insert(now);
    }
    // Names may hold the "_" that joins those of an object and its slot.
    int countMeanings(const std::string& word) const {
        int count = project.findVariable(word.c_str()) ? 1 : 0;
        // Tries each "_" as the joint: A_B_C may be slot B_C of A or slot C of A_B.
        for (std::size_t at = word.find('_'); at != word.npos; at = word.find('_', at + 1))
            if (project.findSlot(word.substr(0, at).c_str(), word.substr(at + 1).c_str())) ++count;
        return count;
    }

    const IQXProject& project;
    std::unordered_map<const IQXComponent*, std::string_view> before;
    // The new word for each old one outside of classes, or an empty one, and all new ones.
    std::map<std::string, std::string, std::less<>> outer;
    std::set<std::string, std::less<>> taken;
};

// These words mean something of their own in every text, whatever bears their name.
bool isKeyword(std::string_view word) {
    static constexpr std::string_view keywords[] = {"and",   "bool", "false", "for",  "in",  "int",
                                                    "model", "not",  "or",    "real", "set", "true"};
    return std::find(std::begin(keywords), std::end(keywords), word) != std::end(keywords);
}

// Cuts a text into words, each with what stands before it: spaces, signs, numbers and comments.
class WordScanner {
public:
    explicit WordScanner(std::string_view text) : rest(text) {}

    bool next() {
        // At the end of the text the word is empty and the result false, but the gap still holds
        // what followed the last word.
        std::size_t at = 0;
        while (at < rest.size() && !isLetter(rest[at])) at += lengthOfOther(rest.substr(at));
        gap = rest.substr(0, at);
        rest.remove_prefix(std::min(at, rest.size()));
        word = rest.substr(0, lengthOfWord(rest));
        rest.remove_prefix(word.size());
        return !word.empty();
    }

    // Functions stand before a bracket.
    bool isFunction() const {
        // Looks ahead without moving on, so the spaces and the bracket go into the next gap.
        return rest.substr(std::min(rest.find_first_not_of(" \t\r\n"), rest.size())).starts_with('(');
    }

    std::string_view gap, word;

private:
    static bool isDigit(char c) { return c >= '0' && c <= '9'; }
    static bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }
    static std::size_t lengthOfWord(std::string_view text) {
        return std::find_if_not(text.begin(), text.end(), [](char c) { return isLetter(c) || isDigit(c); }) -
               text.begin();
    }
    static std::size_t lengthOfOther(std::string_view text) {
        if (isDigit(text[0])) return lengthOfWord(text); // the letter of "1e5" is no word
        for (const auto& [opens, closes] : {std::pair("//", "\n"), std::pair("/*", "*/")})
            if (text.starts_with(opens)) {
                const std::size_t end = text.find(closes, 2);
                return end == text.npos ? text.size() : end + std::string_view(closes).size();
            }
        return 1;
    }

    std::string_view rest;
};

// Nothing when a word can't follow.
std::optional<std::string> rewrite(std::string_view text, const NewWords& words, const IQXClass* of) {
    std::string out;
    WordScanner scanner(text);
    while (scanner.next()) {
        std::optional<std::string_view> now = scanner.word;
        if (!isKeyword(scanner.word) && !scanner.isFunction()) {
            now = words.renew(scanner.word, of);
            // A new name that is a keyword would be read as the keyword, so the whole text is
            // given up.
            if (!now || isKeyword(*now)) return std::nullopt;
        }
        out.append(scanner.gap).append(*now);
    }
    // The last gap is what stands behind the last word; without it the text would lose its end.
    return out.append(scanner.gap);
}

} // namespace

void followNames(IQXSession& session, const std::vector<TQXRenaming>& renamings,
                 const std::function<bool(const IQXStatement&)>& concerns) {
    IQXProject& project = session.getProject();
    const NewWords words(project, renamings);
    for (const TUid& statementClass : solverTextClasses) {
        for (IQXStatement* statement : project.findStatements(statementClass)) {
            if (!concerns(*statement)) continue;
            dstring text;
            statement->getModel(text, false);
            const std::optional<std::string> followed = rewrite(text.view(), words, classOf(statement->getCompound()));
            // A text that stays the same is neither written nor reported. One that can't follow
            // keeps its old words, loses its parsed state and is reported like a rewritten one.
            if (followed && *followed == text.view()) continue;
            if (followed)
                statement->setModel(followed->c_str(), false);
            else
                statement->setParsed(false);
            session.sendNotification(statement, atChange, nullptr);
        }
    }
}
