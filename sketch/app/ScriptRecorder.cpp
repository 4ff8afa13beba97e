#include "sketch/app/ScriptRecorder.h"

#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/constraint_types.h"
#include "sketch/app/labels.h"

#include <algorithm>
#include <filesystem>
#include <locale>
#include <sstream>
#include <stdexcept>

ScriptRecorder::ScriptRecorder(const CDPKTestDoc& document, const std::string& path)
    : document_(document), path_(path), out_(path) {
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
    Children(document.GetSketchLabel(), -1);
    if (!out_.flush()) throw std::runtime_error("the script can't be written");
}

bool ScriptRecorder::Close() {
    out_ << "  DPKRemoveContext( ctx );\n}\n";
    out_.close();
    return out_ && std::filesystem::exists(path_); // what was removed meanwhile takes every line without a complaint
}

int ScriptRecorder::NumberOf(const TDF_Label& label) const {
    const auto found = numbers_.find(label);
    return found == numbers_.end() ? 0 : found->second;
}

void ScriptRecorder::Children(const TDF_Label& label, int parent) {
    const std::vector<TDF_Label> children = CollectChildLabels(label);
    for (const TDF_Label& child : children) {
        if (GetNamedShape(child).IsNull()) continue;
        const int number = nextObject_;
        Label(child);
        if (parent >= 0)
            out_ << "  _[" << nextObject_++ << "]=DPKCreateIncidence(ctx, _[" << number << "], _[" << parent << "]);\n";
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
        if (NumberOf(label)) return;
        RigidSet(label);
    } else if (IsReferenceLabel(label)) {
        RigidSetMember(label);
    }
    const int number = nextObject_++;
    numbers_[label] = number;
    if (isShape) Children(label, number);
}

// Shapes -------------------------------------------------------------------------------------------------------------

void ScriptRecorder::Vector(const std::string& name, const gp_XY& value) {
    out_ << "  DPKReal " << name << "[2]={" << value.X() << ", " << value.Y() << "};\n";
}

// Writes a location and a direction; answers the two as arguments.
std::string ScriptRecorder::Frame(const gp_Pnt2d& location, const gp_Dir2d& direction) {
    const std::string name = "vect_" + std::to_string(nextVector_++);
    Vector(name + "_1", location.XY());
    Vector(name + "_2", direction.XY());
    return name + "_1, " + name + "_2";
}

void ScriptRecorder::Geometry(const TDF_Label& label) {
    const TopoDS_Shape shape = GetLabelShape(label);
    const auto create = [&]() -> std::ostream& { return out_ << "  _[" << nextObject_ << "]="; };
    const auto point = [&](const gp_Pnt2d& place) {
        const std::string name = "vect_" + std::to_string(nextVector_++);
        Vector(name, place.XY());
        return name;
    };
    if (shape.ShapeType() == TopAbs_VERTEX) {
        const std::string place = point(document_.GetVertexPoint2d(shape));
        create() << "DPKCreatePoint(ctx, " << place << ");\n";
        return;
    }
    if (shape.ShapeType() != TopAbs_EDGE) return;
    const EdgeCurve edge = GetEdgeCurve(shape, document_.GetSketchFace());
    const Geom2dAdaptor_Curve curve = edge.Adaptor();
    switch (curve.GetType()) {
    case GeomAbs_Line: {
        const std::string frame = Frame(curve.Line().Location(), curve.Line().Direction());
        create() << "DPKCreateLine(ctx, " << frame << ");\n";
        break;
    }
    case GeomAbs_Circle: {
        const std::string centre = point(curve.Circle().Location());
        create() << "DPKCreateCircle(ctx, " << centre << ", " << curve.Circle().Radius() << ");\n";
        break;
    }
    case GeomAbs_Ellipse: {
        const gp_Elips2d ellipse = curve.Ellipse();
        const std::string frame = Frame(ellipse.Location(), ellipse.XAxis().Direction());
        create() << "DPKCreateEllipse(ctx, " << frame << ", " << ellipse.MajorRadius() << ", " << ellipse.MinorRadius()
                 << ");\n";
        break;
    }
    case GeomAbs_Hyperbola:
    case GeomAbs_Parabola: {
        const std::string arguments = FreeCurve(edge);
        const char* kind = curve.GetType() == GeomAbs_Hyperbola ? "Hyperbola" : "Parabola";
        create() << "DPKCreateCurve" << kind << "(ctx, " << arguments << ");\n";
        break;
    }
    default:
        break;
    }
}

