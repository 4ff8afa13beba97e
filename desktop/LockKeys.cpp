#include "desktop/LockKeys.h"

#include <QDir>
#include <QFile>

namespace desktop {

static bool IsLit(const QString& light) {
    const QDir lights(QStringLiteral("/sys/class/leds"));
    for (const QString& name : lights.entryList({QStringLiteral("*::") + light})) {
        QFile brightness(lights.filePath(name + QStringLiteral("/brightness")));
        if (brightness.open(QIODevice::ReadOnly) && brightness.readAll().trimmed().toInt() > 0) return true;
    }
    return false;
}

LockKeys ReadLockKeys() {
    return {IsLit(QStringLiteral("capslock")), IsLit(QStringLiteral("numlock")), IsLit(QStringLiteral("scrolllock"))};
}

} // namespace desktop
