#include "sketch/view/ISession2D_InteractiveContext.h"

#include <algorithm>
#include <cmath>
#include <utility>

const std::vector<std::unique_ptr<CDPKTestAISShape>>& ISession2D_InteractiveContext::GetDisplayed() const {
    if (std::exchange(hasGaps_, false)) {
        std::erase(displayed_, nullptr);
        for (std::size_t i = 0; i < displayed_.size(); ++i) displayed_[i]->place_ = i;
    }
    if (rowsAreFor_ != mapping.PixelsPerUnit()) PutTextsInRows();
    return displayed_;
}

// Into the nearest row where it lies on no other. In a crowd it stays in the first.
static void FindRow(BoxText& text, const ViewMapping& view, std::vector<Bounds>& taken) {
    constexpr int rows = 8;
    constexpr double gap = 1; // millimetres
    for (text.row = 0; text.row < rows; ++text.row) {
        const Bounds place = text.InWindow(view), around = place.Grown(gap * view.PixelsPerMillimetre());
        if (std::ranges::any_of(taken, [&](const Bounds& other) { return other.Meets(around); })) continue;
        taken.push_back(place);
        return;
    }
    text.row = 0;
}

// The value of a level line and its "H" have one place, and so have two dimensions of the same objects.
void ISession2D_InteractiveContext::PutTextsInRows() const {
    constexpr double cellSize = 0.01, shift = 1.0 / 3; // no round number lies on the border of two cells
    const auto cellOf = [](double coordinate) { return std::floor(coordinate / cellSize + shift); };
    struct Standing {
        std::pair<double, double> root;
        BoxText* text;
    };
    std::vector<Standing> texts;
    for (const auto& object : displayed_)
        if (std::optional<BoxText>& text = object->box_.text)
            texts.push_back({{cellOf(text->root.X()), cellOf(text->root.Y())}, &*text});
    std::ranges::stable_sort(texts, {}, [](const Standing& each) { return std::pair(each.root, each.text->isLetter); });

    std::vector<Bounds> taken; // by texts of the same root
    const Standing* last = nullptr;
    for (const Standing& each : texts) {
        if (last && last->root != each.root) taken.clear();
        FindRow(*each.text, mapping, taken);
        last = &each;
    }
    rowsAreFor_ = mapping.PixelsPerUnit();
}

CDPKTestAISShape& ISession2D_InteractiveContext::Display(std::unique_ptr<CDPKTestAISShape> object) {
    object->place_ = displayed_.size();
    displayed_.push_back(std::move(object));
    rowsAreFor_ = 0;
    NoteChange(*displayed_.back());
    return *displayed_.back();
}

CDPKTestAISShape& ISession2D_InteractiveContext::Replace(CDPKTestAISShape& old,
                                                         std::unique_ptr<CDPKTestAISShape> object) {
    const std::size_t place = old.place_;
    Forget(old);
    object->place_ = place;
    object->isOnTop_ = keepsChangesOnTop_;
    if (object->box_.text && old.box_.text) object->box_.text->row = old.box_.text->row;
    displayed_[place] = std::move(object);
    return *displayed_[place];
}

void ISession2D_InteractiveContext::Blank(CDPKTestAISShape& object) {
    Detect({});
    object.box_ = {};
    NoteChange(object);
}

void ISession2D_InteractiveContext::Remove(CDPKTestAISShape& object) {
    Forget(object);
    displayed_[object.place_].reset();
    hasGaps_ = true;
}

void ISession2D_InteractiveContext::Forget(CDPKTestAISShape& object) {
    Detect({});
    Unhighlight(object);
    if (!keepsChangesOnTop_) rowsAreFor_ = 0; // else texts stay in theirs
    NoteChange(object);
}

void ISession2D_InteractiveContext::RemoveAll() {
    Detect({});
    selected_.clear();
    displayed_.clear();
    ++revision_;
}

void ISession2D_InteractiveContext::KeepChangesOnTop(bool on) {
    keepsChangesOnTop_ = on;
    if (on) return;
    rowsAreFor_ = 0;
    for (const auto& object : GetDisplayed())
        if (std::exchange(object->isOnTop_, false)) NoteChange(*object);
}

