#include "scheduler/base/paths.h"

#include "scheduler/base/text.h"

#include <algorithm>
#include <filesystem>
#include <string>
#include <string_view>

namespace files = std::filesystem;

namespace {

constexpr const char* separators = "/\\";

struct Parts {
    std::string_view drive;     // a letter and a colon
    std::string_view directory; // up to its last separator
    std::string_view name;
    std::string_view extension; // from the last dot
};

Parts split(const dstring& path) {
    Parts parts;
    std::string_view rest = path.view();
    const auto take = [&rest](std::size_t n) {
        const std::string_view taken = rest.substr(0, n);
        rest.remove_prefix(taken.size());
        return taken;
    };
    const bool hasDrive = rest.size() > 1 && rest[1] == ':' && lower(rest[0]) >= 'a' && lower(rest[0]) <= 'z';
    parts.drive = take(hasDrive ? 2 : 0);
    parts.directory = take(rest.find_last_of(separators) + 1);
    parts.name = take(rest.rfind('.'));
    parts.extension = rest;
    return parts;
}

dstring joined(std::initializer_list<std::string_view> pieces) {
    std::string text;
    for (std::string_view piece : pieces) text += piece;
    return text.c_str();
}

dstring withSlashes(const dstring& path) {
    std::string text(path.view());
    std::replace(text.begin(), text.end(), '\\', '/');
    return text.c_str();
}

bool isAbsolute(const dstring& path) {
    const Parts parts = split(path);
    return !parts.drive.empty() || parts.directory.find_first_of(separators) == 0;
}

// Takes the first part of a directory and the separators behind it.
std::string_view takeComponent(std::string_view& directory) {
    const std::string_view component = directory.substr(0, directory.find_first_of(separators));
    directory.remove_prefix(std::min(directory.find_first_not_of(separators, component.size()), directory.size()));
    return component;
}

} // namespace

dstring XPGetFullPath(const dstring& path) {
    if (!split(path).drive.empty()) return path; // of another system
    std::error_code error;
    const bool isStoredPath = path.find('\\') >= 0 && !files::exists(path.str(), error);
    const dstring native = isStoredPath ? withSlashes(path) : path;
    const files::path full = files::absolute(!native ? "." : native.str(), error);
    return error ? path : dstring(full.lexically_normal().c_str());
}

dstring XPExtractDirName(const dstring& path) {
    const Parts parts = split(path);
    return joined({parts.drive, parts.directory});
}

dstring XPExtractFileName(const dstring& path) {
    const Parts parts = split(path);
    return joined({parts.name, parts.extension});
}

dstring XPGetFileExt(const dstring& path) { return joined({split(path).extension}); }

dstring XPChangeFileExt(const dstring& path, const dstring& extension) {
    const Parts parts = split(path);
    const bool needsDot = !extension.isEmpty() && extension[0] != '.';
    return joined({parts.drive, parts.directory, parts.name, needsDot ? "." : "", extension.view()});
}

// Names of folders on a drive compare without regard to case, others exactly.
dstring XPGetRelativePath(const dstring& path, const dstring& base) {
    const Parts from = split(base);
    const Parts to = split(path);
    if (from.drive != to.drive) return path;

    const auto sameFolder = [&](std::string_view a, std::string_view b) {
        return to.drive.empty() ? a == b : joined({a}).lower() == joined({b}).lower();
    };
    std::string_view up = from.directory;
    std::string_view down = to.directory;
    while (!up.empty() && !down.empty()) {
        std::string_view nextUp = up;
        std::string_view nextDown = down;
        if (!sameFolder(takeComponent(nextUp), takeComponent(nextDown))) break;
        up = nextUp;
        down = nextDown;
    }
    std::string steps;
    for (; !up.empty(); takeComponent(up)) steps += "../";
    return withSlashes(joined({steps, down, to.name, to.extension}));
}

dstring XPGetAbsolutePath(const dstring& path, const dstring& base) {
    return isAbsolute(path) ? path : XPExtractDirName(base) + withSlashes(path);
}

