#pragma once

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <random>
#include <string>
#include <string_view>
#include <system_error>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

// How every file that a user may miss is written: ReplaceFile, at the end.
//
// The new content goes into a file beside the old one and takes its place only when all of it has reached the disk. So
// whatever happens on the way, a full disk, a crash or a lost share, there is one whole file, the old or the new.
//
// Who may use the file stays as it was. A symbolic link stays and its target is replaced; only regular files are. While
// a save runs it holds a lock on its new file: what lies there without one was left by a save that was killed, and the
// next save of the same file removes it.
namespace FileReplacement {

constexpr std::string_view ending = ".new";
constexpr std::size_t digits = 8, longestName = 255;

// Keeps errno when it closes.
class Handle {
public:
    explicit Handle(int handle) : handle_(handle) {}
    ~Handle() {
        if (handle_ < 0) return;
        const int reason = errno;
        close(handle_);
        errno = reason;
    }
    Handle(const Handle&) = delete;
    Handle& operator=(const Handle&) = delete;
    operator int() const { return handle_; }

private:
    int handle_;
};

inline bool Fail(int reason) {
    errno = reason;
    return false;
}

// What the path leads to in the end, whether that exists or not.
inline std::filesystem::path FollowLinks(std::filesystem::path path) {
    std::error_code none;
    for (int links = 0; links < 40 && std::filesystem::is_symlink(path, none); ++links) {
        const std::filesystem::path next = std::filesystem::read_symlink(path, none);
        if (none) break;
        path = path.parent_path() / next; // an absolute one stands for itself
    }
    return path;
}

// New files are called "plan.qxp.0a1b2c3d.new".
inline std::string NewName(const std::string& name) {
    std::random_device random;
    std::string made = name.substr(0, longestName - digits - 1 - ending.size()) + '.';
    for (std::size_t i = 0; i < digits; ++i) made += "0123456789abcdef"[random() % 16];
    return made += ending;
}

inline bool IsNewName(std::string_view candidate, const std::string& name) {
    const std::string_view like = std::string_view(name).substr(0, longestName - digits - 1 - ending.size());
    if (candidate.size() != like.size() + 1 + digits + ending.size()) return false;
    const std::string_view number = candidate.substr(like.size() + 1, digits);
    return candidate.starts_with(like) && candidate[like.size()] == '.' && candidate.ends_with(ending) &&
           number.find_first_not_of("0123456789abcdef") == number.npos;
}

inline void RemoveLeftovers(const std::filesystem::path& target) {
    std::error_code none;
    const std::filesystem::path folder = target.has_parent_path() ? target.parent_path() : ".";
    for (std::filesystem::directory_iterator each(folder, none), end; !none && each != end; each.increment(none)) {
        if (!IsNewName(each->path().filename().native(), target.filename().native())) continue;
        const Handle file(open(each->path().c_str(), O_WRONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
        if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) == 0) unlink(each->path().c_str());
    }
}

// Makes the file and locks it, unless another save took it for a leftover in between.
inline int Create(const std::string& path, mode_t mode) {
    for (int times = 0; times < 100; ++times) {
        const int file = open(path.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, mode);
        if (file < 0) return file;
        struct stat made;
        flock(file, LOCK_EX); // without locks on this file system nobody can remove it either
        if (fstat(file, &made) == 0 && made.st_nlink > 0) return file;
        close(file);
    }
    return -1;
}

inline bool WriteAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), std::min(content.size(), std::size_t(1) << 30));
        if (written < 0 && errno != EINTR) return false;
        if (written > 0) content.remove_prefix(std::size_t(written));
    }
    return true;
}

// Owner and group first, since a change of them takes rights away. Where the group can't stay, the new one gets the
// rights of everybody. Some file systems know no rights.
inline void KeepRights(int file, const struct stat& old) {
    mode_t mode = old.st_mode & 0777;
    if (fchown(file, old.st_uid, old.st_gid) != 0 && fchown(file, uid_t(-1), old.st_gid) != 0)
        mode = (mode & 0707) | ((mode & 07) << 3);
    fchmod(file, mode);
}

// After a power failure the folder, too, knows the new file.
inline void Settle(const std::filesystem::path& folder) {
    const Handle handle(open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (handle >= 0) fsync(handle);
}

} // namespace FileReplacement

// False: the old file is as it was, and errno tells why. It may be called from several threads and programs at once;
// the last one wins.
inline bool ReplaceFile(const std::string& path, std::string_view content) {
    using namespace FileReplacement;
    const std::filesystem::path target = FollowLinks(path);
    struct stat old;
    const bool exists = stat(target.c_str(), &old) == 0;
    if (!exists && errno != ENOENT) return false;
    if (exists && S_ISDIR(old.st_mode)) return Fail(EISDIR);
    if (exists && !S_ISREG(old.st_mode)) return Fail(EPERM);
    if (exists && access(target.c_str(), W_OK) != 0) return false;

    RemoveLeftovers(target);
    const std::string beside = target.parent_path() / NewName(target.filename());
    const Handle file(Create(beside, exists ? 0600 : 0666));
    if (file < 0) return false;
    if (exists) KeepRights(file, old);
    if (WriteAll(file, content) && fsync(file) == 0 && std::rename(beside.c_str(), target.c_str()) == 0) {
        Settle(target.parent_path());
        return true;
    }
    const int reason = errno;
    unlink(beside.c_str());
    return Fail(reason);
}
