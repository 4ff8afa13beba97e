#include "scheduler/ui/views/QXView.h"

#include "scheduler/ui/app/commands.h"
#include "scheduler/ui/app/menus.h"
#include "scheduler/ui/dialogs/usages.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

// Whether a command also works in the window of a schedule, and while a search runs.
struct QXView::Rule {
    bool inSchedules = false;
    bool duringSearch = false;
};

QXView::QXView(QXUIMultiViewFrm& frame, PaneKind kind)
    : frame_(frame), horizontalBar_(new QScrollBar(Qt::Horizontal, this)), kind_(kind) {
    horizontalBar_->setFocusPolicy(Qt::NoFocus);
    horizontalBar_->hide();
    setMouseTracking(true);
    setMinimumSize(30, 20);
    addObjectCommands();
}

IQXSolution* QXView::getSolution() const { return frame_.getSolution(); }

IQXObject* QXView::getSelectedObject() const {
    frame_.bringUpToDate();
    return frame_.getRows(kind_).getObject(frame_.getRows(kind_).getSelected());
}

// Strips -------------------------------------------------------------------------------------------------------------

void QXView::setStrips(int header, int footer) {
    header_ = header;
    footer_ = footer;
    horizontalBar_->setVisible(footer > 0 && needsHorizontalBar());
    layoutContent();
    const QRect body = getBody();
    horizontalBar_->setGeometry(0, body.bottom() + 1, body.width(), footer);
    update();
}

QRect QXView::getBody() const {
    return {0, header_, std::max(width() - verticalBarWidth_, 0), std::max(height() - header_ - footer_, 0)};
}

void QXView::resizeEvent(QResizeEvent*) { frame_.layoutPaneRow(kind_); }

void QXView::paintHeader(QPainter& painter, const QRect& strip) {
    painter.fillRect(strip, palette().button());
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(strip.bottomLeft(), strip.bottomRight());
}

void QXView::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    const QRect body = getBody();
    if (header_ > 0 && event->rect().top() < header_) paintHeader(painter, {0, 0, width(), header_});
    if (footer_ > 0) {
        const QRect strip(0, height() - footer_, width(), footer_);
        painter.fillRect(strip, palette().button());
        painter.setPen(palette().color(QPalette::Mid));
        painter.drawLine(strip.topLeft(), strip.topRight());
    }
    if (!body.isEmpty() && event->rect().intersects(body)) {
        painter.setClipRect(body);
        paintBody(painter);
    }
}

// Cursor marks -------------------------------------------------------------------------------------------------------

void QXView::mouseMoveEvent(QMouseEvent* event) {
    const bool inside = getBody().contains(event->pos());
    frame_.markCursor(marksTime() && inside ? event->pos().x() : -1, marksLevel() && inside ? event->pos().y() : -1);
}

void QXView::leaveEvent(QEvent*) { frame_.markCursor(-1, -1); }

bool QXView::focusNextPrevChild(bool next) {
    frame_.goToPane(next ? 1 : -1);
    return true;
}

// Menu and commands --------------------------------------------------------------------------------------------------

void QXView::showMenu(const IQXObject* object, const QPoint& screenPosition) {
    std::vector<desktop::MenuEntry> entries;
    if (kind_ == JobsRow)
        entries = {{"Add &Job...", cmdDocumentAddJob, {}}};
    else if (kind_ == ResourcesRow)
        entries = {{"Add &Resource...", cmdDocumentAddResource, {}},
                   {"Add &Discrete Resource...", cmdDocumentAddDiscrete, {}},
                   {"Add &Consumable Resource...", cmdDocumentAddQuantity, {}}};
    if (kind_ != DiagramRow && marksTime()) {
        entries.push_back({});
        entries.push_back({"C&omparison", cmdComparison, {}});
    }
    if (object) {
        if (!entries.empty()) entries.push_back({});
        for (const desktop::MenuEntry& entry : objectMenu(object->getObjectType()))
            if (entry.command != cmdDetach) entries.push_back(entry); // rows don't tell which parent is meant
    }
    if (!entries.empty()) desktop::ShowPopup(entries, screenPosition);
}

void QXView::addCommand(int command, Rule rule, std::function<bool(IQXObject&)> fits,
                        std::function<void(IQXObject&)> run) {
    const auto isEnabled = [this, rule, fits] {
        const QXUISession* session = getSession();
        if (!session || !session->getProject()) return false;
        if ((frame_.isReadOnly() && !rule.inSchedules) || (session->isSearching() && !rule.duringSearch)) return false;
        IQXObject* object = getSelectedObject();
        return object && fits(*object);
    };
    OnCommand(
        command,
        [this, isEnabled, run] {
            if (isEnabled()) run(*getSelectedObject());
        },
        [isEnabled](desktop::CommandState& state) { state.Enable(isEnabled()); });
}

// Below a quantity a consumption is seen from that side, as all usages in the resources' rows are.
bool QXView::isSeenFromResource() const {
    const RowList& rows = frame_.getRows(kind_);
    int row = rows.getSelected();
    const IQXObject* object = rows.getObject(row);
    if (!object) return false;
    if (object->getObjectType() != otQuantityUsage)
        return kind_ != JobsRow &&
               (object->getObjectType() == otResourceUsage || object->getObjectType() == otDiscreteUsage);
    while (row > 0 && rows.getAt(row)->level > 0) --row;
    return rows.getObject(row) && rows.getObject(row)->getObjectType() == otQuantity;
}

