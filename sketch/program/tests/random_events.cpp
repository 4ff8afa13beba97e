// A user who does anything at any time: the window and the sketch stay sound.

#include "sketch/app/commands.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <QMenu>
#include <QTimer>
#include <TCollection_AsciiString.hxx>
#include <TDF_ChildIterator.hxx>
#include <TDF_Tool.hxx>

#include <random>

namespace {

// Sends a long random run of commands, clicks, drags, constraints and context menus to the program
// and checks that it stays consistent. What is drawn is written down as text, the sketch is drawn
// afresh, and both texts have to agree; this happens after an undo or redo and once more at the
// end. One seeded generator makes the choices, and a timer that shares it closes the dialogs and
// menus that come up on the way.
class RandomEvents : public ProgramTest {
protected:
    // Every label's drawing, by its colour and place.
    static QStringList Shown() {
        QStringList shown;
        for (const auto& object : View().GetContext().GetDisplayed()) {
            TCollection_AsciiString entry;
            TDF_Tool::Entry(View().GetContext().LabelOf(*object), entry);
            const CDPKTestGraphic2dDimensionBox& box = object->GetBox();
            const Bounds& place = box.GetBounds();
            // arg() writes numbers with six significant digits, so tiny rounding differences
            // between two drawings of one object don't count.
            shown << QStringLiteral("%1 %2 %3 %4 %5 %6")
                         .arg(entry.ToCString())
                         .arg(box.color)
                         .arg(place.low.X())
                         .arg(place.low.Y())
                         .arg(place.high.X())
                         .arg(place.high.Y());
        }
        // Drawing afresh may list the objects in another order, which must not count as a
        // difference.
        shown.sort();
        return shown;
    }
    // A drawing that is stale, missing or left over differs from the fresh one. ASSERT_EQ leaves
    // only this function, so the steps of the test go on after a failure.
    static void ExpectAllShown() {
        const QStringList shown = Shown();
        View().GetContext().UnpresentSketch();
        View().GetContext().PresentSketch();
        ASSERT_EQ(shown, Shown());
    }
};

// One entry is drawn at random with equal chances, so those listed twice, such as undo, come twice
// as often. Adding or moving an entry changes what a given seed does.
constexpr int commands[] = {CreatePoint,
                            CreateSegment,
                            CreateLine,
                            CreateCircle,
                            CreateCircularArc,
                            CreateEllipse,
                            CreateEllipticArc,
                            CreateParabola,
                            CreateHyperbola,
                            CreateSpline,
                            CreateSpline,
                            FinishSpline,
                            InsertPointIntoSpline,
                            StopToolsCommand,
                            desktop::EditUndo,
                            desktop::EditUndo,
                            desktop::EditRedo,
                            DeleteSelected,
                            CalculateCommand,
                            IncrementalSolving,
                            MoveUnderconstrained,
                            CreateRigidSetCommand,
                            AddToRigidSetCommand,
                            RemoveFromRigidSetCommand,
                            ShakeCommand,
                            ShowProperties,
                            AddConstraintCommand,
                            FitAll,
                            ZoomWindow,
                            DynamicPanning,
                            DynamicZooming,
                            GlobalPanning,
                            RectangularGridLines,
                            CircularGridPoints,
                            EraseGrid,
                            SnapToPoint,
                            ShowQuickConstraints,
                            ExpandLine,
                            CollapseLine,
                            ExpandOrGoDown,
                            CollapseOrGoUp,
                            StopSolving};

TEST_F(RandomEvents, NothingBreaks) {
    const unsigned seed = qEnvironmentVariableIntValue("SEED");
    // A variable that isn't set reads as 0. That will do as a seed, but as a number of steps it
    // would test nothing, hence the separate question.
    const int steps = qEnvironmentVariableIsSet("STEPS") ? qEnvironmentVariableIntValue("STEPS") : 1500;
    std::mt19937 random(seed);
    // Gives 0 to count - 1. The count must not be 0, so lists that may be empty are checked first.
    // The timer below draws from the same generator, so when it fires also affects the later
    // choices.
    const auto any = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    // Dialogs and menus are closed again, one way or the other.
    QTimer closer;
    // A modal dialog or a menu runs its own event loop, in which this timer still fires. Without
    // it, the step that opened one would wait for ever.
    QObject::connect(&closer, &QTimer::timeout, [&] {
        if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!dialog) return;
        if (any(2)) dialog->accept();
        // A dialog may refuse to be accepted, for instance over its input, and stay open.
        // Rejecting it then lets the run go on.
        if (dialog->isVisible()) dialog->reject();
    });
    closer.start(1);

