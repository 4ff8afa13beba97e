// A small program of two documents with two views each, driven by real events.

#include "desktop/Application.h"
#include "desktop/Archive.h"
#include "desktop/ChildFrame.h"
#include "desktop/Dialog.h"
#include "desktop/Document.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/MainFrame.h"
#include "desktop/Texts.h"
#include "desktop/View.h"
#include "desktop/tests/support/Answers.h"

#include <QCheckBox>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLocale>
#include <QMdiArea>
#include <QMenu>
#include <QMenuBar>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPrinter>
#include <QSpinBox>
#include <QSplitter>
#include <QStyle>
#include <QTemporaryDir>
#include <QTest>
#include <QTextDocument>
#include <QTimer>
#include <QToolBar>
#include <QXmlStreamReader>
#include <gtest/gtest.h>

#include <atomic>
#include <numbers>
#include <stdexcept>
#include <thread>

using namespace desktop;

namespace {

// Count has no handler, and a test relies on that. Add and Clear belong to the document, Where to
// the view, and the tests that use ThrowIt and Work install their handlers themselves.
enum Command { Add = 1000, Count, Clear, ThrowIt, Work, Where };

// The code 1 is what tells a view that the hint may be cast to this type, so no other hint sent to
// these views may carry it.
struct AddedHint : Hint {
    explicit AddedHint(int added) : Hint{1}, number(added) {}
    int number;
};

// Add appends the present size, which gives 0, 1, 2 and so on, so the list shows how often the
// command reached this document. Clear is enabled only while there is something to clear.
class Numbers : public Document {
public:
    Numbers() {
        OnCommand(Add, [this] {
            numbers.push_back(static_cast<int>(numbers.size()));
            SetModified();
            UpdateAllViews(nullptr, AddedHint(numbers.back()));
        });
        OnCommand(
            Clear, [this] { numbers.clear(); }, [this](CommandState& state) { state.Enable(!numbers.empty()); });
    }
    // The count goes first, then the numbers: two additions are stored as 2, 0, 1. Loading appends
    // to the list, so it has to be empty beforehand.
    void Serialize(Archive& archive) override {
        if (archive.IsStoring()) {
            archive.WriteInt(static_cast<int>(numbers.size()));
            for (const int number : numbers) archive.WriteInt(number);
        } else {
            for (int left = archive.ReadInt(); left > 0; --left) numbers.push_back(archive.ReadInt());
        }
    }
    void DeleteContents() override { numbers.clear(); }
    std::vector<int> numbers;
};

class NumbersView : public View {
public:
    explicit NumbersView(int which) : which_(which) {
        OnCommand(Where, [this] { lastAsked = which_; });
    }
    void OnUpdate(View*, const Hint& hint) override {
        if (hint.code == 1) lastAdded = static_cast<const AddedHint&>(hint).number;
        update();
    }
    int GetPageCount(QPrinter&) override { return 1; }
    void paintEvent(QPaintEvent*) override {
        QPainter(this).drawText(10, 20, QStringLiteral("View %1").arg(which_));
        if (failsToPaint) throw std::runtime_error("no ink");
    }
    // -1 means that no addition was heard of; the first number added is already 0.
    int lastAdded = -1;
    // Shared by all views, which are numbered from 1, so a test can set 0 to see whether any view
    // ran the command.
    static inline int lastAsked = 0;
    // Holds for every view at once. While it is set, each paint event throws after drawing.
    static inline bool failsToPaint = false;

private:
    int which_;
};

class TwoViews : public ChildFrame {
public:
    bool OnCreateClient(Document& document, const DocumentTemplate&) override {
        auto* splitter = new QSplitter;
        setWidget(splitter);
        // The order fixes the places in the document's list: view 1 is at place 0 and view 2 at
        // place 1.
        for (const int which : {1, 2}) {
            auto* view = new NumbersView(which);
            splitter->addWidget(view);
            view->Attach(document);
        }
        return true;
    }
};

// One application lives through the whole suite, while the main window, the boxes and the
// documents are new for each test. What a test changes in the application itself, such as hooks,
// the palette or an open editor, it has to put back.
class Program : public testing::Test {
protected:
    static void SetUpTestSuite() {
        // QApplication keeps a reference to argc and uses argv for as long as it lives, so neither
        // may be a local that ends with this function.
        static int argc = 1;
        static char name[] = "program", *argv[] = {name, nullptr};
        QSettings::setPath(QSettings::IniFormat, QSettings::UserScope, folder().path());
        // Not stored here: the tests find it through Application::Get, and TearDownTestSuite
        // deletes it through qApp.
        new Application(argc, argv, "Tests", "Program", 4);
        static const NumberedText texts[] = {{Add, "Adds a number\nAdd"}};
        AddTexts(texts);
    }
    static void TearDownTestSuite() { delete qApp; }
    // Made at the first call and kept for all tests, so files of one test are still there in the
    // next. Names must not clash, and nobody may create the folder "missing", which stands for a
    // place where saving and printing fail.
    static QTemporaryDir& folder() {
        static QTemporaryDir made;
        return made;
    }

