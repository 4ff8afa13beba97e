/*
 * Ties the labels of a document to the objects that a view shows, and sends the pointer either to
 * picking or to a tool. Presenting walks down from a label, makes an object for it and binds the
 * two in a pair of maps, one for each direction, which have to change together because their
 * pointers don't own the objects. Colours are set after binding, as they find their object through
 * the maps. With drag mode on, moves and clicks end in the document's DragMove and DragEnd; with
 * it off, the base class picks and lights objects, and their labels are then passed on to the
 * document's selection.
 */
#include "sketch/view/CDPKTestSession2DInteractiveContext.h"

#include "sketch/app/CDPKTestDoc.h"
#include "sketch/view/constraint_presentations.h"
#include "sketch/view/geometry_presentations.h"

#include <Standard_Failure.hxx>

#include <algorithm>

namespace {

// Both ends belong to the range, hence the one more.
constexpr int setColors = LastSetColor - FirstSetColor + 1;

// What can't be shown is left out; everything else of the sketch stays as it is.
template <class Make>
std::unique_ptr<CDPKTestAISShape> TryToMake(const Make& make) {
    // Only failures of Open CASCADE are caught here; other exceptions go on to the caller.
    try {
        std::unique_ptr<CDPKTestAISShape> object = make();
        if (object) object->Update();
        return object;
    } catch (const Standard_Failure&) {
        // BindLabel takes null as an order to remove what was shown for the label, so an outdated
        // picture doesn't stay behind.
        return nullptr;
    }
}

} // namespace

CDPKTestSession2DInteractiveContext::CDPKTestSession2DInteractiveContext(const ViewMapping& mapping, const Grid& grid,
                                                                         CDPKTestDoc& document, desktop::View& view)
    : ISession2D_InteractiveContext(mapping), grid_(grid), document_(document), view_(view) {}

// Labels --------------------------------------------------------------------------------------------------------------

// The copies below a constraint aren't shown.
void CDPKTestSession2DInteractiveContext::Present(const TDF_Label& label) {
    if (!GetLabelConstraint(label.Father()).IsNull()) return;
    if (const TopoDS_Shape shape = GetLabelShape(label); !shape.IsNull()) {
        BindLabel(label, TryToMake([&] { return MakeShapePresentation(shape, document_); }));
        SetLabelColor(label, ColorOfSet(label));
        // Parts come after their whole, so those shown for the first time lie over it. Each takes
        // the colour of its own membership, not that of the whole.
        for (const TDF_Label& part : CollectChildLabels(label)) Present(part);
    } else if (!GetLabelConstraint(label).IsNull()) {
        BindLabel(label, TryToMake([&] { return MakeConstraintPresentation(label, document_); }));
        SetLabelColor(label, GetLabelInteger(label).value_or(Green));
    } else if (const TDF_Label member = GetReferencedLabel(label); !member.IsNull()) {
        // A label that refers to another has no object of its own: presenting it just colours the
        // member it refers to.
        SetLabelColor(member, ColorOfSet(member));
    }
}

void CDPKTestSession2DInteractiveContext::Unpresent(const TDF_Label& label) {
    if (const TDF_Label member = GetReferencedLabel(label); !member.IsNull()) {
        // White is set outright instead of asking ColorOfSet, so it doesn't matter whether the
        // document still finds the membership at this moment.
        SetLabelColor(member, White);
        return;
    }
    // Nothing below a constraint was ever bound by Present, so there is nothing to look for there.
    if (GetLabelConstraint(label).IsNull())
        for (const TDF_Label& part : CollectChildLabels(label)) Unpresent(part);
    UnbindLabel(label);
}

void CDPKTestSession2DInteractiveContext::Hide(const TDF_Label& label) {
    // The object stays bound while it is blank. That is why the next Present reaches Replace in
    // BindLabel and gets the old place back.
    if (CDPKTestAISShape* object = FindLabel(label)) Blank(*object);
    if (GetLabelConstraint(label).IsNull())
        for (const TDF_Label& part : CollectChildLabels(label)) Hide(part);
}

