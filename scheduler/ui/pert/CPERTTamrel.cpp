/*
 * Shows a small panel with a sample line and a name for each link class, read afresh from the
 * factory at each painting. Mouse and arrow keys both move it through moveInside(), which keeps it
 * within its parent and records the result in place_. After a change of the classes fitSize() must
 * run, since painting relies on the height it sets.
 */
#include "scheduler/ui/pert/CPERTTamrel.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QPainter>

namespace {

constexpr int gap = 5, sampleLeft = 8, sampleRight = 48, textLeft = 56, step = 10;

} // namespace

CPERTTamrel::CPERTTamrel(const CPERTLinkFactory& factory, QWidget* parent) : QWidget(parent), factory_(factory) {
    setFocusPolicy(Qt::ClickFocus);
    setCursor(Qt::SizeAllCursor);
    fitSize();
}

void CPERTTamrel::fitSize() {
    int widest = 0;
    for (const auto& linkClass : factory_.getClasses())
        widest = std::max(widest, fontMetrics().horizontalAdvance(linkClass->name));
    const int line = fontMetrics().height() + gap;
    // Has to match the steps of paintEvent(): four classes in a font 15 high need 5 + 4 * 20 = 85.
    resize(widest + textLeft + sampleLeft, gap + int(factory_.getClasses().size()) * line);
    update();
}

void CPERTTamrel::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), palette().base());
    painter.setPen(frameColour(palette()));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    int top = gap;
    const int height = fontMetrics().height();
    for (const auto& linkClass : factory_.getClasses()) {
        // The name of a hidden class is greyed.
        painter.setPen(palette().color(linkClass->shown ? QPalette::Active : QPalette::Disabled, QPalette::Text));
        painter.drawText(textLeft, top + fontMetrics().ascent(), linkClass->name);
        painter.setRenderHint(QPainter::Antialiasing);
        // The half puts the line on the middle of a pixel row, where antialiasing leaves it sharp.
        const double middle = top + height / 2 + 0.5;
        paintLink(painter, *linkClass, palette(), {sampleLeft, middle, sampleRight, middle}, rect());
        painter.setRenderHint(QPainter::Antialiasing, false);
        top += height + gap;
    }
}

void CPERTTamrel::placeInCorner() {
    constexpr int margin = 10;
    // Even a place chosen by the user is fitted again, as the parent may have shrunk.
    moveInside(movedByUser_ ? place_ : QPoint(parentWidget()->width() - width() - margin, margin));
}

void CPERTTamrel::moveInside(const QPoint& place) {
    const QSize room = parentWidget()->size() - size();
    // A key larger than its parent would give a negative upper bound, which std::clamp doesn't
    // allow; it then sits at 0.
    place_ = {std::clamp(place.x(), 0, std::max(room.width(), 0)),
              std::clamp(place.y(), 0, std::max(room.height(), 0))};
    move(place_);
}

void CPERTTamrel::stay() { move(place_); }

void CPERTTamrel::mousePressEvent(QMouseEvent* event) {
    grip_ = event->pos();
    // A mouse press ends a move by keys, and the key stays where it got to.
    movedFrom_.reset();
}

void CPERTTamrel::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton)) return;
    movedByUser_ = true;
    // Gripped at (10, 5) with the mouse at (110, 55) in the parent, the corner goes to (100, 50).
    moveInside(mapToParent(event->pos()) - grip_);
}

void CPERTTamrel::beginMove() {
    setFocus();
    movedByUser_ = true;
    // Serves both as the place Escape returns to and as the sign that the arrow keys move the key.
    movedFrom_ = pos();
}

void CPERTTamrel::keyPressEvent(QKeyEvent* event) {
    // Outside of a move the keys are left to the base class, which lets them pass on to the
    // parent.
    if (!movedFrom_) return QWidget::keyPressEvent(event);
    switch (event->key()) {
    case Qt::Key_Left:
        moveInside(pos() - QPoint(step, 0));
        break;
    case Qt::Key_Right:
        moveInside(pos() + QPoint(step, 0));
        break;
    case Qt::Key_Up:
        moveInside(pos() - QPoint(0, step));
        break;
    case Qt::Key_Down:
        moveInside(pos() + QPoint(0, step));
        break;
    case Qt::Key_Escape:
        // Goes back first, then ends the move as Enter does.
        moveInside(*movedFrom_);
        [[fallthrough]];
    case Qt::Key_Return:
    case Qt::Key_Enter:
        movedFrom_.reset();
        break;
    default:
        break;
    }
}

void CPERTTamrel::contextMenuEvent(QContextMenuEvent* event) {
    QMenu menu;
    menu.addAction("&Move", this, &CPERTTamrel::beginMove);
    menu.addAction("&Hide", this, &QWidget::hide);
    menu.exec(event->globalPos());
}
