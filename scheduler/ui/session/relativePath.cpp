/*
 * Converts file names between absolute paths and paths with backslashes relative to the folder of
 * a reference file.
 */
#include "scheduler/ui/session/relativePath.h"

#include <QDir>
#include <QFileInfo>

static QDir folderOf(const QString& file) { return QFileInfo(file).absoluteDir(); }

bool makeRelativePath(QString& path, const QString& reference) {
    // A backslash within a name would come back from makeAbsolutePath as a separator, so such a
    // path is refused.
    if (!QDir::isAbsolutePath(path) || path.contains(QLatin1Char('\\'))) return false;
    path = folderOf(reference).relativeFilePath(path).replace(QLatin1Char('/'), QLatin1Char('\\'));
    return true;
}

QString makeAbsolutePath(const QString& relative, const QString& reference) {
    if (QDir::isAbsolutePath(relative)) return relative;
    QString path = relative;
    return QDir::cleanPath(folderOf(reference).filePath(path.replace(QLatin1Char('\\'), QLatin1Char('/'))));
}
