// A project's record in a workspace file: how it counts time, and which provider opens it with which parameters.

#include "desktop/Archive.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/providerDialogs.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/session/relativePath.h"
#include "scheduler/ui/text.h"

#include <algorithm>

using desktop::ArchiveError;

namespace {

// These numbers are written into workspace files, so they must keep their values.
enum ParamPlace : int { asItStands = 0, besideWorkspace = 1 };
constexpr int maxHorizon = 1000; // years
// The limits for digits that are read from a file, where -1 stands for no rounding.
constexpr int noRounding = -1, maxDigits = 17;

// A parameter as the file has it. With known unset its value couldn't be interpreted, and
// readRecord doesn't pass it on.
struct StoredParam {
    QString name;
    QString value;
    bool known = false;
};

// Reads in the order of writeRecord: name, kind of place, value. A path beside the workspace is
// made absolute with the workspace's present location, so both can move together.
StoredParam readParam(desktop::Archive& archive) {
    StoredParam param{fromFile(archive.ReadText()), {}, true};
    switch (archive.ReadInt()) {
    case asItStands:
        param.value = fromFile(archive.ReadText());
        break;
    case besideWorkspace:
        param.value = makeAbsolutePath(fromFile(archive.ReadText()), archive.FileName());
        break;
    default:
        param.known = false;
    }
    return param;
}

// A calendar beside the workspace moves with it; one from elsewhere stays where it is.
QString calendarPlace(const QString& file, const QString& workspace) {
    // Works on a copy, because makeRelativePath changes its argument. A calendar in the
    // workspace's folder or below it gets a relative path; one that would begin with a step up to
    // the parent folder keeps the full path.
    QString place = file;
    return makeRelativePath(place, workspace) && !place.startsWith(QLatin1String("..\\")) ? place : file;
}

// Gives up this one project. It is called after the user has been told, if that was wanted.
[[noreturn]] void dropRecord() { throw ArchiveError(ArchiveError::Cause::None, "a project is missing"); }

// Both limits are allowed values: a horizon of 1000 years passes, 1001 doesn't.
void checkRange(int value, int low, int high) {
    if (value < low || value > high)
        throw ArchiveError(ArchiveError::Cause::BadIndex, "a project's settings are out of range");
}

} // namespace

// The order and types of these writes are the file format, and readRecord has to follow them one
// by one. A new field needs a new version there, or older files would be read out of step.
void QXUISession::writeRecord(desktop::Archive& archive) const {
    const CalendarUsage& usage = time_.getUsage();
    // A usage marked as missed is written like a used one, so it is read back as used and the
    // calendar isn't forgotten.
    archive.WriteInt(usage.used || usage.missed);
    archive.WriteText(calendarPlace(usage.file, archive.FileName()).toUtf8());
    archive.WriteDate(usage.origin);
    archive.WriteInt(usage.unit);
    archive.WriteInt(usage.horizonYears);
    archive.WriteText(GetTitle().toUtf8());
    archive.WriteInt(session_->getFormat().getAbsoluteDigits());
    archive.WriteInt(session_->getFormat().getRelativeDigits());

    const IQXProvider& provider = session_->getProvider();
    archive.WriteInt(provider.getID());
    archive.WriteText(toQString(provider.getName()).toUtf8());
    archive.WriteInt(session_->getParams().getCount());
    for (IQXParam& param : session_->getParams()) {
        QString value = toQString(param.getValue());
        // This has to precede the writes, because makeRelativePath rewrites value, and the kind
        // written next must suit that text. For other parameters it isn't called, so their values
        // stay as they are.
        const bool isRelative = param.getType() == patFile && makeRelativePath(value, archive.FileName());
        archive.WriteText(toQString(param.getName()).toUtf8());
        archive.WriteInt(isRelative ? besideWorkspace : asItStands);
        archive.WriteText(value.toUtf8());
    }
}

// Reads a record of any version, then opens its project. Damaged or unusable records end in an
// exception, before anything is adopted.
void QXUISession::readRecord(desktop::Archive& archive, int version, bool tells) {
    // Records before version 4 begin with a number that is no longer used, but it must be read to
    // reach the next field. The title came with version 2 and the digits with version 3, so a
    // record of version 2 has the extra number and a title, but no digits.
    if (version < 4) archive.ReadInt();
    CalendarUsage usage;
    usage.used = archive.ReadInt() != 0;
    usage.file = fromFile(archive.ReadText());
    // An empty name means no calendar file, and must not be turned into a path.
    if (!usage.file.isEmpty()) usage.file = makeAbsolutePath(usage.file, archive.FileName());
    usage.origin = archive.ReadDate();
    if (!usage.origin.isValid()) usage.origin = plainNow();
    const int unit = archive.ReadInt();
    // Checked before the number becomes a TimeUnit, so that no value outside the enumeration gets
    // into the program.
    checkRange(unit, tuSecond, tuYear);
    usage.unit = TimeUnit(unit);
    usage.horizonYears = archive.ReadInt();
    checkRange(usage.horizonYears, 0, maxHorizon);
    const QString title = version >= 2 ? fromFile(archive.ReadText()) : QStringLiteral("Noname");
    const int absoluteDigits = version >= 3 ? archive.ReadInt() : 0;
    const int relativeDigits = version >= 3 ? archive.ReadInt() : 0;
    const int providerId = archive.ReadInt();
    const QString providerName = fromFile(archive.ReadText());
    const int paramCount = archive.ReadInt();
    // Limits the loop below, which a damaged count could otherwise keep running for very long.
    checkRange(paramCount, 0, 1000);
    std::vector<StoredParam> params;
    // The parameters are read to the end before the provider is looked up. If the project is then
    // dropped, the archive already stands behind its record.
    for (int i = 0; i < paramCount; ++i) params.push_back(readParam(archive));

    IQXProvider* provider = app_.getVM().findProvider(providerId, 0, 0);
    if (!provider) {
        if (tells) showText(txProviderMissing, providerName);
        dropRecord();
    }
    IQXSession& session = createSession(*provider);
    bool isAccepted = true;
    for (const StoredParam& stored : params)
        for (IQXParam& param : session.getParams())
            if (stored.known && param.getName() == toDstring(stored.name))
                isAccepted = isAccepted && param.setValue(toDstring(stored.value));
    session.setName({});
    const QXUISession* const listed = findOther(session);
    // The tests go from left to right, so nothing is loaded if the place is open already or a
    // parameter was refused.
    if (listed || !isAccepted || !session.load()) {
        if (!tells)
            takeRefusal();
        else if (listed)
            desktop::ShowBox(
                QStringLiteral("%1 stands in this workspace twice. It opens once.").arg(listed->GetTitle()));
        else
            showRefusal();
        // dropRecord doesn't return, so the session has to be destroyed before it.
        provider->destroySession(session);
        dropRecord();
    }
    if (provider->getType() == prtMemory) {
        session.getProject().getMainJob().setName(toDstring(title));
        session.getProject().setModified(false);
    }
    if (version >= 3) {
        // Digits out of range are corrected, not refused: 40 becomes 17 and -5 becomes -1. Older
        // records have none, and the session keeps its own.
        session.getFormat().setAbsoluteDigits(std::clamp(absoluteDigits, noRounding, maxDigits));
        session.getFormat().setRelativeDigits(std::clamp(relativeDigits, noRounding, maxDigits));
    }
    adopt(session);
    // Comes after adopt, as in open, so that the stored usage applies to the adopted project.
    time_.restoreUsage(usage);
}
