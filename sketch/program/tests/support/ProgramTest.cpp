/*
 * Starts one application for a test suite, gives each test a main window with an empty set of
 * answers, and turns places in the sketch into mouse events for the view. Move and Send deliver
 * the events and share the pressed buttons in held, while Click and Drag are built from them. Add
 * and Constrain go past the mouse and change the sketch directly, and FillGallery uses both to lay
 * out its constraints on a grid. TearDown closes the documents before it takes away the main
 * frame, since the application itself lives on to the next test.
 */
#include "sketch/program/tests/support/ProgramTest.h"

#include "sketch/program/measured_values.h"

#include <QMouseEvent>
#include <QSettings>
#include <QTimer>

void ProgramTest::SetUpTestSuite() {
    // Qt keeps references to argc and argv as long as the application lives, so they must outlast
    // this function.
    static int argc = 1;
    static char name[] = "tamrel", *argv[] = {name, nullptr};
    static const QTemporaryDir settings;
    // Set before the application is made, so that settings it reads in the INI format come from an
    // empty temporary folder and not from the user's own.
    QSettings::setPath(QSettings::IniFormat, QSettings::UserScope, settings.path());
    new CDPKTestApp(argc, argv);
}

void ProgramTest::TearDownTestSuite() { delete qApp; }

void ProgramTest::SetUp() {
    auto installed = std::make_unique<Answers>();
    // The pointer is taken before the move, as InstallBoxes becomes the owner. Tests use it to set
    // answers and read messages.
    boxes = installed.get();
    desktop::InstallBoxes(std::move(installed));
    // It is static, so a button left down by one test would otherwise count as pressed in the
    // next.
    held = {};
    App().Start();
    Main().showNormal();
    Main().resize(1280, 720);
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&Main()));
    // Qt matches shortcuts such as Ctrl+Z against the active window, so the window must be shown
    // and active before keys are sent.
    Main().activateWindow();
    Settle();
    View().setFocus();
}

void ProgramTest::TearDown() {
    App().CloseAllDocuments();
    Settle();
    App().SetMainFrame(nullptr);
}

OutlineList& ProgramTest::Outline() {
    for (desktop::View* view : Frame().GetViews())
        if (auto* outline = dynamic_cast<CDPKTestMultiSelectView*>(view)) return outline->GetList();
    // A reference can't say that there is none, hence the exception.
    throw std::logic_error("no outline");
}

int ProgramTest::LineOf(const TDF_Label& label) {
    const auto& lines = Outline().GetLines();
    const auto found =
        std::find_if(lines.begin(), lines.end(), [&](const OutlineLine& line) { return line.label == label; });
    return found == lines.end() ? -1 : static_cast<int>(found - lines.begin());
}

// Reads the mapping at each call, so the same place gives another pixel once the view has changed.
QPointF ProgramTest::Pixel(double x, double y) {
    const gp_XY pixel = View().GetMapping().ToWindow({x, y});
    return {pixel.X(), pixel.Y()};
}

void ProgramTest::Send(QEvent::Type type, const QPointF& pixel, Qt::MouseButton button,
                       Qt::KeyboardModifiers modifiers) {
    // Updated before the event is built, because Qt counts the button among the pressed ones in a
    // press but no longer in its release. Moves of a drag go through Move, which leaves held as it
    // is.
    held.setFlag(button, type != QEvent::MouseButtonRelease && type != QEvent::MouseMove);
    QMouseEvent event(type, pixel, View().mapToGlobal(pixel), button, held, modifiers);
    QCoreApplication::sendEvent(&View(), &event);
}

void ProgramTest::Move(double x, double y, Qt::KeyboardModifiers modifiers) {
    // A move is caused by no button. That a drag is going on shows only in held.
    QMouseEvent event(QEvent::MouseMove, Pixel(x, y), View().mapToGlobal(Pixel(x, y)), Qt::NoButton, held, modifiers);
    QCoreApplication::sendEvent(&View(), &event);
}

void ProgramTest::Press(double x, double y, Qt::KeyboardModifiers modifiers) {
    Send(QEvent::MouseButtonPress, Pixel(x, y), Qt::LeftButton, modifiers);
}

void ProgramTest::Release(double x, double y, Qt::KeyboardModifiers modifiers) {
    Send(QEvent::MouseButtonRelease, Pixel(x, y), Qt::LeftButton, modifiers);
}

void ProgramTest::Click(double x, double y, Qt::KeyboardModifiers modifiers) {
    Move(x, y, modifiers);
    Press(x, y, modifiers);
    Release(x, y, modifiers);
}

void ProgramTest::Drag(double x1, double y1, double x2, double y2, Qt::KeyboardModifiers modifiers) {
    Move(x1, y1, modifiers);
    Press(x1, y1, modifiers);
    // Stops on the way at 30, 70 and 100 percent, so a drag from 0 to 10 passes 3, 7 and 10. Each
    // stop is mapped when it is sent, after what the one before did to the view.
    for (const double part : {0.3, 0.7, 1.0}) Move(x1 + part * (x2 - x1), y1 + part * (y2 - y1), modifiers);
    Release(x2, y2, modifiers);
}

TDF_Label ProgramTest::Add(const TopoDS_Shape& shape, bool withEnds) {
    CommandScope command(Sketch());
    const TDF_Label label = Sketch().CreateShapeLabel(Sketch().GetSketchLabel(), shape, withEnds);
    command.Commit();
    return label;
}

