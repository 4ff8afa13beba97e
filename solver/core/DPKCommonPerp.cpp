/*
 * Keeps one line at right angles to two others while it has users. Attach builds the line, its
 * constraints and a pivot for the first user, and Detach takes them down after the last. In
 * between, Follow computes the line from the first line and the point in keptInPlace_, then puts
 * the crossing points on it, while orient picks the sign of the second angle from mode_ or, for
 * free lines, from the drawing. Whether line_ exists tells whether the model is built.
 */
#include "solver/core/DPKCommonPerp.h"

#include "solver/core/DPKCluster.h"

#include <algorithm>

DPKCommonPerp::DPKCommonPerp(DPKIntModel* context, uint32_t first, uint32_t second)
    : context_(context), first_(first), second_(second) {}

DPKCommonPerp::~DPKCommonPerp() { takeDown(); }

// The contradiction is found before anything is counted or built, so a rejected caller changes
// nothing. After a failed build users_ is still 0.
int DPKCommonPerp::Attach(Mode mode) {
    if (mode != Free && mode_ != Free && mode != mode_) return DPKRejected;
    if (users_ == 0)
        if (const int result = build()) {
            takeDown();
            return result;
        }
    ++users_;
    // Free users count in users_ alone. The first oriented one sets mode_; a later one has the
    // same mode, or it would have been rejected above.
    if (mode == Free || orientedUsers_++ > 0) return DPKDone;
    mode_ = mode;
    orient();
    return DPKDone;
}

void DPKCommonPerp::Detach(Mode mode) {
    if (users_ == 0) return;
    if (mode != Free && --orientedUsers_ == 0) mode_ = Free;
    if (--users_ == 0) takeDown();
}

int DPKCommonPerp::build() {
    DPKIntLine* first = context_->GetIntLineOf(first_);
    DPKIntLine* second = context_->GetIntLineOf(second_);
    if (!first || !second) return DPKFailed;

    line_.emplace(context_)->SetAuxiliary();
    firstAngle_.emplace(first, line_.get(), Geo2DPi / 2);
    secondAngle_.emplace(second, line_.get(), Geo2DPi / 2);
    pivot_.emplace(context_, first->DrawnAt())->SetAuxiliary();
    keptInPlace_.emplace(pivot_.get(), line_.get(), 0.0);
    // Follow reads firstAngle_ and keptInPlace_, so it can't run before both exist.
    Follow();
    orient();
    setWishes(wishes_);

    int result = context_->AddIntGeoObject(line_.get());
    for (DPKIntConstraint* constraint : Constraints())
        if (!result) result = context_->AddIntConstraint(constraint);
    return result;
}

void DPKCommonPerp::takeDown() {
    if (!line_) return;
    for (DPKIntConstraint* constraint : Constraints()) context_->RemoveIntConstraint(constraint);
    context_->RemoveIntGeoObject(line_.get());
    // The constraints refer to the pivot and the line, so they go first.
    keptInPlace_.reset();
    secondAngle_.reset();
    firstAngle_.reset();
    pivot_.reset();
    line_.reset();
}

std::vector<DPKIntConstraint*> DPKCommonPerp::Constraints() const {
    if (!line_) return {};
    return {firstAngle_.get(), keptInPlace_.get(), secondAngle_.get()};
}

bool DPKCommonPerp::AreParallel(double angularTolerance) const {
    const Geo2DLine &first = firstAngle_->Line(0)->Place(), &second = secondAngle_->Line(0)->Place();
    // The cross product of the unit normals is the sine of the angle between the lines. Without
    // its sign, opposite directions are parallel too. Rounding may lift it above 1, where asin has
    // no value.
    const double sine = std::abs(first.cos * second.sin - first.sin * second.cos);
    return std::asin(std::min(sine, 1.0)) <= angularTolerance;
}

