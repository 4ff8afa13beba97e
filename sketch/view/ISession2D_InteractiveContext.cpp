/*
 * Holds the shown objects in one list from the lowest to the topmost, finds those under the
 * pointer or in an area, and lights the selected ones. A move fills the detection, and Select
 * makes the selection from it; both are plain pointers into the list, so Forget has to run before
 * a single object is destroyed. Each object knows its index in the list, which Replace, Remove and
 * Find rely on. Closing gaps and giving texts their rows are put off until GetDisplayed, so the
 * list should be read through it. Changes are counted in a revision, except those of objects kept
 * on top during a drag.
 */
#include "sketch/view/ISession2D_InteractiveContext.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <unordered_map>
#include <utility>

const std::vector<std::unique_ptr<CDPKTestAISShape>>& ISession2D_InteractiveContext::GetDisplayed() const {
    // Gaps go first, because placing the texts looks into every entry and a gap is null.
    if (hasGaps_) CloseGaps();
    // Rows are worked out for one zoom. Setting the remembered scale to 0 makes this differ, and
    // so forces them to be worked out again.
    if (rowsAreFor_ != mapping.PixelsPerUnit()) PutTextsInRows();
    return displayed_;
}

void ISession2D_InteractiveContext::CloseGaps() const {
    std::erase(displayed_, nullptr);
    // Moving up changes the indices, and a stale one would make Replace or Remove hit another
    // object.
    for (std::size_t i = 0; i < displayed_.size(); ++i) displayed_[i]->place_ = i;
    hasGaps_ = false;
}

// Most of it is in order, but for what came last.
void ISession2D_InteractiveContext::Sort(const Order& isBeneath) {
    // The order looks into both objects it compares, so no null may be left.
    if (hasGaps_) CloseGaps();
    const auto comesFirst = [&](const auto& a, const auto& b) { return isBeneath(*a, *b); };
    const auto unsorted = std::ranges::is_sorted_until(displayed_, comesFirst);
    if (unsorted == displayed_.end()) return;
    // Only the tail is sorted and then merged in: of 1 3 5 2 4, the tail 2 4 is in order already
    // and the merge gives 1 2 3 4 5.
    std::sort(unsorted, displayed_.end(), comesFirst);
    std::inplace_merge(displayed_.begin(), unsorted, displayed_.end(), comesFirst);
    // There are no gaps now; this is called to number the objects anew. Rows are dropped as well,
    // since the older texts choose theirs first.
    CloseGaps();
    rowsAreFor_ = 0;
    ++revision_;
}

namespace {

// What texts keep off in the window, by cells that are as wide as the widest: a text meets none but those of the
// nearest nine.
class TakenRoom {
public:
    // The cell must be at least as wide as anything that is added or asked about, or two places
    // could meet across more than one cell.
    explicit TakenRoom(double cellSize) : cellSize_(cellSize) {}

    // A place is entered once, under the cell of its centre, however far it reaches into others.
    void Add(const Bounds& place) { cells_[CellOf(place)].push_back(place); }
    bool Meets(const Bounds& place) const {
        // Two places no larger than a cell can only meet if their centres are less than a cell
        // apart, so the neighbours on each side are enough. With cells of 100, centres at 190 and
        // 210 are in cells 1 and 2 and still find each other.
        const Cell middle = CellOf(place);
        for (const int right : {0, 1, -1})
            for (const int down : {0, 1, -1}) {
                const auto cell = cells_.find({middle.first + right, middle.second + down});
                if (cell == cells_.end()) continue;
                if (std::ranges::any_of(cell->second, [&](const Bounds& other) { return other.Meets(place); }))
                    return true;
            }
        return false;
    }

private:
    using Cell = std::pair<double, double>; // far enlarged, no integer holds them
    struct Hash {
        std::size_t operator()(const Cell& cell) const {
            return std::hash<double>()(cell.first) + 31 * std::hash<double>()(cell.second);
        }
    };
    Cell CellOf(const Bounds& place) const {
        return {std::floor(place.Centre().X() / cellSize_), std::floor(place.Centre().Y() / cellSize_)};
    }

    double cellSize_;
    std::unordered_map<Cell, std::vector<Bounds>, Hash> cells_;
};

} // namespace

