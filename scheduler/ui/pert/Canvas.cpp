/*
 * Hands the view's events to function members that its owner sets. Presses and unused keys still
 * go on to QGraphicsView, so that the boxes get them too. Only onResize may stay unset: calling
 * any of the others while empty throws.
 */
#include "scheduler/ui/pert/Canvas.h"

#include "desktop/Texts.h"

#include <QContextMenuEvent>
#include <QHelpEvent>
#include <QToolTip>

CPERTChartView::Canvas::Canvas(QGraphicsScene& scene, QWidget* parent) : QGraphicsView(&scene, parent) {
    setFrameShape(QFrame::NoFrame);
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
    setViewportUpdateMode(SmartViewportUpdate);
}

bool CPERTChartView::Canvas::event(QEvent* event) {
    // These keys mean something else in other windows.
    if (event->type() == QEvent::ShortcutOverride) {
        const auto* key = static_cast<QKeyEvent*>(event);
        // Accepting the override makes Qt deliver an ordinary key press instead of firing a
        // shortcut. Keys of the number pad carry KeypadModifier; with Ctrl or Shift the shortcut
        // keeps its turn.
        const bool own = key->modifiers() == Qt::KeypadModifier || key->modifiers() == Qt::NoModifier;
        if (own && (key->key() == Qt::Key_Plus || key->key() == Qt::Key_Delete || key->key() == Qt::Key_Insert)) {
            event->accept();
            return true;
        }
    }
    return QGraphicsView::event(event);
}

bool CPERTChartView::Canvas::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return QGraphicsView::viewportEvent(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    QToolTip::showText(help->globalPos(), desktop::PlainTip(getTip(help->pos())), viewport(),
                       QRect(help->pos(), QSize(2, 2)));
    return true;
}

void CPERTChartView::Canvas::resizeEvent(QResizeEvent* event) {
    QGraphicsView::resizeEvent(event);
    if (onResize) onResize();
}

void CPERTChartView::Canvas::keyPressEvent(QKeyEvent* event) {
    // Key events arrive accepted, so the flag is cleared first; afterwards it tells whether onKey
    // used the key.
    event->ignore();
    onKey(*event);
    if (!event->isAccepted()) QGraphicsView::keyPressEvent(event);
}

void CPERTChartView::Canvas::contextMenuEvent(QContextMenuEvent* event) {
    onMenu(event->reason() == QContextMenuEvent::Mouse ? std::optional(event->pos()) : std::nullopt);
}

void CPERTChartView::Canvas::mousePressEvent(QMouseEvent* event) {
    onPress(event->pos());
    QGraphicsView::mousePressEvent(event);
}
