#pragma once

#include "scheduler/base/dstring.h"

#include <functional>
#include <iosfwd>
#include <sstream>
#include <vector>

// Opens a file for reading as text: a CR before LF and the mark that some editors put before UTF-8 are dropped, so
// files from Windows read like any other. The stream has failed when the file can't be read or is none: a device or
// pipe may have no end.
std::istringstream openText(const dstring& path);

// Puts what is written in place of the file. On failure the old file stays as it was and errno tells why.
bool replaceFile(const dstring& path, const std::function<void(std::ostream&)>& write);

// Held by whoever looks at a file and then replaces it: another program that does the same waits meanwhile, a few
// seconds at most, and finds the new file. Where there is no file, or no locks, nobody waits.
class TFileLock {
public:
    explicit TFileLock(const dstring& path);
    ~TFileLock();
    TFileLock(const TFileLock&) = delete;
    TFileLock& operator=(const TFileLock&) = delete;

private:
    int handle_ = -1;
};

// A new empty file with a unique name in the folder for temporary files; empty on failure.
dstring getTempFile();

// Runs a program without a shell, waits for its end and returns its exit code, 1 when it can't be started. Words
// of a command line are parted by blanks; double quotes keep them together.
int executeWait(const dstring& commandLine);
int executeWait(const std::vector<dstring>& words);

// Puts the update "prog.new" in place of "prog"; "prog.new.zip" is unpacked first. Nothing is lost on failure.
bool updateFile(const dstring& path);