// The arguments that say all of a hyperbola or parabola.
std::string ScriptRecorder::FreeCurve(const EdgeCurve& edge) {
    const Geom2dAdaptor_Curve curve = edge.Adaptor();
    std::ostringstream text;
    text.imbue(std::locale::classic());
    text.precision(20);
    if (curve.GetType() == GeomAbs_Hyperbola) {
        const gp_Hypr2d hyperbola = curve.Hyperbola();
        text << std::hypot(hyperbola.MajorRadius(), hyperbola.MinorRadius()) << ", " << hyperbola.Eccentricity() << ", "
             << Frame(hyperbola.Location(), hyperbola.XAxis().Direction());
    } else {
        const gp_Parab2d parabola = curve.Parabola();
        text << parabola.Focal() << ", " << Frame(parabola.Location(), parabola.MirrorAxis().Direction());
    }
    text << ", " << edge.first << ", " << edge.last;
    return text.str();
}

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
    if (!number || old.ShapeType() != shape.ShapeType()) return;
    const auto modify = [&](const char* selector, double from, double to, bool always = false) {
        if (from != to || always)
            out_ << "  DPKModifyObjectParamValue(ctx, _[" << number << "], " << selector << ", " << to << ");\n";
    };
    const auto move = [&](const gp_Pnt2d& from, const gp_Pnt2d& to, bool always = false) {
        modify("DPK_LOCATION_X", from.X(), to.X(), always);
        modify("DPK_LOCATION_Y", from.Y(), to.Y(), always);
    };
    const auto turn = [&](const gp_Dir2d& from, const gp_Dir2d& to, bool always = false) {
        modify("DPK_DIRECTION_X", from.X(), to.X(), always);
        modify("DPK_DIRECTION_Y", from.Y(), to.Y(), always);
    };
    if (shape.ShapeType() == TopAbs_VERTEX) {
        move(document_.GetVertexPoint2d(old), document_.GetVertexPoint2d(shape));
        return;
    }
    const EdgeCurve edge = GetEdgeCurve(shape, document_.GetSketchFace());
    const Geom2dAdaptor_Curve before = GetEdgeCurve(old, document_.GetSketchFace()).Adaptor(), after = edge.Adaptor();
    if (before.GetType() != after.GetType()) return;
    switch (after.GetType()) {
    case GeomAbs_Line: {
        // After a solve the script's line may be described by another of its points than the sketch's.
        const gp_Lin2d from = before.Line(), to = after.Line();
        const bool moved = from.Location().Distance(to.Location()) > 0 || from.Direction().Angle(to.Direction()) != 0;
        move(from.Location(), to.Location(), moved && wasSolved_);
        turn(from.Direction(), to.Direction(), moved && wasSolved_);
        break;
    }
    case GeomAbs_Circle:
        move(before.Circle().Location(), after.Circle().Location());
        modify("DPK_RADIUS", before.Circle().Radius(), after.Circle().Radius());
        break;
    case GeomAbs_Ellipse: {
        const gp_Elips2d from = before.Ellipse(), to = after.Ellipse();
        move(from.Location(), to.Location());
        turn(from.XAxis().Direction(), to.XAxis().Direction());
        modify("DPK_MAJOR_RADIUS", from.MajorRadius(), to.MajorRadius());
        modify("DPK_MINOR_RADIUS", from.MinorRadius(), to.MinorRadius());
        break;
    }
    case GeomAbs_Hyperbola:
    case GeomAbs_Parabola: {
        const std::string arguments = FreeCurve(edge);
        const char* kind = after.GetType() == GeomAbs_Hyperbola ? "Hyperbola" : "Parabola";
        out_ << "  DPKModifyCurve" << kind << "(ctx, _[" << number << "], " << arguments << ");\n";
        break;
    }
    default:
        break;
    }
}

