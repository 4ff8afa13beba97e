/*
 * Runs a sketch document without a window and gives tests the means to fill, select and describe
 * it. The suite puts up one application; SetUp then installs new answers for message boxes and
 * makes a new document. The helpers work on that document through its own calls: shapes go in
 * within a command, splines are drawn by tool and drag calls, and constraints get their objects as
 * shape and path. Outline turns the result into lines of text, so that two states of a sketch can
 * be compared as string lists.
 */
#include "sketch/app/tests/support/SketchTest.h"

void SketchTest::SetUpTestSuite() {
    // Qt keeps a reference to argc and goes on using argv, so both have to outlive this function.
    static int argc = 1;
    static char name[] = "sketch", *argv[] = {name, nullptr};
    static const QTemporaryDir settings;
    // Has to come before the application: QSettings objects that already exist keep the path they
    // were made with.
    QSettings::setPath(QSettings::IniFormat, QSettings::UserScope, settings.path());
    new desktop::Application(argc, argv, "Tests", "Sketch", 4);
    AddSketchTexts();
}

void SketchTest::TearDownTestSuite() { delete qApp; }

void SketchTest::SetUp() {
    auto installed = std::make_unique<Answers>();
    // Taken before the move, which leaves installed empty. The pointer doesn't own the answers.
    boxes = installed.get();
    desktop::InstallBoxes(std::move(installed));
    document = std::make_unique<CDPKTestDoc>();
    ASSERT_TRUE(document->OnNewDocument());
}

TDF_Label SketchTest::Add(const TopoDS_Shape& shape, bool withEnds) {
    CommandScope command(*document);
    const TDF_Label label = document->CreateShapeLabel(document->GetSketchLabel(), shape, withEnds);
    command.Commit();
    return label;
}

TDF_Label SketchTest::AddSegment(const gp_Pnt2d& first, const gp_Pnt2d& last) {
    return Add(MakeSegmentEdge(first, last, Face(*document)));
}

std::vector<TDF_Label> SketchTest::AddRectangle() {
    const gp_Pnt2d corners[] = {{0, 0}, {10, 0}, {10, 5}, {0, 5}};
    std::vector<TDF_Label> sides;
    // Side 0 runs from (0, 0) to (10, 0) and is level, side 1 goes up to (10, 5) and is upright;
    // the modulo lets side 3 end at corner 0 again.
    for (int i = 0; i < 4; ++i) {
        sides.push_back(AddSegment(corners[i], corners[(i + 1) % 4]));
        Constrain(i % 2 ? verticalCode : horizontalCode, {sides[i]});
    }
    // Child 1 of a side is its end, child 0 its start. This needs a loop of its own, because a
    // side is tied to its follower, which must exist by then.
    for (int i = 0; i < 4; ++i) Constrain(TDataXtd_COINCIDENT, {Part(sides[i], 1), Part(sides[(i + 1) % 4], 0)});
    return sides;
}

TDF_Label SketchTest::AddSpline(const std::vector<gp_Pnt2d>& points) {
    // The same command starts the tool and, run again below, ends the spline. In between, a move
    // and a release set each point, as a click would.
    document->FindRunner(CreateSpline)->run(CreateSpline);
    for (const gp_Pnt2d& point : points) {
        document->DragMove(point.X(), point.Y());
        document->DragEnd();
    }
    document->FindRunner(CreateSpline)->run(CreateSpline);
    return CollectChildLabels(document->GetSketchLabel()).back();
}

TDF_Label SketchTest::Constrain(TDataXtd_ConstraintEnum code, const std::vector<TDF_Label>& objects, double value) {
    std::vector<ConstraintArgument> arguments;
    for (const TDF_Label& object : objects)
        arguments.push_back({GetLabelShape(object), document->LabelPathText(object)});
    return document->AddConstraint(*FindConstraintType(code), value, arguments);
}

void SketchTest::Select(const std::vector<TDF_Label>& labels) {
    document->ClearSelection();
    for (const TDF_Label& label : labels) document->SelectLabel(label);
}

double SketchTest::SplineGap(const TDF_Label& spline) const {
    const Handle(Geom2d_Curve) curve = GetEdgeCurve(GetLabelShape(spline), Face(*document)).curve;
    double farthest = 0;
    for (const TDF_Label& point : CollectChildLabels(spline))
        farthest = std::max(farthest, curve->Value(ProjectPointOnCurve(At(point), curve)).Distance(At(point)));
    return farthest;
}

