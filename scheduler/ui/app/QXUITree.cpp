/*
 * Shows the workspace as a tree whose branches are filled when they first open. A change marks the
 * tree stale, and one refresh then walks from the projects down through the filled items, asks
 * childrenOf what should be below each, and lets arrange insert and remove the difference. Items
 * are found by object through items_, so whatever adds, drops or re-points an item has to keep
 * that index in step. Methods that hand out or look up objects call refreshNow first, so that they
 * see the current items. Before lines disappear, keepTop notes the first visible one, and the
 * refresh scrolls back to it.
 */
#include "scheduler/ui/app/QXUITree.h"

#include "desktop/ChildFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/menus.h"
#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/usages.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QHelpEvent>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QToolTip>

#include <algorithm>
#include <utility>

namespace {

// These stand open from the beginning.
bool opensByItself(ItemKind kind) {
    switch (kind) {
    case ikWorkspace:
    case ikProject:
    case ikJobs:
    case ikResources:
    case ikDiscretes:
    case ikQuantities:
    case ikPools:
    case ikConstraints:
    case ikProfiles:
    case ikVariables:
    case ikClasses:
    case ikJobClasses:
    case ikResourceClasses:
    case ikDiscreteClasses:
    case ikQuantityClasses:
    case ikConstraintClasses:
    case ikSolutions:
        return true;
    // A single solution falls in here although the folder of solutions doesn't, so its contents
    // are fetched only once somebody opens it.
    default:
        return false;
    }
}

// Without the focus an item looks like the others, but for the line behind it.
class ItemDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        // With the focus the style draws the selection as usual. Otherwise the item loses its
        // selected state, which keeps its text in the normal colour, and gets the highlight as
        // background; initViewItemOption has made that colour pale by then.
        if (!(option->state & QStyle::State_Selected) || option->widget->hasFocus()) return;
        option->state &= ~QStyle::State_Selected;
        option->backgroundBrush = option->palette.highlight();
    }
};

} // namespace

QXUITree::QXUITree() {
    setItemDelegate(new ItemDelegate(this));
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setColumnCount(1);
    setIconSize(QSize(18, 18));
    setExpandsOnDoubleClick(true);
    header()->setStretchLastSection(false);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    refreshTimer_.setSingleShot(true);
    connect(&refreshTimer_, &QTimer::timeout, this, [this] { refreshNow(); });
    // The cast holds because this class puts nothing but Items into the tree. Opening an item, by
    // hand or by setExpanded, is what fills it.
    connect(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) { fill(*static_cast<Item*>(item)); });
    addItemCommands();
    addPartCommands();
    addSolutionCommands();
}

// As wide as what every project has.
QSize QXUITree::sizeHint() const {
    // With an indentation of 20, the levels and the icon take 4 * 20 + 18 = 98 pixels before text
    // and scroll bar are added.
    constexpr int depth = 4; // below the workspace, the project and its classes
    const int text = fontMetrics().horizontalAdvance(desktop::GetText(txQuantityClasses) + QStringLiteral("MM"));
    const int bar = verticalScrollBar()->sizeHint().width() + 2 * frameWidth();
    return {depth * indentation() + iconSize().width() + text + bar, 400};
}

// The column fits the lines around those in sight when the tree was filled; others have all the room that there is.
void QXUITree::resizeEvent(QResizeEvent* event) {
    QTreeWidget::resizeEvent(event);
    header()->setMinimumSectionSize(viewport()->width());
}

// As pale as in the tables: commands mean what is selected there.
void QXUITree::initViewItemOption(QStyleOptionViewItem* option) const {
    QTreeWidget::initViewItemOption(option);
    if (!hasFocus()) option->palette.setColor(QPalette::Highlight, selectionColour(palette(), false));
}

void QXUITree::scrollTo(const QModelIndex& index, ScrollHint hint) {
    // Both values have to be read before the base class scrolls, since it may move the view
    // sideways as well. In a viewport 200 wide, an item from 40 to 300 begins in sight, so the old
    // horizontal position is put back; one that begins at -10 may pull the view to itself, but
    // only for EnsureVisible.
    const int left = horizontalScrollBar()->value(), begin = visualRect(index).left();
    QTreeWidget::scrollTo(index, hint);
    const bool isInSight = begin >= 0 && begin < viewport()->width();
    if (isInSight || hint != EnsureVisible) horizontalScrollBar()->setValue(left);
}

