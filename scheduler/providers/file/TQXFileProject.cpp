/*
 * Keeps a project in a text file of sections: the common data, rows of comma-separated cells for
 * the tables, and an end section with a checksum. Saving goes from the project through row sets to
 * the storage and then to the file. Loading goes the other way and makes its refusals before it
 * touches the open project. The guard links the two: load tells it the path and the state of the
 * file, and save writes through it.
 */
#include "scheduler/providers/file/TQXFileProject.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/TFileStorage.h"
#include "scheduler/base/boxes.h"
#include "scheduler/base/files.h"
#include "scheduler/base/text.h"
#include "scheduler/model/TQXParam.h"
#include "scheduler/model/tables/TQXTableReader.h"
#include "scheduler/model/tables/TQXTableWriter.h"
#include "scheduler/providers/common/TQXStoreProvider.h"

#include <cstdint>
#include <memory>
#include <new>
#include <string>

namespace {

constexpr const char* title = "Scheduler Data";
constexpr const char* commonSection = "COMMON";

// The last section, which older programs skip. A file that promises it among its common data and lacks it was cut off.
constexpr const char* endSection = "END";
constexpr const char* endKey = "HasEnd";
constexpr const char* checksumKey = "Checksum"; // of all lines before the end

constexpr char separator = ',';
constexpr int oldestVersion = 11;
constexpr int versionWithProjectID = 12; // older files may lack it

enum FileError {
    cannotOpen = 10000,
    cannotSave = 10001,
    tooOld = 10002,
    tooNew = 10003,
    noProject = 10004,
    damaged = 10005,
    changed = 10006
};

constexpr const char* loading = "Loading project";

bool fail(FileError code, const char* action, const dstring& path) {
    setLastError("QXFILE", code, errError, btnOk, action, path);
    return false;
}

void tellChanged(const dstring& path) {
    auto error = std::make_unique<const TError>(TError{"QXFILE", changed, {}, errWarning, {}, path});
    mbox(parseLastError(std::move(error)), loading, boxExclamation | boxOk);
}

// Some tables had other names before.
const char* sectionOf(const TQXTable& table, int version) {
    // Tables are told apart by address, so this has to be the shared table object and not a copy.
    // A file of version 14 is searched for EURISTICS, one of version 15 for the present name.
    if (&table == &tHeuristics && version < 15) return "EURISTICS";
    if (&table == &tPools2Resources && version < 17) return "POOLUSAGES";
    return table.getName();
}

TQXCommonData readCommon(const TFileStorage& storage) {
    const TFSLines* lines = storage.find(commonSection);
    // Without the section the version reads as 0, which load refuses as no project.
    const TFSIniSection common = lines ? TFSIniSection(*lines) : TFSIniSection();
    return {common.getInt("Version", 0), common.getUid("ProjectID"), common.getUid("MainJobID"),
            common.getUid("ActiveProfileID")};
}

bool hasEnd(const TFSLines* section) { return section && TFSIniSection(*section).getInt(endKey, 0) != 0; }

void readRows(const TFSLines& lines, TQXRows& rows) {
    std::vector<std::string> cells;
    for (const dstring& line : lines) {
        if (line.isEmpty()) continue;
        decodeFromCSV(line.view(), cells, separator);
        rows.append(cells);
    }
}

void writeRows(const TQXRows& rows, TFSLines& lines) {
    std::string line;
    for (const TQXRow& row : rows) {
        line.clear();
        for (int column = 0; column < row.getCount(); ++column) {
            if (column > 0) line += separator;
            encodeToCSV(line, row.getText(column), separator);
        }
        lines.append(line.c_str());
    }
}

void writeCommon(TFileStorage& storage, const TQXCommonData& data) {
    TFSIniSection common;
    common.setInt(endKey, 1); // before the version, without which there is no project
    common.setInt("Version", data.version);
    common.setUid("ProjectID", data.project);
    common.setUid("MainJobID", data.mainJob);
    common.setUid("ActiveProfileID", data.activeProfile);
    common.compose(storage[commonSection]);
}

// FNV-1a, which no single changed byte leaves as it was. Empty lines and sections say nothing.
dstring checksumOf(const TFileStorage& storage) {
    std::uint64_t sum = 14695981039346656037u;
    const auto add = [&sum](const dstring& line) {
        if (line.isEmpty()) return;
        for (const unsigned char c : line.view()) sum = (sum ^ c) * 1099511628211u;
        // The line end goes into the sum as well, so that the lines "ab", "c" and "a", "bc" feed
        // it different bytes.
        sum = (sum ^ '\n') * 1099511628211u;
    };
    for (const auto& [name, lines] : storage) {
        // The end section holds the checksum itself. With it left out, the sum is the same before
        // the section is written and after it is read.
        if (name == endSection) continue;
        // Saving makes an entry for an empty table too, but the file doesn't show it. Its name has
        // to stay out, or loading couldn't get the same sum again.
        if (lines.getCount() > 0) add(name);
        for (const dstring& line : lines) add(line);
    }
    return std::to_string(sum).c_str();
}

// Older files have no checksum.
bool isChanged(const TFileStorage& storage) {
    const TFSLines* end = storage.find(endSection);
    const dstring checksum = end ? TFSIniSection(*end).getString(checksumKey, {}) : dstring();
    return !checksum.isEmpty() && !(checksum == checksumOf(storage));
}

// Has to run after the other sections are filled, since the checksum covers what the storage holds
// at this moment.
void writeEnd(TFileStorage& storage) {
    TFSIniSection end;
    end.setString(checksumKey, checksumOf(storage));
    end.setInt(endKey, 1); // last of all
    end.compose(storage[endSection]);
}

} // namespace

