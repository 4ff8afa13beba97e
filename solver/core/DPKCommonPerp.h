// A direction that two straight objects share: a line through the origin at right angles to both. Parallelity,
// perpendicularity by way of it, and the distance of two lines use it together; it exists once for each pair.
#pragma once

#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPointLineDistance.h"

class DPKCommonPerp {
public:
    // Whether the two directions may be equal or opposite, or have to be one of these.
    enum Mode : int { Opposite = -1, Free = 0, Equal = 1 };

    DPKCommonPerp(DPKIntModel* context, uint32_t first, uint32_t second);
    ~DPKCommonPerp();
    DPKCommonPerp(const DPKCommonPerp&) = delete;
    DPKCommonPerp& operator=(const DPKCommonPerp&) = delete;

    // The first user builds the internal model, the last one takes it down. The first user with a mode other than Free
    // sets it; DPKRejected for one that contradicts it.
    int Attach(DPKConstraintModel& user, Mode mode);
    void Detach(DPKConstraintModel& user, Mode mode);
    bool HasUsers() const { return users_ > 0; }

    // Free directions take the turn, equal or opposite, that is nearer to the geometry as drawn.
    int Refresh();

    uint32_t First() const { return first_; }
    uint32_t Second() const { return second_; }
    DPKIntLine* FirstCarrier() const;
    DPKIntLine* SecondCarrier() const;
    DPKIntLine* SharedLine() const { return line_.get(); }
    // The rigid-set mark of what it is built of.
    void SetLineFlags(int flags);

private:
    int build();
    void orient();

    DPKIntModel* context_;
    uint32_t first_;
    uint32_t second_;
    int users_ = 0;
    int modeUsers_ = 0;
    Mode mode_ = Free;
    std::unique_ptr<DPKIntLine> line_;
    std::unique_ptr<DPKIntLinesAngle> firstAngle_, secondAngle_;
    std::unique_ptr<DPKIntPointLineDistance> throughOrigin_;
};