// Each into the first row where it lies on no other; in a crowd it stays in its own. Older ones choose first, and
// letters last. For a small symbol a text moves by one row at most: far from its place it would say something else.
void ISession2D_InteractiveContext::PutTextsInRows() const {
    constexpr std::array rows{0, 1, 2, 3, -1, -2, 4, -3};
    constexpr double gap = 1; // millimetres
    constexpr double largestSymbol = 5;
    std::vector<BoxText*> texts;
    // Small symbols are looked up in cells of the same size, so these can't be smaller than the
    // largest symbol, even when all texts are narrow.
    double widest = largestSymbol;
    for (const auto& object : displayed_)
        if (std::optional<BoxText>& text = object->box_.text) {
            texts.push_back(&*text);
            widest = std::max(widest, text->width);
        }
    // Stable, so that within the letters and within the rest the older ones still come first.
    std::ranges::stable_partition(texts, [](const BoxText* text) { return !text->isLetter; });

    const double scale = mapping.PixelsPerMillimetre();
    // The widest text with its gap on both sides must fit a cell. The second one starts as an
    // empty copy with the same cells.
    TakenRoom taken((widest + 2 * gap) * scale), symbols = taken;
    for (const auto& object : displayed_)
        for (const Bounds& symbol : object->box_.SmallSymbols(mapping)) symbols.Add(symbol);
    for (BoxText* text : texts) {
        const auto meetsNoText = [&](int row) {
            // The test leaves the tried row in the text, as its place in the window depends on it.
            // The search below stops at the first row that fits, and so the text already stands in
            // it.
            text->row = row;
            return !taken.Meets(text->InWindow(mapping).Grown(gap * scale));
        };
        const auto isFree = [&](int row) { return meetsNoText(row) && !symbols.Meets(text->InWindow(mapping)); };
        if (std::ranges::none_of(rows, meetsNoText)) {
            // A text that found no room isn't entered, so later texts don't keep off it.
            text->row = 0;
            continue;
        }
        const int row = text->row;
        // These tests set the row too. From row 2 they try 2, 3 and 1 and stop at the first that
        // is free of texts and symbols; if none is, the text goes back to row 2, over the symbol.
        if (!isFree(row) && !isFree(row + 1) && !isFree(row - 1)) text->row = row;
        taken.Add(text->InWindow(mapping));
    }
    rowsAreFor_ = mapping.PixelsPerUnit();
}

CDPKTestAISShape& ISession2D_InteractiveContext::Display(std::unique_ptr<CDPKTestAISShape> object) {
    // Right even while there are gaps, since an emptied entry still counts in the size.
    object->place_ = displayed_.size();
    displayed_.push_back(std::move(object));
    rowsAreFor_ = 0;
    NoteChange(*displayed_.back());
    return *displayed_.back();
}

CDPKTestAISShape& ISession2D_InteractiveContext::Replace(CDPKTestAISShape& old,
                                                         std::unique_ptr<CDPKTestAISShape> object) {
    const std::size_t place = old.place_;
    // This counts the change by the old object. In a drag, the first replacement raises the
    // revision because the old object was not yet on top; the next ones replace objects that are,
    // and don't.
    Forget(old);
    object->place_ = place;
    object->isOnTop_ = keepsChangesOnTop_;
    // During a drag the rows aren't worked out anew, so without this the text would jump to
    // another one.
    if (object->box_.text && old.box_.text) object->box_.text->row = old.box_.text->row;
    // The old object is destroyed here; nothing may be read from it afterwards.
    displayed_[place] = std::move(object);
    return *displayed_[place];
}

void ISession2D_InteractiveContext::Blank(CDPKTestAISShape& object) {
    Detect({});
    // Only the drawing is emptied. The object keeps its index, and stays selected if it was.
    object.box_ = {};
    NoteChange(object);
}

void ISession2D_InteractiveContext::Remove(CDPKTestAISShape& object) {
    Forget(object);
    // The entry stays as a null, so the indices of all others remain right until the gaps are
    // closed.
    displayed_[object.place_].reset();
    hasGaps_ = true;
}

void ISession2D_InteractiveContext::Forget(CDPKTestAISShape& object) {
    // The whole detection is dropped, not just this object; the next move finds it again.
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
    // The mark is taken off before the change is noted, because what is still on top wouldn't be
    // counted.
    for (const auto& object : GetDisplayed())
        if (std::exchange(object->isOnTop_, false)) NoteChange(*object);
}

