#pragma once

class QByteArray;
class QString;

namespace desktop {

// Puts the bytes in place of the file at the path. Empty when they are on the disk, otherwise the reason, and the old
// file is as it was.
QString WriteFile(const QString& path, const QByteArray& bytes);

} // namespace desktop