void CDPKTestSession2DInteractiveContext::PresentSketch() {
    for (const TDF_Label& object : CollectChildLabels(document_.GetSketchLabel())) Present(object);
}

void CDPKTestSession2DInteractiveContext::UnpresentSketch() {
    // RemoveAll destroys the objects, so both maps must let go of their pointers too.
    objects_.clear();
    labels_.clear();
    RemoveAll();
}

void CDPKTestSession2DInteractiveContext::PutInOrder() {
    Sort([this](const CDPKTestAISShape& a, const CDPKTestAISShape& b) { return ComesBefore(LabelOf(a), LabelOf(b)); });
}

int CDPKTestSession2DInteractiveContext::ColorOfSet(const TDF_Label& member) const {
    const TDF_Label membership = document_.FindMembership(member);
    // The number of a set stands on the father of the membership. Number 1 gets FirstSetColor, and
    // number setColors + 1 starts again there, since (number - 1) % setColors is 0 for both. No
    // set, no number, zero or less gives White.
    const int number = membership.IsNull() ? 0 : GetLabelInteger(membership.Father()).value_or(0);
    return number <= 0 ? int(White) : FirstSetColor + (number - 1) % setColors;
}

void CDPKTestSession2DInteractiveContext::BindLabel(const TDF_Label& label, std::unique_ptr<CDPKTestAISShape> object) {
    if (!object) return UnbindLabel(label);
    CDPKTestAISShape* before = FindLabel(label);
    // Replace destroys the old object, so its address must leave the map first: a later object
    // could get the same one. The entry in objects_ is simply overwritten below.
    if (before) labels_.erase(before);
    CDPKTestAISShape& shown = before ? Replace(*before, std::move(object)) : Display(std::move(object));
    objects_[label] = &shown;
    labels_[&shown] = label;
    // Replace unlights the old object and doesn't light the new one; the document still knows what
    // is selected.
    if (document_.IsLabelSelected(label)) Highlight(shown);
}

void CDPKTestSession2DInteractiveContext::UnbindLabel(const TDF_Label& label) {
    const auto found = objects_.find(label);
    if (found == objects_.end()) return;
    // The entry in objects_ goes last, because its pointer is needed for both steps before.
    labels_.erase(found->second);
    Remove(*found->second);
    objects_.erase(found);
}

CDPKTestAISShape* CDPKTestSession2DInteractiveContext::FindLabel(const TDF_Label& label) const {
    const auto found = objects_.find(label);
    return found == objects_.end() ? nullptr : found->second;
}

TDF_Label CDPKTestSession2DInteractiveContext::LabelOf(const CDPKTestAISShape& object) const {
    const auto found = labels_.find(&object);
    return found == labels_.end() ? TDF_Label() : found->second;
}

TDF_Label CDPKTestSession2DInteractiveContext::GetSelectedLabel() const {
    // This reads what is detected, not what is selected. After an area caught several objects
    // there is no single answer, and the label is null.
    return GetDetected().size() == 1 ? LabelOf(*GetDetected().front()) : TDF_Label();
}

TDF_Label CDPKTestSession2DInteractiveContext::GetDraggedLabel(const gp_XY& pixel) const {
    TDF_Label label = GetSelectedLabel();
    if (!label.IsNull() && !GetLabelConstraint(label).IsNull()) {
        const CDPKTestAISShape* shape = Find(pixel, Among::Shapes);
        label = shape ? LabelOf(*shape) : TDF_Label();
    }
    // Only a vertex that isn't selected needs a closer look; a selected one is already what the
    // user means.
    if (label.IsNull() || document_.IsLabelSelected(label) || GetLabelShape(label).ShapeType() != TopAbs_VERTEX)
        return label;
    // Of several ends on one spot, that of the selected edge.
    const auto inWindow = [&](const TDF_Label& end) { return mapping.ToWindow(document_.GetLabelPoint2d(end).XY()); };
    // Measured in the window, so two ends may count as one spot when zoomed out and as two when
    // zoomed in.
    const auto isHere = [&](const TDF_Label& end) { return (inWindow(end) - inWindow(label)).Modulus() < 1; };
    for (const TDF_Label& edge : document_.GetSelection()) {
        // Constraints in the selection have no shape and no ends to drag.
        if (GetLabelShape(edge).IsNull()) continue;
        const std::vector<TDF_Label> ends = CollectChildLabels(edge);
        const auto end = std::find_if(ends.begin(), ends.end(), isHere);
        if (end != ends.end()) return *end;
    }
    return label;
}

