// A cluster as a figure: its points and lines, what its rigid sets hold as far as constraints speak of it, and the
// constraints whose values are known, all by numbers.
//
// The distance of a point that is a foot (DPKIntPointsDistance::FootLine) becomes an auxiliary line on which both of
// its points lie.
#pragma once

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKGCFigure.h"

#include <unordered_map>

class DPKIntLine;
class DPKIntPoint;
class DPKIntPointsDistance;

class DPKSBFigure {
public:
    explicit DPKSBFigure(const DPKCluster& cluster);

    const DPKGCFigure& Figure() const { return figure_; }
    // Gives the figure away; the numbers stay good.
    DPKGCFigure TakeFigure() { return std::move(figure_); }
    // Some constraints had to be left out.
    bool IsAnyValueUnknown() const { return isAnyValueUnknown_; }

    // Numbers in the figure, -1 for what it doesn't hold. The objects of the cluster itself keep their places.
    int NumberOf(const DPKIntGeoObject* object) const;
    int NumberOfConstraint(int placeInCluster) const;
    // An object that tells where a rigid set lies.
    int NumberOfBody(int placeInCluster) const { return bodies_[placeInCluster]; }

    int ConstraintCount() const { return static_cast<int>(places_.size()); }
    DPKIntConstraint* Constraint(int number) const { return cluster_.GeoConstraints()[places_[number]]; }
    // What the figure's constraint asks for now.
    double ValueOf(int number) const { return isFoot_[number] ? 0 : Constraint(number)->Value(); }
    // Where everything lies in the drawing now; until the next call.
    const std::vector<DPKPlace>& ReadDrawing();

private:
    struct Foot {
        const DPKIntLine* line; // that touches
        const DPKIntPoint* point;
        int lineNumber, centre, constraint; // in the figure
    };

    int enter(const DPKIntGeoObject* object);
    int addNested(const DPKIntGeoObject* object, int body);
    void findPivots();
    void noteFoot(const DPKIntPointsDistance& distance, int centre);
    void drawAcross(const Foot& foot);
    DPKPlace placeAcross(const Foot& foot) const;

    const DPKCluster& cluster_;
    DPKGCFigure figure_;
    bool isAnyValueUnknown_ = false;
    std::vector<int> places_;  // of the constraints in the cluster, by their number
    std::vector<char> isFoot_; // by constraint
    std::vector<Foot> feet_;   // their auxiliary lines have the last numbers
    std::vector<int> bodies_;
    std::vector<const DPKIntGeoObject*> nested_; // their numbers follow those of the cluster's own objects
    std::unordered_map<const DPKIntGeoObject*, int> nestedNumbers_;
    std::vector<DPKPlace> drawn_;
};
