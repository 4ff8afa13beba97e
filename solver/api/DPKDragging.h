// The hand that drags objects, and what follows it.
//
// Each step asks the solver to bring the dragged objects as near to the hand as it can, where all that held has to hold
// again. A figure keeps its way of being put together as long as any part of the step can be gone like that: who comes
// back finds it as it was. Only then may shapes touch on other sides, and what stands in the way come along.
//
// It serves the drags of one structure, one after the other.
#pragma once

#include "solver/api/DPKPublicAPI.h"
#include "solver/core/DPKValues.h"

#include <span>
#include <utility>
#include <vector>

class DPKExtContext;
class DPKIntGeoObject;
class DPKObjectTable;
class DPKSolving;
class DPKWriteBack;

class DPKDragging {
public:
    DPKDragging(DPKExtContext& context, DPKSolving& solving);

    // One step. With the same objects as the last one, and nothing solved in between, it goes on with that drag.
    int MoveObjects(std::span<const DPKHandle> handles, double dx, double dy);

private:
    using Handles = std::vector<DPKHandle>;

    void begin(std::span<const DPKHandle> handles);
    int follow(const Geo2DMotion& from, double dx, double dy);
    Geo2DPoint heldAt() const;
    bool isHeldByPlace() const;
    void aimAtHand(double way);
    int moveBy(double dx, double dy);
    int showMoving(const Handles& holding);
    int showAll(int result, const Handles& holding, const Geo2DMotion& way);
    int settle(int result, const Handles& constraints);
    void stayAsDrawn();

    bool isSlow() const;
    std::vector<DPKIntGeoObject*> collectParts(std::span<const DPKHandle> objects) const;
    void keepSizes(std::span<const DPKHandle> shapes, bool keep) const;
    bool holds(DPKHandle constraint) const;
    bool doHold(const Handles& constraints) const;
    Handles collectHolding() const;
    Handles collectHolding(const Handles& constraints) const;

    DPKExtContext& context_;
    DPKObjectTable& objects_;
    DPKSolving& solving_;
    DPKWriteBack& writeBack_;

    Handles dragged_;
    std::vector<std::pair<DPKIntGeoObject*, DPKValues>> begun_; // where what is dragged was when it began
    Geo2DMotion handWay_;                                       // since then
    uint32_t lastStep_ = 0;                                     // its number
    bool mayRegroup_ = false;                                   // in the step at hand
};
