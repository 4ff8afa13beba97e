#include "desktop/files.h"

#include "solver/foundation/ReplaceFile.h"

#include <QFile>

#include <cstring>

namespace desktop {

QString WriteFile(const QString& path, const QByteArray& bytes) {
    if (ReplaceFile(QFile::encodeName(path).toStdString(), {bytes.constData(), std::size_t(bytes.size())})) return {};
    return QString::fromLocal8Bit(std::strerror(errno)) + '.';
}

} // namespace desktop