    void SetUp() override {
        auto boxes = std::make_unique<Answers>();
        answers = boxes.get();
        InstallBoxes(std::move(boxes));
        app().SetMainFrame(std::make_unique<MainFrame>());
        frame().SetMenu({{"&File", 0, {{"&Recent", FileRecentFirst, {}}, {"&Save", FileSave, {}}}},
                         {"&Edit", 0, {{"&Add\tCtrl+N", Add, {}}, {"", 0, {}}, {"&Clear\tCtrl+L", Clear, {}}}},
                         {"&Window", 0, {{"&Cascade", WindowCascade, {}}, {"", WindowFirst, {}}}}});
        // The menu texts above only show their keys; this table is what makes them work, anywhere
        // in the window.
        AddAccelerators(frame(), {{QKeySequence("Ctrl+N"), Add}, {QKeySequence("Ctrl+L"), Clear}}, true);
        frame().AddToolBar("Main", {Add, 0, Clear});
        kind = &app().AddTemplate(std::make_unique<DocumentTemplate>(
            DocumentTexts::Parse("\nNumbers\n\nNumbers (*.num)\n.num\nCounter\nNumbers & more"),
            [] { return std::make_unique<Numbers>(); }, DocumentTemplate::MakeView(),
            [] { return std::make_unique<TwoViews>(); }));
        frame().resize(1280, 720);
        frame().show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&frame()));
        frame().activateWindow();
    }
    void TearDown() override {
        // First of all, so that no repaint during the closing throws. Then the documents close,
        // and Settle lets their windows be deleted before the main window goes.
        NumbersView::failsToPaint = false;
        kind->CloseAllDocuments();
        Settle();
        app().SetMainFrame(nullptr);
    }

    static Application& app() { return Application::Get(); }
    static MainFrame& frame() { return *app().GetMainFrame(); }
    static void Settle() { QTest::qWait(60); }
    Numbers& NewDocument() { return *static_cast<Numbers*>(kind->OpenDocumentFile()); }
    static NumbersView& ViewOf(Document& document, int place) {
        return *static_cast<NumbersView*>(document.GetViews()[place]);
    }
    // Items get their texts and states when the menu opens, so the signal is sent by hand before
    // looking. The menu's name has to match exactly, the item's only at its start and without the
    // ampersands: "&Add" finds "&Add\tCtrl+N". The result is null if there is none.
    static QAction* MenuItem(const QString& menu, const QString& item) {
        for (QAction* top : frame().menuBar()->actions())
            if (top->text() == menu) {
                emit top->menu()->aboutToShow();
                for (QAction* action : top->menu()->actions())
                    if (action->text().remove('&').startsWith(QString(item).remove('&'))) return action;
            }
        return nullptr;
    }

    Answers* answers = nullptr;
    DocumentTemplate* kind = nullptr;
};

TEST_F(Program, CommandsReachTheFocusedViewThenItsDocument) {
    Numbers& first = NewDocument();
    Numbers& second = NewDocument();
    Settle();

    // Place 1 is the view numbered 2, which handles Where itself. Add isn't known to a view and
    // goes on to the document of the focused one, here the second.
    ViewOf(first, 1).setFocus();
    app().Execute(Where);
    EXPECT_EQ(NumbersView::lastAsked, 2);
    ViewOf(second, 0).setFocus();
    MenuItem("&Edit", "&Add")->trigger();
    EXPECT_EQ(first.numbers.size(), 0u);
    EXPECT_EQ(second.numbers.size(), 1u);
    EXPECT_EQ(ViewOf(second, 1).lastAdded, 0) << "every view hears of it";
    EXPECT_FALSE(app().Execute(Count)) << "nobody runs it";
}