// Of several things that are as near, the one on top, which is what is selected; of several selected ones the lowest,
// so that the next click with Shift goes on from there. Beneath others, only what is drawn counts.
CDPKTestAISShape* ISession2D_InteractiveContext::Find(const gp_XY& pixel, Among among) const {
    constexpr double asNear = 0.5; // pixels
    struct Candidate {
        CDPKTestAISShape* object;
        Pick pick;
    };
    const Bounds around = Bounds::Between(mapping.ToSketch(pixel), mapping.ToSketch(pixel));
    // The parts of a drawing are ranked, and a lower one is the better hit. When looking for
    // something beneath, hits ranked after the leader are left out.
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
    const auto isBeneathDetected = [&](const CDPKTestAISShape& object) {
        // Looking for what isn't selected needs a detected object to compare with, so the caller
        // must have one.
        return among == Among::NotSelected && object.place_ < detected_.front()->place_;
    };
    // First what lies beneath the detected object, then the higher pen, then the place in the
    // list: the topmost wins, but between two selected ones the lowest.
    const auto comesBefore = [&](const CDPKTestAISShape& a, const CDPKTestAISShape& b) {
        if (isBeneathDetected(a) != isBeneathDetected(b)) return isBeneathDetected(a);
        const BoxPen penOfA(a.GetBox(), ShownColor(a)), penOfB(b.GetBox(), ShownColor(b));
        if (penOfA != penOfB) return penOfA > penOfB;
        return a.isSelected_ && b.isSelected_ ? a.place_ < b.place_ : a.place_ > b.place_;
    };
    CDPKTestAISShape* found = nullptr;
    for (const auto& [object, pick] : candidates) {
        // A second pass, since the best is known only after all were seen. If the best is 1.2
        // pixels away, others hit on the same part compete up to 1.7.
        if (pick.part != best.part || pick.distance > best.distance + asNear) continue;
        if (!found || comesBefore(*object, *found)) found = object;
    }
    return found;
}

void ISession2D_InteractiveContext::MoveTo(const gp_XY& pixel) {
    CDPKTestAISShape* found = Find(pixel, Among::All);
    // Finding nothing empties the detection, so a plain click there clears the selection.
    Detect(found ? std::vector{found} : std::vector<CDPKTestAISShape*>());
}

// Who collects shapes for a constraint means the shape on which a dimension's arrow ends.
void ISession2D_InteractiveContext::LookBeneath(const gp_XY& pixel) {
    if (detected_.size() != 1) return;
    const CDPKTestGraphic2dDimensionBox& box = detected_.front()->GetBox();
    const auto isSymbol = [](const CDPKTestAISShape* object) { return object->GetBox().isSymbol; };
    // A symbol with a text that was hit beside its mark.
    const bool isArrow = box.isSymbol && box.text && PickAt(box, mapping, pixel).part != PickedPart::Mark;
    CDPKTestAISShape* found = nullptr;
    if (detected_.front()->isSelected_)
        found = Find(pixel, Among::NotSelected);
    else if (isArrow && !selected_.empty() && std::ranges::none_of(selected_, isSymbol))
        found = Find(pixel, Among::Shapes);
    // With nothing beneath, the detection stays as it was.
    if (found) Detect({found});
}

void ISession2D_InteractiveContext::SelectArea(const gp_XY& from, const gp_XY& to) {
    const Bounds pixels = Bounds::Between(from, to);
    const Bounds places = Bounds::Between(mapping.ToSketch(from), mapping.ToSketch(to));
    std::vector<CDPKTestAISShape*> found;
    // The area is needed twice: in sketch units to pass over what is elsewhere, and in pixels for
    // the picking itself.
    for (const auto& object : GetDisplayed())
        if (object->GetBox().IsVisible(mapping, places) && PickInside(object->GetBox(), mapping, pixels))
            found.push_back(object.get());
    Detect(std::move(found));
}

void ISession2D_InteractiveContext::Detect(std::vector<CDPKTestAISShape*> found) { detected_ = std::move(found); }

void ISession2D_InteractiveContext::Select(bool join) {
    if (!join) ClearSelection();
    // When joining, an object that is lit already stays lit; a second click doesn't take it out.
    for (CDPKTestAISShape* object : detected_) Highlight(*object);
}

bool ISession2D_InteractiveContext::Highlight(CDPKTestAISShape& object) {
    // The early return keeps the revision still and tells the caller that nothing changed.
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
    // Unhighlight would erase from the set while this loop walks through it, so the marks are
    // taken off here and the set is emptied at the end.
    for (CDPKTestAISShape* object : selected_) {
        object->isSelected_ = false;
        NoteChange(*object);
    }
    selected_.clear();
}

// Worked out on each call and not stored in the object, so its own colour is back as soon as it is
// no longer selected.
int ISession2D_InteractiveContext::ShownColor(const CDPKTestAISShape& object) {
    return object.isSelected_ ? int(Orange) : object.GetBox().color;
}
