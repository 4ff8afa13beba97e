/*
 * Builds the symbol for a constraint label by collecting the shapes of its geometries, checking
 * them against the constraint's type and choosing a class by the type's code. A constraint that
 * lacks a shape, has an unknown type or has the wrong number of arguments yields null.
 */
#include "sketch/view/constraint_presentations.h"

#include "sketch/adapter/shapes.h"
#include "sketch/app/CDPKTestDoc.h"

std::unique_ptr<CDPKTestAISShape> MakeConstraintPresentation(const TDF_Label& label, const CDPKTestDoc& document) {
    const Handle(TDataXtd_Constraint) constraint = GetLabelConstraint(label);
    std::vector<TopoDS_Shape> shapes;
    // Geometries are numbered from 1.
    for (int i = 1; i <= constraint->NbGeometries(); ++i) {
        shapes.push_back(GetShape(constraint->GetGeometry(i)));
        if (shapes.back().IsNull()) return nullptr;
    }
    const CDPKTestConstrProp* type = FindConstraintType(constraint->GetType());
    // The Draw methods index shapes without checking, so the count has to be right before a symbol
    // is made.
    if (!type || static_cast<int>(shapes.size()) != type->argumentCount) return nullptr;

    // A label without a number counts as 0, which also serves types that have no value.
    const double value = GetLabelReal(label).value_or(0);
    // Fits the classes that take document, shapes and value. The type can't be deduced from an
    // argument, hence the calls through operator().
    const auto make = [&]<class Symbol>() -> std::unique_ptr<CDPKTestAISShape> {
        return std::make_unique<Symbol>(document, shapes, value);
    };
    const auto makeRadius = [&](char letter, double parameter) {
        return std::make_unique<CDPKTestAISRadius>(letter, parameter, document, shapes, value);
    };
    switch (type->code) {
    case TDataXtd_RADIUS:
    case TDataXtd_MAJOR_RADIUS:
        return makeRadius('R', 0);
    case TDataXtd_MINOR_RADIUS:
        // On an ellipse the parameter pi / 2 is an end of the minor axis, as 0 is one of the major
        // axis.
        return makeRadius('r', pi / 2);
    case TDataXtd_TANGENT:
        return make.operator()<CDPKTestAISTangent>();
    case TDataXtd_PARALLEL:
        return make.operator()<CDPKTestAISParallel>();
    case TDataXtd_PERPENDICULAR:
        return make.operator()<CDPKTestAISPerpendicular>();
    case TDataXtd_CONCENTRIC:
        return make.operator()<CDPKTestAISConcentric>();
    case TDataXtd_COINCIDENT:
        return make.operator()<CDPKTestAISIncidence>();
    case TDataXtd_DISTANCE:
        return make.operator()<CDPKTestAISDistance>();
    case TDataXtd_ANGLE:
        return make.operator()<CDPKTestAISAngle>();
    case TDataXtd_EQUAL_RADIUS:
        return make.operator()<CDPKTestAISEqualRadii>();
    case TDataXtd_SYMMETRY:
        return make.operator()<CDPKTestAISSymmetric>();
    case TDataXtd_MIDPOINT:
        return make.operator()<CDPKTestAISMidPoint>();
    case TDataXtd_EQUAL_DISTANCE:
        return make.operator()<CDPKTestAISEqualDistance>();
    case TDataXtd_FIX:
        return make.operator()<CDPKTestAISFix>();
    case angleOXCode:
        return make.operator()<CDPKTestAISAngleOX>();
    case horizontalCode:
        return std::make_unique<CDPKTestAISHorzVert>('H', document, shapes);
    case verticalCode:
        return std::make_unique<CDPKTestAISHorzVert>('V', document, shapes);
    case horizontalDistanceCode:
        return std::make_unique<CDPKTestAISHVDistance>(false, document, shapes, value);
    case verticalDistanceCode:
        return std::make_unique<CDPKTestAISHVDistance>(true, document, shapes, value);
    default:
        return nullptr;
    }
}
