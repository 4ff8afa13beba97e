/*
 * Makes the properties dialog that fits an object's geometry and brings what is typed back into
 * the sketch. Each dialog fills its fields from the present shape, tests them in Check() and makes
 * a new shape in Build(). The base class owns the sequence: OnOK() reads the fields, checks them
 * and builds once on trial, and Apply() then builds again and hands the shape to the sketch. Rows
 * appear in the order in which the Add functions are called, so members are declared in the order
 * of their rows and AddButtons() comes last.
 */
#include "sketch/program/geometry_dialogs.h"

#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/texts.h"

#include <Standard_Failure.hxx>

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLabel>

#include <algorithm>
#include <cmath>

using desktop::NumberField;

namespace {

// Numbers of texts, which Refuse() looks up with desktop::GetText().
constexpr int apexAndFocusMustDiffer = 210;
constexpr int parametersMustDiffer = 211;
constexpr int centreAndFocusMustDiffer = 218;
constexpr int incorrectEccentricity = 219;
// Parabola and hyperbola parameters nearer to each other than this count as equal, since the arc
// between them would have no length.
constexpr double sameParameter = 1e-9;

// Each axis is compared by itself, so the region that counts as the same place is a square and not
// a circle.
bool AreClose(const gp_Pnt2d& a, const gp_Pnt2d& b) {
    return std::abs(a.X() - b.X()) < samePlace && std::abs(a.Y() - b.Y()) < samePlace;
}

class CDPKTestPointDlg : public ObjectDialog {
public:
    CDPKTestPointDlg(CDPKTestDoc& sketch, const TDF_Label& object, QWidget* parent)
        : ObjectDialog(QStringLiteral("Point Properties"), sketch, object, parent),
          place_{AddNumber("&X:", sketch.GetLabelPoint2d(object).X()),
                 AddNumber("&Y:", sketch.GetLabelPoint2d(object).Y())} {
        AddButtons();
    }
    // A point is changed by its place and not by a new shape; Build() serves only the trial in
    // OnOK().
    int Apply() override { return sketch.EditVertex(object, place_.Get(), name->text()); }

private:
    TopoDS_Shape Build() const override { return MakeVertex(place_.Get(), sketch.GetSketchFace()); }
    PointFields place_;
};

class CDPKTestSegmentDlg : public ObjectDialog {
public:
    CDPKTestSegmentDlg(CDPKTestDoc& sketch, const TDF_Label& object, const std::vector<TopoDS_Shape>& ends,
                       QWidget* parent)
        : ObjectDialog(QStringLiteral("Segment Properties"), sketch, object, parent),
          first_(AddPoint("&First vertex:", sketch.GetVertexPoint2d(ends.front()))),
          last_(AddPoint("&Last vertex:", sketch.GetVertexPoint2d(ends.back()))) {
        AddButtons();
    }

private:
    void Check() const override {
        // Only ends at exactly the same place are refused here, unlike the dialogs that use
        // AreClose(). Whatever else can't be built shows up in the trial build.
        if (first_.Get().Distance(last_.Get()) == 0) Refuse(last_.x, VerticesMustDiffer);
    }
    // Starts from the object's present edge and moves its ends, rather than making an edge from
    // the points alone.
    TopoDS_Shape Build() const override {
        return MoveSegmentEdge(GetLabelShape(object), first_.Get(), last_.Get(), sketch.GetSketchFace());
    }
    PointFields first_, last_;
};

class CDPKTestLineDlg : public ObjectDialog {
public:
    CDPKTestLineDlg(CDPKTestDoc& sketch, const TDF_Label& object, const gp_Lin2d& line, QWidget* parent)
        : ObjectDialog(QStringLiteral("Line Properties"), sketch, object, parent),
          point_(AddPoint("&Point:", line.Location())),
          direction_(AddPoint("&Direction:", line.Direction().XY())) {
        AddButtons();
    }

private:
    void Check() const override {
        // A vector without length has no direction, and gp_Dir2d would throw. Tested here, the
        // message is about the direction and points to its field.
        if (AreClose(direction_.Get(), {})) Refuse(direction_.x, IncorrectDirection);
    }
    TopoDS_Shape Build() const override {
        // The length typed doesn't matter, because gp_Dir2d makes it 1: (3, 4) becomes (0.6, 0.8),
        // which is what the dialog shows the next time.
        return MakeLineEdge(point_.Get(), gp_Dir2d(direction_.Get().XY()), sketch.GetSketchFace());
    }
    PointFields point_, direction_;
};

class CDPKTestCircleDlg : public ObjectDialog {
public:
    CDPKTestCircleDlg(CDPKTestDoc& sketch, const TDF_Label& object, const EdgeCurve& edge, QWidget* parent)
        : ObjectDialog(QStringLiteral("Circle Properties"), sketch, object, parent),
          centre_(AddPoint("&Center:", edge.Adaptor().Circle().Location())),
          radius_(AddNumber("&Radius:", edge.Adaptor().Circle().Radius())) {
        // If both ends are at the same angle, the curve is a whole circle and gets no angle
        // fields. Their pointers then stay null, and Build() goes from 0 to 2 * pi.
        if (AnglesDiffer(edge.first, edge.last)) {
            setWindowTitle(QStringLiteral("Circular Arc Properties"));
            first_ = AddAngle("&First angle:", edge.first);
            last_ = AddAngle("&Last angle:", edge.last);
        }
        AddButtons();
    }

private:
    void Check() const override {
        // Zero gets past this test and is left to the trial build.
        if (ValueOf(radius_) < 0) Refuse(radius_, IncorrectValue);
    }
    TopoDS_Shape Build() const override {
        return MakeCircleEdge(centre_.Get(), ValueOf(radius_), first_ ? ValueOf(first_) : 0,
                              last_ ? ValueOf(last_) : 2 * pi, sketch.GetSketchFace());
    }
    PointFields centre_;
    NumberField* radius_;
    NumberField* first_ = nullptr; // arcs only
    NumberField* last_ = nullptr;
};

class CDPKTestEllipseDlg : public ObjectDialog {
public:
    CDPKTestEllipseDlg(CDPKTestDoc& sketch, const TDF_Label& object, const EdgeCurve& edge, QWidget* parent)
        : CDPKTestEllipseDlg(sketch, object, edge, edge.Adaptor().Ellipse(), parent) {}

private:
    CDPKTestEllipseDlg(CDPKTestDoc& sketch, const TDF_Label& object, const EdgeCurve& edge, const gp_Elips2d& ellipse,
                       QWidget* parent)
        : ObjectDialog(QStringLiteral("Ellipse Properties"), sketch, object, parent),
          centre_(AddPoint("&Center:", ellipse.Location())),
          major_(AddNumber("Ma&jor radius:", ellipse.MajorRadius())),
          minor_(AddNumber("M&inor radius:", ellipse.MinorRadius())),
          axis_(AddAngle("&Angle of the major axis:", gp::DX2d().Angle(ellipse.XAxis().Direction()))) {
        if (AnglesDiffer(edge.first, edge.last)) {
            setWindowTitle(QStringLiteral("Elliptic Arc Properties"));
            // An ellipse's parameter isn't the angle seen from the centre: with radii 2 and 1,
            // parameter 45° lies at about 26.6°. The fields show the angle seen, and Build()
            // passes on what they hold.
            first_ = AddAngle("&First angle:", EllipsePolarAngle(ellipse, edge.first));
            last_ = AddAngle("&Last angle:", EllipsePolarAngle(ellipse, edge.last));
        }
        AddButtons();
    }
    void Check() const override {
        // Signs come before the comparison, so a negative major radius is reported as a wrong
        // value and not as smaller than the minor one. Equal radii are accepted.
        for (NumberField* radius : {minor_, major_})
            if (ValueOf(radius) < 0) Refuse(radius, IncorrectValue);
        if (ValueOf(major_) < ValueOf(minor_)) Refuse(major_, MinorAxisTooLarge);
    }
    TopoDS_Shape Build() const override {
        return MakeEllipseEdge(centre_.Get(), ValueOf(major_), ValueOf(minor_), ValueOf(axis_),
                               first_ ? ValueOf(first_) : 0, last_ ? ValueOf(last_) : 2 * pi, sketch.GetSketchFace());
    }
    PointFields centre_;
    NumberField* major_;
    NumberField* minor_;
    NumberField* axis_;
    NumberField* first_ = nullptr; // arcs only
    NumberField* last_ = nullptr;
};

class CDPKTestParabolaDlg : public ObjectDialog {
public:
    CDPKTestParabolaDlg(CDPKTestDoc& sketch, const TDF_Label& object, const EdgeCurve& edge, QWidget* parent)
        : ObjectDialog(QStringLiteral("Parabola Properties"), sketch, object, parent),
          focus_(AddPoint("F&ocus:", edge.Adaptor().Parabola().Focus())),
          apex_(AddPoint("&Apex:", edge.Adaptor().Parabola().Location())),
          first_(AddNumber("&First parameter:", edge.first)),
          last_(AddNumber("&Last parameter:", edge.last)) {
        AddButtons();
    }

private:
    void Check() const override {
        // Apex and focus together give the axis and the focal length. At the same place they would
        // give neither.
        if (AreClose(apex_.Get(), focus_.Get())) Refuse(apex_.x, apexAndFocusMustDiffer);
        // Only the distance between the parameters counts; their order isn't tested here.
        if (std::abs(ValueOf(first_) - ValueOf(last_)) < sameParameter) Refuse(last_, parametersMustDiffer);
    }
    TopoDS_Shape Build() const override {
        return MakeParabolaEdgeByFocus(focus_.Get(), apex_.Get(), ValueOf(first_), ValueOf(last_),
                                       sketch.GetSketchFace());
    }
    PointFields focus_, apex_;
    NumberField* first_;
    NumberField* last_;
};

class CDPKTestHyperbolaDlg : public ObjectDialog {
public:
    CDPKTestHyperbolaDlg(CDPKTestDoc& sketch, const TDF_Label& object, const EdgeCurve& edge, QWidget* parent)
        : ObjectDialog(QStringLiteral("Hyperbola Properties"), sketch, object, parent),
          centre_(AddPoint("&Center:", edge.Adaptor().Hyperbola().Location())),
          focus_(AddPoint("F&ocus:", edge.Adaptor().Hyperbola().Focus1())),
          eccentricity_(AddNumber("&Eccentricity:", edge.Adaptor().Hyperbola().Eccentricity())),
          first_(AddNumber("&First parameter:", edge.first)),
          last_(AddNumber("&Last parameter:", edge.last)) {
        AddButtons();
    }

private:
    void Check() const override {
        if (AreClose(centre_.Get(), focus_.Get())) Refuse(focus_.x, centreAndFocusMustDiffer);
        if (std::abs(ValueOf(first_) - ValueOf(last_)) < sameParameter) Refuse(last_, parametersMustDiffer);
        // Below 1 the apex would lie beyond the focus, and an endless value would bring it onto
        // the centre.
        if (ValueOf(eccentricity_) < 1 || !IsFiniteParameter(ValueOf(eccentricity_)))
            Refuse(eccentricity_, incorrectEccentricity);
    }
    TopoDS_Shape Build() const override {
        const gp_XY centre = centre_.Get().XY(), way = focus_.Get().XY() - centre;
        // The eccentricity is the distance from centre to focus divided by that from centre to
        // apex, so the apex is found by dividing. With the centre at (0, 0), the focus at (5, 0)
        // and 1.25, it lies at (4, 0), and the minor radius is 3.
        return MakeHyperbolaEdgeByFocus(focus_.Get(), centre, centre + way / ValueOf(eccentricity_), ValueOf(first_),
                                        ValueOf(last_), sketch.GetSketchFace());
    }
    PointFields centre_, focus_;
    NumberField* eccentricity_;
    NumberField* first_;
    NumberField* last_;
};

} // namespace

