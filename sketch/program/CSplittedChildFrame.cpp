/*
 * Sets up a sketch window as a splitter with two views of one document, and tells the main window
 * which sketch is in front. Commands that need a dialog are bound here, and the sketch itself is
 * asked whether they are possible; NextTarget() passes command handling on to the 2D view. That
 * view is made in OnCreateClient(), so view_ is null until then.
 */
#include "sketch/program/CSplittedChildFrame.h"

#include "desktop/Application.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/menus.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/program/CDPKTest2DView.h"
#include "sketch/program/CMainFrame.h"
#include "sketch/program/object_dialogs.h"

#include <QSplitter>

using desktop::CommandState;

CSplittedChildFrame::CSplittedChildFrame() { AddCommands(); }

void CSplittedChildFrame::AddCommands() {
    OnCommand(
        ShowProperties, [this] { EditProperties(GetSketch()); },
        [this](CommandState& state) { state.Enable(GetSketch().CanShowProperties()); });
    OnCommand(
        AddConstraintCommand, [this] { AskForConstraint(GetSketch()); },
        [this](CommandState& state) { state.Enable(!GetSketch().IsBusy()); });
    OnCommand(
        AddToRigidSetCommand, [this] { AskForRigidSet(GetSketch()); },
        [this](CommandState& state) { state.Enable(GetSketch().CanAddToRigidSet()); });
    OnCommand(
        ShakeCommand, [this] { AskForShake(GetSketch()); },
        [this](CommandState& state) { state.Enable(GetSketch().CanShake()); });
}

// Needs an attached document, as a reference can't be null; OnActivate() asks GetDocument() itself
// because it allows for none.
CDPKTestDoc& CSplittedChildFrame::GetSketch() const { return *static_cast<CDPKTestDoc*>(GetDocument()); }

bool CSplittedChildFrame::OnCreateClient(desktop::Document& document, const desktop::DocumentTemplate& from) {
    auto* splitter = new QSplitter;
    // release() gives up ownership; the splitter becomes the parent in addWidget() and deletes the
    // view.
    desktop::View* outline = from.CreateView().release();
    view_ = new CDPKTest2DView;
    splitter->addWidget(outline);
    splitter->addWidget(view_);
    splitter->setStretchFactor(0, 1);
    splitter->setStretchFactor(1, 3);
    // Sizes that don't add up to the splitter's width count as proportions: at 800 pixels the
    // outline gets about 200.
    splitter->setSizes({1000, 3000});
    splitter->setChildrenCollapsible(false);
    setWidget(splitter);
    outline->Attach(document);
    view_->Attach(document);
    SetActiveView(view_);
    desktop::AddAccelerators(*view_, {{QKeySequence(Qt::Key_Delete), DeleteSelected}}, false);
    return true;
}

desktop::CommandTarget* CSplittedChildFrame::NextTarget() { return view_; }

// What is half drawn doesn't wait for the window to come back.
void CSplittedChildFrame::OnActivate(bool active) {
    ChildFrame::OnActivate(active);
    auto* sketch = static_cast<CDPKTestDoc*>(GetDocument());
    auto* main = static_cast<CMainFrame*>(desktop::Application::Get().GetMainFrame());
    if (active) {
        main->SetActiveDocument(sketch);
        if (sketch) sketch->ShowReady();
        return;
    }
    if (sketch) sketch->StopTools();
    main->ClearActiveDocument();
}