// Constraints and sets -----------------------------------------------------------------------------------------------

void ScriptRecorder::Constraint(const TDF_Label& label) {
    const CDPKTestConstrProp* type = FindConstraintType(GetLabelConstraint(label)->GetType());
    if (!type) return;
    std::vector<int> numbers;
    for (const TDF_Label& copy : CollectChildLabels(label))
        for (const TDF_Label& object : FindLabelsOfShape(document_.GetSketchLabel(), GetLabelShape(copy)))
            if (const int number = NumberOf(object)) {
                numbers.push_back(number);
                break;
            }
    if (static_cast<int>(numbers.size()) != type->argumentCount) return;
    if (type->argumentCount == 3) std::rotate(numbers.begin(), numbers.end() - 1, numbers.end());

    out_ << "  _[" << nextObject_ << "]=" << type->function << "(ctx";
    if (type->hasValue) out_ << ", " << GetLabelReal(label).value_or(0);
    for (const int number : numbers) out_ << ", _[" << number << "]";
    out_ << ");\n";
}

void ScriptRecorder::ModifyValue(const TDF_Label& constraint) {
    if (const int number = NumberOf(constraint))
        out_ << "  DPKModifyObjectParamValue(ctx, _[" << number << "], 0, " << GetLabelReal(constraint).value_or(0)
             << ");\n";
}

void ScriptRecorder::RigidSet(const TDF_Label& label) {
    std::vector<int> members;
    for (const TDF_Label& child : CollectChildLabels(label)) {
        const TDF_Label member = GetReferencedLabel(child);
        if (member.IsNull()) continue;
        if (!NumberOf(member)) Label(member);
        members.push_back(NumberOf(member));
    }
    std::string name = "0";
    if (!members.empty()) {
        name = "vect_" + std::to_string(nextVector_++);
        out_ << "  DPKGeoObject " << name << "[" << members.size() << "]={";
        for (std::size_t i = 0; i < members.size(); ++i) out_ << (i ? ", " : "") << "_[" << members[i] << "]";
        out_ << "};\n";
    }
    out_ << "  _[" << nextObject_ << "]=DPKCreateRigidSet(ctx, " << members.size() << ", " << name << ");\n";
}

void ScriptRecorder::RigidSetMember(const TDF_Label& member) {
    const int set = NumberOf(member.Father()), object = NumberOf(GetReferencedLabel(member));
    if (!set || !object) return;
    const std::string name = "vect_" + std::to_string(nextVector_++);
    out_ << "  DPKObject " << name << "[1]={_[" << object << "]};\n";
    out_ << "  DPKAddObjectsToRigidSet(ctx, _[" << set << "], 1, " << name << ");\n";
}

void ScriptRecorder::RemoveLabel(const TDF_Label& label) {
    if (const int member = NumberOf(GetReferencedLabel(label)))
        out_ << "  DPKRemoveObjectsFromRigidSet(ctx, _[" << NumberOf(label.Father()) << "], 1, &_[" << member
             << "]);\n";
    const int number = NumberOf(label);
    if (!number) return;
    out_ << "  DPKRemoveObject(ctx, _[" << number << "]);\n";
    numbers_.erase(label);
}

void ScriptRecorder::ApplyChanges(const PlacedPoints::Places& brought) {
    out_ << "  DPKApplyChanges(ctx);\n";
    wasSolved_ = true;
    for (const auto& [object, place] : brought) {
        const std::string element = "_[" + std::to_string(NumberOf(object)) + "]";
        out_ << "  DPKMoveObjects(ctx, 1, &" << element << ", " << place.X() << " - DPKGetObjectParam(ctx, " << element
             << ", 0), " << place.Y() << " - DPKGetObjectParam(ctx, " << element << ", 1));\n";
    }
}

void ScriptRecorder::SaveToFile(const std::string& path) {
    out_ << "  DPKSaveContextToFile(ctx, \"";
    for (const char letter : path) {
        if (letter == '\\' || letter == '"') out_ << '\\';
        out_ << letter;
    }
    out_ << "\");\n";
}