TEST_F(Program, AKeyAsksAtItsOwnMomentWhetherItsCommandIsEnabled) {
    Numbers& document = NewDocument();
    Settle();
    // Opening the menu leaves the item disabled, since the list is empty. The key for Add then
    // changes that, and the key for Clear has to work although the menu hasn't been opened again.
    EXPECT_FALSE(MenuItem("&Edit", "&Clear")->isEnabled());
    // No event loop runs between the change and the key.
    QTest::keyClick(&ViewOf(document, 0), Qt::Key_N, Qt::ControlModifier);
    EXPECT_EQ(document.numbers.size(), 1u);
    QTest::keyClick(&ViewOf(document, 0), Qt::Key_L, Qt::ControlModifier);
    EXPECT_EQ(document.numbers.size(), 0u);
}

TEST_F(Program, OnlyTheLastWindowAsksAboutSaving) {
    Numbers& document = NewDocument();
    ChildFrame* second = kind->CreateNewFrame(document);
    kind->InitialUpdateFrame(second, document);
    // Qt replaces [*] by the mark of a changed window. The number is there only while the document
    // has several windows, so it is gone from the last one's title below.
    EXPECT_EQ(second->windowTitle(), document.GetTitle() + ":2[*]");
    app().Execute(Add);

    second->close();
    EXPECT_TRUE(answers->said.isEmpty());
    Settle();

    ChildFrame* last = document.GetFrames().front();
    EXPECT_EQ(last->windowTitle(), document.GetTitle() + "[*]");
    answers->answers = {BoxAnswer::Cancel};
    last->close();
    EXPECT_TRUE(document.IsModified());
    EXPECT_EQ(kind->GetDocuments().size(), 1u);

    // A save that fails keeps it open too.
    answers->answers = {BoxAnswer::Yes};
    // The folder doesn't exist, so the user's Yes leads to a save that can't succeed.
    answers->files = {folder().filePath("missing/numbers.num")};
    last->close();
    EXPECT_EQ(kind->GetDocuments().size(), 1u);
    EXPECT_TRUE(answers->said.back().contains("can't be saved")) << answers->said.back().toStdString();

    answers->answers = {BoxAnswer::Yes};
    answers->files = {folder().filePath("numbers.num")};
    last->close();
    EXPECT_TRUE(kind->GetDocuments().empty());
    EXPECT_TRUE(QFile::exists(answers->files.back()));
}

TEST_F(Program, TipsShowTagsAsTheyAre) {
    // Qt takes this for plain text by itself, so it comes back unchanged. The texts below look
    // like tags and have to come back as markup that reads as the original once it is rendered.
    EXPECT_EQ(PlainTip("a < b"), "a < b");
    for (const char* text : {"<img src=\"/dev/zero\">", "<b>x</b> & y"}) {
        QTextDocument shown;
        shown.setHtml(PlainTip(text));
        EXPECT_EQ(shown.toPlainText(), text);
    }
}

TEST_F(Program, HintsInEmptyFieldsFollowTheDesktopsColours) {
    for (const auto& [text, field] : {std::pair(Qt::white, Qt::black), {Qt::black, Qt::white}}) {
        QPalette colours;
        colours.setColor(QPalette::Text, text);
        colours.setColor(QPalette::Base, field);
        // Black in both rounds, which would vanish on the black field of the first. The field is
        // expected to take the text's colour instead; rgb leaves the transparency out of the
        // comparison.
        colours.setColor(QPalette::PlaceholderText, Qt::black);
        QApplication::setPalette(colours);
        const QLineEdit edit;
        EXPECT_EQ(edit.palette().color(QPalette::PlaceholderText).rgb(), QColor(text).rgb());
    }
    // The palette belongs to the application and would otherwise colour the tests that follow.
    QApplication::setPalette({});
}

TEST_F(Program, ButtonsOfWindowsStandOutFromTheirBars) {
    for (const auto& [text, bar] : {std::pair(Qt::white, Qt::black), {Qt::black, Qt::white}}) {
        QPalette colours;
        colours.setColor(QPalette::WindowText, text);
        colours.setColor(QPalette::Window, bar);
        QApplication::setPalette(colours);
        const QIcon close = QApplication::style()->standardIcon(QStyle::SP_TitleBarCloseButton);
        // The middle of an 18 pixel icon, where the strokes of the cross meet.
        EXPECT_EQ(close.pixmap(18).toImage().pixelColor(9, 9).rgb(), QColor(text).rgb());
    }
    QApplication::setPalette({});
}

