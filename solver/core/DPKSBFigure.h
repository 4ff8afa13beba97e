// A cluster as a figure: its points and lines, what its rigid sets hold as far as constraints speak of it, and the
// constraints whose values are known, all by numbers.
#pragma once

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKGCFigure.h"

#include <unordered_map>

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
    // Where everything lies in the drawing now.
    std::vector<DPKPlace> ReadDrawing() const;

private:
    int enter(const DPKIntGeoObject* object);
    int addNested(const DPKIntGeoObject* object, int body);

    const DPKCluster& cluster_;
    DPKGCFigure figure_;
    bool isAnyValueUnknown_ = false;
    std::vector<int> places_; // of the constraints in the cluster, by their number
    std::vector<int> bodies_;
    std::vector<const DPKIntGeoObject*> nested_; // their numbers follow those of the cluster's own objects
    std::unordered_map<const DPKIntGeoObject*, int> nestedNumbers_;
};