// Of several things that are as near, the one on top. Beneath others, only what is drawn counts.
CDPKTestAISShape* ISession2D_InteractiveContext::Find(const gp_XY& pixel, Among among) const {
    constexpr double asNear = 0.5; // pixels
    struct Candidate {
        CDPKTestAISShape* object;
        Pick pick;
    };
    const Bounds around = Bounds::Between(mapping.ToSketch(pixel), mapping.ToSketch(pixel));
    const PickedPart last = among == Among::All ? PickedPart::Surroundings : PickedPart::Leader;
    const auto counts = [among](const CDPKTestAISShape& object) {
        return among == Among::NotSelected ? !object.isSelected_ : among == Among::All || !object.GetBox().isSymbol;
    };
    std::vector<Candidate> candidates; // the later ones are drawn over the others of their pen
    Pick best;
    for (const auto& object : GetDisplayed()) {
        const CDPKTestGraphic2dDimensionBox& box = object->GetBox();
        if (!counts(*object) || !box.IsVisible(mapping, around)) continue;
        const Pick pick = PickAt(box, mapping, pixel);
        if (pick.part > last) continue;
        candidates.push_back({object.get(), pick});
        best = std::min(best, pick);
    }
    CDPKTestAISShape* found = nullptr;
    const auto pen = [](const CDPKTestAISShape& object) { return BoxPen(object.GetBox(), ShownColor(object)); };
    for (const auto& [object, pick] : candidates) {
        if (pick.part != best.part || pick.distance > best.distance + asNear) continue;
        if (!found || pen(*object) >= pen(*found)) found = object;
    }
    return found;
}

void ISession2D_InteractiveContext::MoveTo(const gp_XY& pixel) {
    CDPKTestAISShape* found = Find(pixel, Among::All);
    Detect(found ? std::vector{found} : std::vector<CDPKTestAISShape*>());
}

void ISession2D_InteractiveContext::LookBeneath(const gp_XY& pixel) {
    if (detected_.size() != 1 || !detected_.front()->isSelected_) return;
    if (CDPKTestAISShape* found = Find(pixel, Among::NotSelected)) Detect({found});
}

void ISession2D_InteractiveContext::SelectArea(const gp_XY& from, const gp_XY& to) {
    const Bounds pixels = Bounds::Between(from, to);
    const Bounds places = Bounds::Between(mapping.ToSketch(from), mapping.ToSketch(to));
    std::vector<CDPKTestAISShape*> found;
    for (const auto& object : GetDisplayed())
        if (object->GetBox().IsVisible(mapping, places) && PickInside(object->GetBox(), mapping, pixels))
            found.push_back(object.get());
    Detect(std::move(found));
}

void ISession2D_InteractiveContext::Detect(std::vector<CDPKTestAISShape*> found) {
    if (found == detected_) return;
    detected_ = std::move(found);
    ++detectionRevision_;
}

void ISession2D_InteractiveContext::Select(bool join) {
    if (!join) ClearSelection();
    for (CDPKTestAISShape* object : detected_) Highlight(*object);
}

bool ISession2D_InteractiveContext::Highlight(CDPKTestAISShape& object) {
    if (object.isSelected_) return false;
    object.isSelected_ = true;
    selected_.insert(&object);
    NoteChange(object);
    return true;
}

bool ISession2D_InteractiveContext::Unhighlight(CDPKTestAISShape& object) {
    if (!object.isSelected_) return false;
    object.isSelected_ = false;
    selected_.erase(&object);
    NoteChange(object);
    return true;
}

void ISession2D_InteractiveContext::ClearSelection() {
    for (CDPKTestAISShape* object : selected_) {
        object->isSelected_ = false;
        NoteChange(*object);
    }
    selected_.clear();
}

int ISession2D_InteractiveContext::ShownColor(const CDPKTestAISShape& object) {
    return object.isSelected_ ? int(Orange) : object.GetBox().color;
}
