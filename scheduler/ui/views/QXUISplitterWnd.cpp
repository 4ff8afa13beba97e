#include "scheduler/ui/views/QXUISplitterWnd.h"

#include <numeric>

QXUISplitterWnd::QXUISplitterWnd(Qt::Orientation orientation) : QSplitter(orientation) {
    setChildrenCollapsible(false);
    setHandleWidth(4);
    connect(this, &QSplitter::splitterMoved, this, [this] {
        const QList<int> now = sizes();
        const double sum = std::accumulate(now.begin(), now.end(), 0);
        for (std::size_t i = 0; i < shares_.size() && sum > 0; ++i)
            if (widget(int(i))->isVisible()) shares_[i] = now[int(i)] / sum;
    });
}

void QXUISplitterWnd::setShares(std::vector<double> shares) {
    shares_ = std::move(shares);
    apply();
}

void QXUISplitterWnd::resizeEvent(QResizeEvent* event) {
    QSplitter::resizeEvent(event);
    apply();
}

void QXUISplitterWnd::apply() {
    if (shares_.empty()) return;
    const int room = orientation() == Qt::Horizontal ? width() : height();
    QList<int> wanted;
    for (const double share : shares_) wanted << qRound(share * room);
    setSizes(wanted);
}
