#pragma once
// What the view of a sketch shows, by document labels, with the previews of tools. While a tool is at work, mouse moves
// and clicks go to it instead of picking.

#include "sketch/app/labels.h"
#include "sketch/view/Grid.h"
#include "sketch/view/ISession2D_InteractiveContext.h"

#include <TDF_Label.hxx>

#include <optional>
#include <unordered_map>

class CDPKTestDraggingShape;
namespace desktop {
class View;
}

class CDPKTestSession2DInteractiveContext : public ISession2D_InteractiveContext {
public:
    // The document hears from the view what the user selects, and tells everybody else.
    CDPKTestSession2DInteractiveContext(const ViewMapping& mapping, const Grid& grid, CDPKTestDoc& document,
                                        desktop::View& view);

    // Labels -------------------------------------------------------------------------------------------------------
    // Everything that belongs to the label: its own presentation, and those of its parts.
    void Present(const TDF_Label& label);
    void Unpresent(const TDF_Label& label);
    // Until it is presented again, over and under the same things as before.
    void Hide(const TDF_Label& label);
    void PresentSketch();
    void UnpresentSketch();
    // What is older lies beneath.
    void PutInOrder();
    CDPKTestAISShape* FindLabel(const TDF_Label& label) const; // null: nothing is shown for it
    TDF_Label LabelOf(const CDPKTestAISShape& object) const;
    // The one under the pointer.
    TDF_Label GetSelectedLabel() const;
    // What a drag from there moves. Symbols stay where they belong: they leave it to the shape beneath.
    TDF_Label GetDraggedLabel(const gp_XY& pixel) const;
    void SelectLabel(const TDF_Label& label);
    void DeselectLabel(const TDF_Label& label);
    void SetLabelColor(const TDF_Label& label, int color);

    // Tools --------------------------------------------------------------------------------------------------------
    void DisplayTemporary(const CDPKTestDraggingShape& tool);
    void RemoveTemporaries();
    const std::vector<std::unique_ptr<CDPKTestAISShape>>& GetTemporaries() const { return temporaries_; }
    void SetDragMode(bool on);
    bool IsDragMode() const { return dragMode_; }
    // Where the tool at work was told that the pointer is; none before its first move.
    const std::optional<gp_XY>& GetToolPlace() const { return toolPlace_; }

    void MoveTo(const gp_XY& pixel) override;
    void SelectArea(const gp_XY& from, const gp_XY& to) override;
    void Select(bool join) override;

private:
    void BindLabel(const TDF_Label& label, std::unique_ptr<CDPKTestAISShape> object);
    void UnbindLabel(const TDF_Label& label);
    int ColorOfSet(const TDF_Label& member) const;

    const Grid& grid_;
    CDPKTestDoc& document_;
    desktop::View& view_;
    std::unordered_map<TDF_Label, CDPKTestAISShape*, LabelHash> objects_;
    std::unordered_map<const CDPKTestAISShape*, TDF_Label> labels_;
    std::vector<std::unique_ptr<CDPKTestAISShape>> temporaries_;
    bool dragMode_ = false;
    std::optional<gp_XY> toolPlace_; // a tool tells moves from clicks by it
};
