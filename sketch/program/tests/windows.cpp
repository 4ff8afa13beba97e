// Outline, dialogs, bars and keys.

#include "desktop/Dialog.h"
#include "desktop/DockBar.h"
#include "sketch/app/commands.h"
#include "sketch/program/CDPKTestConstrDlgBar.h"
#include "sketch/program/icons.h"
#include "sketch/program/measured_values.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <QComboBox>
#include <QListWidget>
#include <QMenuBar>
#include <QMouseEvent>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollBar>
#include <QToolBar>
#include <QToolButton>
#include <QToolTip>

namespace {

class Windows : public ProgramTest {
protected:
    static const TopoDS_Face& Face() { return Sketch().GetSketchFace(); }
    static int LineOf(const TDF_Label& label) {
        const auto& lines = Outline().GetLines();
        const auto found = std::find_if(lines.begin(), lines.end(),
                                        [&](const OutlineList::Line& line) { return line.label == label; });
        return found == lines.end() ? -1 : static_cast<int>(found - lines.begin());
    }
    static void ClickLine(int line, Qt::KeyboardModifiers modifiers = {}) {
        const QRect place = Outline().GetLineRect(line);
        QTest::mouseClick(Outline().viewport(), Qt::LeftButton, modifiers,
                          QPoint(place.width() / 2, place.center().y()));
    }
    static QLineEdit& Number(const QDialog& dialog, int field) {
        for (QLineEdit* edit : dialog.findChildren<QLineEdit*>())
            if (dynamic_cast<desktop::NumberField*>(edit) && field-- == 0) return *edit;
        throw std::logic_error("no such field");
    }
    static void Type(const QDialog& dialog, int field, const char* text) {
        Number(dialog, field).selectAll();
        QTest::keyClicks(&Number(dialog, field), QString::fromLatin1(text));
    }
};

TEST_F(Windows, TheOutlineAndTheViewSelectTogether) {
    const TDF_Label segment = Add(MakeSegmentEdge({0, 0}, {10, 0}, Face()));
    const TDF_Label point = Add(MakeVertex({0, 10}, Face()));
    EXPECT_EQ(Outline().GetText(LineOf(segment)), "Shape1: Segment (0.000000, 0.000000), (10.000000, 0.000000)");
    ClickLine(LineOf(segment));
    EXPECT_TRUE(IsLit(segment));
    EXPECT_EQ(Sketch().GetSelection().size(), 1u);
    ClickLine(LineOf(point), Qt::ControlModifier);
    EXPECT_TRUE(IsLit(segment) && IsLit(point));

    // Its line is below a closed branch.
    const TDF_Label end = Part(segment, 1);
    Click(10, 0);
    EXPECT_TRUE(IsLit(end));
    EXPECT_EQ(LineOf(end), -1);
    QTest::mouseClick(Outline().viewport(), Qt::LeftButton, {}, Outline().GetBoxRect(LineOf(segment)).center());
    ASSERT_GE(LineOf(end), 0);
    EXPECT_TRUE(Sketch().IsLabelSelected(end));
    const QImage picture = Outline().viewport()->grab().toImage();
    const QRect line = Outline().GetLineRect(LineOf(end));
    EXPECT_EQ(picture.pixelColor(8, line.center().y()), Outline().palette().highlight().color());
}

TEST_F(Windows, TheOutlineShowsWhatIsSelectedInTheView) {
    std::vector<TDF_Label> points;
    for (int i = 0; i < 100; ++i) points.push_back(Add(MakeVertex({0.5 * (i % 20), 2.0 * (i / 20)}, Face())));
    Settle();
    Click(9, 8);
    ASSERT_TRUE(Sketch().IsLabelSelected(points[98]));
    Settle();
    EXPECT_TRUE(Outline().viewport()->rect().contains(Outline().GetLineRect(LineOf(points[98]))));
    QTest::keyClick(&Outline(), Qt::Key_Up);
    EXPECT_TRUE(Sketch().IsLabelSelected(points[97])) << "the keys go on from there";
}

TEST_F(Windows, KeysWalkTheOutline) {
    const TDF_Label segment = Add(MakeSegmentEdge({0, 0}, {10, 0}, Face()));
    ClickLine(LineOf(segment));
    Outline().setFocus();
    QTest::keyClick(&Outline(), Qt::Key_Right);
    EXPECT_EQ(LineOf(Part(segment, 0)), LineOf(segment) + 1);
    QTest::keyClick(&Outline(), Qt::Key_Right);
    EXPECT_TRUE(Sketch().IsLabelSelected(Part(segment, 0)));
    QTest::keyClick(&Outline(), Qt::Key_Left);
    EXPECT_TRUE(Sketch().IsLabelSelected(segment));
    QTest::keyClick(&Outline(), Qt::Key_Minus, Qt::KeypadModifier);
    EXPECT_EQ(LineOf(Part(segment, 0)), -1);
    QTest::keyClick(&Outline(), Qt::Key_Plus, Qt::KeypadModifier);
    EXPECT_GE(LineOf(Part(segment, 0)), 0);
    QTest::keyClick(&Outline(), Qt::Key_Delete);
    EXPECT_EQ(CountObjects(), 0u);
    EXPECT_EQ(Outline().GetLines().size(), 2u);
    QTest::keyClick(&Outline(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_GE(LineOf(segment), 0);
    EXPECT_GE(LineOf(Part(segment, 0)), 0) << "what was open is open again";
    ClickLine(LineOf(segment));
    QString opened;
    InDialog([&](QDialog& dialog) {
        opened = dialog.windowTitle();
        dialog.reject();
    });
    QTest::keyClick(&Outline(), Qt::Key_Return);
    EXPECT_EQ(opened, "Segment Properties");
}

TEST_F(Windows, TheOutlineScrollsAsFarAsItsLinesGo) {
    std::vector<TDF_Label> ellipses;
    for (int i = 0; i < 60; ++i)
        ellipses.push_back(Add(MakeEllipseArcEdge({0, 0}, 5 + i, 3, 0, 0, 2 * pi, Face()), false));
    const auto scrolls = [](bool on) {
        return [on] {
            return (Outline().horizontalScrollBar()->maximum() > 0) == on &&
                   (Outline().verticalScrollBar()->maximum() > 0) == on;
        };
    };
    EXPECT_TRUE(QTest::qWaitFor(scrolls(true)));
    for (const TDF_Label& ellipse : ellipses) Sketch().SelectLabel(ellipse);
    Do(DeleteSelected);
    EXPECT_TRUE(QTest::qWaitFor(scrolls(false)));
}

TEST_F(Windows, TheOutlineMarksWhatIsInConflict) {
    const TDF_Label a = Add(MakeVertex({0, 0}, Face())), b = Add(MakeVertex({3, 0}, Face()));
    const TDF_Label holds = Constrain(TDataXtd_DISTANCE, {a, b}, 3), other = Constrain(TDataXtd_DISTANCE, {a, b}, 5);
    const auto kind = [](const TDF_Label& constraint) { return DescribeLine(Sketch(), constraint).kind; };
    EXPECT_EQ(kind(other), OutlineKind::Constraint);
    Do(CalculateCommand);
    EXPECT_EQ(kind(other), OutlineKind::FaultyConstraint);
    const auto askWhy = [](QWidget& widget, const QPoint& place) {
        QHelpEvent event(QEvent::ToolTip, place, widget.mapToGlobal(place));
        QCoreApplication::sendEvent(&widget, &event);
        const QString answer = QToolTip::text();
        QToolTip::hideText();
        return answer;
    };
    const QString reason = "Shape1: Point\nShape2: Point\nSurplus, or in conflict with others";
    EXPECT_EQ(askWhy(*Outline().viewport(), Outline().GetLineRect(LineOf(other)).center()), reason);
    Move(1.5, 1.35); // both dimension lines
    EXPECT_TRUE(askWhy(View(), Pixel(1.5, 1.35).toPoint()).endsWith('\n' + reason));
    Sketch().SelectLabel(other);
    Do(DeleteSelected);
    Do(CalculateCommand);
    EXPECT_EQ(kind(holds), OutlineKind::Constraint);
}

// Its accent would be lost on the colour of the selection.
TEST_F(Windows, TipsTellLengthsAndDegrees) {
    const TDF_Label a = Add(MakeSegmentEdge({0, 0}, {3, 4}, Face())), b = Add(MakeSegmentEdge({0, 0}, {5, 0}, Face()));
    Sketch().SelectLabel(a);
    Sketch().AddSelectionToRigidSet({});
    for (const TDF_Label& shown : {a, Part(Object(2), 0)})
        EXPECT_EQ(DescribeWhole(Sketch(), shown).mid(1), QStringList("Length: 5")) << "also as a member of a set";
    const TDF_Label angle = Constrain(TDataXtd_ANGLE, {a, b}, pi / 6);
    EXPECT_EQ(DescribeWhole(Sketch(), angle).mid(1), QStringList({"30°", "Shape1: Segment", "Shape2: Segment"}));
}

TEST_F(Windows, IconsOfSelectedLinesAreComplete) {
    const QImage icon = KindIcon(OutlineKind::Segment).pixmap(QSize(18, 18), QIcon::Selected).toImage();
    const QColor dot = icon.pixelColor(4, 14), line = icon.pixelColor(8, 9);
    EXPECT_EQ(dot.alpha(), 255) << "the dot at its end";
    EXPECT_GT(dot.lightness(), App().palette().color(QPalette::Highlight).lightness() + 30);
    EXPECT_GT(line.lightness(), dot.lightness() + 30);
}

// Disabled items have none.
TEST_F(Windows, EveryLetterMeansOneItemOfItsMenu) {
    Do(CreateSpline);
    for (const double x : {0, 5, 10}) Click(x, x * (10 - x));
    Do(CreateSpline);
    Sketch().SelectLabel(Object(0));
    for (int i = 0; i < 10; ++i) App().GetProfile().AddRecentFile(QString::number(i));
    const auto check = [](const auto& self, const QList<QAction*>& actions) -> void {
        QStringList letters;
        for (const QAction* action : actions) {
            if (QMenu* menu = action->menu()) {
                emit menu->aboutToShow();
                self(self, menu->actions());
            }
            const QKeySequence letter = QKeySequence::mnemonic(action->text());
            if (letter.isEmpty()) continue;
            EXPECT_FALSE(letters.contains(letter.toString())) << action->text().toStdString();
            letters << letter.toString();
        }
    };
    check(check, Main().menuBar()->actions());
}

TEST_F(Windows, KeysOfTheOutlineMeanWhatIsSelectedInTheSketch) {
    const TDF_Label a = Add(MakeSegmentEdge({0, 0}, {10, 0}, Face())),
                    b = Add(MakeSegmentEdge({0, 9}, {10, 9}, Face()));
    ClickLine(LineOf(a));
    Click(5, 9);
    Outline().setFocus();
    QTest::keyClick(&Outline(), Qt::Key_Right);
    EXPECT_GE(LineOf(Part(b, 0)), 0);
    EXPECT_EQ(LineOf(Part(a, 0)), -1);
    Click(5, 0, Qt::ShiftModifier);
    Outline().setFocus();
    EXPECT_FALSE(App().Query(ExpandOrGoDown).enabled) << "which of both?";
}

// Screen readers and tests find them by it.
TEST_F(Windows, FieldsOfPointsHaveTheirNames) {
    const TDF_Label segment = Add(MakeSegmentEdge({1, 2}, {3, 4}, Face()));
    Sketch().SelectLabel(segment);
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

TEST_F(Windows, ADimensionIsTypedOver) {
    const TDF_Label segment = Add(MakeSegmentEdge({0, 0}, {10, 0}, Face()));
    const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 10);
    Sketch().SelectLabel(distance);
    InDialog([](QDialog& dialog) {
        QTest::keyClicks(dialog.focusWidget(), "12.5");
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    });
    Do(ShowProperties);
    EXPECT_EQ(GetLabelReal(distance), 12.5);
    EXPECT_EQ(Outline().GetText(LineOf(distance)), "Constraint: Distance, Value: 12.500000");
    EXPECT_EQ(View().GetContext().FindLabel(distance)->GetBox().text->text, "12.5");
}

TEST_F(Windows, ADimensionThatIsTypedOverKeepsItsSide) {
    const TDF_Label line = Add(MakeLineEdge({0, 0}, gp_Dir2d(1, 0), Face())), point = Add(MakeVertex({5, -7}, Face()));
    const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {point, line}, -7);
    Sketch().SelectLabel(distance);
    const auto type = [&](const char* text, int tabs) {
        InDialog([=](QDialog& dialog) {
            for (int i = 0; i < tabs; ++i) QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab, Qt::ShiftModifier);
            for (int i = 0; i < tabs; ++i) QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
            QTest::keyClicks(dialog.focusWidget(), text);
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        Do(ShowProperties);
        return GetLabelReal(distance);
    };
    EXPECT_EQ(type("12", 0), -12);
    EXPECT_EQ(type("3", 1), -3);
    InDialog([](QDialog& dialog) {
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Home);
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Delete);
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    });
    Do(ShowProperties);
    EXPECT_EQ(GetLabelReal(distance), 3) << "the other side";
}

// What each dialog refuses, and what it makes of sound values.
TEST_F(Windows, EveryObjectDialogChecksAndApplies) {
    struct Case {
        const char* title;
        TopoDS_Shape shape;
        bool hasEnds;
        int field;
        const char* wrong; // null: the dialog takes every number
        const char* refusal;
        const char* right;
        const char* line; // of the outline afterwards
    };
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
        Sketch().ClearSelection();
        Sketch().SelectLabel(object);
        InDialog([&](QDialog& dialog) {
            EXPECT_EQ(dialog.windowTitle(), each.title);
            boxes->said.clear();
            Type(dialog, each.field, each.wrong);
            dialog.accept();
            EXPECT_TRUE(dialog.isVisible());
            EXPECT_EQ(boxes->said.join("; ").toStdString(), each.refusal);
            Type(dialog, each.field, each.right);
            dialog.accept();
        });
        ASSERT_TRUE(Do(ShowProperties));
        const QString text = Outline().GetText(LineOf(object));
        EXPECT_EQ(text.mid(text.indexOf(": ") + 2).toStdString(), each.line);
        Do(desktop::EditUndo);
        EXPECT_EQ(Outline().GetLines().size(), 2u + CountObjects());
    }
}

