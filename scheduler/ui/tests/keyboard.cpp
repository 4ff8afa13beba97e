// The main window without a mouse: its menus act on what had the focus before them, and a whole day's work goes by
// keys.

#include "scheduler/ui/tests/support/DialogUser.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/QXUITableView.h"

#include <QClipboard>
#include <QDockWidget>
#include <QMenu>
#include <QMenuBar>
#include <QPrinter>

namespace {

// Sends key presses to the widget that has the focus and checks what menus, tree and views make of
// them. The helpers build on one another: choose() and select() first make the main window active
// again, and fill() has choose() open the menu and leaves the last key to withDialog(), whose
// dialog is then filled by a function or a string of keys. Many tests select an entry in the tree
// before they open a menu, because the menus act on what had the focus until then.
class Keyboard : public Program {
protected:
    // A window manager would give the main window its focus back when a dialog closes.
    static void comeBack() {
        // The helpers send their keys to QApplication::focusWidget(), which is null while no
        // window of the program is active.
        app().getFrame()->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(app().getFrame()));
    }
    // Alt with the first letter opens a menu of the bar; the others choose in it.
    static void choose(const char* letters, Qt::KeyboardModifier holding = Qt::NoModifier) {
        comeBack();
        QTest::keyClick(QApplication::focusWidget(), *letters, Qt::AltModifier);
        // The first letter has opened the menu, so the loop starts at the second: for "FOP", Alt+F
        // goes to the focus, then O and P each to the popup that is active by then. A failed
        // assertion leaves this helper, not the test that called it.
        while (*++letters) {
            ASSERT_TRUE(QApplication::activePopupWidget()) << letters;
            QTest::keyClick(QApplication::activePopupWidget(), *letters, holding);
        }
    }
    // The same for an item that opens a dialog, which the keys then fill.
    static void fill(const std::string& letters, const std::function<void(QDialog&)>& user) {
        // "PDJ" becomes "PD" for choose() and J for withDialog(). There must be at least two
        // letters, or choose() would step past the end of an empty string.
        choose(letters.substr(0, letters.size() - 1).c_str());
        withDialog([&] { QTest::keyClick(QApplication::activePopupWidget(), letters.back()); }, user);
    }
    static void fill(const std::string& letters, const char* keys) {
        fill(letters, [keys](QDialog&) { press(keys); });
    }
    // The tree finds an entry by its first letters.
    static void select(const char* name) {
        comeBack();
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_0, Qt::AltModifier);
        ASSERT_TRUE(QTest::qWaitFor([] { return tree().hasFocus(); }));
        // Item views join keys typed within this interval to one search text. Waiting a little
        // longer makes the name start a new search.
        QTest::qWait(QApplication::keyboardInputInterval() + 50);
        QTest::keyClicks(&tree(), name);
        ASSERT_TRUE(tree().currentItem()->text(0).startsWith(name)) << tree().currentItem()->text(0).toStdString();
    }
    // The letters that choose the items which can be chosen, as they stand when the menu opens
    static QString lettersOf(QMenu& menu) {
        // Lets the menu bring its actions up to date without being shown, so it has to come before
        // they are read.
        emit menu.aboutToShow();
        QString letters;
        // Takes the character after the '&': "&Delete" gives d. Without an '&', indexOf() returns
        // -1 and the first character is taken.
        for (const QAction* action : menu.actions())
            if (action->isEnabled() && !action->isSeparator())
                letters += action->text()[action->text().indexOf('&') + 1].toLower();
        return letters;
    }
    static QStringList enabledItems(QMenu& menu) {
        QStringList texts;
        for (const QAction* action : menu.actions())
            if (action->isEnabled() && !action->isSeparator()) texts << action->text().remove('&');
        return texts;
    }
};

} // namespace

TEST_F(Keyboard, MenusActOnWhatHadTheFocus) {
    QXUISession& session = newProject();
    addJob(session, "Weld", 2);
    select("Weld");
    for (QMenu* each : app().getFrame()->menuBar()->findChildren<QMenu*>()) {
        const QString letters = lettersOf(*each);
        // A set drops duplicates, so the sizes differ as soon as two enabled items of one menu
        // share a letter: "dad" has three characters, its set two.
        EXPECT_EQ(QSet<QChar>(letters.begin(), letters.end()).size(), letters.size())
            << each->title().toStdString() << ": " << letters.toStdString();
    }
    choose("O");
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    EXPECT_TRUE(enabledItems(*menu).contains("Delete")) << enabledItems(*menu).join('|').toStdString();
    QTest::keyClick(menu, Qt::Key_D);
    settle();
    EXPECT_EQ(session.getProject()->getJobs().getCount(), 0);
}

