/*
 * Reads and writes what a workspace file holds about one project: its calendar, title, rounding,
 * provider and parameters. The values carry no names, so read() must take them in the order in
 * which write() puts them, and the version tells which ones an older file has. Paths near the
 * workspace are stored relative to it and made absolute again on reading. Settings out of range
 * end the reading with an ArchiveError, except for the digits, which are clamped.
 */
#include "scheduler/ui/session/ProjectRecord.h"

#include "desktop/Archive.h"
#include "desktop/files.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/session/relativePath.h"

#include <algorithm>

using desktop::ArchiveError;

namespace {

// These numbers stand in the files, so they must keep their values.
enum ParamPlace : int { asItStands = 0, besideWorkspace = 1 };
constexpr int maxHorizon = 1000; // years
constexpr int noRounding = -1, maxDigits = 17;

void readParam(desktop::Archive& archive, std::vector<ProjectRecord::Param>& params) {
    const QString name = fromFile(archive.ReadText());
    switch (archive.ReadInt()) {
    case asItStands:
        params.push_back({name, fromFile(archive.ReadText())});
        break;
    case besideWorkspace:
        params.push_back({name, makeAbsolutePath(fromFile(archive.ReadText()), archive.FileName()), true});
        break;
    default:
        break;
    }
}

// A calendar beside the workspace moves with it; one from elsewhere stays where it is.
QString calendarPlace(const QString& file, const QString& workspace) {
    QString place = file;
    return makeRelativePath(place, workspace) && !place.startsWith(QLatin1String("..\\")) ? place : file;
}

void checkRange(int value, int low, int high) {
    if (value < low || value > high)
        throw ArchiveError(ArchiveError::Cause::BadIndex, "a project's settings are out of range");
}

} // namespace

// Only an open project knows for sure which of its parameters are files.
bool ProjectRecord::Param::operator==(const Param& other) const {
    return name == other.name &&
           (value == other.value || ((isFile || other.isFile) && desktop::IsSameFile(value, other.value)));
}

ProjectRecord ProjectRecord::read(desktop::Archive& archive, int version) {
    ProjectRecord record;
    // Older files begin with one more number, read only to reach the next value.
    if (version < 4) archive.ReadInt();
    CalendarUsage& usage = record.usage;
    usage.used = archive.ReadInt() != 0;
    usage.file = fromFile(archive.ReadText());
    if (!usage.file.isEmpty()) usage.file = makeAbsolutePath(usage.file, archive.FileName());
    usage.origin = archive.ReadDate();
    if (!usage.origin.isValid()) usage.origin = plainNow();
    const int unit = archive.ReadInt();
    // Checked before the cast, so that TimeUnit never holds a number outside its units.
    checkRange(unit, tuSecond, tuYear);
    usage.unit = TimeUnit(unit);
    usage.horizonYears = archive.ReadInt();
    checkRange(usage.horizonYears, 0, maxHorizon);
    if (version >= 2) record.title = fromFile(archive.ReadText());
    if (version >= 3) {
        // A stored 40 becomes 17 and -5 becomes -1, which means no rounding. Files before version
        // 3 keep the defaults.
        record.absoluteDigits = std::clamp(archive.ReadInt(), noRounding, maxDigits);
        record.relativeDigits = std::clamp(archive.ReadInt(), noRounding, maxDigits);
    }
    record.providerId = archive.ReadInt();
    record.providerName = fromFile(archive.ReadText());
    const int paramCount = archive.ReadInt();
    checkRange(paramCount, 0, 1000);
    for (int i = 0; i < paramCount; ++i) readParam(archive, record.params);
    return record;
}

void ProjectRecord::write(desktop::Archive& archive) const {
    // A missed calendar is written as used, so saving does not lose it.
    archive.WriteInt(usage.used || usage.missed);
    archive.WriteText(calendarPlace(usage.file, archive.FileName()).toUtf8());
    archive.WriteDate(usage.origin);
    archive.WriteInt(usage.unit);
    archive.WriteInt(usage.horizonYears);
    archive.WriteText(title.toUtf8());
    archive.WriteInt(absoluteDigits);
    archive.WriteInt(relativeDigits);
    archive.WriteInt(providerId);
    archive.WriteText(providerName.toUtf8());
    archive.WriteInt(int(params.size()));
    for (const Param& param : params) {
        QString value = param.value;
        // Turns value into the relative path as a side effect, so it has to come before value is
        // written.
        const bool isRelative = param.isFile && makeRelativePath(value, archive.FileName());
        archive.WriteText(param.name.toUtf8());
        archive.WriteInt(isRelative ? besideWorkspace : asItStands);
        archive.WriteText(value.toUtf8());
    }
}
