#pragma once
// What a view shows, what lies under the pointer, and what is selected.
//
// A click selects what was detected last, so whoever handles a press moves the detection to its place first. Selected
// things stay lit wherever the pointer goes.

#include "sketch/view/CDPKTestAISShape.h"
#include "sketch/view/Picker.h"

#include <functional>
#include <memory>
#include <unordered_set>
#include <vector>

class ISession2D_InteractiveContext {
public:
    explicit ISession2D_InteractiveContext(const ViewMapping& mapping) : mapping(mapping) {}
    virtual ~ISession2D_InteractiveContext() = default;

    // Its drawing is up to date. It lies over everything that is there.
    CDPKTestAISShape& Display(std::unique_ptr<CDPKTestAISShape> object);
    // The new object lies where the old one lay.
    CDPKTestAISShape& Replace(CDPKTestAISShape& old, std::unique_ptr<CDPKTestAISShape> object);
    // It shows nothing until it is replaced.
    void Blank(CDPKTestAISShape& object);
    void Remove(CDPKTestAISShape& object);
    void RemoveAll();
    // From then on, what replaces another object lies on top of all that lasts: the steps of a drag draw nothing else.
    // Off, it lasts again.
    void KeepChangesOnTop(bool on);
    static bool IsOnTop(const CDPKTestAISShape& object) { return object.isOnTop_; }
    const std::vector<std::unique_ptr<CDPKTestAISShape>>& GetDisplayed() const;

    // Detects at most one object at the pixel, or all in the area.
    virtual void MoveTo(const gp_XY& pixel);
    virtual void SelectArea(const gp_XY& from, const gp_XY& to);
    // The detected objects become the selection, or join it.
    virtual void Select(bool join);
    // For what joins the selection: where what was detected is selected already, detects the next thing below it.
    void LookBeneath(const gp_XY& pixel);
    void ForgetDetected() { Detect({}); }
    const std::vector<CDPKTestAISShape*>& GetDetected() const { return detected_; }

    bool Highlight(CDPKTestAISShape& object); // false: it was lit already
    bool Unhighlight(CDPKTestAISShape& object);
    void ClearSelection();
    // Orange when selected, else its own colour.
    static int ShownColor(const CDPKTestAISShape& object);
    static bool IsSelected(const CDPKTestAISShape& object) { return object.isSelected_; }

    // Another number means that there is something new to draw, not only what is detected.
    unsigned GetRevision() const { return revision_; }

protected:
    void Detect(std::vector<CDPKTestAISShape*> found);
    using Order = std::function<bool(const CDPKTestAISShape&, const CDPKTestAISShape&)>;
    void Sort(const Order& isBeneath);
    void NoteChange(const CDPKTestAISShape& object) { revision_ += !object.isOnTop_; }
    enum class Among { All, NotSelected, Shapes };
    CDPKTestAISShape* Find(const gp_XY& pixel, Among among) const;

    const ViewMapping& mapping;

private:
    void Forget(CDPKTestAISShape& object);
    void CloseGaps() const;
    void PutTextsInRows() const;

    mutable std::vector<std::unique_ptr<CDPKTestAISShape>> displayed_;
    mutable bool hasGaps_ = false;  // many are removed at once: the others move up later
    mutable double rowsAreFor_ = 0; // pixels for each unit; 0: texts may have others now
    std::vector<CDPKTestAISShape*> detected_;
    std::unordered_set<CDPKTestAISShape*> selected_;
    bool keepsChangesOnTop_ = false;
    unsigned revision_ = 0;
};