TEST_F(Keyboard, GlidingFromMenuToMenuKeepsWhatTheyActOn) {
    addJob(newProject(), "Weld", 2);
    select("DefaultProfile");
    QMenuBar& bar = *app().getFrame()->menuBar();
    {
        // With the signals of the application object blocked, focusChanged() does not tell that
        // the bar took the focus from the tree. The block ends with the scope, before the menus
        // are announced.
        const QSignalBlocker unannounced(qApp); // as when a menu opens beside another one
        bar.setFocus();
    }
    for (QMenu* menu : bar.findChildren<QMenu*>()) {
        if (menu->title() != "&Operations") continue;
        emit menu->aboutToShow();
        EXPECT_TRUE(enabledItems(*menu).contains("Add Goal...")) << enabledItems(*menu).join('|').toStdString();
    }
}

TEST_F(Keyboard, AMenuLeftAndOpenedAgainGivesTheFocusBack) {
    addJob(newProject(), "Weld", 2);
    select("Weld");
    choose("O");
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Escape);
    // Escape closes the menu but leaves the focus in the bar, so the next menu is opened from
    // there. What gets the focus back in the end must still be the tree.
    ASSERT_TRUE(qobject_cast<QMenuBar*>(QApplication::focusWidget()));
    fill("OP", [](QDialog& dialog) { dialog.reject(); });
    comeBack();
    EXPECT_EQ(QApplication::focusWidget(), &tree());
}

TEST_F(Keyboard, TheTreeIsLeftAsItWasEntered) {
    addJob(newProject(), "Weld", 2);
    const auto& frame = dynamic_cast<QXUIMultiViewFrm&>(*app().getActiveFrame());
    auto* bar = app().getFrame()->findChild<QDockWidget*>();
    // A floating dock is a window of its own, so the second round has to bring the focus from one
    // window to another.
    for (const bool floats : {false, true}) {
        bar->setFloating(floats);
        for (const Qt::Key key : {Qt::Key_2, Qt::Key_1}) {
            select("Weld");
            QTest::keyClick(&tree(), key, Qt::AltModifier);
            EXPECT_TRUE(QTest::qWaitFor([&] {
                const QWidget* view = frame.GetActiveView();
                // The active view must have the focus, and it must be a table exactly when the key
                // was 1; for 2 any other view will do.
                return QApplication::focusWidget() == view &&
                       (dynamic_cast<const QXUITableView*>(view) != nullptr) == (key == Qt::Key_1);
            })) << floats;
        }
    }
    bar->setFloating(false);
}

TEST_F(Keyboard, EnterLeavesTheTreeAndOpensWhatIsSelectedInATable) {
    addJob(newProject(), "Weld", 2);
    select("Weld");
    QTest::keyClick(&tree(), Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !tree().hasFocus(); }));
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_1, Qt::AltModifier);
    ASSERT_TRUE(QTest::qWaitFor([] { return dynamic_cast<QXUITableView*>(QApplication::focusWidget()); }));
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_End);
    withDialog([] { QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return); },
               [](QDialog& dialog) { EXPECT_EQ(shownIn(dialog).value(0), "Weld"); });
}

TEST_F(Keyboard, ControlF4ClosesTheWindowInFront) {
    QXUISession& session = newProject();
    session.openMultiview();
    settle();
    ASSERT_EQ(session.GetFrames().size(), 2u);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_F4, Qt::ControlModifier);
    EXPECT_EQ(session.GetFrames().size(), 1u);
}

TEST_F(Keyboard, TheWindowOfAnOldScheduleLeavesTheFocusWhereItIs) {
    QXUISession& session = newProject();
    addJob(session, "Weld", 2);
    const auto search = [&] {
        select("Weld");
        choose("PE");
        ASSERT_TRUE(QTest::qWaitFor([&] { return !session.isSearching(); }, 10000));
        settle();
    };
    search();
    // Opens a window for the latest schedule of the first search. The second search makes that
    // schedule an old one, and its window is expected to close without taking the focus from the
    // tree.
    session.openMultiview(session.getSolutions().back());
    ASSERT_EQ(session.GetFrames().size(), 2u);
    search();
    EXPECT_EQ(session.GetFrames().size(), 1u);
    EXPECT_EQ(QApplication::focusWidget(), &tree());
}

