// Windows with texts: descriptions, and constraints in the modelling language.

#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/Program.h"

#include "scheduler/model/TQXUid.h"

#include <QClipboard>
#include <QDialog>
#include <QMimeData>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPrinter>

using desktop::BoxAnswer;

namespace {

// Helpers that look at the last frame of the main window, so a test that opens several windows
// reaches the latest one. They need an open window, and editor() one that holds a QPlainTextEdit.
class Texts : public Program {
protected:
    // The editor of the window that was opened last.
    static QPlainTextEdit& editor() {
        const auto frames = app().getFrame()->GetFrames();
        return *frames.back()->findChild<QPlainTextEdit*>();
    }
    static desktop::ChildFrame& window() { return *app().getFrame()->GetFrames().back(); }
    static std::size_t windowCount() { return app().getFrame()->GetFrames().size(); }
    static dstring textOf(const IQXStatement& statement) {
        dstring text;
        return statement.getModel(text, true);
    }
};

} // namespace

// Three ways out for typed text: closing the window, saving the project with the window open, and
// a window opened with true, where typing changes nothing.
TEST_F(Texts, DescriptionsAreKeptWhateverEndsTheWindow) {
    QXUISession& session = newProject();
    IQXJob& job = addJob(session, "Weld", 2);
    session.openDescription(job);
    EXPECT_EQ(window().windowTitle(), "Description of Weld[*]");
    QTest::keyClicks(&editor(), "hot");
    window().close();
    settle();
    EXPECT_EQ(job.getDescr(), "hot");

    // Cleared so that the next check sees what opening alone does to the flag.
    session.SetModified(false);
    session.openDescription(job);
    EXPECT_FALSE(session.IsModified()) << "by reading";
    job.setName("Solder");
    EXPECT_EQ(window().windowTitle(), "Description of Solder[*]");
    session.SetModified(false);
    QTest::keyClicks(&editor(), "ter");
    EXPECT_TRUE(session.IsModified());
    // The name that the boxes give when saving asks for a file.
    boxes->files = {file("texts.qxp")};
    ASSERT_TRUE(session.saveProject(false));
    // Typed behind the "hot" that was there, "ter" makes "hotter", and it arrives without closing
    // the window.
    EXPECT_EQ(session.getProject()->getJobs().getAt(0)->getDescr(), "hotter");
    window().close();
    settle();

    session.openDescription(*session.getProject()->getJobs().getAt(0), true);
    QTest::keyClicks(&editor(), "!");
    window().close();
    settle();
    EXPECT_EQ(session.getProject()->getJobs().getAt(0)->getDescr(), "hotter");
}

TEST_F(Texts, AnEmptyClipboardPastesNothing) {
    QXUISession& session = newProject();
    session.openDescription(addJob(session, "Weld", 2));
    // Data without any format, unlike an empty text. The clipboard takes ownership of it.
    QApplication::clipboard()->setMimeData(new QMimeData);
    QTest::keyClick(&editor(), Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(editor().toPlainText(), "");
    QApplication::clipboard()->setText("hot");
    QTest::keyClick(&editor(), Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(editor().toPlainText(), "hot");
}

TEST_F(Texts, ArePrintedPageByPage) {
    QXUISession& session = newProject();
    IQXJob& job = addJob(session, "Weld", 2);
    // Enough line breaks to fill the first page, so that the text at the end lands on a later one.
    job.setDescr((std::string(200, '\n') + "end").c_str());
    session.openDescription(job);
    QPrinter& printer = app().GetPrinter();
    printer.setOutputFileName(file("text.pdf"));
    // Queued before the command, because the print dialog blocks Execute() until it is closed. The
    // timer fires in the dialog's own event loop and accepts it.
    QTimer::singleShot(0, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->done(QDialog::Accepted); });
    ASSERT_TRUE(app().Execute(desktop::FilePrint));
    EXPECT_GT(QFileInfo(file("text.pdf")).size(), 1000);

    desktop::View& view = *window().GetActiveView();
    const auto isInked = [&](int page) {
        QImage paper(printer.pageRect(QPrinter::DevicePixel).size().toSize(), QImage::Format_RGB32);
        paper.fill(Qt::white);
        QPainter painter(&paper);
        view.OnPrint(painter, printer, page);
        painter.end();
        const auto* first = reinterpret_cast<const QRgb*>(paper.constBits());
        // RGB32 takes four bytes a pixel, so the size divided by four is the number of pixels. One
        // dark pixel is enough for ink.
        return std::any_of(first, first + paper.sizeInBytes() / 4, [](QRgb pixel) { return qGray(pixel) < 100; });
    };
    const int pages = view.GetPageCount(printer);
    // On a single page the two checks below would contradict each other.
    ASSERT_GT(pages, 1);
    EXPECT_FALSE(isInked(1)) << "only empty lines";
    EXPECT_TRUE(isInked(pages));
}

TEST_F(Texts, WindowsCloseWithTheirObject) {
    QXUISession& session = newProject();
    IQXJob& job = addJob(session, "Weld", 2);
    const std::size_t before = windowCount();
    IQXStatement* inner = job.addStatement(idStructPlandefCC);
    ASSERT_TRUE(inner);
    session.openDescription(job);
    editing::editStatement(session, *inner);
    IQXProfile& profile = session.getProject()->createProfile();
    session.openDescription(profile);
    // One window each for the job's description, its statement and the profile's description. The
    // profile takes one away, the job the other two, since the statement is the job's own.
    EXPECT_EQ(windowCount(), before + 3);
    editing::destroyObject(session, profile);
    settle();
    EXPECT_EQ(windowCount(), before + 2);
    editing::destroyObject(session, job);
    settle();
    EXPECT_EQ(windowCount(), before);
}

TEST_F(Texts, AUsageOfASolutionGoesWithIt) {
    QXUISession& session = newProject();
    IQXProject& project = *session.getProject();
    IQXJob& job = addJob(session, "Weld", 2);
    IQXResourceUsage& usage = project.createResourceUsage();
    usage.setResource(&project.createResource(nullptr));
    usage.setDescr("by hand");
    job.attachResource(usage);
    session.startSearch(true);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !session.isSearching(); }, 20'000));
    ASSERT_GT(session.getSolutions().size(), 1u);

    const std::size_t before = windowCount();
    // The solution has its own usage of the job, apart from the one made by hand. So its window
    // outlives the project's usage and job, and closes when the solutions are destroyed.
    auto* found = session.getSolutions().back()->findUsages(job);
    ASSERT_TRUE(found && found->getCount() == 1);
    session.openDescription(*found->getAt(0), true);
    EXPECT_EQ(editor().toPlainText(), "by hand");
    const QString title = window().windowTitle();
    editing::destroyObject(session, usage);
    editing::destroyObject(session, job);
    EXPECT_EQ(window().windowTitle(), title);
    session.destroySolutions();
    settle();
    EXPECT_EQ(windowCount(), before);
}

