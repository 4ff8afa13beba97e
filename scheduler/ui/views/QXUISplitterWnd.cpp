/*
 * Turns shares of the room into pane sizes, again at each resize, and turns sizes back into shares
 * when a bar is dragged. Until isChosen_ is set, sharing_ gives fresh shares; then the stored ones
 * stay until shareAnew().
 */
#include "scheduler/ui/views/QXUISplitterWnd.h"

#include <numeric>

QXUISplitterWnd::QXUISplitterWnd(Qt::Orientation orientation, Sharing sharing)
    : QSplitter(orientation), sharing_(std::move(sharing)) {
    setChildrenCollapsible(false);
    setHandleWidth(4);
    connect(this, &QSplitter::splitterMoved, this, [this] {
        const QList<int> now = sizes();
        const double sum = std::accumulate(now.begin(), now.end(), 0);
        // A hidden pane has size 0 but keeps its share for its return.
        for (std::size_t i = 0; i < shares_.size() && sum > 0; ++i)
            if (widget(int(i))->isVisible()) shares_[i] = now[int(i)] / sum;
        isChosen_ = true;
    });
}

void QXUISplitterWnd::share() {
    // Visible handles take room: 804 pixels with one handle leave 800, which shares of 0.25 and
    // 0.75 split into 200 and 600.
    int room = orientation() == Qt::Horizontal ? width() : height();
    for (int i = 1; i < count(); ++i)
        if (!handle(i)->isHidden()) room -= handleWidth();
    if (!isChosen_) shares_ = sharing_(room);
    QList<int> wanted;
    for (const double share : shares_) wanted << qRound(share * room);
    setSizes(wanted);
}

void QXUISplitterWnd::shareAnew() {
    isChosen_ = false;
    share();
}

void QXUISplitterWnd::choose(std::vector<double> shares) {
    shares_ = std::move(shares);
    isChosen_ = true;
    share();
}

void QXUISplitterWnd::resizeEvent(QResizeEvent* event) {
    QSplitter::resizeEvent(event);
    share();
}