TDF_Label ProgramTest::Constrain(int code, const std::vector<TDF_Label>& objects, double value) {
    std::vector<ConstraintArgument> arguments;
    for (const TDF_Label& object : objects)
        arguments.push_back({GetLabelShape(object), Sketch().LabelPathText(object)});
    // The code must be one that FindConstraintType knows, as its result is dereferenced unchecked.
    return Sketch().AddConstraint(*FindConstraintType(code), value, arguments);
}

bool ProgramTest::IsLit(const TDF_Label& label) {
    const CDPKTestAISShape* object = View().GetContext().FindLabel(label);
    return object && ISession2D_InteractiveContext::IsSelected(*object);
}

void ProgramTest::InDialog(std::function<void(QDialog&)> action) {
    // Call this before the step that opens the dialog. A modal dialog runs an event loop of its
    // own, and the timer fires in there after 20 ms. If nothing modal is open by then, the test
    // fails.
    QTimer::singleShot(20, &App(), [action = std::move(action)] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog) << "no dialog opened";
        action(*dialog);
    });
}

std::vector<TDF_Label> ProgramTest::FillGallery() {
    const TopoDS_Face& face = Sketch().GetSketchFace();
    double left = 0, low = 0; // of the field in which the next constraint stands
    // Captures left and low by reference, so the same small coordinates land in whichever field is
    // current when a shape is made.
    const auto at = [&](double x, double y) { return gp_Pnt2d(left + x, low + y); };
    const auto point = [&](double x, double y) { return Add(MakeVertex(at(x, y), face)); };
    const auto segment = [&](double x1, double y1, double x2, double y2) {
        return Add(MakeSegmentEdge(at(x1, y1), at(x2, y2), face));
    };
    const auto circle = [&](double x, double y, double radius) {
        return Add(MakeCircleEdge(at(x, y), radius, 0, 2 * pi, face), false);
    };
    const auto ellipse = [&] { return Add(MakeEllipseArcEdge(at(10, 8), 8, 4, 0.3, 0, 2 * pi, face), false); };
    // Keep the order of GetConstraintTypes(), as a test finds the name of each constraint by its
    // index here.
    const std::vector<std::pair<int, std::function<std::vector<TDF_Label>()>>> fields{
        {TDataXtd_FIX, [&] { return std::vector{segment(2, 4, 16, 10)}; }},
        {TDataXtd_DISTANCE,
         [&] {
             return std::vector{point(3, 4), segment(4, 12, 16, 12)};
         }},
        {TDataXtd_COINCIDENT,
         [&] {
             return std::vector{point(16, 4), segment(2, 4, 12, 12)};
         }},
        {TDataXtd_CONCENTRIC,
         [&] {
             return std::vector{circle(8, 8, 3), circle(10, 8, 6)};
         }},
        {TDataXtd_ANGLE,
         [&] {
             return std::vector{segment(2, 2, 16, 2), segment(2, 2, 12, 12)};
         }},
        {TDataXtd_PERPENDICULAR,
         [&] {
             return std::vector{segment(4, 3, 16, 3), segment(4, 3, 4, 12)};
         }},
        {TDataXtd_PARALLEL,
         [&] {
             return std::vector{segment(2, 3, 16, 3), segment(2, 10, 16, 10)};
         }},
        {TDataXtd_TANGENT,
         [&] {
             return std::vector{segment(2, 3, 16, 3), circle(9, 8, 5)};
         }},
        {TDataXtd_EQUAL_DISTANCE,
         [&] {
             return std::vector{point(3, 3), point(15, 3), point(3, 12), point(15, 12)};
         }},
        {TDataXtd_MIDPOINT,
         [&] {
             return std::vector{point(2, 6), point(17, 6), point(9.5, 6)};
         }},
        {TDataXtd_SYMMETRY,
         [&] {
             return std::vector{point(2, 6), point(17, 6), segment(9.5, 2, 9.5, 12)};
         }},
        {TDataXtd_RADIUS, [&] { return std::vector{Add(MakeCircleEdge(at(8, 6), 6, 1, 3, face))}; }},
        {TDataXtd_MINOR_RADIUS, [&] { return std::vector{ellipse()}; }},
        {TDataXtd_MAJOR_RADIUS, [&] { return std::vector{ellipse()}; }},
        {TDataXtd_EQUAL_RADIUS,
         [&] {
             return std::vector{circle(5, 7, 3), circle(14, 7, 3)};
         }},
        {angleOXCode, [&] { return std::vector{segment(2, 2, 12, 12)}; }},
        {verticalCode, [&] { return std::vector{segment(9, 2, 9, 13)}; }},
        {horizontalCode, [&] { return std::vector{segment(2, 6, 16, 6)}; }},
        {verticalDistanceCode,
         [&] {
             return std::vector{point(3, 3), point(12, 12)};
         }},
        {horizontalDistanceCode,
         [&] {
             return std::vector{point(3, 3), point(12, 9)};
         }},
    };
    std::vector<TDF_Label> constraints;
    for (const auto& [code, make] : fields) {
        const std::vector<TDF_Label> objects = make();
        std::vector<TopoDS_Shape> shapes;
        for (const TDF_Label& object : objects) shapes.push_back(GetLabelShape(object));
        // The value is measured on the shapes just drawn, so each constraint holds from the start.
        constraints.push_back(Constrain(code, objects, MeasureValue(*FindConstraintType(code), shapes, Sketch())));
        // Fields are 22 wide and 18 high, five to a row. After seven constraints the next one
        // starts at 22 * 2 = 44 and 18 * 1 = 18. The division must stay one of integers.
        left = 22.0 * (constraints.size() % 5);
        low = 18.0 * (constraints.size() / 5);
    }
    Do(FitAll);
    return constraints;
}