bool TQXFileProject::load(const IQXParams& params) {
    const dstring path = placeOf(params);
    // Taken before the file is opened. Were it taken afterwards, a save by somebody else in
    // between would count as one that this project has read.
    const TQXLastSave there = TQXLastSave::ofFile(path);
    std::istringstream file = openText(path);
    if (!file) return fail(cannotOpen, loading, path);
    TFileStorage storage(title);
    storage.load(file);

    TQXRowSets rows;
    rows.common = readCommon(storage);
    const int version = rows.common.version;
    // Comes before the test for old versions, because 0 is below the oldest one too and would be
    // reported as too old.
    if (version == 0) return fail(noProject, loading, path);
    if (version < oldestVersion) return fail(tooOld, loading, path);
    if (version > TQXCommonData::currentVersion) return fail(tooNew, loading, path);
    for (const TQXTable* table : allTables)
        if (const TFSLines* lines = storage.find(sectionOf(*table, version))) readRows(*lines, rows[*table]);
    // A file of an older program shows by its main job at best that it was cut off.
    const bool isCutOff = hasEnd(storage.find(commonSection)) && !hasEnd(storage.find(endSection));
    if (isCutOff || !rows.hasMainJob()) return fail(damaged, loading, path);

    // Only a warning: the load goes on with what the rows still hold. It comes after the refusals,
    // so a refused file gives its error alone.
    if (isChanged(storage)) tellChanged(path);

    // From here on the open project is replaced, so whatever can refuse the file has to stand
    // above.
    guard.startWith(path, there);
    init();
    TQXTableReader::read(rows, *this);
    if (version != TQXCommonData::currentVersion) setModified(true);
    // Version 11 alone gets here, as older ones are refused above. A later file without an
    // identifier is left as it is.
    if (version < versionWithProjectID && getID().isEmpty()) registerID();
    return true;
}

bool TQXFileProject::save(const IQXParams& params) {
    TQXRowSets rows;
    TQXTableWriter::write(*this, rows);
    TFileStorage storage(title);
    writeCommon(storage, rows.common);
    for (const TQXTable* table : allTables) writeRows(rows[*table], storage[table->getName()]);
    writeEnd(storage);

    const dstring path = placeOf(params);
    // The writing is handed to the guard, which may ask first and not run it at all. The error is
    // set here only when the replacing itself fails.
    return guard.saveFile(path, [&] {
        return replaceFile(path, [&](std::ostream& out) { storage.save(out); }) ||
               fail(cannotSave, "Saving project", path);
    });
}

namespace {

class TQXFileProvider : public TQXStoreProvider<TQXFileProject> {
public:
    TQXFileProvider()
        : TQXStoreProvider(fileProvider, "Indirect File Provider", "Provider which can store data in disk file",
                           prtFile) {
        addParam(new TQXParam, "FileName", patFile, ".qxp");
    }
};

} // namespace

extern "C" int getSpecVersion() { return 2; }
// With nothrow, a failed allocation of the provider gives null and not an exception across the C
// interface.
extern "C" TExtension* getExtension(const TExtensionData*) { return new (std::nothrow) TQXFileProvider; }