TEST_F(Windows, ConstraintsAreAskedForAndChecked) {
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
        EXPECT_EQ(Number(dialog, 0).text(), "6") << "as it is";
        Type(dialog, 0, "4");
        type->setCurrentIndex(ConstraintTypeIndex(TDataXtd_COINCIDENT));
        auto* second = dialog.findChildren<QComboBox*>()[2];
        second->setCurrentText(Sketch().LabelPathText(a));
        dialog.accept();
        EXPECT_EQ(boxes->said.size(), 3) << "nothing is tied to itself";
        second->setCurrentText(Sketch().LabelPathText(b));
        type->setCurrentIndex(ConstraintTypeIndex(TDataXtd_DISTANCE));
        dialog.accept();
    });
    Do(AddConstraintCommand);
    ASSERT_EQ(CountObjects(), 3u);
    EXPECT_EQ(GetLabelReal(Object(2)), 4);
    Do(CalculateCommand);
    EXPECT_EQ(boxes->said.size(), 3) << boxes->said.join("\n").toStdString();
}

TEST_F(Windows, ASegmentIsDimensionedAsAWhole) {
    const TDF_Label segment = Add(MakeSegmentEdge({0, 0}, {3, 4}, Face()));
    Sketch().SelectLabel(segment);
    InDialog([&](QDialog& dialog) {
        auto* type = dialog.findChild<QComboBox*>();
        for (const int code : {int(TDataXtd_DISTANCE), int(horizontalCode), int(TDataXtd_DISTANCE)})
            type->setCurrentIndex(ConstraintTypeIndex(code));
        EXPECT_EQ(Number(dialog, 0).text(), "5");
        dialog.accept();
    });
    Do(AddConstraintCommand);
    ASSERT_EQ(CountObjects(), 2u);
    for (const int end : {0, 1})
        EXPECT_TRUE(GetLabelShape(Part(Object(1), end)).IsSame(GetLabelShape(Part(segment, end))));
}

