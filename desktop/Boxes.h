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
    QString extension; // with its dot; see SettleFileName
    QString start;     // a folder or a proposed file
};

class Boxes {
public:
    virtual ~Boxes() = default;
    virtual BoxAnswer Show(const QString& text, BoxIcon icon, BoxButtons buttons);
    // An empty answer means Cancel.
    virtual QString OpenFile(const FileQuestion& question);
    // The name is settled.
    virtual QString SaveFile(const FileQuestion& question);

private:
    // What has no folder of its own begins where the last file was, at first that of the last session.
    QString StartOf(const FileQuestion& question) const;
    QString Remember(const QString& path);

    QString lastFolder_;
};

// Whoever waits with an hourglass answers a question with the arrow. All boxes here have it; dialogs need one.
class ArrowCursor {
public:
    ArrowCursor();
    ~ArrowCursor();
    ArrowCursor(const ArrowCursor&) = delete;
    ArrowCursor& operator=(const ArrowCursor&) = delete;
};

void InstallBoxes(std::unique_ptr<Boxes> boxes);
BoxAnswer ShowBox(const QString& text, BoxIcon icon = BoxIcon::Warning, BoxButtons buttons = BoxButtons::Ok);
QString AskOpenFile(const FileQuestion& question);
QString AskSaveFile(const FileQuestion& question);
// What a new file will be called: "bracket 1.5" becomes "bracket 1.5.dpk", as only a name that ends in one of the
// filter's extensions is whole. Asks before another file is replaced; empty: it shall stay.
QString SettleFileName(const QString& path, const FileQuestion& question);

} // namespace desktop
