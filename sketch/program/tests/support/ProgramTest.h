/*
 * Gives tests short names for what they do to the running program: reach its parts, run commands,
 * point and click, add objects and constraints. The accessors walk from the application through
 * the active frame to its view and document at every call, so they follow when a file is closed
 * and another one opened. In between, while no frame is open, only App() and Main() can be used.
 * Changes made by the mouse reach the view as events, while the functions for objects work on the
 * document itself.
 */
#pragma once
// The whole program in a window that nobody sees, driven by mouse and keys.

#include "desktop/tests/support/Answers.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/program/CDPKTest2DView.h"
#include "sketch/program/CDPKTestApp.h"
#include "sketch/program/CDPKTestMultiSelectView.h"
#include "sketch/program/CMainFrame.h"
#include "sketch/program/CSplittedChildFrame.h"
#include "sketch/program/OutlineList.h"
#include "sketch/program/program_commands.h"

#include <QDialog>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

#include <functional>

class ProgramTest : public testing::Test {
protected:
    static void SetUpTestSuite();
    static void TearDownTestSuite();
    void SetUp() override;
    void TearDown() override;

    static CDPKTestApp& App() { return static_cast<CDPKTestApp&>(desktop::Application::Get()); }
    // The casts down are unchecked and rely on the application that SetUpTestSuite made.
    static CMainFrame& Main() { return static_cast<CMainFrame&>(*App().GetMainFrame()); }
    static CSplittedChildFrame& Frame() { return static_cast<CSplittedChildFrame&>(*Main().GetActiveFrame()); }
    static CDPKTest2DView& View() { return *Frame().Get2DView(); }
    static CDPKTestDoc& Sketch() { return static_cast<CDPKTestDoc&>(*Frame().GetDocument()); }
    static OutlineList& Outline();
    static int LineOf(const TDF_Label& label); // -1: it is below a closed branch
    static const TopoDS_Face& Face() { return Sketch().GetSketchFace(); }
    // Runs the event loop for 30 ms, so that posted events and short timers get their turn.
    static void Settle() { QTest::qWait(30); }
    // False: the command is disabled.
    static bool Do(int command) { return App().Execute(command); }

    // Places are those of the sketch.
    static QPointF Pixel(double x, double y);
    static void Send(QEvent::Type type, const QPointF& pixel, Qt::MouseButton button, Qt::KeyboardModifiers modifiers);
    static void Move(double x, double y, Qt::KeyboardModifiers modifiers = {});
    static void Press(double x, double y, Qt::KeyboardModifiers modifiers = {});
    static void Release(double x, double y, Qt::KeyboardModifiers modifiers = {});
    static void Click(double x, double y, Qt::KeyboardModifiers modifiers = {});
    static void Drag(double x1, double y1, double x2, double y2, Qt::KeyboardModifiers modifiers = {});

    // Constraints are children of the sketch label too, so they have an index here and are counted
    // below.
    static TDF_Label Object(std::size_t index) { return CollectChildLabels(Sketch().GetSketchLabel()).at(index); }
    static std::size_t CountObjects() { return CollectChildLabels(Sketch().GetSketchLabel()).size(); }
    // For a segment added with its ends, 0 is the start and 1 the end.
    static TDF_Label Part(const TDF_Label& label, std::size_t index) { return CollectChildLabels(label).at(index); }
    static gp_Pnt2d At(const TDF_Label& point) { return Sketch().GetLabelPoint2d(point); }
    static TDF_Label Add(const TopoDS_Shape& shape, bool withEnds = true);
    static TDF_Label Constrain(int code, const std::vector<TDF_Label>& objects, double value = 0);
    // One constraint of every kind, in the order of their types, each on objects of its own.
    static std::vector<TDF_Label> FillGallery();
    static bool IsLit(const TDF_Label& label);
    // Does this to the next dialog that opens.
    static void InDialog(std::function<void(QDialog&)> action);
    // Deleted with its files when the test ends.
    QTemporaryDir folder;
    // Not owned; SetUp sets it anew for each test.
    Answers* boxes = nullptr;
    // Static because the functions for the mouse are.
    static inline Qt::MouseButtons held;
};
