// The menus of a PERT chart, and the tool bar that the main window shows while a chart is in front.

#include "desktop/Application.h"
#include "desktop/MainFrame.h"
#include "desktop/icons.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/pert/Canvas.h"

#include <QMenu>
#include <QToolBar>
#include <QToolButton>

#include <map>

using desktop::MenuEntry;

// Lists the jobs that directly contain the root, with the main job last, so a root other than the
// main job has at least one parent. The position in this list is what the commands from
// cmdFirstLevelUp on mean, so its order matters to cmdFirstLevelUp's handler and to levelUpMenu().
std::vector<IQXJob*> CPERTChartView::getParents() const {
    std::vector<IQXJob*> parents;
    if (!root_ || root_->isMainJob()) return parents;
    IQXProject& project = *getSession()->getProject();
    for (IQXJob& job : project.getJobs())
        if (job.isDirectSubjob(*root_)) parents.push_back(&job);
    parents.push_back(&project.getMainJob());
    return parents;
}

std::vector<MenuEntry> CPERTChartView::levelUpMenu() const {
    std::vector<MenuEntry> entries;
    for (const IQXJob* parent : getParents())
        entries.push_back({nameOf(parent).replace('&', "&&"), cmdFirstLevelUp + int(entries.size()), {}});
    return entries;
}

// By the keyboard in the middle of the box that has the focus, as far as one sees it.
void CPERTChartView::showMenu(std::optional<QPoint> clicked) {
    QRect middle = canvas_->viewport()->rect();
    // Cutting the box down to the viewport keeps the menu on its visible part. In a viewport 800
    // wide, a box from 700 to 899 is seen from 700 to 799, and the menu opens at 749.
    if (focusedBox_) middle &= canvas_->mapFromScene(focusedBox_->sceneBoundingRect()).boundingRect();
    const QPoint place = clicked.value_or(middle.center());
    // Kept in scene coordinates for addHere(), which runs only after a command has been chosen.
    menuPlace_ = canvas_->mapToScene(place).toPoint();
    const QPoint screen = canvas_->viewport()->mapToGlobal(place);
    const std::vector<MenuEntry> moveOnly = {{"&Move", cmdMoveBox, {}}};

    // The focus chooses the menu: a box first, then a link, and the chart's own menu if neither
    // has it.
    if (focusedBox_) {
        // isCaption() is asked in the coordinates of the box, not of the scene.
        const QPointF inside = focusedBox_->mapFromScene(canvas_->mapToScene(place));
        const auto* job = dynamic_cast<const CPERTJob*>(focusedBox_);
        if (!job)
            return desktop::ShowPopup({{"&Move", cmdMoveBox, {}},
                                       {},
                                       {"&Delete\tDel", cmdDeleteStatement, {}},
                                       {},
                                       {"&Properties...\tAlt+Enter", cmdStatementProperties, {}}},
                                      screen);
        // Only a real click can mean the caption. By keyboard the place is merely computed, so the
        // full menu comes up wherever it falls.
        if (clicked && job->isCaption(inside)) return desktop::ShowPopup(moveOnly, screen);

        const bool isRoot = job->getJob() == root_;
        std::vector<MenuEntry> entries;
        if (!isRoot && job->hasNested()) entries.push_back({"&Subdiagram", cmdSubdiagram, {}});
        for (const MenuEntry& entry : std::vector<MenuEntry>{{"&Manage Nested Jobs Set...", cmdManageNestedJobs, {}},
                                                             {"Assign &Resource...", cmdAssignResource, {}},
                                                             {"Assign d&iscrete resource...", cmdAssignDiscrete, {}},
                                                             {"&Consume Resource...", cmdConsumeResource, {}},
                                                             {"Add &Inner Constraint...", cmdAddInnerConstraint, {}},
                                                             {"Append pro&ject...", cmdAppendProjectIntoJob, {}},
                                                             {}})
            entries.push_back(entry);
        // The root cannot be deleted or toggled from its own chart; it can be hidden, and left for
        // a job around it unless it is the main job.
        if (isRoot) {
            if (!root_->isMainJob()) entries.push_back({"One level up", 0, levelUpMenu()});
            entries.push_back({"&Hide", cmdHideBox, {}});
        } else {
            entries.push_back({"&Delete\tDel", cmdDelete, {}});
            if (job->hasNested()) entries.push_back({"&Toggle nested jobs\t+", cmdToggleNestedJobs, {}});
        }
        entries.push_back({});
        entries.push_back({"&Properties...\tAlt+Enter", cmdProperties, {}});
        entries.push_back({"De&scription", cmdDescription, {}});
        return desktop::ShowPopup(entries, screen);
    }
    if (focusedLink_) {
        // A link without an object only shows that one job is nested in another, so there is no
        // statement to edit or delete.
        if (!focusedLink_->object) return desktop::ShowPopup({{"&Detach", cmdDetachLinkedJob, {}}}, screen);
        return desktop::ShowPopup({{"&Properties...", cmdStatementProperties, {}}, {"&Delete", cmdDeleteStatement, {}}},
                                  screen);
    }

    // Link classes and layouters are numbered by their place in their lists, which is how the
    // handlers in addViewCommands() find them again. Changing the order on one side only would
    // switch the wrong entry.
    int nextClass = cmdFirstLinkClass;
    std::vector<MenuEntry> layouts, shown = {{"&Root job", cmdShowRootJob, {}}, {"&Key", cmdShowKey, {}}, {}};
    for (int i = 0; i < layouterCount; ++i) layouts.push_back({layouters[i].name, cmdFirstLayouter + i, {}});
    for (const auto& linkClass : diagram_.getLinkClasses().getClasses())
        shown.push_back({QString(linkClass->name).replace('&', "&&"), nextClass++, {}});
    desktop::ShowPopup({{"&Add", 0, {{"&Job...", cmdAddJobHere, {}}, {"&Constraint...", cmdAddConstraintHere, {}}}},
                        {"&Layout", 0, layouts},
                        {"&Show", 0, shown}},
                       screen);
}

