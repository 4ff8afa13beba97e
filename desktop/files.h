#pragma once

class QByteArray;
class QFile;
class QString;

namespace desktop {

// Puts the bytes in place of the file at the path. Empty when they are on the disk, otherwise the reason, and the old
// file is as it was.
QString WriteFile(const QString& path, const QByteArray& bytes);

// Opens a file that is one: devices and pipes can block or have no end. Empty when it is open, otherwise the reason.
QString OpenForReading(QFile& file);

// Whether two paths lead to one place, through symbolic links, too, and whether or not there is a file.
bool IsSameFile(const QString& one, const QString& other);

} // namespace desktop
