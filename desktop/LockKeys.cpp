/*
 * Tells which lock keys are on: from the named indicators of the X server when Qt runs on one,
 * else from the brightness files of the lights in /sys/class/leds.
 */
#include "desktop/LockKeys.h"

#include <QDir>
#include <QFile>
#include <QGuiApplication>

#include <X11/XKBlib.h>

namespace desktop {

// An indicator that the server doesn't know counts as off.
static bool IsOn(Display* display, const char* key) {
    Bool on = False;
    XkbGetNamedIndicator(display, XInternAtom(display, key, False), nullptr, &on, nullptr, nullptr);
    return on == True;
}

static bool IsLit(const QString& light) {
    const QDir lights(QStringLiteral("/sys/class/leds"));
    // Matches names such as input3::capslock; with several keyboards one lit light is enough.
    for (const QString& name : lights.entryList({QStringLiteral("*::") + light})) {
        QFile brightness(lights.filePath(name + QStringLiteral("/brightness")));
        if (brightness.open(QIODevice::ReadOnly) && brightness.readAll().trimmed().toInt() > 0) return true;
    }
    return false;
}

LockKeys ReadLockKeys() {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (Display* display = x11 ? x11->display() : nullptr)
        return {IsOn(display, "Caps Lock"), IsOn(display, "Num Lock"), IsOn(display, "Scroll Lock")};
    return {IsLit(QStringLiteral("capslock")), IsLit(QStringLiteral("numlock")), IsLit(QStringLiteral("scrolllock"))};
}

} // namespace desktop