// Items -------------------------------------------------------------------------------------------------------------

void QXUITree::showWorkspace(QXUIDoc* workspace) {
    workspace_ = workspace;
    // The index and root_ go first, because clear() deletes the items they point to. With no
    // workspace root_ stays null, which turns later refreshes into nothing.
    items_.clear();
    root_ = nullptr;
    clear();
    if (!workspace) return;
    root_ = new Item;
    addTopLevelItem(root_);
    isStale_ = true;
    refreshNow();
    root_->setExpanded(true);
    setCurrentItem(root_);
}

void QXUITree::refreshSoon() {
    isStale_ = true;
    // However many changes come in one round of events, the timer is started once and a single
    // refresh answers them all.
    if (!refreshTimer_.isActive()) refreshTimer_.start(0);
}

void QXUITree::refreshNow() {
    // The mark is cleared before the work starts, so calling this again without a new change costs
    // nothing.
    if (!std::exchange(isStale_, false) || !root_) return;
    keepTop();
    QPersistentModelIndex top = std::exchange(top_, {});
    int below = 0; // lines from the last item above that stays
    // An emptied line can't serve as an anchor because the refresh deletes it. If the top line and
    // the one above it are emptied, below becomes 2 and the anchor is the item above both.
    for (; top.isValid() && static_cast<Item*>(itemFromIndex(top))->isEmpty(); top = indexAbove(top)) ++below;
    setUpdatesEnabled(false);
    constexpr int many = 50;
    // The count starts again from zero with each refresh. Up to 50 emptied items are removed with
    // the branches open; from 51 on, closing and reopening them is worth the trouble.
    const bool isMuchGone = std::exchange(emptied_, 0) > many;
    if (isMuchGone) closeBranches();
    refreshProjects();
    if (isMuchGone) openBranches();
    // The persistent index has followed its item through insertions and removals. It is invalid if
    // the item itself went, and then the view stays where the changes left it.
    if (top.isValid() && (below > 0 || visualRect(top).top() != 0)) {
        scrollTo(top, PositionAtTop);
        verticalScrollBar()->setValue(verticalScrollBar()->value() + below);
    }
    setUpdatesEnabled(true);
}

// Whenever an item leaves, the view looks at every open branch. So these close while thousands do.
void QXUITree::closeBranches() {
    // The state is noted for closed items too, so a mark from an earlier time can't open them by
    // mistake.
    for (QTreeWidgetItemIterator each(this); *each; ++each) static_cast<Item*>(*each)->wasOpen = (*each)->isExpanded();
    collapseAll();
}

void QXUITree::openBranches() {
    // Items made while the branches were closed carry no mark and keep the state that insertItems
    // or refresh gave them.
    for (QTreeWidgetItemIterator each(this); *each; ++each)
        if (std::exchange(static_cast<Item*>(*each)->wasOpen, false)) (*each)->setExpanded(true);
    // The layout must be done now and not with the next paint, because refreshNow measures and
    // scrolls right after this.
    executeDelayedItemsLayout();
    updateGeometries(); // the bar reaches to the end again
}

// What comes or goes above moves nothing that somebody reads.
void QXUITree::keepTop() {
    // The first call after a refresh decides. Later ones would see a view that has already moved,
    // so they change nothing unless the noted item has been deleted.
    if (!top_.isValid()) top_ = indexAt({0, 0});
}

void QXUITree::show(Item& item, const TreeNode& node) {
    if (item.text(0) != node.text) item.setText(0, node.text);
    // This needs the kind the item had so far, so the node is replaced at the very end. A new item
    // gets its icon even if its kind happens to be the same.
    if (item.node.kind != node.kind || item.icon(0).isNull()) item.setIcon(0, objectImage(node.kind));
    // While nothing is below, the indicator has to promise children that fill will fetch on
    // opening. Once there are some, the view sees them by itself.
    if (item.childCount() == 0) {
        const auto policy = node.hasChildren ? QTreeWidgetItem::ShowIndicator : QTreeWidgetItem::DontShowIndicator;
        if (item.childIndicatorPolicy() != policy) item.setChildIndicatorPolicy(policy);
    }
    item.node = node;
}

