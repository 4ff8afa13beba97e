#pragma once
// Message and file boxes behind one interface, so that a program can install its own and a test can answer them.
// The free functions may be called from any thread: the box appears on the window's thread and the caller waits.

#include <QString>

#include <memory>

class QWidget;

namespace desktop {

enum class BoxIcon { Information, Question, Warning, Error };
enum class BoxButtons { Ok, OkCancel, YesNo, YesNoCancel, RetryCancel };
enum class BoxAnswer { Ok, Cancel, Yes, No, Retry };

struct FileQuestion {
    QString title;
    QString filter;    // "Sketches (*.dpk);;All files (*)"
    QString extension; // with its dot; added to a name that has none when saving
    QString start;     // a folder or a proposed file
    bool folderDotCounts = false; // a dot in a folder's name, too, means that there is an extension
};

class Boxes {
public:
    virtual ~Boxes() = default;
    virtual BoxAnswer Show(const QString& text, BoxIcon icon, BoxButtons buttons);
    // An empty answer means Cancel.
    virtual QString OpenFile(const FileQuestion& question);
    // Asks before an existing file is replaced, after the extension was added.
    virtual QString SaveFile(const FileQuestion& question);
};

void InstallBoxes(std::unique_ptr<Boxes> boxes);
BoxAnswer ShowBox(const QString& text, BoxIcon icon = BoxIcon::Warning, BoxButtons buttons = BoxButtons::Ok);
QString AskOpenFile(const FileQuestion& question);
QString AskSaveFile(const FileQuestion& question);

} // namespace desktop