TEST_F(Keyboard, MenusLeaveTheEditorOfACellAsItIs) {
    const IQXJob& job = addJob(newProject(), "Weld", 2);
    comeBack();
    auto& frame = dynamic_cast<QXUIMultiViewFrm&>(*app().getActiveFrame());
    auto* table = dynamic_cast<QXUITableView*>(frame.GetActiveView());
    ASSERT_TRUE(table);
    table->setFocus();
    frame.bringUpToDate();
    table->edit(1, 0);
    // If copying did nothing, this text would still be there and the comparison would fail.
    QApplication::clipboard()->setText("before");
    choose("EC");
    EXPECT_EQ(QApplication::clipboard()->text(), "Weld");
    EXPECT_TRUE(table->findChild<QLineEdit*>());
    QApplication::clipboard()->setText("Drill\n"); // as a spreadsheet copies a cell
    choose("EP");
    // The name of the job is compared after the editing has ended, and the line break from the
    // clipboard must not be part of it.
    ASSERT_TRUE(table->endEdit());
    EXPECT_EQ(job.getName(), "Drill");

    // Shift+F10 is the menu key.
    table->setFocus();
    // Queued before the key is pressed, so that it can run while the menu is open and keyClick()
    // has not returned yet.
    QTimer::singleShot(0, qApp, [&] {
        auto* popup = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(popup);
        EXPECT_TRUE(enabledItems(*popup).contains("Delete"));
        popup->close();
    });
    QTest::keyClick(table, Qt::Key_F10, Qt::ShiftModifier);
}

TEST_F(Keyboard, ADaysWorkNeedsNoMouse) {
    boxes->files = {file("day.qxp")};
    ASSERT_TRUE(newProject().saveProject(true));
    app().closeWorkspace();
    settle();

    choose("FOP");
    ASSERT_TRUE(app().getActiveProject());
    QXUISession& session = *app().getActiveProject();
    const IQXProject& project = *session.getProject();
    fill("PDJ", "Saw\t\t\t\t\t3\r");
    fill("PDJ", [](QDialog&) {
        press("Polish");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_D, Qt::AltModifier); // to the duration
        press("4\r");
    });
    fill("PDR", "Lathe\r");
    fill("PDC", [](QDialog& kind) { // of the constraint, first
        // Has to be set up before Enter confirms the kind, since that key brings up the second
        // dialog, in which the two jobs are entered.
        inNextDialog(&kind, [] { press("Saw\t\t\t\tPolish\r"); });
        press("\r");
    });
    ASSERT_EQ(project.getStatements().getCount(), 1);
    for (const char* job : {"Saw", "Polish"}) {
        select(job);
        fill("OR", "Lathe\twork\t \r");
    }
    ASSERT_EQ(project.getResourceUsages().getCount(), 2);

    const auto ended = [&] { return !session.isSearching(); };
    choose("PN");
    ASSERT_TRUE(QTest::qWaitFor(ended, 10000));
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(txRefined)));
    choose("PE");
    ASSERT_TRUE(QTest::qWaitFor(ended, 10000));
    ASSERT_GE(session.getSolutions().size(), 2u);
    select(session.getSolutions().back()->getName().str());
    choose("OC");
    const IQXJob* polish = session.getProject()->findJob("Polish");
    // Saw lasts 3 and comes before Polish, so Polish can start at 3 at the earliest. Equal bounds
    // mean that the start is fixed and no longer a range.
    EXPECT_EQ(polish->getSlots().getAt(startSlot)->getValue().asIInt().lo, 3);
    EXPECT_EQ(polish->getSlots().getAt(startSlot)->getValue().asIInt().hi, 3);
    EXPECT_EQ(polish->getSlots().getAt(durationSlot)->getValue().asInt(), 4);

    choose("VR", Qt::AltModifier); // held down all the time
    app().GetPrinter().setOutputFormat(QPrinter::PdfFormat);
    app().GetPrinter().setOutputFileName(file("day.pdf"));
    fill("FP", "\r");
    EXPECT_GT(QFileInfo(file("day.pdf")).size(), 1000);

    choose("FSP");
    EXPECT_FALSE(session.IsModified());
    choose("FC");
    settle();
    EXPECT_FALSE(app().getWorkspace());
    // Opening the file again shows that both jobs were stored and not just kept in memory.
    ASSERT_TRUE(app().OpenDocumentFile(file("day.qxp")));
    EXPECT_EQ(app().getActiveProject()->getProject()->getJobs().getCount(), 2);
}
