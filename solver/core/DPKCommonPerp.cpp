#include "solver/core/DPKCommonPerp.h"

#include "solver/core/DPKCluster.h"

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

    Geo2DLine across;
    across.cos = -first->Place().sin;
    across.sin = first->Place().cos;
    // Where the first line was drawn: seen from afar, a turn would carry it along the lines.
    const Geo2DPoint near = first->DrawnAt();
    across.d = across.cos * near.x + across.sin * near.y;
    line_.emplace(context_, across)->SetDrawnAt(near);
    firstAngle_.emplace(first, line_.get(), Geo2DPi / 2);
    secondAngle_.emplace(second, line_.get(), Geo2DPi / 2);
    pivot_.emplace(context_, near)->SetInFrame();
    keptInPlace_.emplace(pivot_.get(), line_.get(), 0.0);
    orient();
    setWishes(wishes_);

    int result = context_->AddIntGeoObject(line_.get());
    if (!result) result = context_->AddIntGeoObject(pivot_.get());
    for (DPKIntConstraint* constraint : Constraints())
        if (!result) result = context_->AddIntConstraint(constraint);
    return result;
}

void DPKCommonPerp::takeDown() {
    if (!line_) return;
    for (DPKIntConstraint* constraint : Constraints()) context_->RemoveIntConstraint(constraint);
    context_->RemoveIntGeoObject(line_.get());
    context_->RemoveIntGeoObject(pivot_.get());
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

void DPKIntModel::HoldPivots(DPKCluster& frame) const {
    for (const auto& [pair, perpendicular] : perpendiculars_)
        if (DPKIntPoint* pivot = perpendicular->Pivot()) {
            frame.AddMember(pivot);
            pivot->SetStateFlags(1);
        }
}

void DPKIntModel::RemoveCommonPerp(DPKCommonPerp* perpendicular) {
    perpendiculars_.erase({perpendicular->First(), perpendicular->Second()});
}
