/*
 * Writes a C++ program of solver calls that repeats what is done to a sketch. The constructor
 * writes the head and all that the sketch holds already, later calls append one change each in the
 * order they are made, and Close ends the program. Each recorded label has a number, its element
 * in the script's array of objects, by which later lines refer to it. The methods that write a new
 * object use the next number without advancing it; Label does that afterwards, so the two have to
 * stay in step.
 */
#include "sketch/app/ScriptRecorder.h"

#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/constraint_types.h"
#include "sketch/app/labels.h"

#include <algorithm>
#include <filesystem>
#include <locale>
#include <stdexcept>

ScriptRecorder::ScriptRecorder(const CDPKTestDoc& document, const std::string& path)
    : document_(document), path_(path), out_(path) {
    // The classic locale keeps decimal points as C++ needs them, whatever the program's locale is,
    // and 20 digits are more than the 17 that bring a double back exactly. Both must be set before
    // the first number is written.
    out_.imbue(std::locale::classic());
    out_.precision(20);
    out_ << "// Spy script file\n"
            "//----------------------------------\n"
            "\n"
            "#include \"DPKPublicAPI.h\"\n"
            "#include \"DPKAuxilary.h\"\n"
            "\n"
            "int main(){\n"
            "  DPKObjects _;\n"
            "  DPKContext ctx = DPKCreateContext(DPK_DEFAULT_LINEAR_TOLERANCE, DPK_DEFAULT_ANGULAR_TOLERANCE);\n"
            "\n";
    // The parent -1 says that these are the sketch's own objects, which get no incidence.
    Children(document.GetSketchLabel(), -1);
    if (!out_.flush()) throw std::runtime_error("the script can't be written");
}

// Nothing can be recorded after this, as it closes main. A write that failed at any time before
// leaves the stream in its failed state, so it is noticed here too.
bool ScriptRecorder::Close() {
    out_ << "  DPKRemoveContext( ctx );\n}\n";
    out_.close();
    return out_ && std::filesystem::exists(path_); // what was removed meanwhile takes every line without a complaint
}

static std::string Element(int number) { return "_[" + std::to_string(number) + "]"; }

// 0 means that the label isn't recorded, so element 0 can't stand for a label.
int ScriptRecorder::NumberOf(const TDF_Label& label) const {
    const auto found = numbers_.find(label);
    return found == numbers_.end() ? 0 : found->second;
}

// Shapes come first, because constraints and rigid sets name their objects by number. An incidence
// takes a number too, but no label has it: a segment recorded as 1 has its ends at 2 and 4, and
// their incidences at 3 and 5.
void ScriptRecorder::Children(const TDF_Label& label, int parent) {
    const std::vector<TDF_Label> children = CollectChildLabels(label);
    for (const TDF_Label& child : children) {
        if (GetNamedShape(child).IsNull()) continue;
        // Label also records the child's own children and so moves nextObject_ on, which is why
        // the child's number is read before.
        const int number = nextObject_;
        Label(child);
        if (parent >= 0)
            out_ << "  " << Element(nextObject_++) << "=DPKCreateIncidence(ctx, " << Element(number) << ", "
                 << Element(parent) << ");\n";
    }
    for (const TDF_Label& child : children)
        if (GetNamedShape(child).IsNull() && (IsRigidSetLabel(child) || !GetLabelConstraint(child).IsNull()))
            Label(child);
}

void ScriptRecorder::Label(const TDF_Label& label) {
    const bool isShape = !GetNamedShape(label).IsNull();
    if (isShape) {
        Geometry(label);
    } else if (!GetLabelConstraint(label).IsNull()) {
        Constraint(label);
    } else if (IsRigidSetLabel(label)) {
        // A set may have been recorded already as a member of another one. It keeps its number
        // then, and no new one is used up.
        if (NumberOf(label)) return;
        RigidSet(label);
    } else if (IsReferenceLabel(label)) {
        RigidSetMember(label);
    }
    // Only now, as the line above was written with the same number. The children come after it
    // because their incidences name this object.
    const int number = nextObject_++;
    numbers_[label] = number;
    if (isShape) Children(label, number);
}

