/*
 * Writes, opens and compares files by path, and gives the reason for a failure back as text.
 */
#include "desktop/files.h"

#include "solver/foundation/ReplaceFile.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <cstring>

namespace desktop {

QString WriteFile(const QString& path, const QByteArray& bytes) {
    if (ReplaceFile(QFile::encodeName(path).toStdString(), {bytes.constData(), std::size_t(bytes.size())})) return {};
    // The reason is read from errno, so no other call may come between ReplaceFile and this line.
    return QString::fromLocal8Bit(std::strerror(errno)) + '.';
}

QString OpenForReading(QFile& file) {
    const QFileInfo info(file.fileName());
    // A missing file passes this test, and open then gives the reason.
    if (info.exists() && !info.isFile()) return QStringLiteral("It is no ordinary file.");
    return file.open(QIODevice::ReadOnly) ? QString() : file.errorString();
}

// For a missing file, the links of its folder are followed: if /a leads to /b, /a/new becomes
// /b/new. canonicalFilePath alone is empty there, and any two missing files would seem the same.
static QString RealPath(const QString& path) {
    const QFileInfo file(path);
    if (file.exists()) return file.canonicalFilePath();
    const QString folder = QFileInfo(file.absolutePath()).canonicalFilePath();
    return folder.isEmpty() ? QDir::cleanPath(file.absoluteFilePath()) : QDir(folder).filePath(file.fileName());
}

bool IsSameFile(const QString& one, const QString& other) { return RealPath(one) == RealPath(other); }

} // namespace desktop