void SketchTest::FillSketch() {
    const TopoDS_Face& face = Face(*document);
    const auto point = [&](double x, double y) { return Add(MakeVertex({x, y}, face)); };
    const auto circle = [&](double x, double y, double r) {
        return Add(MakeCircleEdge({x, y}, r, 0, 2 * pi, face), false);
    };
    const auto line = [&](double x, double y, double dx, double dy) {
        return Add(MakeLineEdge({x, y}, gp_Dir2d(dx, dy), face));
    };

    // Many shapes start out off their constraint, which leaves work for a solver: this segment is
    // 5 long and is asked to be 6, the arc below has radius 3 and is asked for 4.
    const TDF_Label segment = AddSegment({0, 0}, {3, 4});
    Constrain(TDataXtd_FIX, {Part(segment, 0)});
    Constrain(TDataXtd_DISTANCE, {Part(segment, 0), Part(segment, 1)}, 6);
    const TDF_Label arc = Add(MakeCircleEdge({20, 0}, 3, 0.3, 2, face));
    Constrain(TDataXtd_RADIUS, {arc}, 4);
    Constrain(TDataXtd_COINCIDENT, {point(10, 1), line(8, 0, 1, 0.1)});
    Constrain(TDataXtd_CONCENTRIC, {circle(30, 0, 2), circle(31, 1, 4)});
    Constrain(TDataXtd_EQUAL_RADIUS, {circle(40, 0, 2), circle(50, 1, 3)});
    Constrain(TDataXtd_ANGLE, {line(0, 20, 1, 0), line(0, 20, 1, 1)}, 1);
    Constrain(TDataXtd_PERPENDICULAR, {line(0, 30, 1, 0.1), line(5, 30, 0, 1)});
    Constrain(TDataXtd_PARALLEL, {line(0, 40, 1, 0.1), line(5, 45, 1, 0)});
    Constrain(TDataXtd_TANGENT, {line(60, 0, 1, 0), circle(65, 5, 4)});
    Constrain(TDataXtd_EQUAL_DISTANCE, {point(0, 60), point(5, 60), point(10, 60), point(14, 61)});
    Constrain(TDataXtd_MIDPOINT, {point(20, 60), point(26, 61), point(22, 62)});
    Constrain(TDataXtd_SYMMETRY, {point(30, 60), point(36, 61), line(34, 50, 0, 1)});
    const TDF_Label ellipse = Add(MakeEllipseArcEdge({50, 60}, 5, 3, 0.2, 0, 2 * pi, face), false);
    Constrain(TDataXtd_MAJOR_RADIUS, {ellipse}, 6);
    Constrain(TDataXtd_MINOR_RADIUS, {ellipse}, 2);
    Constrain(angleOXCode, {Add(MakeEllipseEdge({60, 60}, 5, 3, 0.2, 1, 2.5, face))}, 0.4);
    Constrain(horizontalCode, {AddSegment({0, 80}, {5, 81})});
    Constrain(verticalCode, {AddSegment({10, 80}, {11, 85})});
    Constrain(horizontalDistanceCode, {point(20, 80), point(24, 81)}, 5);
    Constrain(verticalDistanceCode, {point(30, 80), point(31, 84)}, 3);
    Add(MakeHyperbolaEdge(MakeHyperbola2d({80, 0}, {75, 0}, {78, 0}), -1, 1.5, face), false);
    const TDF_Label parabola = Add(MakeParabolaEdgeByFocus({81, 21}, {80, 20}, -5, 4, face), false);
    Constrain(TDataXtd_TANGENT, {parabola, line(80, 14, 1, -0.9)});
    AddSpline({{70, 80}, {73, 84}, {78, 81}, {82, 86}});
    const TDF_Label a = point(0, 100), b = point(3, 100), c = point(0, 104);
    Select({a, b, c});
    document->AddSelectionToRigidSet({});
    document->ClearSelection();
}

namespace {

QString Values(const CDPKTestDoc& document, const TDF_Label& label) {
    const TopoDS_Shape shape = GetLabelShape(label);
    const auto place = [](const gp_Pnt2d& point) {
        return QStringLiteral(" (%1, %2)").arg(point.X(), 0, 'f', 7).arg(point.Y(), 0, 'f', 7);
    };
    if (shape.IsNull()) return {};
    if (shape.ShapeType() == TopAbs_VERTEX) return place(document.GetLabelPoint2d(label));
    const EdgeCurve edge = GetEdgeCurve(shape, document.GetSketchFace());
    // A curve without bounds has no ends to tell, so its points at parameters 0 and 1 stand in for
    // them.
    if (!edge.IsBounded()) return place(edge.curve->Value(0)) + place(edge.curve->Value(1));
    QString text;
    // The ends alone can't tell two arcs between the same points apart, and on a full circle they
    // coincide; the inner point shows the difference. For an arc from 0.3 to 2 it lies at 0.3 +
    // 0.37 * 1.7 = 0.929.
    for (const double part : {0.0, 0.37, 1.0})
        text += place(edge.curve->Value(edge.first + part * (edge.last - edge.first)));
    return text;
}

void Describe(const CDPKTestDoc& document, const TDF_Label& label, int depth, QStringList& lines) {
    for (const TDF_Label& child : CollectChildLabels(label)) {
        QString line(2 * depth, QLatin1Char(' '));
        line += document.DescribeLabel(child) + Values(document, child);
        if (const auto constraint = GetLabelConstraint(child); !constraint.IsNull())
            line += GetConstraintTypes()[ConstraintTypeIndex(constraint->GetType())].GetName();
        if (const TDF_Label member = GetReferencedLabel(child); !member.IsNull())
            line += QStringLiteral("member ") + document.DescribeLabel(member);
        if (IsRigidSetLabel(child)) line += RigidSetName(child);
        // Asks whether there is a number, not whether it differs from 0, so a 0 is written, too.
        if (const auto real = GetLabelReal(child)) line += QStringLiteral(" = %1").arg(*real);
        if (const auto state = GetLabelInteger(child)) line += QStringLiteral(" #%1").arg(*state);
        lines << line;
        Describe(document, child, depth + 1, lines);
    }
}

} // namespace

QStringList Outline(const CDPKTestDoc& document) {
    QStringList lines;
    Describe(document, document.GetSketchLabel(), 0, lines);
    return lines;
}
