#pragma once
// What a program remembers between two runs: settings by section and key, and the files used last.

#include <QSettings>
#include <QStringList>

namespace desktop {

class Profile {
public:
    Profile(const QString& company, const QString& application, int recentFiles);

    int GetInt(const QString& section, const QString& key, int otherwise) const;
    void WriteInt(const QString& section, const QString& key, int value);
    QString GetString(const QString& section, const QString& key, const QString& otherwise = {}) const;
    void WriteString(const QString& section, const QString& key, const QString& value);

    const QStringList& RecentFiles() const { return recent_; } // newest first
    void AddRecentFile(const QString& path);
    void RemoveRecentFile(const QString& path);

private:
    void StoreRecentFiles();

    QSettings settings_;
    QStringList recent_;
    int recentLimit_;
};

} // namespace desktop
