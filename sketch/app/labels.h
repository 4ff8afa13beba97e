#pragma once
// Reading and writing the labels of a sketch document. CDPKTestDoc.h tells how they are laid out.

#include <QString>
#include <TDF_Label.hxx>
#include <TDF_LabelMapHasher.hxx>
#include <TDataXtd_Constraint.hxx>
#include <TNaming_NamedShape.hxx>
#include <TopoDS_Shape.hxx>

#include <optional>
#include <vector>

struct LabelHash {
    std::size_t operator()(const TDF_Label& label) const {
        return static_cast<std::size_t>(TDF_LabelMapHasher::HashCode(label, IntegerLast()));
    }
};

// A constraint's integer, which is its colour at the same time.
enum ConstraintState : int { ConstraintFaulty = 3, ConstraintHolds = 4 };

Handle(TNaming_NamedShape) GetNamedShape(const TDF_Label& label);
TopoDS_Shape GetShape(const Handle(TNaming_NamedShape) & named); // null without one
TopoDS_Shape GetLabelShape(const TDF_Label& label);              // null without one
std::optional<double> GetLabelReal(const TDF_Label& label);
std::optional<int> GetLabelInteger(const TDF_Label& label);
QString GetLabelName(const TDF_Label& label); // empty without one
void SetLabelName(const TDF_Label& label, const QString& name);
Handle(TDataXtd_Constraint) GetLabelConstraint(const TDF_Label& label);
TDF_Label GetReferencedLabel(const TDF_Label& label); // null without a reference
bool IsRigidSetLabel(const TDF_Label& label);
bool IsReferenceLabel(const TDF_Label& label);
QString RigidSetName(const TDF_Label& set);
bool IsInRigidSet(const TDF_Label& label, const TDF_Label& set); // or the set itself; at any depth

// Records the shape as the label's own, whatever it held before.
void BuildGenerated(const TDF_Label& label, const TopoDS_Shape& shape);

// The direct children that hold anything, in the order of their tags.
std::vector<TDF_Label> CollectChildLabels(const TDF_Label& label);
// In the order of their tags, parts behind what they belong to.
bool ComesBefore(TDF_Label a, TDF_Label b);
bool HasAttributedChildren(const TDF_Label& label);
// Everything below the label, at any depth, that holds this shape now, in the order of the tags. Vertices count as the
// same from either side, since a document doesn't keep their sides apart.
std::vector<TDF_Label> FindLabelsOfShape(const TDF_Label& parent, const TopoDS_Shape& shape);
TDF_Label FindLabelOfShape(const TDF_Label& parent, const TopoDS_Shape& shape); // the first one, or null
bool IsFixed(const TDF_Label& sketch, const TDF_Label& object);                 // by a constraint on itself