void QXView::addObjectCommands() {
    constexpr Rule changing{}, alsoDuringSearch{false, true}, always{true, true};

    const auto oneOf = [](std::initializer_list<TQXObjectType> types) {
        return [types = std::vector(types)](IQXObject& object) {
            return std::find(types.begin(), types.end(), object.getObjectType()) != types.end();
        };
    };
    const auto isOwnJob = [](IQXObject& object) {
        const auto* job = dynamic_cast<const IQXJob*>(&object);
        return job && !job->isMainJob();
    };
    const auto isMainJob = [](IQXObject& object) {
        const auto* job = dynamic_cast<const IQXJob*>(&object);
        return job && job->isMainJob();
    };

    addCommand(
        cmdDelete, changing,
        [=](IQXObject& object) {
            return !isMainJob(object) && oneOf({otJob, otResource, otResourcePool, otQuantity, otDiscrete})(object);
        },
        [this](IQXObject& object) { editing::destroyObject(*getSession(), object); });
    addCommand(
        cmdConsumeResource, changing,
        [=, this](IQXObject& object) {
            return getSession()->getProject()->getQuantities().getCount() > 0 && !isMainJob(object) &&
                   oneOf({otJob, otResource, otDiscrete})(object);
        },
        [this](IQXObject& object) { editing::addQuantityUsage(*getSession(), dynamic_cast<IQXStruct*>(&object)); });
    addCommand(
        cmdAssignResource, changing,
        [=, this](IQXObject& object) { return isOwnJob(object) && editing::hasResources(*getSession()); },
        [this](IQXObject& object) { editing::addResourceUsage(*getSession(), dynamic_cast<IQXJob*>(&object)); });
    addCommand(
        cmdAssignDiscrete, changing,
        [=, this](IQXObject& object) { return isOwnJob(object) && editing::hasDiscretes(*getSession()); },
        [this](IQXObject& object) { editing::addDiscreteUsage(*getSession(), dynamic_cast<IQXJob*>(&object)); });
    addCommand(
        cmdInvolve, changing,
        [this](IQXObject& object) {
            if (const auto* resource = dynamic_cast<const IQXResource*>(&object))
                return editing::canAssignResource(*getSession(), *resource);
            if (const auto* discrete = dynamic_cast<const IQXDiscrete*>(&object))
                return editing::canAssignDiscrete(*getSession(), *discrete);
            return object.getObjectType() == otQuantity && editing::hasConsumers(*getSession());
        },
        [this](IQXObject& object) {
            if (auto* resource = dynamic_cast<IQXResource*>(&object))
                editing::addResourceUsage(*getSession(), nullptr, resource);
            else if (auto* discrete = dynamic_cast<IQXDiscrete*>(&object))
                editing::addDiscreteUsage(*getSession(), nullptr, discrete);
            else
                editing::addQuantityUsage(*getSession(), nullptr, dynamic_cast<IQXQuantity*>(&object));
        });
    addCommand(
        cmdManageNestedJobs, alsoDuringSearch,
        [=, this](IQXObject& object) {
            return isOwnJob(object) && getSession()->getProject()->getJobs().getCount() > 1;
        },
        [this](IQXObject& object) { editing::manageNestedJobs(*getSession(), dynamic_cast<IQXJob&>(object)); });
    addCommand(
        cmdAddInnerConstraint, changing,
        [=](IQXObject& object) {
            return !isMainJob(object) && oneOf({otJob, otResource, otQuantity, otDiscrete})(object);
        },
        [this](IQXObject& object) { editing::addConstraint(*getSession(), dynamic_cast<IQXCompound&>(object)); });
    addCommand(cmdIntake, changing, oneOf({otQuantity}),
               [this](IQXObject& object) { editing::editIntake(*getSession(), dynamic_cast<IQXQuantity&>(object)); });
    addCommand(cmdAppendProjectIntoJob, changing, oneOf({otJob}),
               [this](IQXObject& object) { getSession()->appendProject(dynamic_cast<IQXJob*>(&object)); });
    addCommand(cmdDismiss, changing, oneOf({otResourceUsage, otQuantityUsage, otDiscreteUsage}),
               [this](IQXObject& object) { editing::destroyObject(*getSession(), object); });
    addCommand(cmdJobProperties, always, oneOf({otResourceUsage, otDiscreteUsage}),
               [this](IQXObject& object) { editing::editUsageJobProperties(*getSession(), object, getSolution()); });
    addCommand(cmdResourceProperties, always, oneOf({otResourceUsage, otQuantityUsage, otDiscreteUsage}),
               [this](IQXObject& object) {
                   const RowList& rows = frame_.getRows(kind_);
                   const QXUIViewsObject* row = rows.getAt(rows.getSelected());
                   editing::editUsageResourceProperties(*getSession(), object, row ? row->context : nullptr,
                                                        getSolution());
               });
    addCommand(cmdConsumerProperties, alsoDuringSearch, oneOf({otQuantityUsage}),
               [this](IQXObject& object) { editing::editConsumerProperties(*getSession(), object, getSolution()); });
    addCommand(
        cmdDescription, always, [](IQXObject& object) { return dynamic_cast<IQXComponent*>(&object) != nullptr; },
        [this](IQXObject& object) { getSession()->openDescription(object, frame_.isReadOnly()); });
    addCommand(
        cmdProperties, always, [](IQXObject&) { return true; },
        [this](IQXObject& object) {
            editing::editProperties(*getSession(), &object, getSolution(), isSeenFromResource());
        });
    addCommand(
        cmdJobPERT, always,
        [](IQXObject& object) {
            const auto* job = dynamic_cast<const IQXJob*>(&object);
            return job && job->getJobs().getCount() > 0;
        },
        [this](IQXObject& object) { getSession()->openPERT(getSolution(), dynamic_cast<IQXJob*>(&object)); });
}