    for (int step = 0; step < steps; ++step) {
        // Whole numbers from -30 to 29 and from -20 to 19, few enough for clicks to hit the same
        // places again.
        const double x = any(60) - 30, y = any(40) - 20;
        // No modifier in three of four cases, and Shift or Control in one of eight each.
        const Qt::KeyboardModifiers modifiers = any(4)   ? Qt::NoModifier
                                                : any(2) ? Qt::ShiftModifier
                                                         : Qt::ControlModifier;
        // Of eight cases, two give a command, three a click, and one each a drag, a constraint and
        // a right click.
        switch (any(8)) {
        case 0:
        case 1: {
            const int command = commands[any(std::size(commands))];
            Do(command);
            // Undo and redo change the sketch behind the drawings, so they are compared right
            // away, but only while no tool is at work.
            if ((command == desktop::EditUndo || command == desktop::EditRedo) && !Sketch().HasTools())
                ExpectAllShown();
            break;
        }
        case 2:
        case 3:
        case 4:
            Click(x, y, modifiers);
            break;
        case 5: {
            const double toX = any(60) - 30, toY = any(40) - 20;
            Move(x, y, modifiers);
            Press(x, y, modifiers);
            // The stop halfway makes it a real drag with a move before the last one, and gives a
            // command the chance to come in between.
            Move((x + toX) / 2, (y + toY) / 2, modifiers);
            if (any(4) == 0) Do(commands[any(std::size(commands))]); // with the button held
            Move(toX, toY, modifiers);
            Release(toX, toY, modifiers);
            break;
        }
        case 6: {
            const std::vector<TDF_Label> objects = CollectChildLabels(Sketch().GetSketchLabel());
            std::vector<TDF_Label> chosen;
            // The same object may be chosen twice. In an empty sketch nothing is chosen, which
            // also keeps any() from being called with 0.
            for (int i = 0; i < 2 && !objects.empty(); ++i) chosen.push_back(objects[any(objects.size())]);
            std::vector<TopoDS_Shape> shapes;
            for (const TDF_Label& label : chosen) shapes.push_back(GetLabelShape(label));
            const CDPKTestConstrProp& type = GetConstraintTypes()[any(GetConstraintTypes().size())];
            // The order matters: the number of shapes is checked before they are indexed, and null
            // shapes are ruled out before Accepts sees them. Types that don't take two arguments
            // are passed over.
            const bool fits = type.argumentCount == 2 && shapes.size() == 2 && !shapes[0].IsNull() &&
                              !shapes[1].IsNull() && type.Accepts(Sketch().GetSketchFace(), shapes);
            if (fits && !Sketch().IsBusy()) Constrain(type.code, chosen, 5);
            break;
        }
        default:
            Send(QEvent::MouseButtonPress, Pixel(x, y), Qt::RightButton, {});
            Send(QEvent::MouseButtonRelease, Pixel(x, y), Qt::RightButton, {});
            break;
        }
        // grab() makes the window paint and processEvents() runs what is queued, so both also
        // happen in the middle of things, 75 times in 1500 steps.
        if (step % 20 == 0) {
            Main().grab();
            QCoreApplication::processEvents();
        }
    }
    // Tools are stopped first, so that no unfinished work is on show when the drawings are
    // compared at the end.
    Do(StopToolsCommand);
    Settle();
    for (const QString& text : boxes->said)
        EXPECT_FALSE(text.contains("taken back") || text.contains("can't be drawn")) << text.toStdString();
    // With true the iterator visits all levels below the sketch, not just its children. The
    // descriptions are dropped, as it only matters that each label can be described.
    for (TDF_ChildIterator each(Sketch().GetSketchLabel(), true); each.More(); each.Next())
        DescribeWhole(Sketch(), each.Value());
    ExpectAllShown();
}

} // namespace