TEST_F(Program, FieldsAreNamedAfterWhatIsReadBesideThem) {
    Dialog dialog("Job", &frame());
    auto* rows = new QGridLayout(&dialog);
    auto* name = new QLineEdit;
    auto* label = new QLabel("&Name:");
    // The buddy decides, although this label stands to the right of its field, where the others
    // are to the left or above.
    label->setBuddy(name);
    rows->addWidget(name, 0, 1);
    rows->addWidget(label, 0, 2);
    rows->addWidget(new QLabel("Start"), 1, 0);
    rows->addWidget(new QSpinBox, 1, 1);
    // A label without a word names nothing, so the second spin box continues the name of the first
    // and becomes "Start 2".
    rows->addWidget(new QLabel("-"), 1, 2);
    rows->addWidget(new QSpinBox, 1, 3);
    rows->addWidget(new QCheckBox("&Tight"), 2, 0);
    rows->addWidget(new QLabel("Description"), 3, 0, 1, 4);
    rows->addWidget(new QPlainTextEdit, 4, 0, 1, 4);
    // The names are looked up only after this, without a turn of the event loop, so showing the
    // dialog has to be enough to give them.
    dialog.show();
    EXPECT_TRUE(dialog.findChild<QLineEdit*>("Name") == name);
    EXPECT_TRUE(dialog.findChild<QSpinBox*>("Start"));
    EXPECT_TRUE(dialog.findChild<QSpinBox*>("Start 2"));
    EXPECT_TRUE(dialog.findChild<QCheckBox*>("Tight"));
    EXPECT_TRUE(dialog.findChild<QPlainTextEdit*>("Description"));
    EXPECT_EQ(dialog.findChild<QSpinBox*>("Start")->accessibleName(), "Start");
}

TEST_F(Program, WhatWasSavedOpensAgainWhateverItsName) {
    ASSERT_TRUE(QDir().mkpath(folder().filePath("old.files")));
    // Only the template's own extension counts, in upper or lower case. The ".5" and ".txt" are
    // taken as part of the name and get ".num" after them, and a dot in a folder's name doesn't
    // matter.
    const std::pair<const char*, const char*> names[] = {{"bracket 1.5", "bracket 1.5.num"},
                                                         {"old.files/plan", "old.files/plan.num"},
                                                         {"a.txt", "a.txt.num"},
                                                         {"Loud.NUM", "Loud.NUM"}};
    for (const auto& [name, whole] : names) {
        Numbers& document = NewDocument();
        ASSERT_TRUE(document.DoSave(folder().filePath(name)));
        EXPECT_EQ(document.GetPathName(), folder().filePath(whole));
        // Closed first, so that opening reads the file instead of finding the document that is
        // still open.
        document.OnCloseDocument();
        Settle();
        EXPECT_TRUE(app().OpenDocumentFile(folder().filePath(whole))) << whole;
    }
    EXPECT_TRUE(answers->said.isEmpty());

    // The name that it gets in the end may be another file's.
    answers->answers = {BoxAnswer::No, BoxAnswer::Yes};
    Numbers& other = NewDocument();
    // "bracket 1.5.num" exists from the loop above, so the box asks about the completed name. No
    // leaves the document without a path, Yes saves it, and DoFileSave then knows its path and
    // asks nothing: two questions in all.
    EXPECT_FALSE(other.DoSave(folder().filePath("bracket 1.5")));
    EXPECT_TRUE(other.GetPathName().isEmpty());
    EXPECT_TRUE(other.DoSave(folder().filePath("bracket 1.5")));
    EXPECT_TRUE(other.DoFileSave());
    EXPECT_EQ(answers->said.size(), 2);
}

TEST_F(Program, AFileIsNotSavedOverWhileAnotherWindowHasIt) {
    const QString path = folder().filePath("one.num");
    Numbers& first = NewDocument();
    app().Execute(Add);
    ASSERT_TRUE(first.DoSave(path));
    Numbers& second = NewDocument();
    // Ready in case the box asks whether to replace the file. Even this consent must not let the
    // second document save there.
    answers->answers = {BoxAnswer::Yes};
    EXPECT_FALSE(second.DoSave(path));
    EXPECT_TRUE(second.GetPathName().isEmpty());
    EXPECT_TRUE(first.DoSave(path)) << "its own file";
    first.OnCloseDocument();
    Settle();
    // One number means that the file is still the first document's; the second one was empty.
    EXPECT_EQ(static_cast<Numbers*>(app().OpenDocumentFile(path))->numbers.size(), 1u);
}

