// Every dialog: what it offers, what it refuses, and what it makes of sound values.

#include "desktop/Dialog.h"
#include "sketch/app/commands.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <QComboBox>
#include <QListWidget>

namespace {

class Dialogs : public ProgramTest {
protected:
    // Counts from 0 and only among number fields, in the order of the dialog's children. The &&
    // keeps other line edits, such as those inside lists, from using up the count.
    static QLineEdit& Number(const QDialog& dialog, int field) {
        for (QLineEdit* edit : dialog.findChildren<QLineEdit*>())
            if (dynamic_cast<desktop::NumberField*>(edit) && field-- == 0) return *edit;
        throw std::logic_error("no such field");
    }
    // Selects the old text first, so that the keys replace it. An empty text sends no keys and
    // therefore leaves the field as it was.
    static void Type(const QDialog& dialog, int field, const char* text) {
        Number(dialog, field).selectAll();
        QTest::keyClicks(&Number(dialog, field), QString::fromLatin1(text));
    }
};

// Screen readers and tests find them by it.
TEST_F(Dialogs, FieldsOfPointsHaveTheirNames) {
    const TDF_Label segment = Add(MakeSegmentEdge({1, 2}, {3, 4}, Face()));
    Sketch().SelectLabel(segment);
    // What to do in the dialog has to be set up before the command, because exec() doesn't return
    // until the dialog is closed.
    InDialog([](QDialog& dialog) {
        const std::pair<const char*, const char*> fields[] = {
            {"First vertex X", "1"}, {"First vertex Y", "2"}, {"Last vertex X", "3"}, {"Last vertex Y", "4"}};
        for (const auto& [name, value] : fields) {
            const auto* field = dialog.findChild<QLineEdit*>(name);
            ASSERT_TRUE(field) << name;
            EXPECT_EQ(field->text(), value);
            EXPECT_EQ(field->accessibleName(), name);
        }
        dialog.reject();
    });
    Do(ShowProperties);
}

// What each dialog refuses, and what it makes of sound values.
TEST_F(Dialogs, EveryObjectDialogChecksAndApplies) {
    // One object and one field of its dialog: the wrong value must be refused with the given
    // words, then the right one must be taken.
    struct Case {
        const char* title;
        TopoDS_Shape shape;
        // Passed on to Add() together with the shape.
        bool hasEnds;
        // Counted from 0 as in Number(): field 2 of a segment is the X of its last vertex.
        int field;
        const char* wrong; // null: the dialog takes every number
        const char* refusal;
        const char* right;
        const char* line; // of the outline afterwards
    };
    // The wrong values lie close to a rule. Setting the segment's last X to 1 puts both ends on
    // (1, 2), and a major radius of 2 is less than the minor radius of 3. The point's -1e-9 is a
    // right value that must be shown without a minus sign.
    const Case cases[] = {
        {"Point Properties", MakeVertex({1, 2}, Face()), false, 0, "2,5", "Enter a number, such as 2.5.", "-1e-9",
         "Point (0.000000, 2.000000)"},
        {"Segment Properties", MakeSegmentEdge({1, 2}, {3, 2}, Face()), true, 2, "1",
         "First and last vertices must differ", "7", "Segment (1.000000, 2.000000), (7.000000, 2.000000)"},
        {"Line Properties", MakeLineEdge({1, 2}, gp_Dir2d(1, 0), Face()), false, 2, "0",
         "Incorrect direction definition", "-1",
         "Line Position: (1.000000, 2.000000), Direction: (-1.000000, 0.000000)"},
        {"Circle Properties", MakeCircleEdge({1, 2}, 3, 0, 2 * pi, Face()), false, 2, "-3", "Incorrect value", "4",
         "Circle [Center: (1.000000, 2.000000), Radius: 4.000000]"},
        {"Circular Arc Properties", MakeCircleEdge({1, 2}, 3, 0, 1, Face()), true, 2, "-3", "Incorrect value", "4",
         "Circular arc [Center: (1.000000, 2.000000), Radius: 4.000000 From: 0.000000, To: 1.000000]"},
        {"Ellipse Properties", MakeEllipseEdge({1, 2}, 5, 3, 0, 0, 2 * pi, Face()), false, 2, "2",
         "Minor axis must not be larger than major axis", "6",
         "Ellipse [Center: (1.000000, 2.000000), Major radius: 6.000000, Minor radius: 3.000000, X axis angle: "
         "0.000000]"},
        {"Elliptic Arc Properties", MakeEllipseEdge({1, 2}, 5, 3, 0, 0, pi / 2, Face()), true, 3, "-1",
         "Incorrect value", "4",
         "Elliptic arc [Center: (1.000000, 2.000000), Major radius: 5.000000, Minor radius: 4.000000, X axis angle: "
         "0.000000 From: 0.000000, To: 1.570796]"},
        {"Parabola Properties", MakeParabolaEdgeByFocus({1, 2}, {0, 2}, -3, 3, Face()), false, 2, "1",
         "Apex and focus must differ", "-1", "Parabola Focus: (1.000000, 2.000000), Apex: (-1.000000, 2.000000)"},
        {"Hyperbola Properties", MakeHyperbolaEdgeByFocus({4, 0}, {0, 0}, {2, 0}, -1, 1, Face()), false, 4, "0.99",
         "Incorrect value of eccentricity", "4",
         "Hyperbola Center: (0.000000, 0.000000), Focus: (4.000000, 0.000000), Eccentricity: 4.000000"},
        // Farther than numbers reach.
        {"Hyperbola Properties", MakeHyperbolaEdgeByFocus({4, 0}, {0, 0}, {2, 0}, -1, 1, Face()), false, 6, "1e5",
         "Incorrect value", "3",
         "Hyperbola Center: (0.000000, 0.000000), Focus: (4.000000, 0.000000), Eccentricity: 2.000000"},
        {"Parabola Properties", MakeParabolaEdgeByFocus({1, 2}, {0, 2}, -3, 3, Face()), false, 5, "1e300",
         "Incorrect value", "4", "Parabola Focus: (1.000000, 2.000000), Apex: (0.000000, 2.000000)"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.title);
        const TDF_Label object = Add(each.shape, each.hasEnds);
        // The dialog opens for the first object selected, so nothing may be left from the case
        // before.
        Sketch().ClearSelection();
        Sketch().SelectLabel(object);
        InDialog([&](QDialog& dialog) {
            EXPECT_EQ(dialog.windowTitle(), each.title);
            boxes->said.clear();
            Type(dialog, each.field, each.wrong);
            dialog.accept();
            // A refusal must leave the dialog open, with the field ready for the right value.
            EXPECT_TRUE(dialog.isVisible());
            EXPECT_EQ(boxes->said.join("; ").toStdString(), each.refusal);
            Type(dialog, each.field, each.right);
            dialog.accept();
        });
        ASSERT_TRUE(Do(ShowProperties));
        const QString text = Outline().GetText(LineOf(object));
        // Cuts off the object's name, up to the first ": ". Later ones, as in "Center: ", stay.
        EXPECT_EQ(text.mid(text.indexOf(": ") + 2).toStdString(), each.line);
        Do(desktop::EditUndo);
        // After the undo, the outline must still have one line for each object besides two others.
        EXPECT_EQ(Outline().GetLines().size(), 2u + CountObjects());
    }
}

TEST_F(Dialogs, OkWithNothingTypedChangesNothing) {
    const TDF_Label circle = Add(MakeCircleEdge({0, 0}, 3, 0, 2 * pi, Face()), false);
    // A third has no exact decimal form, so reading the field's text back would change the vertex.
    // OK must leave untouched fields alone.
    const TDF_Label side = Add(MakeSegmentEdge({0, 0}, {1.0 / 3, 7}, Face()));
    Do(IncrementalSolving);
    // The whole list is built before the first pass, so both constraints exist already while the
    // circle and the segment are tried.
    for (const TDF_Label& object :
         {circle, side, Part(side, 1), Constrain(TDataXtd_RADIUS, {circle}, 3), Constrain(verticalCode, {side})}) {
        Sketch().ClearSelection();
        Sketch().SelectLabel(object);
        // Cleared so that any change made by OK shows up; the count of undo steps catches one that
        // changes no value.
        Sketch().SetModified(false);
        const int undos = Sketch().GetData()->GetAvailableUndos();
        InDialog([](QDialog& dialog) { dialog.accept(); });
        ASSERT_TRUE(Do(ShowProperties));
        EXPECT_FALSE(Sketch().IsModified());
        EXPECT_EQ(Sketch().GetData()->GetAvailableUndos(), undos);
    }
}

// Walks one dialog through three refusals before it is accepted: no type chosen, a type that
// doesn't fit a circle and a point, and an object tied to itself.
TEST_F(Dialogs, ConstraintsAreAskedForAndChecked) {
    const TDF_Label a = Add(MakeCircleEdge({0, 0}, 3, 0, 2 * pi, Face()), false);
    const TDF_Label b = Add(MakeVertex({9, 0}, Face()));
    Sketch().SelectLabel(a);
    Sketch().SelectLabel(b);
    InDialog([&](QDialog& dialog) {
        dialog.accept();
        auto* type = dialog.findChild<QComboBox*>();
        type->setCurrentIndex(ConstraintTypeIndex(TDataXtd_EQUAL_RADIUS));
        dialog.accept();
        EXPECT_EQ(boxes->said, QStringList({"Constraint type is not choosed",
                                            "Incompatible constraint arguments.\nEqual radii takes\n- two circles"}));
        type->setCurrentIndex(ConstraintTypeIndex(TDataXtd_DISTANCE));
        // The centre is 9 away from the point and the radius is 3, which leaves 6.
        EXPECT_EQ(Number(dialog, 0).text(), "6") << "as it is";
        Type(dialog, 0, "4");
        type->setCurrentIndex(ConstraintTypeIndex(TDataXtd_COINCIDENT));
        // List 0 holds the type; lists 1 and 2 hold the two objects.
        auto* second = dialog.findChildren<QComboBox*>()[2];
        second->setCurrentText(Sketch().LabelPathText(a));
        dialog.accept();
        EXPECT_EQ(boxes->said.size(), 3) << "nothing is tied to itself";
        second->setCurrentText(Sketch().LabelPathText(b));
        // Back to the distance after a visit to another type: the 4 typed before must still be
        // there, as the check below shows.
        type->setCurrentIndex(ConstraintTypeIndex(TDataXtd_DISTANCE));
        dialog.accept();
    });
    Do(AddConstraintCommand);
    ASSERT_EQ(CountObjects(), 3u);
    EXPECT_EQ(GetLabelReal(Object(2)), 4);
    Do(CalculateCommand);
    // Still the three refusals from the dialog, so calculating brought up no box of its own.
    EXPECT_EQ(boxes->said.size(), 3) << boxes->said.join("\n").toStdString();
}

TEST_F(Dialogs, NoConstraintIsMadeTwice) {
    const TDF_Label a = Add(MakeVertex({0, 0}, Face())), b = Add(MakeVertex({3, 0}, Face()));
    const TDF_Label together = Constrain(TDataXtd_COINCIDENT, {a, b});
    const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {a, b}, 3);
    // Selected in the opposite order to that of the constraint, since the order of the two points
    // must not make it a new one.
    for (const TDF_Label& point : {b, a}) Sketch().SelectLabel(point);
    // Used twice: for a new constraint, and for turning the existing distance into a coincidence
    // that is there already.
    const auto askForCoincidence = [&](QDialog& dialog) {
        dialog.findChild<QComboBox*>()->setCurrentIndex(ConstraintTypeIndex(TDataXtd_COINCIDENT));
        dialog.accept();
        EXPECT_EQ(boxes->said, QStringList("These objects have this constraint already"));
        boxes->said.clear();
        dialog.reject();
    };
    InDialog(askForCoincidence);
    Do(AddConstraintCommand);
    // Two points and two constraints, so the refused one was not added.
    EXPECT_EQ(CountObjects(), 4u);

