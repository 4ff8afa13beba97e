#include "sketch/app/tests/support/SketchTest.h"

using desktop::BoxAnswer;

BoxAnswer Answers::Show(const QString& text, desktop::BoxIcon, desktop::BoxButtons) {
    said << text;
    if (answers.empty()) return BoxAnswer::Ok;
    const BoxAnswer answer = answers.front();
    answers.pop_front();
    return answer;
}

void SketchTest::SetUpTestSuite() {
    static int argc = 1;
    static char name[] = "sketch", *argv[] = {name, nullptr};
    static const QTemporaryDir settings;
    QSettings::setPath(QSettings::IniFormat, QSettings::UserScope, settings.path());
    new desktop::Application(argc, argv, "Tests", "Sketch", 4);
    AddSketchTexts();
}

void SketchTest::TearDownTestSuite() { delete qApp; }

void SketchTest::SetUp() {
    auto installed = std::make_unique<Answers>();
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

TDF_Label SketchTest::AddSpline(const std::vector<gp_Pnt2d>& points) {
    document->DragMove(0, 0);
    desktop::Application::Get(); // the document's own commands draw it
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

namespace {

QString Values(const CDPKTestDoc& document, const TDF_Label& label) {
    const TopoDS_Shape shape = GetLabelShape(label);
    const auto place = [](const gp_Pnt2d& point) {
        return QStringLiteral(" (%1, %2)").arg(point.X(), 0, 'f', 7).arg(point.Y(), 0, 'f', 7);
    };
    if (shape.IsNull()) return {};
    if (shape.ShapeType() == TopAbs_VERTEX) return place(document.GetLabelPoint2d(label));
    const EdgeCurve edge = GetEdgeCurve(shape, document.GetSketchFace());
    if (!edge.IsBounded()) return place(edge.curve->Value(0)) + place(edge.curve->Value(1));
    QString text;
    for (const double part : {0.0, 0.37, 1.0})
        text += place(edge.curve->Value(edge.first + part * (edge.last - edge.first)));
    return text;
}

void Describe(const CDPKTestDoc& document, const TDF_Label& label, int depth, QStringList& lines) {
    for (const TDF_Label& child : CollectChildLabels(label)) {
        QString line(2 * depth, QLatin1Char(' '));
        line += document.DescribeLabel(child) + Values(document, child);
        if (const auto constraint = GetLabelConstraint(child); !constraint.IsNull())
            line += FindConstraintType(constraint->GetType())->GetName();
        if (const TDF_Label member = GetReferencedLabel(child); !member.IsNull())
            line += QStringLiteral("member ") + document.DescribeLabel(member);
        if (IsRigidSetLabel(child)) line += RigidSetName(child);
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