// Shapes -------------------------------------------------------------------------------------------------------------

// What a shape is to the solver, in the order of the arguments that make it.
struct ScriptRecorder::Figure {
    std::string_view kind;    // as the functions are named
    std::vector<double> form; // of curves that can only be changed whole
    gp_XY location;
    std::optional<gp_XY> direction;
    std::vector<double> sizes; // or where such a curve ends

    // What can be changed one by one, with the names that select it.
    std::vector<std::pair<std::string_view, double>> Values() const {
        std::vector<std::pair<std::string_view, double>> values{{"DPK_LOCATION_X", location.X()},
                                                                {"DPK_LOCATION_Y", location.Y()}};
        if (direction) {
            values.emplace_back("DPK_DIRECTION_X", direction->X());
            values.emplace_back("DPK_DIRECTION_Y", direction->Y());
        }
        if (sizes.size() == 1) values.emplace_back("DPK_RADIUS", sizes[0]);
        // Two sizes are radii only for an ellipse. Hyperbolas and parabolas keep their ends there,
        // but ModifyGeometry writes curves that have a form whole and doesn't ask for their
        // values.
        if (sizes.size() == 2) {
            values.emplace_back("DPK_MAJOR_RADIUS", sizes[0]);
            values.emplace_back("DPK_MINOR_RADIUS", sizes[1]);
        }
        return values;
    }
};

// None for splines.
std::optional<ScriptRecorder::Figure> ScriptRecorder::Describe(const TopoDS_Shape& shape) const {
    if (shape.ShapeType() == TopAbs_VERTEX) return Figure{"Point", {}, document_.GetVertexPoint2d(shape).XY(), {}, {}};
    if (shape.ShapeType() != TopAbs_EDGE) return {};
    const EdgeCurve edge = GetEdgeCurve(shape, document_.GetSketchFace());
    const Geom2dAdaptor_Curve curve = edge.Adaptor();
    switch (curve.GetType()) {
    case GeomAbs_Line:
        return Figure{"Line", {}, curve.Line().Location().XY(), curve.Line().Direction().XY(), {}};
    // An arc is described by its whole circle, without its ends. Those are vertices below the
    // edge, which Children records as points with incidences.
    case GeomAbs_Circle:
        return Figure{"Circle", {}, curve.Circle().Location().XY(), {}, {curve.Circle().Radius()}};
    case GeomAbs_Ellipse: {
        const gp_Elips2d ellipse = curve.Ellipse();
        return Figure{"Ellipse",
                      {},
                      ellipse.Location().XY(),
                      ellipse.XAxis().Direction().XY(),
                      {ellipse.MajorRadius(), ellipse.MinorRadius()}};
    }
    case GeomAbs_Hyperbola: {
        const gp_Hypr2d hyperbola = curve.Hyperbola();
        // The form is half the distance of the foci and the eccentricity: radii of 3 and 4 give 5
        // and 5/3.
        return Figure{"CurveHyperbola",
                      {std::hypot(hyperbola.MajorRadius(), hyperbola.MinorRadius()), hyperbola.Eccentricity()},
                      hyperbola.Location().XY(),
                      hyperbola.XAxis().Direction().XY(),
                      {edge.first, edge.last}};
    }
    case GeomAbs_Parabola: {
        const gp_Parab2d parabola = curve.Parabola();
        return Figure{"CurveParabola",
                      {parabola.Focal()},
                      parabola.Location().XY(),
                      parabola.MirrorAxis().Direction().XY(),
                      {edge.first, edge.last}};
    }
    default:
        return {};
    }
}