TEST_F(Program, TheCaptionKeepsItsMarkWhenAnotherWindowCloses) {
    Numbers& changed = NewDocument();
    // Maximised, so that the main window's caption stands for this document and carries its mark.
    changed.GetFrames().front()->showMaximized();
    app().Execute(Add);
    Settle();
    EXPECT_TRUE(frame().isWindowModified());
    Numbers& other = NewDocument();
    Settle();
    EXPECT_FALSE(frame().isWindowModified());
    other.OnCloseDocument();
    Settle();
    EXPECT_EQ(frame().GetActiveFrame(), changed.GetFrames().front());
    EXPECT_TRUE(frame().isWindowModified()) << frame().windowTitle().toStdString();
    // The mark has to go at once, with no event loop in between.
    changed.SetModified(false);
    EXPECT_FALSE(frame().isWindowModified());
}

TEST_F(Program, OpensFilesOnceAndForgetsThoseThatAreGone) {
    const QString path = folder().filePath("open.num");
    answers->files = {path};
    Numbers& made = NewDocument();
    app().Execute(Add);
    app().Execute(Add);
    ASSERT_TRUE(made.DoFileSave());
    made.OnCloseDocument();
    Settle();

    auto* opened = static_cast<Numbers*>(app().OpenDocumentFile(path));
    ASSERT_TRUE(opened);
    EXPECT_EQ(opened->numbers, (std::vector<int>{0, 1}));
    // The same document again, not a second one for the same file.
    EXPECT_EQ(app().OpenDocumentFile(path), opened);
    EXPECT_EQ(app().GetProfile().RecentFiles().front(), path);

    opened->OnCloseDocument();
    // The file still says that it holds two numbers but ends before them, so loading throws. The
    // document, its window and its entry among the recent files all have to go.
    QFile::resize(path, 6);
    EXPECT_EQ(app().OpenDocumentFile(path), nullptr);
    EXPECT_TRUE(answers->said.back().contains("damaged"));
    EXPECT_FALSE(app().GetProfile().RecentFiles().contains(path));
    EXPECT_TRUE(frame().GetFrames().empty());
}

TEST_F(Program, FileBoxesBeginWhereTheLastFileWas) {
    // Takes the prepared answers away, so that the real file boxes open.
    InstallBoxes(nullptr);
    const auto startFor = [](const FileQuestion& question) {
        QString start;
        // Set before the box opens, because AskOpenFile returns only when the box has closed; the
        // timer fires in the box's own event loop. The references stay valid for the same reason.
        QTimer::singleShot(0, qApp, [&] {
            auto* box = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(box);
            start = box->directory().path();
            box->reject();
        });
        AskOpenFile(question);
        return start;
    };
    ASSERT_TRUE(QDir(folder().path()).mkpath("plans") && QDir(folder().path()).mkpath("other"));
    app().GetProfile().AddRecentFile(folder().filePath("plans/a.num"));
    // Without a file in the question the box starts beside the most recent one; with a file, as in
    // the next line, that file's folder wins.
    EXPECT_EQ(startFor({"Open", "All (*)", ".num", {}}), folder().filePath("plans"));
    EXPECT_EQ(startFor({"Open", "All (*)", ".num", folder().filePath("other/b.num")}), folder().filePath("other"));

    const QString plan = folder().filePath("plans/bridge.num");
    // Creates an empty file, as the box is to find one that exists when only "bridge" is typed.
    ASSERT_TRUE(QFile(plan).open(QIODevice::WriteOnly));
    QTimer::singleShot(0, qApp, [] {
        auto* name = QApplication::activeModalWidget()->findChild<QLineEdit*>();
        QTest::keyClicks(name, "bridge");
        QTest::keyClick(name, Qt::Key_Return);
    });
    EXPECT_EQ(AskOpenFile({"Open", "Numbers (*.num)", ".num", {}}), plan) << "found without its extension";
}