TEST_F(Windows, TheKindOfAConstraintCanBeTyped) {
    InDialog([&](QDialog& dialog) {
        auto* type = dialog.findChild<QComboBox*>();
        type->setFocus();
        QTest::keyClicks(type, "equal r");
        EXPECT_EQ(type->currentText(), "Equal radii");
        EXPECT_FALSE(QApplication::activePopupWidget());
        QTest::qWait(QApplication::keyboardInputInterval() + 50);
        QTest::keyClick(type, Qt::Key_Space);
        EXPECT_TRUE(QApplication::activePopupWidget()) << "alone, it opens the list";
        type->hidePopup();
        dialog.reject();
    });
    Do(AddConstraintCommand);
}

TEST_F(Windows, ADimensionTakesOnlyWhatASketchCanHave) {
    const TDF_Label circle = Add(MakeCircleEdge({0, 0}, 3, 0, 2 * pi, Face()), false),
                    point = Add(MakeVertex({9, 0}, Face())), other = Add(MakeVertex({9, 5}, Face()));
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
                EXPECT_EQ(boxes->said, QStringList("Incorrect value")) << value;
                boxes->said.clear();
            }
            Type(dialog, 0, std::to_string(right).c_str());
            dialog.accept();
        });
        Do(ShowProperties);
        EXPECT_EQ(GetLabelReal(dimension), right);
    }
}