void QXUITree::insertItems(Item& parent, int at, std::vector<TreeNode> nodes) {
    QList<QTreeWidgetItem*> added;
    added.reserve(qsizetype(nodes.size()));
    for (const TreeNode& node : nodes) {
        auto* item = new Item;
        show(*item, node);
        // An item is entered under its object and its context, so that forget and exchange find it
        // by either. forgetItems must undo exactly these two entries.
        if (node.object) items_.insert(node.object, item);
        if (node.context) items_.insert(node.context, item);
        added.push_back(item);
    }
    parent.insertChildren(at, added);
    // An item can't be expanded before it is in a view, hence the second loop. Expanding fills it,
    // so this method may be entered again for the level below.
    for (QTreeWidgetItem* item : added) {
        const TreeNode& node = static_cast<Item*>(item)->node;
        if (opensByItself(node.kind) && node.hasChildren) item->setExpanded(true);
    }
}

void QXUITree::fill(Item& item) {
    // The projects below the root come from refreshProjects, not from childrenOf. The flag is set
    // before the refresh because refresh skips items that aren't filled.
    if (item.isFilled || &item == root_) return;
    item.isFilled = true;
    refresh(item);
}

void QXUITree::refreshProjects() {
    const std::vector<QXUISession*>& sessions = workspace_->getSessions();
    show(*root_, {ikWorkspace, nullptr, QStringLiteral("Workspace ") + workspace_->GetTitle(), !sessions.empty()});
    int place = 0;
    for (QXUISession* session : sessions) {
        // Such a session takes no place, so place counts the projects shown and may lag behind the
        // position in the list.
        if (!session->getProject()) continue;
        Item* project = root_->at(place);
        // An item of another session moves down to make room. Nothing is taken out here;
        // forgetProject does that.
        if (!project || project->session != session) {
            project = new Item;
            project->session = session;
            root_->insertChild(place, project);
        }
        ++place;
        show(*project, {ikProject, nullptr, session->GetTitle(), true});
        QFont font = project->font(0);
        if (font.bold() != session->isActive()) {
            font.setBold(session->isActive());
            project->setFont(0, font);
        }
        // A new project is expanded, which fills it. One that was filled before is only compared,
        // so it stays closed if the user closed it.
        if (project->isFilled)
            refresh(*project);
        else
            project->setExpanded(true);
    }
}

void QXUITree::refresh(Item& item) {
    if (!item.isFilled) return;
    // childrenOf needs a session, which is found on the project's item above. The root has none,
    // but it is never marked as filled and so doesn't get here.
    const Selection around = surroundingsOf(&item);
    const std::vector<TreeNode> wanted = childrenOf({*around.session, around.kind, around.owner, around.solution});
    arrange(item, wanted);
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        Item& child = *item.at(int(i));
        show(child, wanted[i]);
        // A folder that was empty opens by itself when it gets its first entry. After it has been
        // filled its state belongs to the user, and a refresh doesn't open it again.
        if (child.isFilled)
            refresh(child);
        else if (opensByItself(child.node.kind) && child.node.hasChildren && !child.isExpanded())
            child.setExpanded(true);
    }
}

