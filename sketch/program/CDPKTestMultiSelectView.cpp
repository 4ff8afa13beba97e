/*
 * Fills the view with one OutlineList and stands between it and the rest of the program. Commands
 * bound here act on the list's current line, and the keys added at the end of the constructor lead
 * to them. Document hints come the other way: they hand the list its sketch, take it away, or tell
 * it what to read or draw again.
 */
#include "sketch/program/CDPKTestMultiSelectView.h"

#include "desktop/menus.h"
#include "sketch/program/OutlineList.h"
#include "sketch/program/program_commands.h"

#include <QVBoxLayout>

using desktop::CommandState;

CDPKTestMultiSelectView::CDPKTestMultiSelectView() : list_(new OutlineList(*this)) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(list_);
    setFocusProxy(list_);

    // Closing a line is offered even while several are selected; opening one and both arrow keys
    // are not.
    const auto whenThere = [this](CommandState& state) { state.Enable(!list_->GetLines().empty()); };
    const auto whenClear = [this](CommandState& state) {
        state.Enable(!list_->GetLines().empty() && !list_->HasSeveralSelected());
    };
    OnCommand(
        ExpandLine, [this] { list_->Open(list_->GetCurrentLine()); }, whenClear);
    OnCommand(
        CollapseLine, [this] { list_->Close(list_->GetCurrentLine()); }, whenThere);
    OnCommand(
        ExpandOrGoDown, [this] { list_->OpenOrGoDown(); }, whenClear);
    OnCommand(
        CollapseOrGoUp, [this] { list_->CloseOrGoUp(); }, whenClear);
    desktop::AddAccelerators(*list_,
                             {{QKeySequence(Qt::Key_Right), ExpandOrGoDown},
                              {QKeySequence(Qt::Key_Left), CollapseOrGoUp},
                              {QKeySequence(Qt::Key_Return), ShowProperties},
                              {QKeySequence(Qt::Key_Enter), ShowProperties},
                              {QKeySequence(Qt::Key_Delete), DeleteSelected}},
                             false);
}

void CDPKTestMultiSelectView::OnInitialUpdate() { list_->SetSketch(static_cast<CDPKTestDoc*>(GetDocument())); }

void CDPKTestMultiSelectView::OnUpdate(desktop::View*, const desktop::Hint& hint) {
    switch (hint.code) {
    case HintSketchClosing:
        list_->SetSketch(nullptr);
        break;
    case HintSketchOpened:
        list_->SetSketch(static_cast<CDPKTestDoc*>(GetDocument()));
        break;
    case HintAdded:
    case HintRemoved:
        list_->NoteChange();
        break;
    case HintChanged:
        // Whoever sends HintChanged or HintSelected has to send a SketchHint, since the cast goes
        // by the code alone.
        list_->NoteChangeOf(static_cast<const SketchHint&>(hint).label);
        break;
    case HintSelected:
        list_->Follow(static_cast<const SketchHint&>(hint).label);
        list_->viewport()->update();
        break;
    default:
        list_->viewport()->update();
        break;
    }
}