TEST_F(Windows, OkWithNothingTypedChangesNothing) {
    const TDF_Label circle = Add(MakeCircleEdge({0, 0}, 3, 0, 2 * pi, Face()), false);
    const TDF_Label side = Add(MakeSegmentEdge({0, 0}, {1.0 / 3, 7}, Face()));
    Do(IncrementalSolving);
    for (const TDF_Label& object :
         {circle, side, Part(side, 1), Constrain(TDataXtd_RADIUS, {circle}, 3), Constrain(verticalCode, {side})}) {
        Sketch().ClearSelection();
        Sketch().SelectLabel(object);
        Sketch().SetModified(false);
        const int undos = Sketch().GetData()->GetAvailableUndos();
        InDialog([](QDialog& dialog) { dialog.accept(); });
        ASSERT_TRUE(Do(ShowProperties));
        EXPECT_FALSE(Sketch().IsModified());
        EXPECT_EQ(Sketch().GetData()->GetAvailableUndos(), undos);
    }
}

TEST_F(Windows, ADimensionKeepsItsValueWithOtherObjects) {
    const TDF_Label a = Add(MakeVertex({0, 0}, Face())), b = Add(MakeVertex({3, 0}, Face()));
    const TDF_Label c = Add(MakeVertex({7, 0}, Face()));
    const TDF_Label distance = Constrain(TDataXtd_DISTANCE, {a, b}, 0.1 + 0.2);
    Sketch().SelectLabel(distance);
    InDialog([&](QDialog& dialog) {
        const QList<QComboBox*> lists = dialog.findChildren<QComboBox*>();
        lists[2]->setCurrentText(Sketch().LabelPathText(c));
        EXPECT_EQ(Number(dialog, 0).text(), "0.3");
        lists[0]->setCurrentIndex(ConstraintTypeIndex(horizontalDistanceCode));
        EXPECT_EQ(Number(dialog, 0).text(), "7") << "of another kind, it is what the sketch has";
        lists[0]->setCurrentIndex(ConstraintTypeIndex(TDataXtd_DISTANCE));
        dialog.accept();
    });
    Do(ShowProperties);
    EXPECT_EQ(GetLabelReal(distance), 0.1 + 0.2);
    EXPECT_TRUE(GetLabelShape(Part(distance, 1)).IsSame(GetLabelShape(c)));
}

