// Which files a program opens, told to the desktop. The entries stand in the user's own folder and are written only
// when something about them changed: the program moved, or opens other files.

#include "desktop/Application.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/View.h"
#include "desktop/files.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QStandardPaths>

namespace desktop {

// True only when the content differed and the new one was written, so the callers start a database
// tool only after a real change. A failed write gives false, too.
static bool StoreChanged(const QString& path, const QString& text) {
    const QByteArray bytes = text.toUtf8();
    if (QFile old(path); old.open(QIODevice::ReadOnly) && old.readAll() == bytes) return false;
    return WriteFile(path, bytes).isEmpty();
}

// As a word of the command in a desktop entry, whose texts have escapes of their own.
static QString Quoted(QString path) {
    // The backslash must come first: later, it would double those just put before the other
    // characters.
    for (const char special : {'\\', '"', '`', '$'})
        path.replace(QLatin1Char(special), QStringLiteral("\\") + QLatin1Char(special));
    // The escapes of the entry come on top: a$b is a\$b after the loop and a\\$b here. A percent
    // sign is doubled because a single one starts a code such as %f.
    return '"' + path.replace('\\', QStringLiteral("\\\\")).replace('%', QStringLiteral("%%")) + '"';
}

void Application::RegisterFileTypes() const {
    QString id, types, descriptions;
    for (const DocumentTemplate* kind : offered_) {
        const DocumentTexts& texts = kind->GetTexts();
        // A type without an id or an extension is not announced to the desktop.
        if (texts.typeId.isEmpty() || texts.extension.isEmpty()) continue;
        // Keeps its value after the loop: the id of the last type announced names both files.
        id = texts.typeId.toLower();
        // The id "Plan" with the extension ".pln" gives application/x-plan-pln; mid(1) drops the
        // dot.
        const QString type = QStringLiteral("application/x-%1-%2").arg(id, texts.extension.mid(1));
        types += type + ';';
        descriptions += QStringLiteral("  <mime-type type=\"%1\">\n    <comment>%2</comment>\n"
                                       "    <glob pattern=\"*%3\"/>\n  </mime-type>\n")
                            .arg(type, texts.typeName.toHtmlEscaped(), texts.extension);
    }
    if (types.isEmpty()) return;

    const QDir data(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
    const QString entries = data.filePath(QStringLiteral("applications")), mime = data.filePath(QStringLiteral("mime"));
    // The folders may not exist yet in a user's account, and the files below need them.
    data.mkpath(entries);
    data.mkpath(mime + QStringLiteral("/packages"));
    if (StoreChanged(mime + QStringLiteral("/packages/%1.xml").arg(id),
                     QStringLiteral("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                                    "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n"
                                    "%1</mime-info>\n")
                         .arg(descriptions)))
        QProcess::execute(QStringLiteral("update-mime-database"), {mime});
    // One call of arg puts in all three texts at once, so that a "%1" or "%3" within one of them
    // is not replaced in turn. "%f" is left for the desktop, which puts the file to open there.
    if (StoreChanged(entries + QStringLiteral("/%1.desktop").arg(id),
                     QStringLiteral("[Desktop Entry]\nType=Application\nName=%1\nExec=%2 %f\nNoDisplay=true\n"
                                    "MimeType=%3\n")
                         .arg(applicationName(), Quoted(applicationFilePath()), types)))
        QProcess::execute(QStringLiteral("update-desktop-database"), {entries});
}

} // namespace desktop
