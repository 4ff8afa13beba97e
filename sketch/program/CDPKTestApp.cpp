/*
 * Sets up the program and opens its first windows. The constructor registers texts, icon, failure
 * texts and the one template for sketches, and ties the commands for new, open and about to it.
 * Start comes after it: it makes the main frame, then opens documents inside it. The command for a
 * new sketch and Start's fallback both go through sketches_.
 */
#include "sketch/program/CDPKTestApp.h"

#include "desktop/DocumentTemplate.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/texts.h"
#include "sketch/program/CDPKTestMultiSelectView.h"
#include "sketch/program/CMainFrame.h"
#include "sketch/program/CSplittedChildFrame.h"
#include "sketch/program/icons.h"
#include "sketch/program/menus.h"

#include <QScreen>
#include <Standard_Failure.hxx>

namespace {

constexpr int recentFiles = 10;

// The shape library's failures are no standard exceptions.
QString DescribeFailure() {
    // Rethrows the exception at hand to learn its type, so a catch block must be active: without
    // one, the bare throw ends the program. An empty text means that the failure is of another
    // kind.
    try {
        throw;
    } catch (const Standard_Failure& failure) {
        const QString text = QString::fromUtf8(failure.GetMessageString());
        return text.isEmpty() ? QString::fromLatin1(failure.DynamicType()->Name()) : text;
    } catch (...) {
        return {};
    }
}

} // namespace

CDPKTestApp::CDPKTestApp(int& argc, char** argv)
    : Application(argc, argv, QStringLiteral("VORNE"), QStringLiteral("Tamrel"), recentFiles) {
    AddSketchTexts();
    AddProgramTexts();
    setWindowIcon(KindIcon(OutlineKind::Geometry));
    SetExceptionHooks({DescribeFailure, {}, {}});
    const desktop::DocumentTexts texts{QString(),
                                       QStringLiteral("Sketch"),
                                       QStringLiteral("Sketch"),
                                       QStringLiteral("Sketches (*.dpk)"),
                                       QStringLiteral(".dpk"),
                                       QString(),
                                       QString()};
    // The template itself goes into AddTemplate; sketches_ only points to it and doesn't own it.
    sketches_ = &AddTemplate(std::make_unique<desktop::DocumentTemplate>(
        texts, [] { return std::make_unique<CDPKTestDoc>(); },
        [] { return std::make_unique<CDPKTestMultiSelectView>(); },
        [] { return std::make_unique<CSplittedChildFrame>(); }));

    OnCommand(desktop::FileNew, [this] { sketches_->OpenDocumentFile(); });
    OnCommand(desktop::FileOpen, [this] {
        const QString path = desktop::AskOpenFile({{}, sketches_->GetTexts().FileFilter(), QStringLiteral(".dpk"), {}});
        if (!path.isEmpty()) OpenDocumentFile(path);
    });
    OnCommand(desktop::AppAbout, [this] { ShowAbout(); });
}

void CDPKTestApp::Start() {
    auto made = std::make_unique<CMainFrame>();
    // Taken before the move, which leaves made empty; the frame itself stays where it is.
    CMainFrame& frame = *made;
    SetMainFrame(std::move(made));
    // Where no window manager answers, the size stays.
    frame.setGeometry(frame.screen()->availableGeometry());
    frame.RestoreBars();
    frame.showMaximized();
    // The first argument is the program's own name.
    const QStringList files = arguments().mid(1);
    for (const QString& file : files) OpenDocumentFile(file);
    // Asks for documents, not for arguments, so a new sketch also appears when none of the named
    // files could be opened.
    if (sketches_->GetDocuments().empty()) sketches_->OpenDocumentFile();
}

QIcon CDPKTestApp::GetCommandIcon(int command) const { return CommandIcon(command); }

void CDPKTestApp::ShowAbout() {
    DPKVersion version{};
    DPKGetVersion(&version);
    desktop::ShowBox(
        QString::asprintf("Tamrel\n\nDPK Version %i.%i, build %i", version.major, version.minor, version.build),
        desktop::BoxIcon::Information);
}