TEST_F(Windows, QuickConstraintsHoldTheSketchAsItIs) {
    Add(MakeVertex({1, 2}, Face()));
    Add(MakeVertex({5, 9}, Face()));
    Do(ShowQuickConstraints);
    CDPKTestConstrDlgBar& bar = *Main().GetQuickConstraints();
    const auto radio = [&](const char* text) {
        for (QRadioButton* button : bar.findChildren<QRadioButton*>())
            if (button->text().remove('&') == text) return button;
        throw std::logic_error(text);
    };
    auto* list = bar.findChild<QListWidget*>();
    auto* create = bar.findChild<QPushButton*>();
    Click(1, 2);
    Click(5, 9, Qt::ShiftModifier);
    bar.Refresh();
    EXPECT_EQ(list->count(), 2);
    Sketch().EditVertex(Object(0), {1, 2}, "Hole");
    EXPECT_TRUE(QTest::qWaitFor([&] { return list->item(0)->text() == "Hole: Point"; }));
    EXPECT_TRUE(radio("Distance")->isEnabled());
    EXPECT_FALSE(radio("Radius")->isEnabled());
    EXPECT_FALSE(create->isEnabled());
    radio("Horizontal distance")->click();
    create->setFocus();
    create->click();
    EXPECT_EQ(GetLabelReal(Object(2)), 4);
    EXPECT_TRUE(View().hasFocus()) << "the next keys are meant for the sketch";
    QTest::mouseClick(create, Qt::LeftButton);
    QTest::mouseDClick(create, Qt::LeftButton);
    QTest::mouseRelease(create, Qt::LeftButton);
    EXPECT_EQ(CountObjects(), 4u) << "a double click means one";
    Do(desktop::EditUndo);
    Click(1, 2);
    bar.Refresh();
    EXPECT_FALSE(radio("Horizontal distance")->isChecked() || create->isEnabled());
    Click(5, 9, Qt::ShiftModifier);
    bar.Refresh();
    EXPECT_TRUE(radio("Horizontal distance")->isChecked()) << "the next pair of many";

    // The other way round, the distance is negative.
    list->setCurrentRow(1);
    list->setFocus();
    bar.findChildren<QToolButton*>().front()->click();
    create->click();
    EXPECT_EQ(GetLabelReal(Object(3)), -4);

    // Keys in the list don't reach the sketch.
    list->setFocus();
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_EQ(CountObjects(), 4u);
    EXPECT_TRUE(App().Query(CreateSegment).enabled) << "the tool bars go on working from there";
    QTest::keyClick(list, Qt::Key_Escape);
    EXPECT_FALSE(bar.isAncestorOf(QApplication::focusWidget()));
    EXPECT_EQ(Sketch().GetSelection().size(), 2u) << "Escape only leaves the bar";

    Do(desktop::FileNew);
    Settle();
    EXPECT_TRUE(list->isEnabled());
    EXPECT_EQ(list->count(), 0);
    Frame().close();
    Settle();
    EXPECT_EQ(list->count(), 2) << "the other sketch is in front again";
}

