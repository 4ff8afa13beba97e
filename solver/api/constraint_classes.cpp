/*
 * Ties each kind of constraint, together with the kinds of geometry it refers to, to a function
 * that builds the object for it. The sets of kinds are bit masks, so one row can cover several
 * combinations, and a combination that no row covers has no class here. Whoever looks up a row
 * calls its function with the context and the data, and owns what comes back.
 */
#include "solver/api/constraint_classes.h"

#include "solver/api/DPKExtAngle.h"
#include "solver/api/DPKExtAxisDistance.h"
#include "solver/api/DPKExtCircleTangency.h"
#include "solver/api/DPKExtConcentric.h"
#include "solver/api/DPKExtCurveDependency.h"
#include "solver/api/DPKExtDistance.h"
#include "solver/api/DPKExtEqualDistance.h"
#include "solver/api/DPKExtFixation.h"
#include "solver/api/DPKExtIncidence.h"
#include "solver/api/DPKExtIncidencePointShape.h"
#include "solver/api/DPKExtRadius.h"
#include "solver/api/DPKExtShapeTangency.h"
#include "solver/api/DPKExtSymmetric.h"

namespace {

// Gives every class a maker of the same signature, so that a plain function pointer in the table
// can stand for its constructor.
template <typename Class>
std::unique_ptr<DPKExtConstraint> Make(DPKExtContext& context, const DPKObjectData& data) {
    return std::make_unique<Class>(context, data);
}

constexpr uint32_t Point = DPKKinds::Point;
constexpr uint32_t Line = DPKKinds::Line;
constexpr uint32_t Circle = DPKKinds::Circle;
constexpr uint32_t Ellipse = DPKKinds::Ellipse;
constexpr uint32_t Straight = DPKKinds::Straight;
// Circles are left out, as they have rows of their own. A circle touching an ellipse fits neither
// row that begins with Circle, but the one for Shape, with the ellipse taken as first.
constexpr uint32_t Shape = Ellipse | DPKKinds::Curve;
constexpr uint32_t Directed = Straight | Shape;
constexpr uint32_t Centred = Point | Circle | Ellipse;
// Line alone, not Straight: a segment fits no row for symmetry, neither as axis nor as what is
// mirrored.
constexpr uint32_t Mirrored = Centred | Line;

// Rows may share a class, which is told only the context and the data, so it has to find the kind
// there. A new row that overlaps another of its kind has to stand before it to be taken.
constexpr DPKConstraintClass classes[] = {
    {DPK_FIXATION, DPKKinds::Any, 0, 0, Make<DPKExtFixation>},
    {DPK_DISTANCE, DPKKinds::Any, DPKKinds::Any, 0, Make<DPKExtDistance>},
    {DPK_EQUAL_DISTANCE, DPKKinds::Any, DPKKinds::Any, DPKKinds::Any, Make<DPKExtEqualDistance>},
    {DPK_MID_POINT, Point, Point, Point, Make<DPKExtEqualDistance>},
    {DPK_MID_POINT, Point, Line, Line, Make<DPKExtEqualDistance>},

    {DPK_INCIDENCE, Point, Point, 0, Make<DPKExtConcentric>},
    {DPK_INCIDENCE, Point, Straight, 0, Make<DPKExtIncidencePointLine>},
    {DPK_INCIDENCE, Point, Circle, 0, Make<DPKExtIncidencePointCircle>},
    {DPK_INCIDENCE, Circle, Circle, 0, Make<DPKExtIncidenceCircleCircle>},
    {DPK_INCIDENCE, Line, Line, 0, Make<DPKExtIncidenceLineLine>},
    {DPK_INCIDENCE, Point, Shape, 0, Make<DPKExtIncidencePointShape>},
    {DPK_CONCENTRIC, Centred, Centred, 0, Make<DPKExtConcentric>},

    {DPK_ANGLE, Directed, Directed, 0, Make<DPKExtAngle>},
    {DPK_ANGLE_OX, Directed, 0, 0, Make<DPKExtAngle>},
    {DPK_HORIZONTALITY, Directed, 0, 0, Make<DPKExtPerpendicularity>},
    {DPK_VERTICALITY, Directed, 0, 0, Make<DPKExtPerpendicularity>},
    {DPK_PERPENDICULARITY, Directed, Directed, 0, Make<DPKExtPerpendicularity>},
    {DPK_PARALLELITY, Directed, Directed, 0, Make<DPKExtParallelity>},

    {DPK_GIVEN_RADIUS, Circle, 0, 0, Make<DPKExtRadius>},
    {DPK_GIVEN_MAJOR_RADIUS, Ellipse, 0, 0, Make<DPKExtRadius>},
    {DPK_GIVEN_MINOR_RADIUS, Ellipse, 0, 0, Make<DPKExtRadius>},
    {DPK_EQUAL_RADIUS, Circle, Circle, 0, Make<DPKExtEqualRadius>},

    {DPK_TANGENCY, Circle, Circle, 0, Make<DPKExtTwoCirclesTangency>},
    {DPK_TANGENCY, Circle, Straight, 0, Make<DPKExtCircleLineTangency>},
    {DPK_TANGENCY, Shape, Shape | Circle | Straight, 0, Make<DPKExtShapeTangency>},

    {DPK_SYMMETRIC, Line, Mirrored, Mirrored, Make<DPKExtSymmetric>},
    {DPK_HORIZONTAL_DISTANCE, Point, Point, 0, Make<DPKExtAxisDistance>},
    {DPK_VERTICAL_DISTANCE, Point, Point, 0, Make<DPKExtAxisDistance>},
    {DPK_CURVE_DEPENDENCY, DPKKinds::Curve, DPKKinds::Any, 0, Make<DPKExtCurveDependency>},
};

} // namespace

// The view is of a constant array that lasts as long as the program, so it may be kept.
std::span<const DPKConstraintClass> DPKConstraintClasses() { return classes; }