    Sketch().ClearSelection();
    Sketch().SelectLabel(distance);
    InDialog(askForCoincidence);
    Do(ShowProperties);

    // Made without the dialog, so two distances tie the same points. OK on an existing constraint
    // must not be refused because of its twin.
    Constrain(TDataXtd_DISTANCE, {a, b}, 4); // as in older sketches
    for (const TDF_Label& constraint : {together, distance}) {
        Sketch().ClearSelection();
        Sketch().SelectLabel(constraint);
        InDialog([](QDialog& dialog) {
            dialog.accept();
            EXPECT_FALSE(dialog.isVisible()) << "it may stay what it is";
            // Closes the dialog if the check above failed; otherwise exec() would never return.
            if (dialog.isVisible()) dialog.reject();
        });
        Do(ShowProperties);
    }
    EXPECT_TRUE(boxes->said.isEmpty()) << boxes->said.join("\n").toStdString();
}

TEST_F(Dialogs, ASegmentIsDimensionedAsAWhole) {
    const TDF_Label segment = Add(MakeSegmentEdge({0, 0}, {3, 4}, Face()));
    Sketch().SelectLabel(segment);
    InDialog([&](QDialog& dialog) {
        auto* type = dialog.findChild<QComboBox*>();
        // Leaves the distance and comes back to it, which must find both ends of the segment
        // again.
        for (const int code : {int(TDataXtd_DISTANCE), int(horizontalCode), int(TDataXtd_DISTANCE)})
            type->setCurrentIndex(ConstraintTypeIndex(code));
        // From (0, 0) to (3, 4) it is 5.
        EXPECT_EQ(Number(dialog, 0).text(), "5");
        dialog.accept();
    });
    Do(AddConstraintCommand);
    ASSERT_EQ(CountObjects(), 2u);
    // The constraint must tie the segment's own end vertices, not copies at the same place.
    // IsSame() compares the underlying shape and its location.
    for (const int end : {0, 1})
        EXPECT_TRUE(GetLabelShape(Part(Object(1), end)).IsSame(GetLabelShape(Part(segment, end))));
}