TEST_F(Program, IsWhatTheFileManagerOpensItsFilesWith) {
    // Sends the files that get registered into the temporary folder instead of the user's own.
    qputenv("XDG_DATA_HOME", folder().path().toUtf8());
    app().RegisterFileTypes();
    qunsetenv("XDG_DATA_HOME");

    QFile types(folder().filePath("mime/packages/counter.xml"));
    ASSERT_TRUE(types.open(QIODevice::ReadOnly));
    QXmlStreamReader reader(&types);
    QString type, comment, pattern;
    // A bare ampersand in "Numbers & more" would end this loop with an error, so the comment has
    // to be escaped in the file and come out whole here.
    while (reader.readNext() != QXmlStreamReader::Invalid && !reader.atEnd()) {
        if (!reader.isStartElement()) continue;
        if (reader.name() == QLatin1String("mime-type")) type = reader.attributes().value("type").toString();
        if (reader.name() == QLatin1String("glob")) pattern = reader.attributes().value("pattern").toString();
        if (reader.name() == QLatin1String("comment")) comment = reader.readElementText();
    }
    EXPECT_FALSE(reader.hasError()) << reader.errorString().toStdString();
    EXPECT_EQ(pattern, "*.num");
    EXPECT_EQ(comment, "Numbers & more");

    QFile entry(folder().filePath("applications/counter.desktop"));
    ASSERT_TRUE(entry.open(QIODevice::ReadOnly));
    const QString lines = QString::fromUtf8(entry.readAll());
    // The program is tied to its files only if both places name the same type.
    EXPECT_TRUE(lines.contains("\nMimeType=" + type + ';'));
    EXPECT_TRUE(lines.contains("\nExec=\"" + QApplication::applicationFilePath() + "\" %f\n"));
}

TEST_F(Program, KeepsNothingOfADocumentWhoseOpeningThrows) {
    struct Unlucky : Numbers {
        bool OnOpenDocument(const QString&) override { throw std::runtime_error("no room"); }
    };
    // Never added to the application. It needs no texts and no view, as opening throws before a
    // window could be made.
    DocumentTemplate unlucky(
        {}, [] { return std::make_unique<Unlucky>(); }, nullptr);
    EXPECT_THROW(unlucky.OpenDocumentFile("any.num"), std::runtime_error);
    EXPECT_TRUE(unlucky.GetDocuments().empty());
}

TEST_F(Program, SaysThatNothingWasPrinted) {
    app().GetPrinter().setOutputFileName(folder().filePath("missing/page.pdf"));
    // The first round uses the name that was set. In the second the document is called Numbers2,
    // and its file is named after it in the same folder.
    for (const char* file : {"missing/page.pdf", "missing/Numbers2.pdf"}) { // no document takes another one's file
        NewDocument();
        Settle();
        // Accepts the print dialog from within its own event loop, since Execute doesn't return
        // before.
        QTimer::singleShot(0, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->accept(); });
        EXPECT_TRUE(app().Execute(FilePrint));
        EXPECT_TRUE(answers->said.value(0).contains(file)) << answers->said.value(0).toStdString();
        answers->said.clear();
    }
}

TEST_F(Program, ListsCascadesAndActivatesWindows) {
    NewDocument();
    NewDocument();
    Settle();
    frame().GetArea()->cascadeSubWindows();
    for (ChildFrame* window : frame().GetFrames()) EXPECT_GT(window->width(), 600);
    // The window opened last is the active one and has the check mark.
    EXPECT_TRUE(MenuItem("&Window", "&2")->isChecked());
    MenuItem("&Window", "&1")->trigger();
    EXPECT_EQ(frame().GetActiveFrame(), frame().GetFrames()[0]);

    // Makes the second window the one used before the third opens. Closing the third has to lead
    // back there and not to the first in the list.
    MenuItem("&Window", "&2")->trigger();
    NewDocument();
    frame().GetFrames()[2]->close();
    Settle();
    EXPECT_EQ(frame().GetActiveFrame(), frame().GetFrames()[1]) << "back to the window used before";
}

TEST_F(Program, AClosedWindowIsAskedNothing) {
    Numbers& document = NewDocument();
    auto* tool = new QDialog(&ViewOf(document, 0)); // keeps the focus until all of it is deleted
    tool->show();
    tool->activateWindow();
    tool->setFocus();
    Settle();
    NumbersView::lastAsked = 0;
    // The dialog has no handler for Where, so the command goes on to the view that is its parent.
    app().Execute(Where);
    EXPECT_EQ(NumbersView::lastAsked, 1);
    // No Settle follows: the view and the focused dialog still wait for their deletion, and the
    // command must pass them by nevertheless.
    document.OnCloseDocument();
    NumbersView::lastAsked = 0;
    app().Execute(Where);
    EXPECT_EQ(NumbersView::lastAsked, 0);
}

TEST_F(Program, AMaximisedWindowKeepsItsFocusWhileAnotherOneIsInFront) {
    NumbersView& left = ViewOf(NewDocument(), 0);
    NewDocument().GetFrames().front()->showMaximized();
    // There are two windows, so each call switches to the other one. The first call brings the
    // left view's window to the front.
    frame().GetArea()->activateNextSubWindow();
    left.setFocus();
    // Twice, as the focus has to be remembered anew each time the window is left.
    for (int turn = 0; turn < 2; ++turn) {
        frame().GetArea()->activateNextSubWindow();
        EXPECT_FALSE(left.hasFocus());
        frame().GetArea()->activateNextSubWindow();
        EXPECT_TRUE(left.hasFocus());
    }
}

