// A direction that two straight objects have in common: a line at right angles to both. Parallel lines, angles of 0 and
// pi, and the distance of two lines go by it together; it exists once for each pair (DPKCommonPerps).
//
// Lest it slide, the line across goes through a point that the drawing ties to one of the two, such as an end of a
// segment: so it turns where they turn, and goes where they are dragged. Without any, a place in the frame serves.
#pragma once

#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/foundation/DPKInPlace.h"

class DPKCommonPerp {
public:
    // Whether the two lines may point either way, or have to point the same or the opposite way.
    enum Mode : int { Opposite = -1, Free = 0, Equal = 1 };

    DPKCommonPerp(DPKIntModel* context, uint32_t first, uint32_t second);
    ~DPKCommonPerp();
    DPKCommonPerp(const DPKCommonPerp&) = delete;
    DPKCommonPerp& operator=(const DPKCommonPerp&) = delete;

    // The first user builds the internal model, the last one takes it down. The first one that isn't Free decides;
    // DPKRejected for one that contradicts it, which is then no user.
    int Attach(Mode mode);
    // With the mode that was attached.
    void Detach(Mode mode);
    bool HasUsers() const { return users_ > 0; }
    // Whether the lines shall be parallel for its own sake, not only because they have a distance.
    void AddWish() { setWishes(wishes_ + 1); }
    void RemoveWish() { setWishes(wishes_ - 1); }
    // Whether somebody wishes what another user brings anyway.
    bool MayBeSurplus() const { return wishes_ > 0 && users_ > 1; }
    // So that a constraint can list them as its own.
    std::vector<DPKIntConstraint*> Constraints() const;

    // Whether the two are, as they are drawn now.
    bool AreParallel(double angularTolerance) const;

    // Free lines take the way that is nearer to the geometry as drawn.
    int Refresh();

    uint32_t First() const { return first_; }
    uint32_t Second() const { return second_; }
    DPKIntLine* SharedLine() const { return line_.get(); }
    // Passes through that point, or through the place where the first line was drawn.
    void Seat(DPKIntPoint* point, DPKCluster& frame);
    void Unseat();
    // Keeps a point where the shared line crosses one of the two.
    void Cross(DPKIntPoint& point, const DPKIntLine& line);
    void Uncross(const DPKIntPoint& point);
    // Lies across the lines as they are drawn now.
    void Follow();
    // The same, and what was solved with it where it lay before is solved again.
    void FollowEdits();
    // The rigid-set mark of the shared line.
    void SetLineFlags(int flags);

private:
    struct Crossing {
        DPKIntPoint* point;
        const DPKIntLine* line;
    };
    void place(const Crossing& crossing) const;
    int build();
    void takeDown();
    void orient();
    void setWishes(int wishes);

    DPKIntModel* context_;
    uint32_t first_;
    uint32_t second_;
    int users_ = 0;
    int orientedUsers_ = 0;
    int wishes_ = 0;
    Mode mode_ = Free;
    DPKInPlace<DPKIntLine> line_;
    DPKInPlace<DPKIntPoint> pivot_; // where it goes through without a drawn point
    DPKInPlace<DPKIntLinesAngle> firstAngle_, secondAngle_;
    DPKInPlace<DPKIntPointLineDistance> keptInPlace_;
    DPKShortList<Crossing, 1> crossings_;
};
