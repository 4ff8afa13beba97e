/*
 * Keeps the databases that the user has named or agreed to in the application's profile, and asks
 * before one that isn't there is opened. mayOpenPlace() looks a database up and, after a Yes,
 * hands it to rememberPlace(); both use databaseOf() and keyFor(), so they agree on name and key.
 */
#include "scheduler/ui/dialogs/knownPlaces.h"

#include "desktop/Application.h"
#include "desktop/Profile.h"
#include "scheduler/model/IQXVM.h"
#include "scheduler/model/model.h"
#include "scheduler/ui/common/text.h"

#include <QCryptographicHash>

namespace {

// "Last" shares the section with the hashed keys; those are 64 hex digits, so they can't clash
// with it.
const QString section = QStringLiteral("DataSources"), lastKey = QStringLiteral("Last");

desktop::Profile& profile() { return desktop::Application::Get().GetProfile(); }

// Empty when the project is in no database, or nobody has said in which.
QString databaseOf(const IQXSession& session) {
    const bool isDatabase = const_cast<IQXProvider&>(session.getProvider()).getType() == prtDatabase;
    const IQXParam* place = isDatabase ? session.getParams().getAt(0) : nullptr;
    return place ? toQString(place->getValue()) : QString();
}

// Any text will do as a value, not so as a key.
QString keyFor(const QString& database) {
    return QString::fromLatin1(QCryptographicHash::hash(database.toUtf8(), QCryptographicHash::Sha256).toHex());
}

} // namespace

bool mayOpenPlace(const IQXSession& session) {
    const QString database = databaseOf(session);
    // The stored value must equal the name; an entry under the key isn't enough by itself.
    if (database.isEmpty() || profile().GetString(section, keyFor(database)) == database) return true;
    const QString question = QStringLiteral("You haven't used this database before:\n\n%1\n\nDo you trust whoever made "
                                            "the file that names it, and want to connect?");
    if (desktop::ShowBox(question.arg(database), desktop::BoxIcon::Warning, desktop::BoxButtons::YesNo) !=
        desktop::BoxAnswer::Yes)
        return false;
    // A No isn't stored, so the question comes again next time.
    rememberPlace(session);
    return true;
}

void rememberPlace(const IQXSession& session) {
    const QString database = databaseOf(session);
    if (database.isEmpty()) return;
    profile().WriteString(section, keyFor(database), database);
    profile().WriteString(section, lastKey, database);
}

QString getLastDatabase() { return profile().GetString(section, lastKey); }