TEST_F(Dialogs, TheKindOfAConstraintCanBeTyped) {
    InDialog([&](QDialog& dialog) {
        auto* type = dialog.findChild<QComboBox*>();
        type->setFocus();
        // The space inside "equal r" belongs to the search and must not open the list.
        QTest::keyClicks(type, "equal r");
        EXPECT_EQ(type->currentText(), "Equal radii");
        EXPECT_FALSE(QApplication::activePopupWidget());
        // Qt forgets the letters typed so far after this interval. Only then does a space count as
        // a key of its own.
        QTest::qWait(QApplication::keyboardInputInterval() + 50);
        QTest::keyClick(type, Qt::Key_Space);
        EXPECT_TRUE(QApplication::activePopupWidget()) << "alone, it opens the list";
        type->hidePopup();
        dialog.reject();
    });
    Do(AddConstraintCommand);
}

TEST_F(Dialogs, ADimensionIsTypedOver) {
    const TDF_Label segment = Add(MakeSegmentEdge({0, 0}, {10, 0}, Face()));
    const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 10);
    Sketch().SelectLabel(distance);
    InDialog([](QDialog& dialog) {
        // No click and no selecting: the dialog must open with the value focused and selected, so
        // that the keys replace the 10.
        QTest::keyClicks(dialog.focusWidget(), "12.5");
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    });
    Do(ShowProperties);
    EXPECT_EQ(GetLabelReal(distance), 12.5);
    // The outline prints six decimals, while the drawing below shows the short form.
    EXPECT_EQ(Outline().GetText(LineOf(distance)), "Constraint: Distance, Value: 12.500000");
    EXPECT_EQ(View().GetContext().FindLabel(distance)->GetBox().text->text, "12.5");
}

