#pragma once
// The kinds of constraints that a user can create: one row for each, with all that differs between them.

#include "sketch/adapter/DPK_SolverEx.h"

#include <QString>
#include <TDataXtd_ConstraintEnum.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shape.hxx>

#include <array>
#include <functional>
#include <span>
#include <vector>

// The document reuses the names of the constraint attribute; some stand for kinds that it lacks.
inline constexpr TDataXtd_ConstraintEnum angleOXCode = TDataXtd_RIGID;
inline constexpr TDataXtd_ConstraintEnum horizontalCode = TDataXtd_FROM;
inline constexpr TDataXtd_ConstraintEnum verticalCode = TDataXtd_AXIS;
inline constexpr TDataXtd_ConstraintEnum horizontalDistanceCode = TDataXtd_ROUND;
inline constexpr TDataXtd_ConstraintEnum verticalDistanceCode = TDataXtd_OFFSET;

enum class ArgumentKind : int {
    None = 0, // accepted nowhere
    Point = 1,
    Line = 2,
    Circle = 3,
    Ellipse = 4,
    CircleOrEllipse = 5, // in patterns only
    FreeCurve = 6,       // in patterns only: conic or spline
    Conic = 7,           // hyperbola or parabola
    Spline = 8,
};
ArgumentKind GetArgumentKind(const TopoDS_Shape& shape, const TopoDS_Face& face);

// Up to three kinds. The first two match in either order, the third only in its place.
struct CDPKTestConstrArgs {
    std::array<ArgumentKind, 3> kinds{};
    int count = 0;

    CDPKTestConstrArgs(ArgumentKind first) : kinds{first}, count(1) {}
    CDPKTestConstrArgs(ArgumentKind first, ArgumentKind second) : kinds{first, second}, count(2) {}
    CDPKTestConstrArgs(ArgumentKind first, ArgumentKind second, ArgumentKind third)
        : kinds{first, second, third}, count(3) {}
    bool Matches(const CDPKTestConstrArgs& other) const;
};

// How the solver is asked for a constraint. The operation itself tells how many objects it takes, and whether a value.
class SolverCall {
    using Solver = DPK_SolverEx;

public:
    SolverCall(DPKHandle (Solver::*create)(DPKHandle));
    SolverCall(DPKHandle (Solver::*create)(DPKHandle, DPKHandle));
    // A mid point and the axis of a symmetry stand last in the sketch, and first here.
    SolverCall(DPKHandle (Solver::*create)(DPKHandle, DPKHandle, DPKHandle));
    SolverCall(DPKHandle (Solver::*create)(DPKHandle, DPKHandle, DPKHandle, DPKHandle));
    SolverCall(DPKHandle (Solver::*create)(double, DPKHandle));
    SolverCall(DPKHandle (Solver::*create)(double, DPKHandle, DPKHandle));

    int argumentCount;
    bool hasValue = false;
    std::function<DPKHandle(Solver& solver, double value, const DPKHandle* arguments)> create;
};

struct CDPKTestConstrProp : SolverCall {
    const char* function;                     // of the solver's public interface, for recorded programs
    DPKTestConstraintKind kind;               // to the solver
    TDataXtd_ConstraintEnum code;             // in the document
    int nameText;                             // number of the name's text
    const char* shortName;                    // on the docking bar, with its key
    std::vector<CDPKTestConstrArgs> patterns; // none: any shape will do

    QString GetName() const;
    bool HasAngle() const { return code == TDataXtd_ANGLE || code == angleOXCode; } // in radians
    bool Accepts(const TopoDS_Face& face, std::span<const TopoDS_Shape> shapes) const;
};

const std::vector<CDPKTestConstrProp>& GetConstraintTypes();
// 0 for a code that no row has.
int ConstraintTypeIndex(int code);
// Null for a code that no row has.
const CDPKTestConstrProp* FindConstraintType(int code);
const CDPKTestConstrProp& GetConstraintType(DPKTestConstraintKind kind);