ObjectDialog::ObjectDialog(const QString& title, CDPKTestDoc& sketch, const TDF_Label& object, QWidget* parent)
    : Dialog(title, parent),
      sketch(sketch),
      object(object),
      name(new QLineEdit(GetLabelName(object))),
      form_(new QFormLayout(this)) {
    form_->addRow(QStringLiteral("&Name:"), name);
}

// Shows every digit, and the first one in any case.
NumberField* ObjectDialog::MakeNumber(double value) {
    auto* field = new NumberField(value);
    field->setMinimumWidth(fontMetrics().horizontalAdvance(QStringLiteral("-000.0000000000000000")));
    field->setCursorPosition(0);
    // Whatever is made here is also read, checked for range and asked for changes later on. A
    // field made in another way would miss all that.
    numbers_.push_back(field);
    return field;
}

NumberField* ObjectDialog::AddNumber(const char* label, double value) {
    MakeNumber(value);
    // The form makes the field the label's buddy, so the letter behind the & leads to it.
    form_->addRow(QString::fromLatin1(label), numbers_.back());
    return numbers_.back();
}

NumberField* ObjectDialog::AddAngle(const char* label, double value) {
    NumberField* angle = AddNumber(label, value);
    angle->SetIsAngle(true);
    return angle;
}

