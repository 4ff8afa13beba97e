/*
 * Turns the label tree of a sketch into the flat list of lines that show with the branches now
 * open. Get() reads the list on demand; opening, closing and a new sketch just change what is
 * remembered and call Forget(), after which earlier line numbers and references no longer hold.
 * The two main branches have no label and start open, so the closed ones are remembered, by kind;
 * of the labels it is the open ones.
 */
#include "sketch/program/OutlineLines.h"

#include "desktop/Texts.h"
#include "sketch/app/texts.h"

#include <algorithm>
#include <utility>

using Branch = OutlineLine::Branch;

void OutlineLines::SetSketch(const CDPKTestDoc* sketch) {
    sketch_ = sketch;
    // Undo and Redo keep the labels, and what is open with them; another file's are others.
    const TDocStd_Document* data = sketch ? sketch->GetData().get() : data_;
    // A null sketch leaves data_ and the open labels alone, in case the same data comes back.
    // Closed main branches stay closed even for another file.
    if (std::exchange(data_, data) != data) open_.clear();
    Forget();
}

void OutlineLines::Forget() {
    areRead_ = false;
    lines_.clear();
}

OutlineText OutlineLines::Describe(int line) {
    const OutlineLine& shown = Get()[line];
    if (!shown.label.IsNull()) return DescribeLine(*sketch_, shown.label);
    const int text = shown.branchKind == OutlineKind::Geometry ? GeometryText : ConstraintsText;
    return {desktop::GetText(text), shown.branchKind};
}

int OutlineLines::Find(const TDF_Label& label) {
    const auto found = std::ranges::find(Get(), label, &OutlineLine::label);
    return found == lines_.end() ? -1 : static_cast<int>(found - lines_.begin());
}

void OutlineLines::Open(int line) {
    // This refers into lines_, which Forget() empties, so Forget() has to come last.
    const OutlineLine& opened = Get()[line];
    if (opened.label.IsNull())
        closedBranches_.erase(static_cast<int>(opened.branchKind));
    else
        open_.insert(opened.label);
    Forget();
}

void OutlineLines::Close(int line) {
    const OutlineLine& closed = Get()[line];
    if (closed.label.IsNull())
        closedBranches_.insert(static_cast<int>(closed.branchKind));
    else
        open_.erase(closed.label);
    Forget();
}

// Reading ------------------------------------------------------------------------------------------------------------

namespace {

constexpr double keyStep = 1024; // between children that have no order of their own

// Children with a number stand in its order, the others in that of the document.
void SortByKey(std::vector<TDF_Label>& children) {
    std::vector<std::pair<double, TDF_Label>> keyed;
    double running = 0, key = 0;
    for (const TDF_Label& child : children) {
        // Say A and B have shapes but no number, C has a shape and the number 512, and D has no
        // shape. A gets 0, B 1024, C 512, and D takes over C's 512. The order becomes A, C, D, B:
        // a child without a shape stays with the one before it.
        if (!GetLabelShape(child).IsNull()) {
            const std::optional<double> own = GetLabelReal(child);
            key = own.value_or(running);
            if (!own) running += keyStep;
        }
        keyed.emplace_back(key, child);
    }
    // Has to be stable, since equal keys must keep the document's order.
    std::stable_sort(keyed.begin(), keyed.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    std::transform(keyed.begin(), keyed.end(), children.begin(), [](const auto& each) { return each.second; });
}

} // namespace

const std::vector<OutlineLine>& OutlineLines::Get() {
    if (!areRead_) Read();
    return lines_;
}

void OutlineLines::Read() {
    // Set even when there is no sketch, so that the empty list counts as read.
    areRead_ = true;
    if (!sketch_ || sketch_->GetData().IsNull()) return; // it has just closed
    std::vector<TDF_Label> geometry, constraints;
    for (const TDF_Label& label : CollectChildLabels(sketch_->GetSketchLabel()))
        (GetLabelConstraint(label).IsNull() ? geometry : constraints).push_back(label);
    AddBranch(OutlineKind::Geometry, geometry);
    AddBranch(OutlineKind::Constraints, constraints);
}

void OutlineLines::AddBranch(OutlineKind kind, const std::vector<TDF_Label>& children) {
    const bool isClosed = closedBranches_.contains(static_cast<int>(kind));
    lines_.push_back({{}, kind, 0, children.empty() ? Branch::None : isClosed ? Branch::Closed : Branch::Open});
    if (!isClosed) AddLines({}, children, 1);
}

void OutlineLines::AddLines(const TDF_Label& parent, std::vector<TDF_Label> children, int depth) {
    // Directly below a main branch the document's order stays; only deeper levels are sorted.
    if (!parent.IsNull()) SortByKey(children);
    for (const TDF_Label& child : children) {
        std::vector<TDF_Label> parts = CollectChildLabels(child);
        const bool isOpen = !parts.empty() && open_.contains(child);
        const Branch branch = parts.empty() ? Branch::None : isOpen ? Branch::Open : Branch::Closed;
        // Lines below Constraints get the kind Geometry, too: Describe(), Open() and Close() look
        // at the kind only where the label is null.
        lines_.push_back({child, OutlineKind::Geometry, depth, branch});
        if (isOpen) AddLines(child, std::move(parts), depth + 1);
    }
}