// A command without a drawing makes at() throw, so each button added in getToolBar() needs an
// entry here.
static QIcon iconOf(int command) {
    static const std::map<int, const char*> drawings = {
        {cmdFirstLevelUp, R"(<path d="M9 15V4M4.5 8.500L9 4l4.5 4.500" stroke="accent" stroke-width="1.8"/>)"},
        {cmdSubdiagram,
         R"(<rect x="6" y="2.5" width="6" height="4" fill="accent"/><rect x="2" y="11.5" width="6" height="4"/>)"
         R"(<rect x="10" y="11.5" width="6" height="4"/><path d="M9 6.500V9M5 11.500V9h8v2.500"/>)"},
        {cmdBack, R"(<path d="M15 9H4M8.5 4.500L4 9l4.5 4.500" stroke="accent" stroke-width="1.8"/>)"},
        {cmdNext, R"(<path d="M3 9h11M9.500 4.500L14 9l-4.5 4.500" stroke="accent" stroke-width="1.8"/>)"}};
    return desktop::StrokeIcon(drawings.at(command), QColor(0x5a, 0xa0, 0xe6));
}

// The chart's tool bar belongs to the main window and serves all charts.
QToolBar* CPERTChartView::getToolBar() {
    // One bar serves all charts. QPointer turns null when the bar is destroyed, so the next call
    // builds a new one instead of returning a dead pointer. Without a main window the result is
    // null.
    static QPointer<QToolBar> bar;
    desktop::MainFrame* frame = desktop::Application::Get().GetMainFrame();
    if (bar || !frame) return bar;
    bar = frame->AddToolBar("PERT Chart", {cmdFirstLevelUp, cmdSubdiagram, cmdBack, cmdNext});
    // The arrow beside "One level up" lists all jobs around the root.
    for (QAction* action : bar->actions()) {
        // The data of each action is its command number, which picks the icon and tells the
        // level-up button from the others.
        action->setIcon(iconOf(action->data().toInt()));
        auto* button = qobject_cast<QToolButton*>(bar->widgetForAction(action));
        if (!button || action->data().toInt() != cmdFirstLevelUp) continue;
        auto* menu = new QMenu(button);
        // The bar outlives changes of chart and root, so the menu is filled each time it opens,
        // from the chart then in front.
        connect(menu, &QMenu::aboutToShow, menu, [menu] {
            // Emptied before the test for a chart, so that entries of an earlier chart do not
            // linger when there is none.
            menu->clear();
            desktop::ChildFrame* active = desktop::Application::Get().GetMainFrame()->GetActiveFrame();
            const auto* chart = active ? dynamic_cast<const CPERTChartView*>(active->GetActiveView()) : nullptr;
            if (!chart) return;
            for (const MenuEntry& entry : chart->levelUpMenu())
                menu->addAction(entry.text, menu,
                                [command = entry.command] { desktop::Application::Get().Execute(command); });
        });
        button->setMenu(menu);
        // The button itself runs cmdFirstLevelUp, that is the first parent; its arrow opens the
        // list.
        button->setPopupMode(QToolButton::MenuButtonPopup);
    }
    return bar;
}

// The argument is ignored, since showToolBar() finds out for itself which view is in front,
// whether this one is coming or going.
void CPERTChartView::OnActivateView(bool) { showToolBar(); }

// While a chart is in front. Asked anew once a window has come or gone.
void CPERTChartView::showToolBar() {
    // The zero timer puts the question off until the event loop runs again. The lambda captures
    // nothing of the chart, so it may run after the chart is gone.
    QTimer::singleShot(0, qApp, [] {
        desktop::MainFrame* frame = desktop::Application::Get().GetMainFrame();
        const desktop::ChildFrame* active = frame ? frame->GetActiveFrame() : nullptr;
        const bool wanted = active && dynamic_cast<const CPERTChartView*>(active->GetActiveView());
        if (QToolBar* bar = getToolBar()) bar->setVisible(wanted);
    });
}
