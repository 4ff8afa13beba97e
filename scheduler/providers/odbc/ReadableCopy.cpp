/*
 * Copies a SQLite database with its log into a new temporary folder when it can't be read in
 * place. The caller owns the result and must keep it as long as the copy is in use. File stamps
 * from before and after the copying show whether somebody wrote meanwhile, in which case the copy
 * is given up.
 */
#include "scheduler/providers/odbc/ReadableCopy.h"

#include "scheduler/model/TQXSaveGuard.h"
#include "scheduler/providers/odbc/Database.h"

#include <array>
#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <string>
#include <unistd.h>

namespace fs = std::filesystem;

static constexpr const char *logEnding = "-wal", *indexEnding = "-shm";

static fs::path beside(const fs::path& database, const char* ending) { return database.string() + ending; }

// The database's header tells it.
static bool hasLog(const fs::path& database) {
    constexpr std::size_t readVersion = 19;
    constexpr char withLog = 2;
    // A file that is too short or can't be opened leaves zeros here and so counts as having no
    // log.
    std::array<char, readVersion + 1> header{};
    std::ifstream(database, std::ios::binary).read(header.data(), header.size());
    return header[readVersion] == withLog;
}

std::unique_ptr<ReadableCopy> ReadableCopy::ifNeeded(const fs::path& database) try {
    if (access(database.parent_path().c_str(), W_OK) == 0 || !hasLog(database)) return nullptr;
    if (fs::exists(beside(database, logEnding)) && fs::exists(beside(database, indexEnding))) return nullptr;
    // Owned before anything is copied, so the folder is removed if copying fails.
    std::unique_ptr<ReadableCopy> made(new ReadableCopy);
    made->take(database);
    return made;
} catch (const fs::filesystem_error& error) {
    throw DatabaseError(std::string("No copy of the database can be made, and it can't be read where it is: ") +
                        error.code().message());
}

ReadableCopy::ReadableCopy() {
    std::string name = fs::temp_directory_path() / "databaseXXXXXX";
    if (!mkdtemp(name.data())) throw fs::filesystem_error("", {errno, std::generic_category()});
    folder = name;
}

ReadableCopy::~ReadableCopy() {
    std::error_code none;
    fs::remove_all(folder, none);
}

void ReadableCopy::take(const fs::path& database) const {
    const fs::path log = beside(database, logEnding);
    const auto stamps = [&] {
        return TQXLastSave::ofFile(database.c_str()).stamp + "+" + TQXLastSave::ofFile(log.c_str()).stamp;
    };
    const auto copy = [](const fs::path& from, const fs::path& to) {
        fs::copy_file(from, to);
        // The copy takes over the rights of a read-only file, but must be writable here.
        fs::permissions(to, fs::perms::owner_read | fs::perms::owner_write);
    };
    const dstring before = stamps();
    copy(database, getPath());
    if (fs::exists(log)) copy(log, beside(getPath(), logEnding));
    // Not a filesystem_error, so it passes ifNeeded unchanged and the caller can try again.
    if (!(stamps() == before)) throw DatabaseTaken();
}
