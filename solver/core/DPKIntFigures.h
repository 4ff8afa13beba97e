// Who stays where it was drawn.
//
// A figure is what constraints connect: over objects, rigid sets and unknown values. The frame of the drawing connects
// nothing. The rule is that a figure moves only when more of its constraints hold for it. So one in which everything
// holds stays to the last digit, whatever is solved beside it, and one that can't be built stays as it was drawn.
//
// The first tree of clusters that a changed model gets tells what hangs together (Enter, Join). From then on a solve
// asks which figures miss anything (Begin), and gives only those their solved places (Place). While solves succeed
// nothing is copied and no more than the first miss of a figure looked for. Only when one fails are misses counted,
// against the drawing as it was when the changes began, whatever was tried in between.
#pragma once

#include "solver/core/DPKCluster.h"
#include "solver/foundation/DPKGroups.h"

class DPKIntFigures {
public:
    explicit DPKIntFigures(DPKIntModel& model);

    // --- what hangs together ---
    void Enter(DPKIntGeoObject& object);
    void EnterBody(const DPKCluster& body);
    void Join(const DPKIntConstraint& constraint);
    void Join(const DPKIntEngConstraint& equation);
    void Join(const DPKIntDependency& dependency);

    static constexpr int None = -1;
    // Figures are numbered below Count, with gaps. What is fixed has none, nor has what speaks only of that.
    int Count() const { return groups_.Count(); }
    int FigureOf(const DPKIntObject& object) const;
    int FigureOf(const DPKIntConstraint& constraint) const;
    int FigureOf(const DPKIntEngConstraint& equation) const;
    int FigureOf(const DPKIntGenericConstraint& constraint) const;

    // --- a solve ---
    // The drawing is as the user left it. Any constraint may miss, or only those given.
    void Begin();
    void Begin(std::span<DPKIntGenericConstraint* const> changed);
    // What misses otherwise than internal constraints can tell.
    void NoteMiss(const DPKIntObject& object);
    // Only what hangs on the moved objects may follow them.
    void BeginDrag(std::span<DPKIntGeoObject* const> moved);
    // Moves all that may follow, as one.
    void Carry(const Geo2DMotion& way) const;
    // Gives the objects the places that the solve found, in the frame of the drawing; not those of figures that stay.
    // When not all constraints hold, figures that were solved before move only when they are solved again, and others
    // when they have gained.
    void Place(const DPKCluster& root, const Geo2DMotion& placement, bool doAllHold);
    // A solve that may change everything begins from the drawing: it is copied, if that hasn't been done yet.
    void NoteDrawing();
    // Shows the drawing as it was before a failed solve in place of what is there now, and that again.
    void Swap();

private:
    struct Unknown {
        DPKIntVariable* variable;
        double drawn;
    };
    struct Drawn {
        DPKIntGeoObject* object;
        DPKValues values;
    };

    void join(int& one, int other);
    void joinUnknowns(const DPKIntGenericConstraint& constraint, int& one);
    void startAnew();
    std::vector<int> countMisses() const;
    std::vector<char> findSolvedBefore() const;
    template <class Visit>
    void forEachConstraint(const Visit& visit) const;
    void placeWhatMisses(const DPKCluster& root, const Geo2DMotion& placement) const;
    void putBackWhatGainedNothing();

    DPKIntModel& model_;
    uint32_t firstNumber_; // of the objects here
    DPKGroups groups_;
    int figureCount_ = 0;
    std::vector<Unknown> unknowns_;
    std::vector<int> misses_;  // by figure; of a solve that has only succeeded so far, whether there is any
    std::vector<Drawn> drawn_; // since a solve failed
};