// Keeps what still stands for the same, takes out what doesn't, and puts new runs where they belong.
void QXUITree::arrange(Item& item, const std::vector<TreeNode>& wanted) {
    const int count = int(wanted.size());
    const auto standsAt = [&](int place, int index) {
        return place < item.childCount() && item.at(place)->node.isSame(wanted[std::size_t(index)]);
    };
    // Everything before this place already matches. If only the tenth child is new, the nine
    // before it aren't looked up at all.
    int first = 0; // that isn't there yet
    while (first < count && standsAt(first, first)) ++first;
    if (first == count && item.childCount() == count) return;

    // Looking up by object first leaves few candidates for isSame, so long lists needn't be
    // compared each with each. Folders without an object share the null key.
    QMultiHash<const IQXObject*, const TreeNode*> still;
    for (const TreeNode& node : wanted) still.insert(node.object, &node);
    std::vector<Item*> gone;
    for (int i = item.childCount(); i-- > first;) {
        const auto nodes = still.values(item.at(i)->node.object);
        if (std::none_of(nodes.begin(), nodes.end(), [&](auto* node) { return item.at(i)->node.isSame(*node); }))
            gone.push_back(item.at(i));
    }
    // This only detaches the items; they are still listed in gone, and the loop below takes them
    // out of the index and deletes them.
    if (int(gone.size()) == item.childCount()) item.takeChildren(); // the view hears of them once
    for (Item* each : gone) removeItem(each);
    // Suppose A and D stand and A B C D is wanted. At place 1, end runs on to 3, where D is
    // wanted, so B and C go in together and D is met at place 3. An item that changed its order
    // isn't moved: a new one is inserted for it, and the old one ends up behind the last place and
    // is removed there.
    while (first < count) {
        int end = first;
        while (end < count && !standsAt(first, end)) ++end;
        if (end > first) insertItems(item, first, {wanted.begin() + first, wanted.begin() + end});
        first = std::max(end, first + 1);
    }
    while (item.childCount() > count) removeItem(item.at(item.childCount() - 1));
}

void QXUITree::forgetItems(Item& item) {
    // Object and item are given together, since other items may stand for the same object and must
    // stay in the index.
    if (item.node.object) items_.remove(item.node.object, &item);
    if (item.node.context) items_.remove(item.node.context, &item);
    for (int i = 0; i < item.childCount(); ++i) forgetItems(*item.at(i));
}

void QXUITree::removeItem(Item* item) {
    // The index comes first, because deleting the item also deletes all items below it.
    forgetItems(*item);
    delete item;
}

void QXUITree::reveal(const IQXObject& object) {
    refreshNow();
    // An object in a branch that was never opened has no item yet, and then nothing scrolls.
    const auto found = items_.constFind(&object);
    if (found == items_.constEnd()) return;
    // The horizontal bar, which a longer text may call for, takes its room first.
    resizeColumnToContents(0);
    updateGeometries();
    scrollToItem(found.value());
}

void QXUITree::select(const IQXObject& object) {
    refreshNow();
    if (const auto found = items_.constFind(&object); found != items_.constEnd()) setCurrentItem(found.value());
}

// One below others begins at the top, so that one sees what is in it.
void QXUITree::revealProject(const QXUISession& session) {
    refreshNow();
    // The first project is left out, as it has no other above it.
    for (int i = 1; root_ && i < root_->childCount(); ++i)
        if (root_->at(i)->session == &session) scrollToItem(root_->at(i), PositionAtTop);
}

// Items with nothing below wait for the refresh, empty.
void QXUITree::forget(const IQXObject& object) {
    while (true) {
        // The search starts anew each time, because removing one item can take others for the same
        // object with it. Each round drops at least the entry it found, so the loop ends.
        const auto found = items_.constFind(&object);
        if (found == items_.constEnd()) return;
        keepTop();
        Item& item = *found.value();
        // Items below could refer to things that go together with the object, so a whole branch is
        // deleted at once and not left for the refresh.
        if (item.node.hasChildren || item.childCount() > 0) {
            removeItem(&item);
            continue;
        }
        forgetItems(item);
        // The line keeps its text and place, but nothing can reach the object through it any more.
        // isEmpty recognises it by this blank node.
        item.node = {};
        ++emptied_;
    }
}

void QXUITree::forgetProject(QXUISession& session) {
    for (int i = 0; root_ && i < root_->childCount(); ++i)
        if (root_->at(i)->session == &session) {
            removeItem(root_->at(i));
            return;
        }
}

void QXUITree::exchange(const IQXObject& old, IQXObject& now) {
    // values() returns a copy, so the index may change inside the loop. An item that has the old
    // object both as object and as context is listed twice and is entered twice again, just as
    // insertItems does.
    for (Item* item : items_.values(&old)) {
        if (item->node.object == &old) item->node.object = &now;
        if (item->node.context == &old) item->node.context = &now;
        items_.insert(&now, item);
    }
    items_.remove(&old);
}

// Selection ---------------------------------------------------------------------------------------------------------

