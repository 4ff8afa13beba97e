#pragma once
// What the document tells its views. Code 0, the plain desktop::Hint, says that anything may have changed.

#include "desktop/Document.h"

#include <TDF_Label.hxx>

#include <vector>

class CDPKTestDraggingShape;

enum HintCode : int {
    HintAdded = 1,            // label: show it
    HintChanged = 2,          // label: show it anew
    HintRemoved = 3,          // label: drop it; unless undone, it still has its attributes
    HintArgumentsChanged = 4, // label of a constraint: show it anew
    HintRedraw = 5,           // everything is up to date: draw
    HintSketchOpened = 6,     // show the whole sketch
    HintSketchClosing = 7,    // drop the whole sketch
    HintSelected = 8,         // label
    HintDeselected = 9,       // label
    HintSelectionCleared = 10,
    HintToolShapes = 11,        // tool: show its preview shapes
    HintToolShapesRemoved = 12, // drop all preview shapes
    HintDragged = 13,           // label: hide it, its tool shows it; of a constraint: its shapes are on their way
    HintReleased = 14,          // label: show it again
    HintDragMode = 17,          // on
    HintSelection = 18,         // labels: show them as selected
    HintFaulty = 21,            // label of a constraint: surplus, in conflict, or what a solve fails at
    HintHolds = 22,             // label of a constraint
    HintFilled = 23,            // an empty sketch got a whole drawing: bring it into sight
    HintInOrder = 24,           // what came back may be older than what it lies over
};

struct SketchHint : desktop::Hint {
    explicit SketchHint(HintCode code) : Hint{code} {}
    SketchHint(HintCode code, const TDF_Label& label) : Hint{code}, label(label) {}
    SketchHint(HintCode code, const std::vector<TDF_Label>& labels) : Hint{code}, labels(&labels) {}
    SketchHint(HintCode code, const CDPKTestDraggingShape& tool) : Hint{code}, tool(&tool) {}
    SketchHint(HintCode code, bool on) : Hint{code}, on(on) {}

    TDF_Label label;
    const std::vector<TDF_Label>* labels = nullptr;
    const CDPKTestDraggingShape* tool = nullptr;
    bool on = false;
};
