#pragma once

#include "solver/foundation/DPKEPFunction.h"
#include "solver/foundation/DPKLists.h"

#include <memory>
#include <span>
#include <utility>
#include <vector>

// All functions of a problem over its unknowns, with the current values of the variables.
//
// Unknowns are not simply the variables, because lines and rigid bodies have better coordinates than their equations:
//  - Two variables that are the cosine and sine of one angle are one unknown, the angle. A step turns the direction,
//    so it always has length 1 and needs no equation for that.
//  - A line's distance from the origin, and the shift of a rigid body, change when the line or body turns about its
//    own middle. Such a variable is  x = own + a*cos + b*sin  and its own unknown only shifts. So a figure solves the
//    same wherever it was drawn, and the shortest step is the one that moves the geometry least.
//  - A variable that an equation gives outright, such as the place where a shape is touched, follows the others.
// Variables that are known have no unknown at all.
//
// Everything is kept in flat lists: which unknowns an equation has, which equations an unknown, which variables move
// with an unknown.
class DPKEPSystem {
public:
    // How a variable depends on the unknowns; -1 for "not".
    struct Dependence {
        int own = -1, turn = -1;
        double a = 0.0, b = 0.0;
        bool isTurned = false; // by that alone
    };

    // Building: declare the variables, add the functions, then Finish(). Functions are borrowed, unless the system is
    // asked to Keep one that nobody else needs.
    explicit DPKEPSystem(unsigned variableCount);
    void SetKnown(int variable) { known_[variable] = 1; }
    bool IsKnown(int variable) const { return known_[variable] != 0; }
    void SetNonNegative(int variable) { nonNegative_[variable] = 1; }
    // Two unknown variables that are no part of another direction; otherwise answers false and changes nothing.
    bool AddDirection(int cos, int sin);
    // Part of a direction that turns with the one of which `cos` is the cosine: variable = a*cos + b*sin. False when
    // that one is known, or the variable is known or part of another.
    bool AddTurned(int variable, int cos, double a, double b);
    // Whether the two are one direction, in either order, or both known.
    bool IsDirection(int cos, int sin) const;
    // The variable shifts with the direction of which `cos` is the cosine.
    void Carry(int variable, int cos);
    const DPKEPFunction* Keep(std::unique_ptr<DPKEPFunction> function) {
        return kept_.emplace_back(std::move(function)).get();
    }
    void AddFunction(const DPKEPFunction* function) {
        functions_.push_back(function);
        isOneSided_.push_back(function->IsLimit());
    }
    // The variable is what makes the function 0, and the function has this slope along it everywhere. False for one
    // that can't follow others, or that a definition needs already; then nothing has changed. A place is a coordinate
    // of something drawn.
    bool Define(int variable, const DPKEPFunction* function, double slope, bool isPlace);
    void Finish();

    // variable = own + a*cos + b*sin; `cos` says which of the direction's two variables is meant by the cosine.
    void SetLever(int variable, int cos, double a, double b);
    // How far things move when the direction turns by a radian.
    void SetRadius(int cos, double radius);
    // The direction is that of a line, or of a body with one, which reaches so far about where it turns. Loose: no two
    // points hold it.
    void SetLine(int cos, double reach, bool isLoose);
    void SetTag(int variable, int tag);
    void SetDerived(int variable);
    // The two coordinates of a point that had better stay while something is dragged.
    void SetResting(int x, int y);
    // Takes the start values; directions get length 1.
    void SetValues(const double* values);

    int EquationCount() const { return static_cast<int>(functions_.size()); }
    int UnknownCount() const { return static_cast<int>(unknowns_.size()); }
    std::span<const int> UnknownsOf(int equation) const { return equationUnknowns_[equation]; }
    std::span<const int> EquationsOf(int unknown) const { return unknownEquations_[unknown]; }
    const DPKLists& UnknownsOfEquations() const { return equationUnknowns_; }
    const DPKLists& EquationsOfUnknowns() const { return unknownEquations_; }
    // The variables that change with an unknown.
    std::span<const int> VariablesOf(int unknown) const { return unknownVariables_[unknown]; }
    // The variable that an unknown is, when nothing else moves it: a coordinate of a point, or a length. -1 for others.
    int PlainVariable(int unknown) const;
    // How far a loose direction has turned since an earlier copy of Values(), as a chord; 0 for other unknowns.
    double LooseTurn(int unknown, const std::vector<double>& valuesBefore) const;
    // How far the ends of a line have gone by its turn since then; 0 for other unknowns.
    double Swing(int unknown, const std::vector<double>& valuesBefore) const;
    // A distance or radius.
    bool IsLength(int variable) const { return nonNegative_[variable] != 0; }
    // Whether one has all but vanished.
    bool IsAnyLengthLost(const std::vector<double>& valuesBefore) const;
    int Tag(int unknown) const { return unknowns_[unknown].tag; }
    // The other coordinate of a point that had better stay, -1 for other unknowns.
    int RestsWith(int unknown) const { return unknowns_[unknown].restsWith; }
    // Whether it only serves to relate others.
    bool IsDerived(int unknown) const { return unknowns_[unknown].isDerived; }
    int UnknownOf(int variable) const;