TEST_F(Dialogs, ADimensionThatIsTypedOverKeepsItsSide) {
    const TDF_Label line = Add(MakeLineEdge({0, 0}, gp_Dir2d(1, 0), Face())), point = Add(MakeVertex({5, -7}, Face()));
    // The sign tells on which side of the line the point lies. A number typed over the old one has
    // none, and the old sign must then be kept.
    const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {point, line}, -7);
    Sketch().SelectLabel(distance);
    const auto type = [&](const char* text, int tabs) {
        InDialog([=](QDialog& dialog) {
            // Goes back and forth by the same number of fields, to see that a return to the value
            // selects it again.
            for (int i = 0; i < tabs; ++i) QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab, Qt::ShiftModifier);
            for (int i = 0; i < tabs; ++i) QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
            QTest::keyClicks(dialog.focusWidget(), text);
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        Do(ShowProperties);
        return GetLabelReal(distance);
    };
    EXPECT_EQ(type("12", 0), -12);
    // Starts from the -12 left by the call before.
    EXPECT_EQ(type("3", 1), -3);
    InDialog([](QDialog& dialog) {
        // Home drops the selection, so Delete takes just the minus sign from "-3". Editing the
        // text this way does change the side.
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Home);
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Delete);
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    });
    Do(ShowProperties);
    EXPECT_EQ(GetLabelReal(distance), 3) << "the other side";
}

