#pragma once

#include "scheduler/base/dstring.h"

#include <vector>

// Path arithmetic on texts. Both '/' and '\' separate the parts, because stored paths may come from Windows; results
// are joined with '/'. A drive letter with a colon belongs to the directory.
dstring XPGetFullPath(const dstring& path);
dstring XPExtractDirName(const dstring& path); // with its last separator
dstring XPExtractFileName(const dstring& path);
dstring XPGetFileExt(const dstring& path); // with its dot, or empty
dstring XPChangeFileExt(const dstring& path, const dstring& extension);
dstring XPGetRelativePath(const dstring& path, const dstring& base); // from the folder of the file `base`
dstring XPGetAbsolutePath(const dstring& path, const dstring& base);

// The entries of a folder that match a pattern of '*' and '?', sorted without regard to case. An empty pattern and
// "*.*" match everything.
class XPFindFile {
public:
    XPFindFile(const dstring& folder, const dstring& pattern);

    dstring getName() const; // of the current entry, without the folder; empty when there is none
    bool isFile() const;
    bool next();

private:
    struct Entry {
        dstring name;
        bool isFile;
    };
    std::vector<Entry> entries_;
    std::size_t current_ = 0;
};

// Lists the files of a folder with their full paths.
class TFileNames {
public:
    int findFiles(const dstring& folder, const dstring& pattern, bool recursive);

    int getCount() const { return int(paths_.size()); }
    const dstring& operator[](int i) const { return paths_[i]; }
    auto begin() const { return paths_.begin(); }
    auto end() const { return paths_.end(); }

private:
    std::vector<dstring> paths_;
};

bool isPathWild(const dstring& path);

// Matches '*' and '?' with regard to case, and accepts one character too many at the end of the name.
bool isNameMatched(const dstring& pattern, const dstring& name);
