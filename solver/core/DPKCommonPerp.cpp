#include "solver/core/DPKCommonPerp.h"

#include "solver/core/DPKCluster.h"

#include <unordered_map>

DPKCommonPerp::DPKCommonPerp(DPKIntModel* context, uint32_t first, uint32_t second)
    : context_(context), first_(first), second_(second) {}

DPKCommonPerp::~DPKCommonPerp() { takeDown(); }

int DPKCommonPerp::Attach(Mode mode) {
    if (mode != Free && mode_ != Free && mode != mode_) return DPKRejected;
    if (users_ == 0)
        if (const int result = build()) {
            takeDown();
            return result;
        }
    ++users_;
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

void DPKCommonPerp::orient() {
    bool isEqual = mode_ == Equal;
    if (mode_ == Free) {
        const Geo2DLine &first = firstAngle_->Line(0)->Place(), &second = secondAngle_->Line(0)->Place();
        isEqual = first.cos * second.cos + first.sin * second.sin >= 0;
    }
    secondAngle_->SetEitherWay(mode_ == Free);
    const double angle = isEqual ? Geo2DPi / 2 : -Geo2DPi / 2;
    if (std::abs(Geo2DFoldAngle(secondAngle_->Value() - angle)) < 1) return;
    secondAngle_->SetValue(angle);
    secondAngle_->NotifyChanged();
}

void DPKCommonPerp::setWishes(int wishes) {
    wishes_ = wishes;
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
    const Geo2DLine& first = firstAngle_->Line(0)->Place();
    const Geo2DPoint& point = keptInPlace_->Point()->Place();
    line_->SetValues(Geo2DLine{{-first.sin, first.cos}, point.y * first.cos - point.x * first.sin});
    line_->SetDrawnAt(point);
    for (const Crossing& crossing : crossings_) place(crossing);
}

void DPKCommonPerp::Cross(DPKIntPoint& point, const DPKIntLine& line) {
    crossings_.push_back({&point, &line});
    place(crossings_.back());
}

void DPKCommonPerp::Uncross(const DPKIntPoint& point) {
    crossings_.erase(std::find_if(crossings_.begin(), crossings_.end(),
                                  [&](const Crossing& crossing) { return crossing.point == &point; }));
}

void DPKCommonPerp::place(const Crossing& crossing) const {
    const Geo2DLine &line = crossing.line->Place(), &across = line_->Place();
    const double sine = line.cos * across.sin - line.sin * across.cos;
    crossing.point->SetValues(std::abs(sine) < Geo2DEpsilon
                                  ? crossing.line->DrawnAt()
                                  : Geo2DPoint{(line.d * across.sin - across.d * line.sin) / sine,
                                               (line.cos * across.d - across.cos * line.d) / sine});
}

// --- the ones that exist --------------------------------------------------------------------------------------------

DPKCommonPerp* DPKIntModel::FindCommonPerp(uint32_t first, uint32_t second) const {
    for (const Pair& pair : {Pair{first, second}, Pair{second, first}})
        if (const auto found = perpendiculars_.find(pair); found != perpendiculars_.end()) return found->second.get();
    return nullptr;
}

DPKCommonPerp* DPKIntModel::CreateCommonPerp(uint32_t first, uint32_t second) {
    return (perpendiculars_[{first, second}] = std::make_unique<DPKCommonPerp>(this, first, second)).get();
}

bool DPKIntModel::MayAnyCommonPerpBeSurplus() const {
    return std::any_of(perpendiculars_.begin(), perpendiculars_.end(),
                       [](const auto& entry) { return entry.second->MayBeSurplus(); });
}

// The oldest point that has a distance from one of the two lines. What lies in the frame connects nothing, so a line
// there doesn't lend its points.
void DPKIntModel::SeatCommonPerps(DPKCluster& frame) {
    if (perpendiculars_.empty()) return;
    std::unordered_map<const DPKIntLine*, DPKIntPoint*> points;
    for (const DPKIntConstraint* constraint : modelCluster_->GeoConstraints()) {
        if (constraint->GetKind() != DPKIntKindPointLineDistance || constraint->StateFlags()) continue;
        const auto& distance = static_cast<const DPKIntPointLineDistance&>(*constraint);
        if (!distance.Point()->IsAuxiliary()) points.try_emplace(distance.Line(), distance.Point());
    }
    const auto pointOf = [&](uint32_t handle) {
        const DPKIntLine* line = GetIntLineOf(handle);
        const auto found = points.find(line);
        return found == points.end() || frame.HasMember(line) ? nullptr : found->second;
    };
    for (const auto& [pair, perpendicular] : perpendiculars_) {
        DPKIntPoint* point = pointOf(pair.first);
        perpendicular->Seat(point ? point : pointOf(pair.second), frame);
    }
    frame.StoreCurrentValues();
}

void DPKIntModel::UnseatCommonPerps() {
    for (const auto& [pair, perpendicular] : perpendiculars_) perpendicular->Unseat();
}

void DPKIntModel::RemoveCommonPerp(DPKCommonPerp* perpendicular) {
    perpendiculars_.erase({perpendicular->First(), perpendicular->Second()});
}