TEST_F(Texts, AMistakeIsNamedAndTheTextStays) {
    QXUISession& session = newProject();
    addJob(session, "Weld", 2);
    IQXStatement& statement = *session.getProject()->addStatement(idPlandefCC);
    editing::editStatement(session, statement);
    const std::size_t count = windowCount();
    editing::editStatement(session, statement);
    EXPECT_EQ(windowCount(), count) << "one window is enough";

    editor().setPlainText("Weld.Start >= 1;\nWeld.Start >=");
    // setPlainText() leaves the document unmodified, so the mark that typing would set is set
    // here.
    editor().document()->setModified(true);
    // Used in order: No keeps the window open at the first close, Yes lets the second one through
    // with the mistake still in the text.
    boxes->answers = {BoxAnswer::No, BoxAnswer::Yes};
    window().close();
    settle();
    EXPECT_EQ(windowCount(), count);
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_TRUE(boxes->said[0].contains("Line 2")) << boxes->said[0].toStdString();
    EXPECT_TRUE(boxes->said[0].endsWith("Close anyway?"));
    EXPECT_FALSE(boxes->said[0].contains(".."));
    window().close();
    settle();
    EXPECT_EQ(windowCount(), count - 1);
    EXPECT_EQ(textOf(statement), "Weld.Start >= 1;\nWeld.Start >=");
    EXPECT_FALSE(statement.isParsed());

    editing::editStatement(session, statement);
    editor().setPlainText("Weld.Start >= 1;\n\nWeld.Strt >= 1;\n");
    editor().document()->setModified(true);
    ASSERT_TRUE(app().Execute(cmdCompile));
    // Blocks count from zero, and the empty line counts too, so the misspelt third line is block
    // 2.
    EXPECT_EQ(editor().textCursor().blockNumber(), 2) << "where the mistake is: " << boxes->said.back().toStdString();
    editor().setPlainText("Weld.Start >= 1;");
    editor().document()->setModified(true);
    EXPECT_TRUE(app().Query(cmdCompile).enabled);
    ASSERT_TRUE(app().Execute(cmdCompile));
    EXPECT_TRUE(statement.isParsed()) << boxes->said.join('|').toStdString();
    // Nothing is left to compile until the text changes again.
    EXPECT_FALSE(app().Query(cmdCompile).enabled);
    // A parsed statement follows the job, so "Weld.Start" now reads "Solder.Start".
    session.getProject()->getJobs().getAt(0)->setName("Solder");
    EXPECT_TRUE(std::string(textOf(statement).view()).starts_with("Solder.Start"));
    EXPECT_TRUE(editor().toPlainText().startsWith("Solder.Start")) << "also in the open window";

    // Closing with an empty text removes the statement from the project.
    editor().clear();
    window().close();
    settle();
    EXPECT_EQ(session.getProject()->getStatements().getCount(), 0);
}

TEST_F(Texts, ASearchTakesOpenTextsFirst) {
    QXUISession& session = newProject();
    IQXJob& job = addJob(session, "Weld", 2);
    session.openDescription(job);
    QTest::keyClicks(&editor(), "hot");
    EXPECT_TRUE(app().Query(desktop::EditUndo).enabled);
    // No settle() before the next checks: the description must be taken over and the editor locked
    // by the time startSearch() returns. Undo is off too, though there is something typed to undo.
    session.startSearch(true);
    EXPECT_EQ(job.getDescr(), "hot");
    EXPECT_TRUE(editor().isReadOnly());
    EXPECT_FALSE(app().Query(desktop::EditUndo).enabled);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !session.isSearching(); }, 20'000));
    EXPECT_FALSE(editor().isReadOnly());
}