TEST_F(Program, FailuresAreReportedAndTheProgramGoesOn) {
    int undone = 0;
    app().SetExceptionHooks({[] {
                                 try {
                                     // Throws the exception being handled once more to learn its
                                     // type, so this hook can only be called from within a catch
                                     // block. An empty text means that it doesn't know the type.
                                     throw;
                                 } catch (int number) {
                                     return QStringLiteral("number %1").arg(number);
                                 } catch (...) {
                                     return QString();
                                 }
                             },
                             [] { return quint64(7); }, [&](quint64 mark) { undone = static_cast<int>(mark); }});
    // An int has no text of its own, so "number 42" can only come from the first hook. The 7 that
    // the second hook gives as a mark comes back to the third, which undoes up to it.
    app().OnCommand(ThrowIt, [] { throw 42; });
    EXPECT_TRUE(app().Execute(ThrowIt));
    EXPECT_TRUE(answers->said.back().endsWith("number 42"));
    EXPECT_EQ(undone, 7);
    // The hooks refer to a local variable, so they must be gone before the test ends.
    app().SetExceptionHooks({});

    answers->said.clear();
    NumbersView::failsToPaint = true;
    Numbers& document = NewDocument();
    for (int i = 0; i < 3; ++i) {
        ViewOf(document, 0).update();
        Settle();
    }
    EXPECT_EQ(answers->said.size(), 1) << "reported once, not at every repaint";
}

TEST_F(Program, ACloseDuringWorkStopsItAndWaitsForTheCommand) {
    Numbers& document = NewDocument();
    Settle();
    std::atomic<bool> stop = false;
    bool windowWasThere = false;
    app().OnCommand(Work, [&] {
        // The work runs on another thread while this one goes on handling events, and that is how
        // the close below gets in. The second function is what the close calls to stop the work.
        app().RunAndWait(
            [&] {
                ShowBox("from the worker");
                while (!stop) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            },
            [&] { stop = true; });
        // The window must outlast the command, which may still use it; the close takes effect only
        // when the command is over.
        windowWasThere = document.GetFrames().size() == 1;
    });
    // Fires during the wait in the command, as Execute returns only when the work has stopped.
    QTimer::singleShot(30, [&] { document.GetFrames().front()->close(); });
    app().Execute(Work);
    EXPECT_TRUE(windowWasThere);
    EXPECT_EQ(answers->said, QStringList("from the worker"));
    Settle();
    EXPECT_TRUE(kind->GetDocuments().empty()) << "closed afterwards";

    // What the work throws on its own thread comes out here, at the one who waits.
    EXPECT_THROW(app().RunAndWait([] { throw std::runtime_error("work"); }), std::runtime_error);
}

TEST_F(Program, ToolBarsMindOnlyWorkThatTakesItsTime) {
    static bool works = false; // the bar goes on asking until its window is gone
    frame().OnCommand(
        Work, [] {}, [&](CommandState& state) { state.Enable(!works); });
    const QAction* button = frame().AddToolBar("Work", {Work})->actions().front();
    Settle();
    for (const bool isLong : {false, true}) {
        // Written by this thread when the button changes and read by the worker, hence atomic.
        std::atomic<bool> wasDisabled = false;
        const auto watch = QObject::connect(button, &QAction::enabledChanged, [&](bool on) { wasDisabled = !on; });
        works = true;
        QElapsedTimer time;
        time.start();
        // The short round works for 60 ms and must leave the button alone. The long one ends as
        // soon as the button is disabled and gives up after 9 seconds.
        app().RunAndWait([&] {
            while (time.elapsed() < (isLong ? 9000 : 60) && !wasDisabled)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
        });
        works = false;
        // On a slow machine the 60 ms can stretch until disabling is right, so a short round of
        // 200 ms or more isn't judged.
        const bool wasShort = time.elapsed() < 200; // a busy machine may make it long
        if (isLong || wasShort) {
            EXPECT_EQ(wasDisabled, isLong);
        }
        QObject::disconnect(watch);
        EXPECT_TRUE(QTest::qWaitFor([&] { return button->isEnabled(); }));
    }
}

