#pragma once
// Texts on their way between the windows and the model, and message boxes with a numbered text.

#include "desktop/Boxes.h"
#include "desktop/Texts.h"
#include "scheduler/base/dstring.h"
#include "scheduler/base/text.h"
#include "scheduler/ui/common/texts.h"

#include <QString>
#include <QStringList>

inline QString toQString(const dstring& text) {
    const dstring readable = toUTF8(text);
    return QString::fromUtf8(readable.str(), qsizetype(readable.len()));
}
inline dstring toDstring(const QString& text) {
    const QByteArray bytes = text.toUtf8();
    return dstring(bytes.constData(), int(bytes.size()));
}

// A text of a file: UTF-8, or, from an old program, of a single-byte code page.
inline QString fromFile(const QByteArray& bytes) {
    const QString text = QString::fromUtf8(bytes);
    return text.contains(QChar::ReplacementCharacter) ? QString::fromLatin1(bytes) : text;
}

// The name of a model object; empty for none.
template <class Component>
QString nameOf(const Component* component) {
    return component ? toQString(component->getName()) : QString();
}

// Shows the numbered text, followed by `more`.
inline desktop::BoxAnswer showText(int number, const QString& more = {},
                                   desktop::BoxIcon icon = desktop::BoxIcon::Warning,
                                   desktop::BoxButtons buttons = desktop::BoxButtons::Ok) {
    return desktop::ShowBox(desktop::GetText(number) + more, icon, buttons);
}

// Shows why the model or session refused, with the icon and buttons it chose; false, to return at once.
bool showRefusal();
// The same reason as a text, to be shown below what failed; empty when none was left.
QString takeRefusal();

// A name as somebody types it, or pastes it: a cell of a spreadsheet ends with a line break.
template <class Component>
bool storeName(Component& component, const QString& typed) {
    return component.setName(toDstring(typed.trimmed())) || showRefusal();
}

// The first lines of a long list, to be shown below another text; empty when there are none.
QString listText(const char* heading, const QStringList& lines);