TEST_F(Dialogs, ADimensionTakesOnlyWhatASketchCanHave) {
    const TDF_Label circle = Add(MakeCircleEdge({0, 0}, 3, 0, 2 * pi, Face()), false),
                    point = Add(MakeVertex({9, 0}, Face())), other = Add(MakeVertex({9, 5}, Face()));
    // The limits depend on the kind. A radius must be above 0; two points may be 0 apart but not
    // -5; a circle and a point may have -2. Values as large as 1e13 are refused for the radius,
    // and -1e13 for the circle and the point.
    for (const auto& [dimension, wrong, right] :
         {std::tuple(Constrain(TDataXtd_RADIUS, {circle}, 3), std::vector{"-3", "0", "1e13"}, 4.0),
          std::tuple(Constrain(TDataXtd_DISTANCE, {point, other}, 5), std::vector{"-5"}, 0.0),
          std::tuple(Constrain(TDataXtd_DISTANCE, {circle, point}, 6), std::vector{"1e300", "-1e13"}, -2.0)}) {
        Sketch().ClearSelection();
        Sketch().SelectLabel(dimension);
        boxes->said.clear();
        InDialog([&](QDialog& dialog) {
            for (const char* value : wrong) {
                Type(dialog, 0, value);
                dialog.accept();
                // Must stop here if no box came, since takeFirst() needs an entry. Taking it
                // leaves the list empty for the next value.
                ASSERT_EQ(boxes->said.size(), 1) << value;
                EXPECT_TRUE(boxes->said.takeFirst().startsWith("Incorrect value")) << value;
            }
            Type(dialog, 0, std::to_string(right).c_str());
            dialog.accept();
        });
        Do(ShowProperties);
        EXPECT_EQ(GetLabelReal(dimension), right);
    }
}

TEST_F(Dialogs, ADimensionKeepsItsValueWithOtherObjects) {
    const TDF_Label a = Add(MakeVertex({0, 0}, Face())), b = Add(MakeVertex({3, 0}, Face()));
    const TDF_Label c = Add(MakeVertex({7, 0}, Face()));
    // The sum is 0.30000000000000004, while the field shows "0.3". The exact comparison at the end
    // fails if the value is read back from the text.
    const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {a, b}, 0.1 + 0.2);
    Sketch().SelectLabel(distance);
    InDialog([&](QDialog& dialog) {
        const QList<QComboBox*> lists = dialog.findChildren<QComboBox*>();
        // Changes the second object only. The value stays, although the points are now 7 apart.
        lists[2]->setCurrentText(Sketch().LabelPathText(c));
        EXPECT_EQ(Number(dialog, 0).text(), "0.3");
        lists[0]->setCurrentIndex(ConstraintTypeIndex(horizontalDistanceCode));
        EXPECT_EQ(Number(dialog, 0).text(), "7") << "of another kind, it is what the sketch has";
        // Coming back to the first kind must bring back the stored value, not the 7 measured in
        // between.
        lists[0]->setCurrentIndex(ConstraintTypeIndex(TDataXtd_DISTANCE));
        dialog.accept();
    });
    Do(ShowProperties);
    EXPECT_EQ(GetLabelReal(distance), 0.1 + 0.2);
    EXPECT_TRUE(GetLabelShape(Part(distance, 1)).IsSame(GetLabelShape(c)));
}