// `call` is the function's name with what comes before the arguments that say all of the figure.
void ScriptRecorder::Call(const std::string& call, const Figure& figure) {
    // All vectors are declared in the same main, so each call needs a new name.
    const std::string name = "vect_" + std::to_string(nextVector_++);
    const auto vector = [&](const std::string& vectorName, const gp_XY& value) {
        out_ << "  DPKReal " << vectorName << "[2]={" << value.X() << ", " << value.Y() << "};\n";
    };
    vector(figure.direction ? name + "_1" : name, figure.location);
    if (figure.direction) vector(name + "_2", *figure.direction);

    out_ << "  " << call;
    for (const double value : figure.form) out_ << ", " << value;
    out_ << ", " << (figure.direction ? name + "_1, " + name + "_2" : name);
    for (const double value : figure.sizes) out_ << ", " << value;
    out_ << ");\n";
}

void ScriptRecorder::Geometry(const TDF_Label& label) {
    if (const std::optional<Figure> figure = Describe(GetLabelShape(label)))
        Call(Element(nextObject_) + "=DPKCreate" + std::string(figure->kind) + "(ctx", *figure);
}

// The old parts are the vertices before the change, or empty if only the shape itself is to be
// written. Vertices and child labels are matched by their position, so both have to come in the
// same order; what has no partner is left out.
void ScriptRecorder::ModifyShape(const TDF_Label& label, const TopoDS_Shape& old, const TopoDS_Shape& shape,
                                 const std::vector<TopoDS_Shape>& oldParts) {
    ModifyGeometry(label, old, shape);
    if (oldParts.empty()) return;
    const std::vector<TopoDS_Shape> parts = CollectVertices(shape);
    const std::vector<TDF_Label> children = CollectChildLabels(label);
    for (std::size_t i = 0; i < std::min({parts.size(), children.size(), oldParts.size()}); ++i)
        ModifyGeometry(children[i], oldParts[i], parts[i]);
}

void ScriptRecorder::ModifyGeometry(const TDF_Label& label, const TopoDS_Shape& old, const TopoDS_Shape& shape) {
    const int number = NumberOf(label);
    const std::optional<Figure> before = Describe(old), after = Describe(shape);
    // A change can be written only for a recorded object that stays of the same kind. That also
    // makes both lists of values below equally long, with the same names at the same places.
    if (!number || !before || !after || before->kind != after->kind) return;
    if (!after->form.empty()) return Call("DPKModify" + std::string(after->kind) + "(ctx, " + Element(number), *after);

    const auto from = before->Values(), to = after->Values();
    // After a solve the script's line may be described by another of its points than the sketch's.
    const bool needsAll = after->kind == "Line" && wasSolved_ && from != to;
    // Only what differs is written: a circle that grows from radius 5 to 7 in its place gives a
    // single line for DPK_RADIUS.
    for (std::size_t i = 0; i < to.size(); ++i)
        if (needsAll || from[i] != to[i]) ModifyValue(number, to[i].first, to[i].second);
}

// Constraints and sets -----------------------------------------------------------------------------------------------

void ScriptRecorder::Constraint(const TDF_Label& label) {
    const CDPKTestConstrProp* type = FindConstraintType(GetLabelConstraint(label)->GetType());
    if (!type) return;
    std::vector<int> numbers;
    // The constraint holds copies of its shapes, which have no numbers themselves. The first
    // recorded label with the same shape stands for each copy.
    for (const TDF_Label& copy : CollectChildLabels(label))
        for (const TDF_Label& object : FindLabelsOfShape(document_.GetSketchLabel(), GetLabelShape(copy)))
            if (const int number = NumberOf(object)) {
                numbers.push_back(number);
                break;
            }
    // If one of the objects has no number, the constraint is left out rather than written with too
    // few arguments.
    if (static_cast<int>(numbers.size()) != type->argumentCount) return;
    // The last object goes to the front: 4, 6, 9 becomes 9, 4, 6.
    if (type->argumentCount == 3) std::rotate(numbers.begin(), numbers.end() - 1, numbers.end());

    out_ << "  " << Element(nextObject_) << "=" << type->function << "(ctx";
    if (type->hasValue) out_ << ", " << GetLabelReal(label).value_or(0);
    for (const int number : numbers) out_ << ", " << Element(number);
    out_ << ");\n";
}