namespace {

// The bytes of the UTF-8 character at the start of the text.
std::size_t characterLength(std::string_view text) {
    std::size_t length = 1;
    while (length < text.size() && (text[0] & 0xC0) == 0xC0 && (text[length] & 0xC0) == 0x80) ++length;
    return length;
}

// On a mismatch the last '*' takes one character more.
bool matches(std::string_view pattern, std::string_view name) {
    std::string_view patternBehindStar;
    std::string_view nameAtStar;
    bool hasStar = false;
    while (!name.empty()) {
        if (!pattern.empty() && pattern[0] == '*') {
            pattern.remove_prefix(1);
            patternBehindStar = pattern;
            nameAtStar = name;
            hasStar = true;
        } else if (!pattern.empty() && pattern[0] == '?') {
            pattern.remove_prefix(1);
            name.remove_prefix(characterLength(name));
        } else if (!pattern.empty() && pattern[0] == name[0]) {
            pattern.remove_prefix(1);
            name.remove_prefix(1);
        } else {
            if (!hasStar) return false;
            nameAtStar.remove_prefix(characterLength(nameAtStar));
            name = nameAtStar;
            pattern = patternBehindStar;
        }
    }
    return pattern.find_first_not_of('*') == std::string_view::npos;
}

} // namespace

XPFindFile::XPFindFile(const dstring& folder, const dstring& pattern) {
    const dstring wanted = !pattern || pattern == "*.*" ? dstring("*") : dstring(pattern).lower();
    std::vector<std::pair<dstring, Entry>> found; // by lower-case name
    std::error_code error;
    for (files::directory_iterator i(!folder ? "." : folder.str(), error), end; !error && i != end;
         i.increment(error)) {
        const dstring name = i->path().filename().c_str();
        const dstring lowerName = dstring(name).lower();
        std::error_code unreadable;
        if (matches(wanted.view(), lowerName.view()))
            found.push_back({lowerName, {name, !i->is_directory(unreadable)}});
    }
    std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) {
        return a.first == b.first ? a.second.name < b.second.name : a.first < b.first;
    });
    for (auto& [lowerName, entry] : found) entries_.push_back(std::move(entry));
}

dstring XPFindFile::getName() const { return current_ < entries_.size() ? entries_[current_].name : dstring(); }
bool XPFindFile::isFile() const { return current_ < entries_.size() && entries_[current_].isFile; }

bool XPFindFile::next() {
    if (current_ + 1 >= entries_.size()) return false;
    ++current_;
    return true;
}

int TFileNames::findFiles(const dstring& folder, const dstring& pattern, bool recursive) {
    paths_.clear();
    const dstring full = XPGetFullPath(folder);
    std::vector<dstring> waiting = {full.view().ends_with('/') ? full : full + "/"};
    while (!waiting.empty()) {
        const dstring current = waiting.back();
        waiting.pop_back();
        XPFindFile file(current, pattern);
        do {
            if (file.isFile()) paths_.push_back(current + file.getName());
        } while (file.next());
        if (!recursive) break;

        std::vector<dstring> inside;
        XPFindFile entry(current, "*");
        do {
            const dstring path = current + entry.getName();
            std::error_code error;
            const bool isFolder = !entry.getName().isEmpty() && !entry.isFile();
            if (isFolder && !files::is_symlink(path.str(), error)) inside.push_back(path + "/");
        } while (entry.next());
        waiting.insert(waiting.end(), inside.rbegin(), inside.rend());
    }
    return getCount();
}

bool isPathWild(const dstring& path) { return path.find('*') >= 0 || path.find('?') >= 0; }

bool isNameMatched(const dstring& pattern, const dstring& name) {
    constexpr const char* wildcards = "*?";
    const std::string_view p = pattern.view();
    const int length = int(name.len());
    int i = 0; // in the name
    for (std::size_t k = 0; k < p.size();) {
        if (p[k] == '?' || p[k] == name[i]) {
            ++i;
            ++k;
            if (i > length) return k == p.size();
            continue;
        }
        if (p[k] != '*') return false;

        const std::size_t literalStart = std::min(p.find_first_not_of(wildcards, k), p.size());
        const int skipped = int(std::count(p.begin() + k, p.begin() + literalStart, '?'));
        if (i + skipped > length) return false;
        k = std::min(p.find_first_of(wildcards, literalStart), p.size());
        const std::string_view literal = p.substr(literalStart, k - literalStart);
        if (literal.empty()) {
            i = length - 1;
            continue;
        }
        const std::size_t found = name.view().find(literal, std::size_t(i + skipped));
        if (found == std::string_view::npos) return false;
        i = int(found + literal.size());
    }
    return i == length || i == length - 1;
}
