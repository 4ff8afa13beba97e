// What users do with a PERT chart: focus, keys and commands.

#include "desktop/Application.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/pert/CPERTTamrel.h"
#include "scheduler/ui/pert/Canvas.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/session/objectCommands.h"

#include <QKeyEvent>

using desktop::CommandState;

// Focus --------------------------------------------------------------------------------------------------------------

void CPERTChartView::focusBox(CPERTVertex* box) {
    // The counter is shared by all charts and only grows, so the box focused last gets the highest
    // value yet and is drawn over every box that had the focus before it.
    static qreal front = 0;
    // Any change of focus ends a move by keyboard without undoing it: the box stays where the
    // arrow keys left it.
    movedFrom_.reset();
    focusLink(nullptr);
    focusedBox_ = box;
    if (!box) return diagram_.setFocusItem(nullptr);
    // Keys reach an item of a scene only through a view that has the keyboard focus itself, so the
    // canvas has to take it as well as the box.
    canvas_->setFocus();
    box->setZValue(++front);
    box->setFocus();
}

void CPERTChartView::focusLink(CPERTLink* link) {
    // The old link goes dark before the pointer is overwritten. Focusing the same link again
    // therefore turns it off and on and leaves it lit.
    if (focusedLink_) focusedLink_->setHighlighted(false);
    focusedLink_ = link;
    if (link) link->setHighlighted(true);
}

// Arrow keys have two meanings. Once cmdMoveBox has set movedFrom_, they shift the focused box by
// ten units, from (120, 40) to (130, 40) for Right; otherwise they pass the focus to a neighbour.
// Insert, Delete and Plus run the commands that the menus use too.
void CPERTChartView::pressKey(QKeyEvent& event) {
    // The index in this table is also cast to PERTDiagram::Direction, so both must keep the same
    // order.
    static const std::pair<int, QPoint> arrows[] = {
        {Qt::Key_Left, {-1, 0}}, {Qt::Key_Right, {1, 0}}, {Qt::Key_Up, {0, -1}}, {Qt::Key_Down, {0, 1}}};
    constexpr int step = 10;
    const auto execute = [&](int command) {
        event.accept();
        desktop::Application::Get().Execute(command);
    };
    for (int i = 0; i < 4; ++i) {
        if (event.key() != arrows[i].first) continue;
        // An arrow counts as handled even if no neighbour lies that way and the focus stays where
        // it is.
        event.accept();
        if (movedFrom_ && focusedBox_)
            return moveBox(*focusedBox_, focusedBox_->getRect().topLeft() + arrows[i].second * step);
        if (CPERTVertex* next = diagram_.findNeighbour(focusedBox_, PERTDiagram::Direction(i))) {
            focusBox(next);
            canvas_->ensureVisible(next);
        }
        return;
    }
    switch (event.key()) {
    case Qt::Key_Escape:
        // Escape gives up both a drag and a move by keyboard, then shares the end of the move with
        // Enter. A box taken from (120, 40) to (150, 40) returns to (120, 40) on Escape and stays
        // at (150, 40) on Enter.
        if (focusedBox_) focusedBox_->cancelDrag();
        if (movedFrom_ && focusedBox_) focusedBox_->moveTo(*movedFrom_); // its job may be gone
        [[fallthrough]];
    case Qt::Key_Return:
    case Qt::Key_Enter:
        movedFrom_.reset();
        break;
    case Qt::Key_Plus:
        execute(cmdToggleNestedJobs);
        break;
    case Qt::Key_Insert:
        execute(cmdDocumentAddJob);
        break;
    case Qt::Key_Delete:
        // Without a focused job the key goes to the statement command, which covers junctions as
        // well as links.
        execute(getFocusedJob() ? int(cmdDelete) : int(cmdDeleteStatement));
        break;
    default:
        break;
    }
}

// Commands -----------------------------------------------------------------------------------------------------------

bool CPERTChartView::mayEdit() const { return root_ && !solution_ && getSession() && !getSession()->isSearching(); }

// A junction answers for its own statement. A link carries either one argument, which leads to the
// statement around it, or the statement itself. A link without an object joins a job to a nested
// one and has no statement, so the result is null.
IQXStatement* CPERTChartView::getFocusedStatement() const {
    if (const auto* junction = dynamic_cast<const CPERTJunction*>(focusedBox_)) return junction->getStatement();
    if (!focusedLink_ || !focusedLink_->object) return nullptr;
    if (auto* argument = dynamic_cast<IQXArg*>(focusedLink_->object)) return &argument->getStatement();
    return dynamic_cast<IQXStatement*>(focusedLink_->object);
}