void CDPKTestSession2DInteractiveContext::SelectLabel(const TDF_Label& label) {
    if (CDPKTestAISShape* object = FindLabel(label)) Highlight(*object);
}

void CDPKTestSession2DInteractiveContext::DeselectLabel(const TDF_Label& label) {
    if (CDPKTestAISShape* object = FindLabel(label)) Unhighlight(*object);
}

void CDPKTestSession2DInteractiveContext::SetLabelColor(const TDF_Label& label, int color) {
    CDPKTestAISShape* object = FindLabel(label);
    // Setting the same colour again must not raise the revision, which would ask for a new
    // drawing.
    if (!object || object->GetBox().color == color) return;
    object->SetColor(color);
    NoteChange(*object);
}

// Tools ---------------------------------------------------------------------------------------------------------------

void CDPKTestSession2DInteractiveContext::DisplayTemporary(const CDPKTestDraggingShape& tool) {
    // Previews are kept apart from the displayed objects, so they are never detected or selected.
    // They are added to the earlier ones until RemoveTemporaries is called.
    for (const PreviewShape& preview : tool.GetPreview())
        if (auto object =
                TryToMake([&] { return MakeShapePresentation(preview.shape, document_, true, preview.auxiliary); }))
            temporaries_.push_back(std::move(object));
}

void CDPKTestSession2DInteractiveContext::RemoveTemporaries() { temporaries_.clear(); }

void CDPKTestSession2DInteractiveContext::SetDragMode(bool on) {
    dragMode_ = on;
    KeepChangesOnTop(on);
    // Without a place, the first move of the next tool gets through even if the pointer is where
    // the last tool left it. Dropping the detection keeps a click from selecting something found
    // before the switch.
    toolPlace_.reset();
    Detect({});
}

void CDPKTestSession2DInteractiveContext::MoveTo(const gp_XY& pixel) {
    if (!dragMode_) return ISession2D_InteractiveContext::MoveTo(pixel);
    gp_XY place = mapping.ToSketch(pixel);
    if (document_.SnapsToPoint()) place = grid_.Snap(place);
    // Compared after snapping: on an unturned grid from zero with steps of 1, going from x = 2.1
    // to 2.4 stays at 2, and the document isn't troubled again.
    if (toolPlace_ && toolPlace_->IsEqual(place, 0)) return;
    toolPlace_ = place;
    document_.DragMove(place.X(), place.Y());
}

void CDPKTestSession2DInteractiveContext::SelectArea(const gp_XY& from, const gp_XY& to) {
    // A tool has no use for an area; only the corner where the pointer is now counts as a move.
    if (dragMode_)
        MoveTo(to);
    else
        ISession2D_InteractiveContext::SelectArea(from, to);
}

void CDPKTestSession2DInteractiveContext::Select(bool join) {
    if (dragMode_) return document_.DragEnd();
    // This has to come before the labels are added below, or they would be cleared with the old
    // ones.
    if (!join && !document_.GetSelection().empty()) document_.ClearSelection();
    ISession2D_InteractiveContext::Select(join);
    // The base class has lit the detected objects by now; the document is told which labels they
    // stand for. Objects without a label are passed over.
    for (const CDPKTestAISShape* object : GetDetected())
        if (const TDF_Label label = LabelOf(*object); !label.IsNull()) document_.SelectLabel(label, &view_);
}
