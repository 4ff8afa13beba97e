#pragma once
// The window of a sketch: its outline on the left, the sketch itself on the right. Carries out the commands of the
// sketch that open a dialog.

#include "desktop/ChildFrame.h"

class CDPKTest2DView;
class CDPKTestDoc;

class CSplittedChildFrame : public desktop::ChildFrame {
public:
    CSplittedChildFrame();

    bool OnCreateClient(desktop::Document& document, const desktop::DocumentTemplate& from) override;
    void OnActivate(bool active) override;
    // The commands of the 2D view work from the outline, too.
    CommandTarget* NextTarget() override;
    CDPKTest2DView* Get2DView() const { return view_; }

private:
    CDPKTestDoc& GetSketch() const;
    void AddCommands();

    CDPKTest2DView* view_ = nullptr;
};