QXUITree::Selection QXUITree::surroundingsOf(Item* item) const {
    Selection found;
    if (!item) return found;
    found.item = item;
    found.kind = item->node.kind;
    found.object = item->node.object;
    found.context = item->node.context;
    // The walk begins with the item itself, so a selected solution counts as being inside one and
    // mayChange is false for it. For a folder below a job, owner becomes that job; for a folder
    // directly below the project it stays null, since a project's node has no object.
    for (Item* at = item; at; at = at->above()) {
        if (!found.owner) found.owner = at->node.object;
        if (at->node.kind == ikSolution && at->node.object)
            found.solution = dynamic_cast<IQXSolution*>(at->node.object);
        if (at->session) found.session = at->session;
    }
    found.isIdle = found.session && !found.session->isSearching();
    return found;
}

// What waits to be refreshed may hold objects that are gone.
QXUITree::Selection QXUITree::selection() {
    refreshNow();
    return surroundingsOf(static_cast<Item*>(currentItem()));
}

std::vector<desktop::MenuEntry> QXUITree::menuOf(const Selection& selected) {
    // The kind decides first, and the type of the object is asked only if the kind has no menu of
    // its own.
    auto menu = popupMenu(selected.kind);
    return menu.empty() && selected.object ? objectMenu(selected.object->getObjectType()) : menu;
}

QXUISession* QXUITree::getSelectedProject() { return selection().session; }
IQXObject* QXUITree::getSelectedObject() { return selection().object; }

// Events ------------------------------------------------------------------------------------------------------------

void QXUITree::contextMenuEvent(QContextMenuEvent* event) {
    QPoint place = event->globalPos();
    if (event->reason() == QContextMenuEvent::Mouse) {
        if (QTreeWidgetItem* item = itemAt(viewport()->mapFromGlobal(place))) setCurrentItem(item);
    } else if (currentItem()) {
        place = viewport()->mapToGlobal(visualItemRect(currentItem()).center());
    }
    // The item under the mouse has been made current by now, so the menu and its commands mean the
    // same item. The focus must be here before the menu opens, because the tree handles commands
    // on objects only while it has it.
    const Selection selected = selection();
    if (!selected.item) return;
    const auto menu = menuOf(selected);
    setFocus();
    if (!menu.empty() && selected.session) desktop::ShowPopup(menu, place);
}

// A schedule is there to be looked at.
void QXUITree::mouseDoubleClickEvent(QMouseEvent* event) {
    const auto* item = static_cast<Item*>(itemAt(event->pos()));
    // Other items go to the base class, which opens or closes them.
    if (event->button() == Qt::LeftButton && item && item == currentItem() && item->node.kind == ikSolution)
        QXUIApp::get().Execute(cmdOpenSolution);
    else
        QTreeWidget::mouseDoubleClickEvent(event);
}

void QXUITree::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    // These lead back to the window in front. Without one the key is swallowed.
    if (key == Qt::Key_Escape || key == Qt::Key_Return || key == Qt::Key_Enter) {
        if (desktop::ChildFrame* frame = QXUIApp::get().getActiveFrame()) frame->Activate();
        return;
    }
    if (key == Qt::Key_Delete) {
        QXUIApp::get().Execute(cmdDelete);
        return;
    }
    if (key == Qt::Key_Asterisk) { // opens all that is below
        // Each branch that opens is filled on the way, which can take a while in a large project.
        const desktop::WaitCursor waiting;
        QTreeWidget::keyPressEvent(event);
        return;
    }
    QTreeWidget::keyPressEvent(event);
}

// Constraints of one kind have one name; the tip tells them apart.
bool QXUITree::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return QTreeWidget::viewportEvent(event);
    refreshNow();
    const auto* help = static_cast<QHelpEvent*>(event);
    const auto* item = static_cast<Item*>(itemAt(help->pos()));
    // Folders have no object and other objects are no statements. Both give an empty text, which
    // hides a tip that is still showing.
    const auto* statement = item ? dynamic_cast<const IQXStatement*>(item->node.object) : nullptr;
    QToolTip::showText(help->globalPos(), statement ? desktop::PlainTip(formatStatement(*statement)) : QString(), this);
    return true;
}