void DPKCommonPerp::orient() {
    bool isEqual = mode_ == Equal;
    if (mode_ == Free) {
        const Geo2DLine &first = firstAngle_->Line(0)->Place(), &second = secondAngle_->Line(0)->Place();
        isEqual = first.cos * second.cos + first.sin * second.sin >= 0;
    }
    secondAngle_->SetEitherWay(mode_ == Free);
    const double angle = isEqual ? Geo2DPi / 2 : -Geo2DPi / 2;
    // The two possible angles lie pi apart, so a difference below 1 means that the sign stays, and
    // nobody is notified.
    if (std::abs(Geo2DFoldAngle(secondAngle_->Value() - angle)) < 1) return;
    secondAngle_->SetValue(angle);
    secondAngle_->NotifyChanged();
}

void DPKCommonPerp::setWishes(int wishes) {
    wishes_ = wishes;
    // Needs the built model, as secondAngle_ exists only then. A new build applies the count
    // again.
    secondAngle_->SetAuxiliary(wishes_ == 0);
}

int DPKCommonPerp::Refresh() {
    if (users_ == 0) return DPKFailed;
    orient();
    return DPKDone;
}

void DPKCommonPerp::SetLineFlags(int flags) {
    if (line_) line_->SetStateFlags(flags);
}

// --- where it lies ---------------------------------------------------------------------------------------------------

void DPKCommonPerp::Seat(DPKIntPoint* point, DPKCluster& frame) {
    if (!line_) return;
    if (!point) {
        pivot_->SetValues(firstAngle_->Line(0)->DrawnAt());
        pivot_->SetStateFlags(1);
        frame.AddMember(pivot_.get());
    }
    keptInPlace_->SetPoint(point ? point : pivot_.get());
    Follow();
}

void DPKCommonPerp::Unseat() {
    if (line_) keptInPlace_->SetPoint(pivot_.get());
}

void DPKCommonPerp::Follow() {
    // The normal of the first line is turned by a right angle, and d follows from the point. For
    // the line y = 5 (cos 0, sin 1) and the point (3, 5) that gives the normal (-1, 0) and d = -3,
    // which is x = 3.
    const Geo2DLine& first = firstAngle_->Line(0)->Place();
    const Geo2DPoint& point = keptInPlace_->Point()->Place();
    line_->SetValues(Geo2DLine{{-first.sin, first.cos}, point.y * first.cos - point.x * first.sin});
    line_->SetDrawnAt(point);
    for (const Crossing& crossing : crossings_) place(crossing);
}

void DPKCommonPerp::FollowEdits() {
    if (!line_) return;
    const Geo2DLine before = line_->Place();
    Follow();
    const Geo2DLine& now = line_->Place();
    // Compared exactly: the same input gives the same numbers, so an edit elsewhere costs no
    // notification.
    if (now.cos == before.cos && now.sin == before.sin && now.d == before.d) return;
    line_->NotifyChanged();
    for (const Crossing& crossing : crossings_) crossing.point->NotifyChanged();
}

void DPKCommonPerp::Cross(DPKIntPoint& point, const DPKIntLine& line) {
    crossings_.push_back({&point, &line});
    place(crossings_.back());
}

void DPKCommonPerp::Uncross(const DPKIntPoint& point) {
    // The point must be one that Cross was given, since erase needs an element.
    crossings_.erase(std::find_if(crossings_.begin(), crossings_.end(),
                                  [&](const Crossing& crossing) { return crossing.point == &point; }));
}

void DPKCommonPerp::place(const Crossing& crossing) const {
    const Geo2DLine &line = crossing.line->Place(), &across = line_->Place();
    const double sine = line.cos * across.sin - line.sin * across.cos;
    // Nearly parallel lines would divide by almost 0, so the place where the line was drawn serves
    // instead.
    crossing.point->SetValues(std::abs(sine) < Geo2DEpsilon
                                  ? crossing.line->DrawnAt()
                                  : Geo2DPoint{(line.d * across.sin - across.d * line.sin) / sine,
                                               (line.cos * across.d - across.cos * line.d) / sine});
}
