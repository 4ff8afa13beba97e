/*
 * Runs the whole application once for a test suite and gives its tests helpers that act on the
 * model and the tree. The suite setup points the settings at a temporary folder before it makes
 * the application, then waits for an active main window, as focus and key presses depend on one.
 * Each test gets fresh box answers and ends by closing the workspace, so projects don't leak into
 * the next one. A test changes the model, calls settle() and looks at the result.
 */
#pragma once
// The whole program offscreen, with its providers, and somebody who answers its boxes.

#include "desktop/ChildFrame.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/View.h"
#include "desktop/tests/support/Answers.h"
#include "scheduler/model/dump.h"
#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/session/QXUISession.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

class Program : public testing::Test {
protected:
    static void SetUpTestSuite() {
        // Static, because a Qt application refers to argc and argv for as long as it lives.
        static int argc = 1;
        static char name[] = "qxui", *argv[] = {name, nullptr};
        QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, folder().path());
        QSettings::setPath(QSettings::IniFormat, QSettings::UserScope, folder().path());
        new QXUIApp(argc, argv);
        app().setDefaultProviderId(fileProvider);
        ASSERT_TRUE(app().start({}));
        app().getFrame()->resize(1280, 720);
        app().getFrame()->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(app().getFrame()));
    }
    // Deletes through qApp the application that the suite setup made with new and kept nowhere.
    static void TearDownTestSuite() { delete qApp; }

    void SetUp() override {
        auto installed = std::make_unique<Answers>();
        // The raw pointer is taken before the move, which gives the ownership away.
        boxes = installed.get();
        desktop::InstallBoxes(std::move(installed));
    }
    void TearDown() override {
        // Closed while the answers are still installed, since closing may raise a question.
        app().closeWorkspace();
        settle();
        desktop::InstallBoxes(nullptr);
    }

    static QXUIApp& app() { return QXUIApp::get(); }
    static QXUITree& tree() { return app().getFrame()->getTree(); }
    static QTemporaryDir& folder() {
        static QTemporaryDir made;
        return made;
    }
    static QString file(const char* name) { return folder().filePath(QString::fromUtf8(name)); }
    // Lets everything happen that is due.
    static void settle() { QTest::qWait(1); }

    static QXUISession& newProject() {
        app().getMultiviewTemplate().OpenDocumentFile();
        settle();
        return *app().getActiveProject();
    }
    // Another one in the open workspace, without a window.
    static QXUISession& addProject() {
        auto& added = static_cast<QXUISession&>(*app().getMultiviewTemplate().CreateNewDocument());
        IQXSession& session = app().getVM().findProvider(memoryProvider, 0, 0)->createSession();
        EXPECT_TRUE(session.load());
        added.adopt(session);
        return added;
    }
    static IQXJob& addJob(QXUISession& session, const char* name, int duration) {
        IQXJob& job = session.getProject()->createJob(nullptr);
        job.setName(name);
        job.getSlots().getAt(durationSlot)->setValue(TIValue(duration));
        return job;
    }
    // Items with that text, opened or not only where they were made already.
    static QList<QTreeWidgetItem*> items(const char* text) {
        // Brings the tree up to date first, so callers needn't settle(). The match ignores case.
        tree().refreshNow();
        return tree().findItems(QString::fromUtf8(text), Qt::MatchFixedString | Qt::MatchRecursive);
    }
    static QTreeWidgetItem* open(QTreeWidgetItem* item, const char* child) {
        // Expanded first, as the children may be made only then. The result is null when no child
        // has exactly that text.
        item->setExpanded(true);
        for (int i = 0; i < item->childCount(); ++i)
            if (item->child(i)->text(0) == QLatin1String(child)) return item->child(i);
        return nullptr;
    }

    Answers* boxes = nullptr;
};
