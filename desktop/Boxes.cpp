/*
 * Shows message and file boxes through whichever Boxes object is installed, and a default one
 * exists from first use. ShowBox, AskOpenFile and AskSaveFile go through OnWindowThread, which
 * runs the box on the application's thread and hands the answer back to the caller. The file boxes
 * start in the folder that StartOf works out and note the chosen one with Remember. SaveFile lets
 * SettleFileName complete the name and ask about replacing, and that question comes back through
 * ShowBox.
 */
#include "desktop/Boxes.h"

#include "desktop/Application.h"
#include "desktop/Dialog.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QHeaderView>
#include <QMessageBox>
#include <QRegularExpression>
#include <QScreen>
#include <QThread>
#include <QTreeView>

#include <algorithm>
#include <utility>

namespace desktop {

// Made on the first call and returned by reference, so that InstallBoxes can exchange the object
// in place.
static std::unique_ptr<Boxes>& Installed() {
    static std::unique_ptr<Boxes> boxes = std::make_unique<Boxes>();
    return boxes;
}

// Null brings back the standard boxes, so the pointer that the free functions follow is not
// emptied here.
void InstallBoxes(std::unique_ptr<Boxes> boxes) { Installed() = boxes ? std::move(boxes) : std::make_unique<Boxes>(); }

static QMessageBox::StandardButtons StandardButtons(BoxButtons buttons) {
    switch (buttons) {
    case BoxButtons::OkCancel:
        return QMessageBox::Ok | QMessageBox::Cancel;
    case BoxButtons::YesNo:
        return QMessageBox::Yes | QMessageBox::No;
    case BoxButtons::YesNoCancel:
        return QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel;
    case BoxButtons::RetryCancel:
        return QMessageBox::Retry | QMessageBox::Cancel;
    case BoxButtons::Ok:
        break;
    }
    return QMessageBox::Ok;
}

static QMessageBox::Icon StandardIcon(BoxIcon icon) {
    switch (icon) {
    case BoxIcon::Question:
        return QMessageBox::Question;
    case BoxIcon::Warning:
        return QMessageBox::Warning;
    case BoxIcon::Error:
        return QMessageBox::Critical;
    case BoxIcon::Information:
        break;
    }
    return QMessageBox::Information;
}

BoxAnswer Boxes::Show(const QString& text, BoxIcon icon, BoxButtons buttons) {
    QMessageBox box(StandardIcon(icon), QApplication::applicationDisplayName(), {}, StandardButtons(buttons),
                    GetDialogParent());
    box.setTextFormat(Qt::PlainText); // names come from files, and no tag in one hides the rest
    box.setText(text);
    // Enter, pressed before the warning was read, does no harm.
    if (icon == BoxIcon::Warning && buttons == BoxButtons::YesNo) box.setDefaultButton(QMessageBox::No);
    switch (box.exec()) {
    case QMessageBox::Yes:
        return BoxAnswer::Yes;
    case QMessageBox::No:
        return BoxAnswer::No;
    case QMessageBox::Retry:
        return BoxAnswer::Retry;
    case QMessageBox::Cancel:
        return BoxAnswer::Cancel;
    // Of the buttons that StandardButtons hands out, just Ok is left here.
    default:
        return BoxAnswer::Ok;
    }
}

QString Boxes::StartOf(const FileQuestion& question) const {
    // A start with a slash already names its folder and is taken as it stands. A bare
    // "bracket.dpk" after a file from /work/parts becomes /work/parts/bracket.dpk. With neither a
    // last folder nor a recent file it stays bare.
    if (question.start.contains(QLatin1Char('/'))) return question.start;
    const QStringList recent = Application::Get().GetProfile().RecentFiles();
    const QString folder =
        lastFolder_.isEmpty() && !recent.isEmpty() ? QFileInfo(recent.front()).absolutePath() : lastFolder_;
    return folder.isEmpty() ? question.start : QDir(folder).filePath(question.start);
}

QString Boxes::Remember(const QString& path) {
    // Cancelling gives an empty path and must not wipe out the folder remembered before.
    if (!path.isEmpty()) lastFolder_ = QFileInfo(path).absolutePath();
    return path;
}

// Dates and kinds of files are read whole; the desktop's own box has no list of ours. Empty: cancelled.
static QString ChooseFile(QFileDialog& dialog) {
    constexpr int goodWidth = 110; // characters
    if (const auto* files = dialog.findChild<QTreeView*>(QStringLiteral("treeView"))) {
        files->header()->setStretchLastSection(false);
        files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
        // With characters 8 pixels wide the goal is 880 pixels. A screen 900 pixels wide limits
        // that to 810, and a dialog that is already wider keeps its width.
        const int wide = std::min(goodWidth * dialog.fontMetrics().averageCharWidth(),
                                  dialog.screen()->availableSize().width() * 9 / 10);
        dialog.resize(std::max(dialog.width(), wide), dialog.height());
    }
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

QString Boxes::OpenFile(const FileQuestion& question) {
    QFileDialog dialog(GetDialogParent(), question.title, StartOf(question), question.filter);
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setDefaultSuffix(question.extension); // the name alone will do
    const QString path = ChooseFile(dialog);
    if (path.isEmpty()) return {};
    // The desktop's own dialog adds it to chosen files that have none, too.
    return Remember(QFileInfo::exists(path) ? path : path.chopped(question.extension.size()));
}

QString Boxes::SaveFile(const FileQuestion& question) {
    // The dialog itself can't ask about a file whose extension is only added afterwards.
    for (QString start = StartOf(question);;) {
        QFileDialog dialog(GetDialogParent(), question.title, start, question.filter);
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        dialog.setOption(QFileDialog::DontConfirmOverwrite);
        const QString path = ChooseFile(dialog);
        if (path.isEmpty()) return path;
        if (const QString settled = SettleFileName(path, question); !settled.isEmpty()) return Remember(settled);
        // The user declined to replace the file: the next round opens a new dialog at the refused
        // path, so the name can be changed without finding the folder again.
        start = path;
    }
}

static bool HasExtension(const QString& path, const FileQuestion& question) {
    // Captures the extension of each "*.xyz" in the filter: "Sketches (*.dpk);;All files (*)"
    // yields ".dpk", while the bare "*" yields nothing and so makes no name whole.
    static const QRegularExpression pattern(QStringLiteral("\\*(\\.\\w+)"));
    if (path.endsWith(question.extension, Qt::CaseInsensitive)) return true;
    for (auto each = pattern.globalMatch(question.filter); each.hasNext();)
        if (path.endsWith(each.next().captured(1), Qt::CaseInsensitive)) return true;
    return false;
}

QString SettleFileName(const QString& path, const FileQuestion& question) {
    const QString whole = HasExtension(path, question) ? path : path + question.extension;
    // The completed name is what gets checked, as that is the file to be written. The question is
    // asked only when such a file exists.
    const bool stays = QFileInfo::exists(whole) && ShowBox(QStringLiteral("%1 already exists. Replace it?").arg(whole),
                                                           BoxIcon::Question, BoxButtons::YesNo) != BoxAnswer::Yes;
    return stays ? QString() : whole;
}

// Qt keeps override cursors on a stack, so this one covers an hourglass until the destructor takes
// it off again. Each object must therefore restore exactly once, which is why it can't be copied.
ArrowCursor::ArrowCursor() { QApplication::setOverrideCursor(Qt::ArrowCursor); }

ArrowCursor::~ArrowCursor() { QApplication::restoreOverrideCursor(); }

// Runs ask on the application's thread and returns its result. A blocking queued call to one's own
// thread would wait for itself for ever, so that case calls show directly. From another thread the
// caller stands still until show is done, which keeps the captured references valid; the
// application's thread must be handling events meanwhile and must not be waiting for the caller.
template <class Ask>
static auto OnWindowThread(Ask ask) {
    decltype(ask()) answer{};
    const auto show = [&] {
        const ArrowCursor asking;
        answer = ask();
    };
    if (QThread::currentThread() == qApp->thread())
        show();
    else
        QMetaObject::invokeMethod(qApp, show, Qt::BlockingQueuedConnection);
    return answer;
}

BoxAnswer ShowBox(const QString& text, BoxIcon icon, BoxButtons buttons) {
    return OnWindowThread([&] { return Installed()->Show(text, icon, buttons); });
}

QString AskOpenFile(const FileQuestion& question) {
    return OnWindowThread([&] { return Installed()->OpenFile(question); });
}

QString AskSaveFile(const FileQuestion& question) {
    return OnWindowThread([&] { return Installed()->SaveFile(question); });
}

} // namespace desktop
