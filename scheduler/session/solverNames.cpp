#include "scheduler/session/solverNames.h"

#include "scheduler/model/IQXSession.h"
#include "scheduler/model/visit.h"
#include "scheduler/session/modelTexts.h"

#include <algorithm>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

namespace {

// The new word for each old one.
using Words = std::unordered_map<std::string, std::string>;

const IQXClass* classOf(const IQXCompound* compound) {
    const auto* item = dynamic_cast<const IQXStruct*>(compound);
    return item ? &item->getBaseClass() : dynamic_cast<const IQXClass*>(compound);
}

class NewWords {
public:
    NewWords(const IQXProject& project, const std::vector<TQXRenaming>& renamings) {
        for (const TQXRenaming& renaming : renamings) before[renaming.component] = renaming.before.view();
        for (const TQXRenaming& renaming : renamings) {
            const IQXComponent& component = *renaming.component;
            if (const auto* slot = dynamic_cast<const IQXClassSlot*>(&component))
                addSlot(project, *slot);
            else if (const auto* item = dynamic_cast<const IQXStruct*>(&component))
                for (const IQXSlot& own : item->getSlots()) addWord(*item, own.getBaseSlot());
            else if (dynamic_cast<const IQXVariable*>(&component))
                outer[nameBefore(component)] = component.getName().view();
        }
    }

    bool isEmpty() const { return outer.empty() && inner.empty(); }

    // Null: nothing in a text of that class, or of none, reads otherwise.
    const std::string* find(const std::string& word, const IQXClass* of) const {
        if (of) {
            const auto slots = inner.find(of);
            if (const std::string* found = slots == inner.end() ? nullptr : find(word, slots->second)) return found;
            // A slot hides everything outside that has its name.
            for (const IQXClassSlot& slot : of->getSlots())
                if (slot.getName().view() == word) return nullptr;
        }
        return find(word, outer);
    }

    // Whether a word of such a text, which is written otherwise now, has come to mean another slot.
    bool isCaught(std::string_view word, std::string_view now, const IQXClass* of) const {
        if (!of) return false;
        for (const IQXClassSlot& slot : of->getSlots())
            if (slot.getName().view() == now) return nameBefore(slot) != word;
        return false;
    }

private:
    static const std::string* find(const std::string& word, const Words& words) {
        const auto found = words.find(word);
        return found == words.end() ? nullptr : &found->second;
    }
    std::string nameBefore(const IQXComponent& component) const {
        const auto found = before.find(&component);
        return std::string(found == before.end() ? component.getName().view() : found->second);
    }
    void addWord(const IQXStruct& item, const IQXClassSlot& slot) {
        outer[nameBefore(item) + '_' + nameBefore(slot)] =
            std::string(item.getName().view()).append("_").append(slot.getName().view());
    }
    void addSlot(const IQXProject& project, const IQXClassSlot& slot) {
        inner[&slot.getClass()][nameBefore(slot)] = slot.getName().view();
        forEachStruct(project, [&](const IQXStruct& item) {
            if (&item.getBaseClass() == &slot.getClass()) addWord(item, slot);
        });
    }

    std::unordered_map<const IQXComponent*, std::string_view> before;
    Words outer;
    std::unordered_map<const IQXClass*, Words> inner;
};

// Cuts a text into words, each with what stands before it: spaces, signs, numbers and comments.
class WordScanner {
public:
    explicit WordScanner(std::string_view text) : rest(text) {}

    bool next() {
        std::size_t at = 0;
        while (at < rest.size() && !isLetter(rest[at])) at += lengthOfOther(rest.substr(at));
        gap = rest.substr(0, at);
        rest.remove_prefix(std::min(at, rest.size()));
        word = rest.substr(0, lengthOfWord(rest));
        rest.remove_prefix(word.size());
        return !word.empty();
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

// Nothing when a new word means something else in the text already.
std::optional<std::string> rewrite(std::string_view text, const NewWords& words, const IQXClass* of) {
    std::string out;
    std::set<std::string, std::less<>> kept, made;
    WordScanner scanner(text);
    while (scanner.next()) {
        const std::string* word = words.find(std::string(scanner.word), of);
        const std::string_view now = word ? *word : scanner.word;
        if (words.isCaught(scanner.word, now, of)) return std::nullopt;
        out += scanner.gap;
        out += now;
        (word ? made : kept).emplace(now);
    }
    out += scanner.gap;
    const bool clashes = std::any_of(made.begin(), made.end(), [&](const auto& word) { return kept.contains(word); });
    return clashes ? std::nullopt : std::optional(out);
}

} // namespace

void followNames(IQXSession& session, const std::vector<TQXRenaming>& renamings,
                 const std::function<bool(const IQXStatement&)>& concerns) {
    IQXProject& project = session.getProject();
    const NewWords words(project, renamings);
    if (words.isEmpty()) return;
    for (const TUid& statementClass : solverTextClasses) {
        for (IQXStatement* statement : project.findStatements(statementClass)) {
            if (!concerns(*statement)) continue;
            dstring text;
            statement->getModel(text, false);
            const std::optional<std::string> followed = rewrite(text.view(), words, classOf(statement->getCompound()));
            if (followed && *followed == text.view()) continue;
            if (followed)
                statement->setModel(followed->c_str(), false);
            else
                statement->setParsed(false);
            session.sendNotification(statement, atChange, nullptr);
        }
    }
}