TEST_F(Windows, ASketchThatOpensAloneGetsAllTheRoom) {
    Frame().close();
    Settle();
    ASSERT_TRUE(Main().GetFrames().empty());
    Do(desktop::FileNew);
    EXPECT_TRUE(Frame().isMaximized());
}

TEST_F(Windows, ParallelsAreMeasuredHoweverExactTheyAre) {
    for (const double slant : {0.0, 1e-12, 1e-9}) {
        const std::vector<TopoDS_Shape> sides{MakeSegmentEdge({0, 0}, {slant, 10}, Face()),
                                              MakeSegmentEdge({-7, 0}, {-7, 10}, Face())};
        EXPECT_NEAR(MeasureValue(*FindConstraintType(TDataXtd_DISTANCE), sides, Sketch()), 7, 1e-6);
    }
    const auto distance = [&](const TopoDS_Shape& a, const TopoDS_Shape& b) {
        return MeasureValue(*FindConstraintType(TDataXtd_DISTANCE), {a, b}, Sketch());
    };
    const TopoDS_Shape side = MakeSegmentEdge({0, 0}, {0, 10}, Face()),
                       drawn = MakeSegmentEdge({-7, 0}, {-8, 10}, Face());
    EXPECT_NEAR(distance(side, drawn), 7.5, 1e-9) << "drawn by hand";
    EXPECT_NEAR(std::abs(distance(drawn, side)), 7.5, 0.1);
    EXPECT_EQ(distance(side, MakeSegmentEdge({-7, 0}, {7, 10}, Face())), 0) << "they meet";

    const TopoDS_Shape level = MakeSegmentEdge({0, 0}, {10, -1e-8}, Face());
    EXPECT_EQ(MeasureValue(*FindConstraintType(angleOXCode), {level}, Sketch()), 0) << "and shown as 0";
}

