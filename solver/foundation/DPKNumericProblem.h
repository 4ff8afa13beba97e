#pragma once

#include "solver/foundation/DPKEPDragging.h"
#include "solver/foundation/DPKEPPolynomial.h"

#include <initializer_list>
#include <memory>
#include <vector>

// The meeting point of geometry and numerics. Whoever wants something solved creates a problem, lets every object
// declare its variables and every constraint add its equations, fills in start values, solves, and reads the values
// back. Geometric constraints are given as what they mean, not as polynomials: the problem chooses the form that can
// be solved accurately at any distance from the origin.
//
// A solve moves only what the equations ask for, by as little as possible, and rather the variables with a lower tag.
// A problem may be solved again with other start values or targets; what was found out about its structure is then
// kept, which is what makes dragging quick.
class DPKNumericProblem {
public:
    enum Result { Solved = 0, Failure = 1, Aborted = 2, NotConverged = 8 };
    enum AnalysisResult { PartlyDetermined = 0, NothingDetermined = 1, Inconsistent = 4, AllDetermined = 8 };
    // Asked once an iteration; non-zero stops the solve.
    using AbortCallback = int (*)(void* userData);

    DPKNumericProblem(unsigned capacity, double precision, AbortCallback abort = nullptr, void* userData = nullptr);
    DPKNumericProblem(const DPKNumericProblem&) = delete;
    DPKNumericProblem& operator=(const DPKNumericProblem&) = delete;

    // The new variable's index, -1 when the capacity is used up.
    int AddVariable(bool nonNegative = false);
    unsigned VariableCount() const { return used_; }
    // Every equation of the problem is one over this many variables.
    unsigned Capacity() const { return capacity_; }

    // Variables with the highest tag stay where they are whenever the others have the freedom to give way.
    void SetVariableTag(int index, int tag);
    // While something is dragged, the point stays where it is if the others can do without it.
    void SetResting(EPPointIndices point);
    // The variable only serves to say what others have to do with each other: it has no place of its own.
    void SetDerived(int index);
    void SetStartValue(int index, double value);
    double StartValue(int index) const;
    const std::vector<double>& StartValues() const { return start_; }
    // After a solve. The best values found, never worse than the start values.
    double Solution(int index) const;
    const std::vector<double>& Solution() const { return solution_; }
    // After SolveByAnalyzer: the equations leave this variable only one value.
    bool IsDetermined(int index) const;

    void AddEquation(std::unique_ptr<DPKEPFunction> equation);

    // The builders answer 0, or 1 when an index is not a variable of the problem.
    int AddPointsDistanceEquation(EPPointIndices a, EPPointIndices b, EPOperand distance);
    // The signed distance, positive on the side the line's normal (cos, sin) points to.
    int AddPointLineDistanceEquation(EPPointIndices point, EPLineIndices line, EPOperand distance);
    // The two points lie side by side as seen along the line: one that lies on it is the foot of the other.
    int AddFootEquation(EPPointIndices a, EPPointIndices b, EPLineIndices line);
    // An arc of about this size, given by its centre and ends, never gets less open than the angle (DPKEPOpening).
    int KeepOpen(EPPointIndices centre, EPPointIndices from, EPPointIndices to, double least, double size);
    // The signed angle from the first line to the second, given by its sine and cosine.
    int AddLinesAngleEquations(EPLineIndices first, EPLineIndices second, EPOperand sine, EPOperand cosine);
    // x_i = value, whatever its start value. A fixed variable is no unknown any more.
    int FixVariable(int index, double value);
    // x_i^2 + x_j^2 = 1: a direction.
    int AddUnitNormEquation(int i, int j);
    // The unknowns are a line: it has a direction. It turns near the given place when no points lie on it.
    int AddLine(EPLineIndices line, double x, double y);
    // The unknowns are the motion of a body, which has a direction. Given in its own frame is the middle of the body,
    // about which it turns unless points are placed in it.
    int AddBody(EPMotionIndices frame, double x, double y);
    // A line, or a point, keeps its place (given in the moving frame) while the frame moves.
    int AddLinePlacement(EPLineIndices line, double cos, double sin, double dist, EPMotionIndices frame);
    int AddPointPlacement(EPPointIndices point, double x, double y, EPMotionIndices frame);