// Registers a command that works on the job of the focused box, provided that the job passes fits.
// The same test runs for the state and again before run, because the focus may have changed in
// between. The lambdas hold copies of fits and run, since they outlive this call.
void CPERTChartView::addJobCommand(int command, std::function<bool(IQXJob&)> fits, std::function<void(IQXJob&)> run) {
    const auto isEnabled = [this, fits] {
        IQXJob* job = getFocusedJob() ? getFocusedJob()->getJob() : nullptr;
        return job && getSession() && fits(*job);
    };
    OnCommand(
        command,
        [this, isEnabled, run] {
            if (isEnabled()) run(*getFocusedJob()->getJob());
        },
        [isEnabled](CommandState& state) { state.Enable(isEnabled()); });
}

// A new job or constraint stands where the menu was opened, and a job belongs to the chart's root.
void CPERTChartView::addHere(const std::function<void()>& add) {
    // newPlace_ and createdJob_ carry data to and from the code that add() sets off. createdJob_
    // is cleared first, so that a job from an earlier call is not attached again when nothing gets
    // made this time.
    newPlace_ = menuPlace_;
    createdJob_ = nullptr;
    add();
    if (createdJob_ && root_ && !root_->isMainJob())
        if (auto* job = dynamic_cast<IQXJob*>(createdJob_)) root_->attachJob(*job);
    // newPlace_ must still be set while the chart takes up the new object, and is dropped
    // afterwards so that later objects do not land there.
    synchronise();
    newPlace_.reset();
}

void CPERTChartView::addCommands() {
    // The selection is worked out on each call, so it follows the focus. It is empty for a
    // junction, for a link, and for a box whose job is gone.
    addObjectCommands(*this, [this](int) -> std::optional<SelectedObject> {
        IQXJob* job = getFocusedJob() ? getFocusedJob()->getJob() : nullptr;
        if (!job || !getSession()) return {};
        return SelectedObject{*getSession(), *job, solution_};
    });
    const auto hasNested = [](IQXJob& job) { return job.getJobs().getCount() > 0; };
    addJobCommand(cmdToggleNestedJobs, hasNested, [this](IQXJob&) {
        // The focused job needs no test here, because addJobCommand has just made it before
        // calling this.
        getFocusedJob()->nestedShown = !getFocusedJob()->nestedShown;
        diagram_.updateVisibility();
    });
    // The root is left out because its nested jobs are what the chart shows already.
    addJobCommand(
        cmdSubdiagram, [=, this](IQXJob& job) { return &job != root_ && hasNested(job); },
        [this](IQXJob& job) { showSubdiagram(&job); });
    OnCommand(
        cmdHideBox,
        [this] {
            if (!focusedBox_) return;
            focusedBox_->hiddenByUser = true;
            diagram_.updateVisibility();
            // The focus goes last, as focusBox(nullptr) clears the pointer that the lines above
            // still use.
            focusBox(nullptr);
        },
        [this](CommandState& state) { state.Enable(focusedBox_); });
    OnCommand(
        cmdMoveBox,
        [this] {
            // Nothing moves yet: the remembered corner is what switches the arrow keys in pressKey
            // from choosing a box to moving this one, and what Escape goes back to.
            if (focusedBox_) movedFrom_ = focusedBox_->getRect().topLeft();
        },
        [this](CommandState& state) { state.Enable(focusedBox_); });
    OnCommand(
        cmdAddJobHere, [this] { addHere([this] { editing::addJob(*getSession()); }); },
        [this](CommandState& state) { state.Enable(mayEdit()); });
    OnCommand(
        cmdAddConstraintHere,
        [this] { addHere([this] { editing::addConstraint(*getSession(), *getSession()->getProject()); }); },
        [this](CommandState& state) { state.Enable(mayEdit()); });
    // Only the state is given here, not a handler. It also governs the Insert key's command.
    OnUpdateCommand(cmdDocumentAddJob, [this](CommandState& state) { state.Enable(mayEdit()); });
    addStatementCommands();
    addViewCommands();
    addRootCommands();
}