void ScriptRecorder::ModifyValue(const TDF_Label& constraint) {
    // The value of a constraint is selected by 0, where those of shapes have names.
    if (const int number = NumberOf(constraint)) ModifyValue(number, "0", GetLabelReal(constraint).value_or(0));
}

void ScriptRecorder::ModifyValue(int number, std::string_view selector, double value) {
    out_ << "  DPKModifyObjectParamValue(ctx, " << Element(number) << ", " << selector << ", " << value << ");\n";
}

void ScriptRecorder::RigidSet(const TDF_Label& label) {
    std::vector<int> members;
    for (const TDF_Label& child : CollectChildLabels(label)) {
        const TDF_Label member = GetReferencedLabel(child);
        if (member.IsNull()) continue;
        // Recording a member uses up numbers, so the set's own is read only after this loop, when
        // its line is written.
        if (!NumberOf(member)) Label(member);
        members.push_back(NumberOf(member));
    }
    // C++ has no empty arrays, so a set without members is made with the count 0 and a null
    // pointer.
    std::string name = "0";
    if (!members.empty()) {
        name = "vect_" + std::to_string(nextVector_++);
        out_ << "  DPKGeoObject " << name << "[" << members.size() << "]={";
        for (std::size_t i = 0; i < members.size(); ++i) out_ << (i ? ", " : "") << Element(members[i]);
        out_ << "};\n";
    }
    out_ << "  " << Element(nextObject_) << "=DPKCreateRigidSet(ctx, " << members.size() << ", " << name << ");\n";
}

// For an object that joins a set already recorded. Members that are there when the set is made are
// written by RigidSet.
void ScriptRecorder::RigidSetMember(const TDF_Label& member) {
    const int set = NumberOf(member.Father()), object = NumberOf(GetReferencedLabel(member));
    if (!set || !object) return;
    const std::string name = "vect_" + std::to_string(nextVector_++);
    out_ << "  DPKObject " << name << "[1]={" << Element(object) << "};\n";
    out_ << "  DPKAddObjectsToRigidSet(ctx, " << Element(set) << ", 1, " << name << ");\n";
}

void ScriptRecorder::RemoveLabel(const TDF_Label& label) {
    // For a member of a set, this ends the membership only: the object it refers to keeps its
    // number.
    if (const int member = NumberOf(GetReferencedLabel(label)))
        out_ << "  DPKRemoveObjectsFromRigidSet(ctx, " << Element(NumberOf(label.Father())) << ", 1, &"
             << Element(member) << ");\n";
    const int number = NumberOf(label);
    if (!number) return;
    out_ << "  DPKRemoveObject(ctx, " << Element(number) << ");\n";
    // Later changes to this label find no number and write nothing. The number isn't given to
    // another label, since nextObject_ only grows.
    numbers_.erase(label);
}

void ScriptRecorder::ApplyChanges(const std::vector<SketchSolver::Step>& drag) {
    out_ << "  DPKApplyChanges(ctx);\n";
    wasSolved_ = true;
    for (const auto& [objects, way] : drag) {
        // The braces give each step a scope of its own, so that all can use the name moved. The
        // comma after the last object is allowed in an initializer.
        out_ << "  { const DPKHandle moved[] = {";
        for (const TDF_Label& object : objects) out_ << Element(NumberOf(object)) << ", ";
        out_ << "}; DPKMoveObjects(ctx, " << objects.size() << ", moved, " << way.X() << ", " << way.Y() << "); }\n";
    }
}

void ScriptRecorder::SaveToFile(const std::string& path) {
    out_ << "  DPKSaveContextToFile(ctx, \"";
    for (const char letter : path) {
        // In a C++ string, a backslash or quote in the path needs a backslash before it.
        if (letter == '\\' || letter == '"') out_ << '\\';
        out_ << letter;
    }
    out_ << "\");\n";
}