TEST_F(Windows, CreateConstraintStaysInSightHoweverLowTheWindow) {
    Do(ShowQuickConstraints);
    for (const int height : {400, 1500}) {
        Main().resize(1000, height);
        Settle();
        const auto* button = Main().GetQuickConstraints()->findChild<QPushButton*>();
        EXPECT_EQ(button->visibleRegion().boundingRect(), button->rect()) << height;
    }
}

TEST_F(Windows, MenuKeysBelongToTheBarOnlyWithTheFocusThere) {
    Do(ShowQuickConstraints);
    auto* radio = Main().GetQuickConstraints()->findChild<QRadioButton*>();
    EXPECT_EQ(radio->text(), "Fixation");
    Main().GetQuickConstraints()->findChild<QListWidget*>()->setFocus();
    EXPECT_EQ(radio->text(), "&Fixation");
    View().setFocus();
    EXPECT_EQ(radio->text(), "Fixation");
}

TEST_F(Windows, TheGridFollowsWhatIsTyped) {
    Do(RectangularGridLines);
    Do(EditGridValues);
    QDialog* dialog = nullptr;
    for (QDialog* each : View().findChildren<QDialog*>())
        if (each->isVisible()) dialog = each;
    ASSERT_TRUE(dialog);
    QTest::keyClicks(dialog->focusWidget(), "12");
    EXPECT_EQ(View().GetGrid().rectangular.x, 12) << "the first value is typed over";
    Type(*dialog, 2, "2.5");
    EXPECT_EQ(View().GetGrid().rectangular.xStep, 2.5);
    for (const char* incomplete : {"", "-", "0", "1e"}) {
        Type(*dialog, 2, *incomplete ? incomplete : "2");
        if (!*incomplete) QTest::keyClick(&Number(*dialog, 2), Qt::Key_Backspace);
        EXPECT_GT(View().GetGrid().rectangular.xStep, 0);
    }
    EXPECT_TRUE(boxes->said.empty());
    dialog->reject();
    EXPECT_EQ(View().GetGrid().rectangular.xStep, 1);
    Do(EraseGrid);
    EXPECT_FALSE(App().Query(EditGridValues).enabled);
}

// The keys are in a window of the sketch that goes: tool bars still ask it once.
TEST_F(Windows, ASketchClosesWithItsGridDialogOpen) {
    Do(RectangularGridLines);
    Do(EditGridValues);
    for (QDialog* each : View().findChildren<QDialog*>()) {
        each->activateWindow();
        each->setFocus();
    }
    Settle();
    Do(desktop::FileClose);
    QTest::qSleep(50);
    Settle();
    EXPECT_TRUE(Main().GetFrames().empty());
}

TEST_F(Windows, PicturesAreWrittenInEveryFormat) {
    FillGallery();
    const QImage shown = View().grab().toImage().convertToFormat(QImage::Format_RGB32);
    for (const char* name : {"sketch.bmp", "sketch.gif"}) {
        boxes->files = {folder.filePath(name)};
        Do(SavePicture);
        const QImage read = QImage(boxes->files.back()).convertToFormat(QImage::Format_RGB32);
        ASSERT_EQ(read.size(), shown.size()) << name;
        // A GIF has 256 colours.
        int differing = 0;
        for (int y = 0; y < read.height(); ++y)
            for (int x = 0; x < read.width(); ++x)
                if (std::abs(qGreen(read.pixel(x, y)) - qGreen(shown.pixel(x, y))) > 40) ++differing;
        EXPECT_LT(differing, read.width() * read.height() / 1000) << name;
    }
    boxes->files = {folder.filePath("sketch.xwd")};
    Do(SavePicture);
    QFile dump(boxes->files.back());
    ASSERT_TRUE(dump.open(QIODevice::ReadOnly));
    EXPECT_EQ(dump.size(), 107 + 4LL * shown.width() * shown.height());
}

