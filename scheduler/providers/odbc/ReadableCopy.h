#pragma once

#include <filesystem>
#include <memory>

// Some SQLite databases keep what was written last in a log beside them. SQLite can read these only where it may make
// files, or where somebody else's program has just made them. Elsewhere, on a read-only share or a disc, a copy is
// read, which is gone with this object.
class ReadableCopy {
public:
    // None when the database can be read where it is. Throws a DatabaseError.
    static std::unique_ptr<ReadableCopy> ifNeeded(const std::filesystem::path& database);

    ~ReadableCopy();
    ReadableCopy(const ReadableCopy&) = delete;
    ReadableCopy& operator=(const ReadableCopy&) = delete;

    std::filesystem::path getPath() const { return folder / "copy.db"; }

private:
    ReadableCopy();
    void take(const std::filesystem::path& database) const;

    std::filesystem::path folder;
};