TEST_F(Program, AnOpenEditorEndsBeforeACommandAndMayRefuse) {
    struct Cell : OpenEditor {
        bool EndEdit() override {
            ++asked;
            return accepts;
        }
        bool accepts = false;
        int asked = 0;
    } cell;
    Numbers& document = NewDocument();
    app().SetOpenEditor(&cell);
    EXPECT_FALSE(app().Execute(Add));
    // Copying leaves the open editor alone, so the count stays at the one question that Add
    // caused.
    app().Execute(EditCopy);
    EXPECT_EQ(cell.asked, 1);
    cell.accepts = true;
    EXPECT_TRUE(app().Execute(Add));
    EXPECT_EQ(document.numbers.size(), 1u);
    // The cell is a local variable, so the application must forget it before it ends.
    app().SetOpenEditor(nullptr);
}

class AskWidth : public Dialog {
public:
    // This sum is 0.30000000000000004 and not 0.3, so it shows whether a value survives or is read
    // back from a rounded text.
    AskWidth() : Dialog("Width"), width(new NumberField(0.1 + 0.2, this)) {}
    void OnOK() override {
        const auto entered = width->GetValue();
        // Refuse has to leave this method, since the next line uses a value that may not be there.
        if (!entered || *entered <= 0) Refuse(width, "The width is a number above 0.");
        taken = *entered;
    }
    NumberField* width;
    double taken = 0;
};

TEST_F(Program, ADialogKeepsUntouchedValuesAndStaysAfterARefusal) {
    AskWidth untouched;
    untouched.accept();
    EXPECT_EQ(untouched.taken, 0.1 + 0.2);

    AskWidth refused;
    refused.show();
    refused.width->selectAll();
    QTest::keyClicks(refused.width, "-3");
    refused.accept();
    EXPECT_EQ(answers->said.back(), "The width is a number above 0.");
    EXPECT_TRUE(refused.isVisible());
    // The refused text is left selected, so the 2.5 typed next replaces it without another
    // selectAll.
    EXPECT_EQ(refused.width->selectedText(), "-3");
    QTest::keyClicks(refused.width, "2.5");
    refused.accept();
    EXPECT_EQ(refused.taken, 2.5);
}

TEST_F(Program, AMarkSetByItsLetterCountsForTheEnterThatFollows) {
    Dialog dialog("Amount");
    auto* mark = new QCheckBox("At &start", &dialog);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    bool isMarked = false;
    QObject::connect(&dialog, &QDialog::accepted, [&] { isMarked = mark->isChecked(); });
    // Qt answers such a key by pressing the box and releasing it only about a tenth of a second
    // later. The accept that follows at once must not miss the mark.
    QTest::keyClick(&dialog, Qt::Key_S, Qt::AltModifier);
    dialog.accept();
    EXPECT_TRUE(isMarked);
}

TEST_F(Program, AnAngleMayBeTypedInDegrees) {
    NumberField field;
    const auto read = [&](const char* text) {
        field.selectAll();
        QTest::keyClicks(&field, QString::fromUtf8(text));
        return field.GetValue();
    };
    EXPECT_FALSE(read("90 deg")) << "a length";
    field.SetIsAngle(true);
    // A number without a unit stays as it is, in radians; 90 degrees become half of pi.
    EXPECT_EQ(read("1.5"), 1.5);
    for (const char* right : {"90 deg", "90Deg", " 90° "}) EXPECT_EQ(read(right), std::numbers::pi / 2) << right;
    for (const char* wrong : {"deg", "90 degrees", "1 m"}) EXPECT_FALSE(read(wrong)) << wrong;
}

TEST_F(Program, ADecimalCommaCountsWhereTheLanguageHasOne) {
    // The default locale holds for the whole program, so it is put back at the end.
    const QLocale before;
    NumberField field;
    const auto read = [&](QLocale::Language language, const char* text) {
        // The field is older than this change, so it must follow the language of the moment and
        // not that of its making.
        QLocale::setDefault(QLocale(language));
        field.selectAll();
        QTest::keyClicks(&field, text);
        return field.GetValue();
    };
    EXPECT_EQ(read(QLocale::German, "-2,5"), -2.5);
    EXPECT_EQ(read(QLocale::German, "2.5"), 2.5) << "as the field shows it";
    // A point and a comma together are refused rather than taken for a thousand and a half.
    EXPECT_FALSE(read(QLocale::German, "1.000,5"));
    EXPECT_FALSE(read(QLocale::English, "1,000")) << "a thousand, or one?";
    QLocale::setDefault(before);
}

} // namespace