TEST_F(Windows, RigidSetsAndShakingAreAskedFor) {
    const TDF_Label a = Add(MakeVertex({0, 0}, Face())), b = Add(MakeVertex({10, 0}, Face()));
    Sketch().SelectLabel(a);
    Do(AddToRigidSetCommand); // the first set needs no question
    ASSERT_EQ(CountObjects(), 3u);
    EXPECT_EQ(View().GetContext().FindLabel(a)->GetBox().color, FirstSetColor);
    Sketch().ClearSelection();
    Sketch().SelectLabel(b);
    InDialog([](QDialog& dialog) {
        auto* list = dialog.findChild<QListWidget*>();
        EXPECT_EQ(list->count(), 2);
        EXPECT_EQ(list->item(1)->text(), "Rigid set 1");
        list->setCurrentRow(1);
        dialog.accept();
    });
    Do(AddToRigidSetCommand);
    EXPECT_EQ(CollectChildLabels(Object(2)).size(), 2u);
    EXPECT_EQ(View().GetContext().FindLabel(b)->GetBox().color, FirstSetColor);

    InDialog([&](QDialog& dialog) {
        QTest::keyClicks(dialog.focusWidget(), "3");
        EXPECT_EQ(Number(dialog, 0).text(), "3") << "in place of the 1 before";
        Type(dialog, 2, "0");
        dialog.accept();
        EXPECT_EQ(boxes->said, QStringList("Incorrect value"));
        Type(dialog, 2, "1");
        dialog.accept();
    });
    Do(ShakeCommand);
    EXPECT_NEAR(At(a).Distance(At(b)), 10, 1e-9);
    Do(RemoveFromRigidSetCommand);
    EXPECT_EQ(View().GetContext().FindLabel(b)->GetBox().color, White);

    boxes->said.clear();
    Do(desktop::AppAbout);
    EXPECT_TRUE(boxes->said.join("").contains("DPK Version 1.1, build 270"));
}

TEST_F(Windows, ToolBarsDontFlickerWithADialog) {
    Sketch().SelectLabel(Add(MakeVertex({0, 0}, Face())));
    const auto enabled = [] {
        QStringList texts;
        for (const QToolBar* bar : Main().findChildren<QToolBar*>())
            for (const QAction* action : bar->actions())
                if (action->isEnabled()) texts << action->text();
        return texts;
    };
    EXPECT_TRUE(QTest::qWaitFor([&] { return enabled().contains("Delete"); }));
    const QStringList before = enabled();
    InDialog([&](QDialog& dialog) {
        QTest::keyClick(&dialog, Qt::Key_Tab);
        QTest::qWait(100);
        EXPECT_EQ(enabled(), before);
        dialog.reject();
    });
    Do(ShowProperties);
    Do(DeleteSelected);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !enabled().contains("Delete"); }));
}

TEST_F(Windows, BarsStandWhereTheyWereYesterday) {
    for (const bool isShown : {true, false}) {
        Do(ShowQuickConstraints);
        Do(Show2DToolBar);
        Settle();
        Main().close();
        App().Start();
        EXPECT_EQ(App().Query(ShowQuickConstraints).checked, isShown);
        EXPECT_EQ(App().Query(Show2DToolBar).checked, !isShown);
    }
}

TEST_F(Windows, BarsShowAndHide) {
    for (const int bar : {int(Show2DToolBar), int(desktop::ViewToolBar), int(desktop::ViewStatusBar)}) {
        EXPECT_TRUE(App().Query(bar).checked);
        Do(bar);
        EXPECT_FALSE(App().Query(bar).checked);
        Do(bar);
        EXPECT_TRUE(App().Query(bar).checked);
    }
}

} // namespace
