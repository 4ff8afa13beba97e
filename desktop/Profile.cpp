/*
 * Keeps settings in an INI file of the user, and the recent files as a list in memory that is
 * written back whole when it changes.
 */
#include "desktop/Profile.h"

#include <QFileInfo>

namespace desktop {

static const QString recentKey = QStringLiteral("RecentFiles/Files");

// The list is cut here, too, as an earlier run may have stored more. recent_ is read from
// settings_, so settings_ must stay declared before it.
Profile::Profile(const QString& company, const QString& application, int recentFiles)
    : settings_(QSettings::IniFormat, QSettings::UserScope, company, application),
      recent_(settings_.value(recentKey).toStringList().mid(0, recentFiles)),
      recentLimit_(recentFiles) {}

// A missing key and a text such as "abc" both give otherwise.
int Profile::GetInt(const QString& section, const QString& key, int otherwise) const {
    bool isNumber = false;
    const int value = settings_.value(section + '/' + key).toInt(&isNumber);
    return isNumber ? value : otherwise;
}

void Profile::WriteInt(const QString& section, const QString& key, int value) {
    settings_.setValue(section + '/' + key, value);
}

QString Profile::GetString(const QString& section, const QString& key, const QString& otherwise) const {
    return settings_.value(section + '/' + key, otherwise).toString();
}

void Profile::WriteString(const QString& section, const QString& key, const QString& value) {
    settings_.setValue(section + '/' + key, value);
}

// A file that is already in the list moves to the front: adding B to A, B, C gives B, A, C.
void Profile::AddRecentFile(const QString& path) {
    const QString full = QFileInfo(path).absoluteFilePath();
    recent_.removeAll(full);
    recent_.prepend(full);
    while (recent_.size() > recentLimit_) recent_.removeLast();
    StoreRecentFiles();
}

// The path has to be spelled as it was stored, that is, absolute.
void Profile::RemoveRecentFile(const QString& path) {
    if (recent_.removeAll(path) > 0) StoreRecentFiles();
}

void Profile::StoreRecentFiles() { settings_.setValue(recentKey, recent_); }

} // namespace desktop