    Result Solve();
    // The same, but gives up soon.
    Result SolveBriefly();
    // Only what follows from the form of the equations, without iterating.
    AnalysisResult SolveByAnalyzer();

    // Dragging: among all solutions the one nearest to the targets, that is with the least sum of (x_i - target)^2.
    void SetTarget(int index, double target);
    Result SolveWithObjective() { return Drag(DPKEPDragging::Aim::ComeNear); }
    // Solved only when every target is met.
    Result ReachTargets() { return Drag(DPKEPDragging::Aim::Reach); }
    // The same, but also not solved when something else would go much farther, or vanish.
    Result ReachGently() { return Drag(DPKEPDragging::Aim::ReachGently); }
    // Whether the last solve did so.
    bool AreTargetsMet() const { return targets_.MissingWay(solution_) <= precision_; }
    // A drag that is under way already began at the start values.
    void BeginDragHere() { home_ = start_; }
    // The solution was taken: the drag goes on from there.
    void NoteStep() { memory_->NoteStep(solution_); }
    // By which the drag has come, with the values of all variables.
    const std::vector<DPKEPDragMemory::Place>& Way() const { return memory_->Way(); }
    void SetWay(std::vector<DPKEPDragMemory::Place> way) { memory_->SetWay(std::move(way)); }
    // The memory of a drag may outlive the problem, for one that has the same variables. Who shares it tells it of the
    // hand.
    void RememberIn(std::shared_ptr<DPKEPDragMemory> memory) {
        memory_ = std::move(memory);
        isMemoryShared_ = true;
    }

private:
    // The angle from one direction to another. As one equation where all directions are known or have length 1 by
    // themselves, else as two; which one shows only when all equations are there.
    struct Angle {
        int cos1, sin1, cos2, sin2;
        EPOperand cos, sin;
    };

    bool AreVariables(std::initializer_list<int> indices) const;
    DPKEPPolynomial* NewPolynomial();
    std::unique_ptr<DPKEPSystem> Build() const;
    void PlaceInBodies(DPKEPSystem& system, std::vector<Angle>& angles) const;
    void AddAngles(DPKEPSystem& system, const std::vector<Angle>& angles) const;
    void Add(DPKEPSystem& system, const DPKEPFunction& function) const;
    void Finish(DPKEPSystem& system) const;
    void TakeFixedValues();
    DPKEPFront& PrepareSolving();
    Result TakeSolution(DPKEPFront::Result result, const std::vector<double>& found);
    Result ComeNearer();
    std::unique_ptr<DPKEPDragging> BuildDragging(DPKEPTargets& targets) const;
    void BeginStep();
    Result Drag(DPKEPDragging::Aim aim);
    void Changed();

    unsigned capacity_, used_ = 0;
    double precision_;
    AbortCallback abort_;
    void* userData_;
    std::vector<char> nonNegative_, fixed_, determined_, isResting_;
    bool isAnyDerived_ = false;
    std::vector<int> tags_;
    std::vector<double> start_, fixedValues_, solution_;
    std::vector<std::unique_ptr<DPKEPFunction>> equations_;
    std::vector<Angle> angles_;
    std::vector<EPPointIndices> restingPoints_;
    DPKEPFigure figure_;
    DPKEPTargets targets_;
    std::vector<double> home_; // where the drag began, if not here; until its next step
    std::shared_ptr<DPKEPDragMemory> memory_;
    bool isMemoryShared_ = false;
    std::unique_ptr<DPKEPSystem> system_; // for the next
    std::unique_ptr<DPKEPFront> front_;   // null after a change of the equations, like the next
    std::unique_ptr<DPKEPDragging> dragging_;
};