ObjectDialog::PointFields ObjectDialog::AddPoint(const char* label, const gp_Pnt2d& value) {
    // The braces put X before Y in numbers_ too, and so in the order in which the fields are read
    // and refused.
    const PointFields fields{MakeNumber(value.X()), MakeNumber(value.Y())};
    // "&First vertex:" becomes "First vertex", and the fields are called "First vertex X" and
    // "First vertex Y". Read aloud, a mere "X" wouldn't tell which point is meant.
    const QString name = QString::fromLatin1(label).remove('&').remove(':');
    auto* row = new QHBoxLayout;
    for (const auto& [axis, field] :
         {std::pair(QStringLiteral("X"), fields.x), std::pair(QStringLiteral("Y"), fields.y)}) {
        row->addWidget(new QLabel(axis));
        row->addWidget(field);
        field->setObjectName(name + QLatin1Char(' ') + axis);
        field->setAccessibleName(field->objectName());
    }
    auto* text = new QLabel(QString::fromLatin1(label));
    // A row that holds a layout gets no buddy by itself; with this the label's letter leads to the
    // X field.
    text->setBuddy(fields.x);
    form_->addRow(text, row);
    return fields;
}

void ObjectDialog::AddButtons() {
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    form_->addRow(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

gp_Pnt2d ObjectDialog::PointFields::Get() const { return {ValueOf(x), ValueOf(y)}; }

void ObjectDialog::Refuse(QWidget* field, int text) { Dialog::Refuse(field, desktop::GetText(text)); }

void ObjectDialog::OnOK() {
    // All fields are read before Check(), because its tests compare several of them.
    for (NumberField* number : numbers_) number->Read();
    Check();
    // The general range test comes after Check(), so a dialog's more exact message goes first.
    for (NumberField* number : numbers_)
        if (!IsSketchValue(ValueOf(number))) Refuse(number, IncorrectValue);
    try {
        // The shape is thrown away; this only finds out whether the values can be built while the
        // dialog is still there to tell. The failure doesn't say which value is to blame, so the
        // last field is pointed to. There is one, as each dialog here adds at least two.
        Build();
    } catch (const Standard_Failure&) {
        Refuse(numbers_.back(), IncorrectValue);
    }
}

bool ObjectDialog::IsTouched() const {
    // A change typed and then typed back still counts.
    return name->isModified() || std::any_of(numbers_.begin(), numbers_.end(),
                                             [](const NumberField* number) { return number->isModified(); });
}

// Builds from the fields as they are, without checks of its own, so OnOK() has to come first.
int ObjectDialog::Apply() { return sketch.EditShape(object, Build(), name->text()); }

std::unique_ptr<ObjectDialog> MakeObjectDialog(CDPKTestDoc& sketch, const TDF_Label& object, QWidget* parent) {
    const TopoDS_Shape shape = GetLabelShape(object);
    // Nothing to show for a label without a shape. Callers must be ready for null, here and for
    // the curves at the end.
    if (shape.IsNull()) return nullptr;
    // Points are sorted out before the shape is asked for its curve, since a vertex has none.
    if (shape.ShapeType() == TopAbs_VERTEX) return std::make_unique<CDPKTestPointDlg>(sketch, object, parent);
    const EdgeCurve edge = GetEdgeCurve(shape, sketch.GetSketchFace());
    switch (edge.GetType()) {
    case GeomAbs_Line:
        // Without bounds it is a line given by point and direction; with them it is a segment
        // given by its two ends.
        if (!edge.IsBounded()) return std::make_unique<CDPKTestLineDlg>(sketch, object, edge.Adaptor().Line(), parent);
        return std::make_unique<CDPKTestSegmentDlg>(sketch, object, CollectVertices(shape), parent);
    case GeomAbs_Circle:
        return std::make_unique<CDPKTestCircleDlg>(sketch, object, edge, parent);
    case GeomAbs_Ellipse:
        return std::make_unique<CDPKTestEllipseDlg>(sketch, object, edge, parent);
    case GeomAbs_Parabola:
        return std::make_unique<CDPKTestParabolaDlg>(sketch, object, edge, parent);
    case GeomAbs_Hyperbola:
        return std::make_unique<CDPKTestHyperbolaDlg>(sketch, object, edge, parent);
    // Splines and other curves have no dialog here.
    default:
        return nullptr;
    }
}