    const std::vector<double>& Values() const { return x_; }
    double& Value(int variable) { return x_[variable]; }
    // What is defined by others follows them only with Follow().
    void Move(int unknown, double step);
    // All, or one definition after the other in ascending order.
    void Follow();
    void Follow(int definition);
    int DefinitionCount() const { return static_cast<int>(definitions_.size()); }
    // Those that depend on an unknown, and those that an equation depends on.
    std::span<const int> DefinitionsOf(int unknown) const { return unknownDefinitions_[unknown]; }
    std::span<const int> DefinitionsIn(int equation) const { return equationDefinitions_[equation]; }
    int DefinedBy(int definition) const { return definitions_[definition].variable; }
    bool IsPlace(int definition) const { return definitions_[definition].isPlace; }
    // The farthest that these unknowns have sent a place, or changed a length, since an earlier copy of Values().
    double FarthestWay(std::span<const int> unknowns, const std::vector<double>& valuesBefore) const;
    // Gives all that these unknowns move the values of an earlier copy of Values().
    void PutBack(std::span<const int> unknowns, const std::vector<double>& values);

    // A limit holds without slopes on its one side, unless something presses against it: then it is an equation.
    bool IsLimit(int equation) const { return functions_[equation]->IsLimit(); }
    bool IsPressed(int limit) const { return !isOneSided_[limit]; }
    void Press(int limit, bool isPressed) { isOneSided_[limit] = !isPressed; }

    // Infinite when the function has no finite value here.
    double Residual(int equation) const;
    // The slopes along UnknownsOf(equation), in that order.
    void Slopes(int equation, double* slopes);
    // Second derivatives by unknowns of factor * f_equation. The bending of directions counts too.
    void AddCurvature(int equation, double factor, std::vector<EPEntry>& entries);

private:
    struct Unknown {
        int variable = -1;      // the variable it is, or
        int cos = -1, sin = -1; // the direction it turns
        double radius = 1.0;
        double reach = 0.0; // of a line
        int tag = 0;
        int restsWith = -1;
        bool isLoose = false, isDerived = false;
    };

    struct Definition {
        int variable;
        const DPKEPFunction* function;
        double slope; // along the variable
        bool isPlace;
    };
    using Rates = std::vector<std::pair<int, double>>; // by unknowns

    class Tracing;
    void AddOwnUnknowns();
    double Rate(const Dependence& d) const;
    template <class Visit>
    void PassOn(std::span<const int> definitions, const Visit& visit);
    void CollectRates(int variable, Rates& rates);

    std::vector<std::unique_ptr<DPKEPFunction>> kept_;
    std::vector<const DPKEPFunction*> functions_;
    std::vector<char> isOneSided_; // by function
    std::vector<double> x_;
    std::vector<char> known_, nonNegative_;
    std::vector<Dependence> dependences_;
    std::vector<Unknown> unknowns_;
    std::vector<Definition> definitions_; // each behind those that it needs
    std::vector<int> definitionOf_;       // by variable, -1 for none
    std::vector<char> isNeeded_;          // by variable: in a definition
    // Of variables that are defined, the equations have the definitions and the variables that these lead to.
    DPKLists equationVariables_, equationDefinitions_, equationUnknowns_, unknownEquations_;
    DPKLists definitionVariables_, definitionDefinitions_; // the same of definitions, with themselves
    DPKLists unknownVariables_, unknownDefinitions_;
    std::vector<double> byVariable_, byUnknown_; // all 0 between calls
    std::vector<EPEntry> bending_;               // second derivatives of one equation, by variables
    Rates rowRates_, columnRates_;
};