TEST_F(Dialogs, RigidSetsAndShakingAreAskedFor) {
    const TDF_Label a = Add(MakeVertex({0, 0}, Face())), b = Add(MakeVertex({10, 0}, Face()));
    Sketch().SelectLabel(a);
    // No InDialog() before this: without any set AskForRigidSet() opens no dialog.
    Do(AddToRigidSetCommand); // the first set needs no question
    ASSERT_EQ(CountObjects(), 3u);
    EXPECT_EQ(View().GetContext().FindLabel(a)->GetBox().color, FirstSetColor);
    Sketch().ClearSelection();
    Sketch().SelectLabel(b);
    InDialog([](QDialog& dialog) {
        auto* list = dialog.findChild<QListWidget*>();
        // The offer of a new set and the one set there is. Row 1 therefore means the first set.
        EXPECT_EQ(list->count(), 2);
        EXPECT_EQ(list->item(1)->text(), "Rigid set 1");
        list->setCurrentRow(1);
        dialog.accept();
    });
    Do(AddToRigidSetCommand);
    // Both points are now in the same set, and no second set was made.
    EXPECT_EQ(CollectChildLabels(Object(2)).size(), 2u);
    EXPECT_EQ(View().GetContext().FindLabel(b)->GetBox().color, FirstSetColor);

    InDialog([&](QDialog& dialog) {
        // The first field must have the focus with its text selected, or the 3 would be added to
        // the 1.
        QTest::keyClicks(dialog.focusWidget(), "3");
        EXPECT_EQ(Number(dialog, 0).text(), "3") << "in place of the 1 before";
        // Field 2 is the scale, the only one of the three that CDPKTestShakeDlg checks itself.
        Type(dialog, 2, "0");
        dialog.accept();
        EXPECT_EQ(boxes->said, QStringList("Incorrect value"));
        Type(dialog, 2, "1");
        dialog.accept();
    });
    Do(ShakeCommand);
    // How far the points move is random, but with a scale of 1 a rigid set keeps its inner
    // distances, here 10.
    EXPECT_NEAR(At(a).Distance(At(b)), 10, 1e-9);
    // The second point is still the one selected, so it leaves the set and loses the set's colour.
    Do(RemoveFromRigidSetCommand);
    EXPECT_EQ(View().GetContext().FindLabel(b)->GetBox().color, White);

    boxes->said.clear();
    Do(desktop::AppAbout);
    EXPECT_TRUE(boxes->said.join("").contains("DPK Version 1.1, build 270"));
}

TEST_F(Dialogs, TheGridFollowsWhatIsTyped) {
    Do(RectangularGridLines);
    Do(EditGridValues);
    QDialog* dialog = nullptr;
    // This dialog doesn't hold up the command, so it is looked for among the view's children while
    // it stays open.
    for (QDialog* each : View().findChildren<QDialog*>())
        if (each->isVisible()) dialog = each;
    ASSERT_TRUE(dialog);
    QTest::keyClicks(dialog->focusWidget(), "12");
    // The grid follows each key, without any OK.
    EXPECT_EQ(View().GetGrid().rectangular.x, 12) << "the first value is typed over";
    Type(*dialog, 2, "2.5");
    EXPECT_EQ(View().GetGrid().rectangular.xStep, 2.5);
    for (const char* incomplete : {"", "-", "0", "1e"}) {
        // Typing an empty text would change nothing, so a "2" is typed and then taken away with
        // Backspace.
        Type(*dialog, 2, *incomplete ? incomplete : "2");
        if (!*incomplete) QTest::keyClick(&Number(*dialog, 2), Qt::Key_Backspace);
        // On the way to a number the field may be empty or hold "-", "0" or "1e". None of these
        // may reach the grid as a step of zero or less.
        EXPECT_GT(View().GetGrid().rectangular.xStep, 0);
    }
    EXPECT_TRUE(boxes->said.empty());
    dialog->reject();
    // Cancel must bring back the step from before the dialog, although 2.5 was already in use.
    EXPECT_EQ(View().GetGrid().rectangular.xStep, 1);
    Do(EraseGrid);
    // Without a grid there are no values to edit.
    EXPECT_FALSE(App().Query(EditGridValues).enabled);
}

// The keys are in a window of the sketch that goes: tool bars still ask it once.
TEST_F(Dialogs, ASketchClosesWithItsGridDialogOpen) {
    Do(RectangularGridLines);
    Do(EditGridValues);
    // Puts the keyboard focus into the dialog, so that the window with the focus is among those
    // destroyed by closing the sketch.
    for (QDialog* each : View().findChildren<QDialog*>()) {
        each->activateWindow();
        each->setFocus();
    }
    Settle();
    Do(desktop::FileClose);
    // Handles no events while it waits, so whatever falls due in this time is left for Settle(),
    // after the sketch has gone.
    QTest::qSleep(50);
    Settle();
    EXPECT_TRUE(Main().GetFrames().empty());
}

} // namespace
