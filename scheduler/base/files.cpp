/*
 * Reads, replaces, locks and updates files, and runs other programs. Reading takes a whole file
 * into memory, and replacing builds the whole new content there before the old file is touched.
 * TFileLock ties its lock to the file now found under the path, since another may take that place
 * while it waits. updateFile unpacks through executeWait, which hands the words straight to the
 * program, so no shell interprets them.
 */
#include "scheduler/base/files.h"

#include "scheduler/base/boxes.h"
#include "scheduler/base/paths.h"
#include "solver/foundation/ReplaceFile.h"

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <spawn.h>
#include <string>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <utility>

static constexpr std::string_view markOfUTF8 = "\xEF\xBB\xBF";

std::istringstream openText(const dstring& path) {
    std::error_code none;
    std::ifstream file;
    if (std::filesystem::is_regular_file(path.str(), none)) file.open(path.str(), std::ios::binary);
    std::ostringstream content;
    if (file.peek() != std::ifstream::traits_type::eof()) content << file.rdbuf();
    std::string text = std::move(content).str();
    if (text.starts_with(markOfUTF8)) text.erase(0, markOfUTF8.size());

    // Closes the gaps in place: end never passes i, so no character is overwritten before it is
    // read. Only the CR right before an LF goes; a lone CR or one at the very end stays.
    std::size_t end = 0;
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text[i] != '\r' || i + 1 == text.size() || text[i + 1] != '\n') text[end++] = text[i];
    text.resize(end);

    std::istringstream in(std::move(text));
    // An empty file still gives a good stream whose first read fails, so a caller can tell it from
    // an unreadable one.
    if (!file.is_open() || file.bad()) in.setstate(std::ios::failbit);
    return in;
}

bool replaceFile(const dstring& path, const std::function<void(std::ostream&)>& write) {
    // The writer fills memory first; if its stream has failed by the end, the file is not touched.
    std::ostringstream out;
    write(out);
    return out && ReplaceFile(path.str(), out.view());
}

namespace {

// Compares device and inode, because a file renamed onto the path leaves the handle on the old
// one, and a lock there holds nobody back.
bool isStillThere(int handle, const dstring& path) {
    struct stat own, there;
    return fstat(handle, &own) == 0 && stat(path.str(), &there) == 0 && own.st_dev == there.st_dev &&
           own.st_ino == there.st_ino;
}

} // namespace

TFileLock::TFileLock(const dstring& path) {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::seconds longestWait{5};
    constexpr std::chrono::milliseconds untilNextTry{5};
    // Each round opens the path afresh to reach the file that is there now. When time runs out,
    // the object exists without a lock.
    for (const auto end = Clock::now() + longestWait; Clock::now() < end; std::this_thread::sleep_for(untilNextTry)) {
        handle_ = open(path.str(), O_RDWR | O_NONBLOCK | O_CLOEXEC); // on shares only writers get a lock
        if (handle_ < 0) return;
        // Only EWOULDBLOCK means that another holds the lock. With any other error the file system
        // offers none, and the handle is kept without one.
        const bool isTaken = flock(handle_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
        if (!isTaken && isStillThere(handle_, path)) return;
        // Resetting handle_ keeps the destructor from closing the same number again after the last
        // round.
        close(std::exchange(handle_, -1));
    }
}

TFileLock::~TFileLock() {
    if (handle_ >= 0) close(handle_);
}

dstring getTempFile() {
    const char* folder = std::getenv("TMPDIR");
    std::string path = std::string(folder && *folder ? folder : P_tmpdir) + "/OVLXXXXXX.tmp";
    // The 4 is the length of ".tmp", which has to stay behind the six replaced letters. The file
    // now exists, and removing it is up to the caller.
    const int handle = mkstemps(path.data(), 4);
    if (handle < 0) {
        cerror();
        return {};
    }
    close(handle);
    return path.c_str();
}

namespace {

// Quotes switch blanks on and off as separators and are dropped themselves: a"b c"d is the one
// word ab cd, and "" is an empty word. An unclosed quote runs to the end.
std::vector<dstring> splitWords(const dstring& commandLine) {
    std::vector<dstring> words;
    bool isQuoted = false;
    bool isInWord = false;
    for (char c : commandLine.view()) {
        if (!isQuoted && (c == ' ' || c == '\t')) {
            isInWord = false;
            continue;
        }
        if (!isInWord) words.emplace_back();
        isInWord = true;
        if (c == '"')
            isQuoted = !isQuoted;
        else
            words.back() += c;
    }
    return words;
}

} // namespace

int executeWait(const dstring& commandLine) { return executeWait(splitWords(commandLine)); }

int executeWait(const std::vector<dstring>& words) {
    std::vector<char*> arguments;
    for (const dstring& word : words) arguments.push_back(const_cast<char*>(word.str()));
    arguments.push_back(nullptr);

    pid_t child;
    // posix_spawnp returns its error instead of setting errno, so it is copied there before
    // cerror().
    const int failure =
        words.empty() ? ENOENT : posix_spawnp(&child, arguments[0], nullptr, nullptr, arguments.data(), environ);
    if (failure != 0) {
        errno = failure;
        cerror();
        return 1;
    }
    int status = 0;
    while (waitpid(child, &status, 0) < 0) {
        if (errno == EINTR) continue;
        cerror();
        return 0;
    }
    // A program ended by a signal gives 128 plus its number, as in shells: signal 9 gives 137.
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

namespace {

bool isRegularFile(const dstring& path) {
    // lstat doesn't follow links, so a symbolic link is refused as an update.
    struct stat entry;
    return lstat(path.str(), &entry) == 0 && S_ISREG(entry.st_mode);
}

// The extractor reads a member's name as a pattern.
dstring asPattern(const dstring& name) {
    std::string pattern;
    for (char c : name.view()) {
        // A backslash makes the next character literal: a[1] becomes a\[1]. A closing bracket
        // without an opening one needs none.
        if (c == '*' || c == '?' || c == '[' || c == '\\') pattern += '\\';
        pattern += c;
    }
    return pattern.c_str();
}

} // namespace

bool updateFile(const dstring& path) {
    dstring update = XPGetFullPath(path);
    if (XPGetFileExt(update).lower() == ".zip") {
        const dstring archive = update;
        update = XPChangeFileExt(archive, "");
        // With -o, unzip overwrites an earlier unpacked file instead of stopping to ask.
        const std::vector<dstring> extract = {
            "unzip", "-qq", "-o", archive, asPattern(XPExtractFileName(update)), "-d", XPExtractDirName(archive)};
        if (executeWait(extract) != 0 || !isRegularFile(update)) return false;
        // The archive goes only once the unpacked file is there, so a failed extraction can be
        // repeated.
        unlink(archive.str());
    }
    const dstring target = XPChangeFileExt(update, "");
    if (target == update || !XPExtractFileName(target) || !isRegularFile(update)) return false;
    return rename(update.str(), target.str()) == 0;
}