// What is shown, and how it is laid out.
void CPERTChartView::addViewCommands() {
    OnCommand(
        cmdShowRootJob,
        [this] {
            CPERTVertex* box = diagram_.findBox(root_);
            if (!box) return;
            // This is the flag that cmdHideBox sets, so the command also brings back a root hidden
            // from its own menu.
            box->hiddenByUser = !box->hiddenByUser;
            diagram_.updateVisibility();
        },
        [this](CommandState& state) {
            const CPERTVertex* box = diagram_.findBox(root_);
            state.Check(box && !box->hiddenByUser);
        });
    OnCommand(
        cmdShowKey, [this] { key_->setVisible(key_->isHidden()); },
        [this](CommandState& state) { state.Check(!key_->isHidden()); });
    OnCommandRange(
        cmdFirstLayouter, cmdFirstLayouter + layouterCount - 1,
        [this](int command) {
            // The distance from the first command is the index into layouters, so the menu must
            // number its entries in the same order.
            layouter_ = command - cmdFirstLayouter;
            runLayouter();
        },
        [this](int command, CommandState& state) { state.Check(command - cmdFirstLayouter == layouter_); });
    // Finds a link class by its place in the list at the time of the call. The command range may
    // be longer than the list: with four classes, cmdFirstLinkClass + 4 gives null, which does
    // nothing and shows no check mark.
    const auto classOf = [this](int command) {
        const auto& classes = diagram_.getLinkClasses().getClasses();
        const std::size_t place = std::size_t(command - cmdFirstLinkClass);
        return place < classes.size() ? classes[place].get() : nullptr;
    };
    OnCommandRange(
        cmdFirstLinkClass, cmdLastLinkClass,
        [this, classOf](int command) {
            PERTLinkClass* linkClass = classOf(command);
            if (!linkClass) return;
            linkClass->shown = !linkClass->shown;
            diagram_.updateVisibility();
            key_->update();
        },
        [classOf](int command, CommandState& state) { state.Check(classOf(command) && classOf(command)->shown); });
}

// Whose nested jobs are shown.
void CPERTChartView::addRootCommands() {
    const auto addHistoryCommand = [this](int command, int step) {
        OnCommand(
            command,
            [this, step] {
                if (IQXJob* root = history_.find(step)) showSubdiagram(root);
            },
            [this, step](CommandState& state) { state.Enable(history_.find(step)); });
    };
    addHistoryCommand(cmdBack, -1);
    addHistoryCommand(cmdNext, 1);
    OnCommandRange(
        cmdFirstLevelUp, cmdLastLevelUp,
        [this](int command) {
            // The list is built anew and must have the order that levelUpMenu() numbered. With one
            // enclosing job and the main job, the first command opens that job, the second the
            // main job, and any further one does nothing.
            const std::vector<IQXJob*> parents = getParents();
            const std::size_t place = std::size_t(command - cmdFirstLevelUp);
            if (place < parents.size()) showSubdiagram(parents[place]);
        },
        [this](int, CommandState& state) { state.Enable(root_ && !root_->isMainJob()); });
}

void CPERTChartView::addStatementCommands() {
    // Properties can be opened even when mayEdit() is false, for example during a search; the last
    // argument passes that on.
    const auto edit = [this] {
        if (IQXStatement* statement = getFocusedStatement())
            editing::editStatement(*getSession(), *statement, !mayEdit());
    };
    OnCommand(cmdStatementProperties, edit, [this](CommandState& state) { state.Enable(getFocusedStatement()); });
    // The key for properties is the same for all objects.
    OnCommand(
        cmdProperties,
        [this, edit] {
            // A job goes before a statement. A box that has lost its job falls through to edit,
            // which does nothing without a statement.
            if (CPERTJob* job = getFocusedJob(); job && job->getJob())
                editing::editProperties(*getSession(), job->getJob(), solution_);
            else
                edit();
        },
        [this](CommandState& state) { state.Enable(getFocusedStatement() || getFocusedJob()); });

    // One job leaves a list of jobs; any other link stands for its whole constraint, which is deleted at its junction.
    const auto argument = [this] { return focusedLink_ ? dynamic_cast<IQXArg*>(focusedLink_->object) : nullptr; };
    OnCommand(
        cmdDeleteStatement,
        [this, argument] {
            IQXStatement* statement = getFocusedStatement();
            if (!statement || !mayEdit()) return;
            // Without an argument the focus stands for the whole statement, which is destroyed. An
            // argument is taken out only of a list; for other types the command is disabled and
            // does nothing.
            if (!argument())
                editing::destroyObject(*getSession(), *statement);
            else if (statement->getBaseClass().getType() == stList)
                statement->delArg(*argument());
        },
        [this, argument](CommandState& state) {
            const IQXStatement* statement = getFocusedStatement();
            state.Enable(statement && mayEdit() && (!argument() || statement->getBaseClass().getType() == stList));
        });

    // Only a link without an object can be detached. Its first end is the outer job and its second
    // the nested one; the main job is excluded as an outer job.
    const auto isDetachable = [this] {
        const auto* outer =
            focusedLink_ && !focusedLink_->object ? dynamic_cast<const CPERTJob*>(&focusedLink_->first) : nullptr;
        return mayEdit() && outer && outer->getJob() && !outer->getJob()->isMainJob();
    };
    OnCommand(
        cmdDetachLinkedJob,
        [this, isDetachable] {
            if (!isDetachable()) return;
            editing::detachJob(*getSession(), *dynamic_cast<CPERTJob&>(focusedLink_->first).getJob(),
                               *dynamic_cast<CPERTJob&>(focusedLink_->second).getJob());
        },
        [isDetachable](CommandState& state) { state.Enable(isDetachable()); });
}
