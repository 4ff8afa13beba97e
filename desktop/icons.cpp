/*
 * Draws icons from pieces of SVG when they are needed, in the colours that the palette has at that
 * moment. StrokeIcon wraps a drawing in an engine; paint works out the size in device pixels and
 * leaves the rest to pixmap, which puts in the colours and renders. Finished pixmaps lie in
 * QPixmapCache under a key that contains their colours, so a changed palette leads to new
 * drawings.
 */
#include "desktop/icons.h"

#include <QApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QSvgRenderer>

#include <utility>

namespace desktop {

namespace {

QColor Between(const QColor& a, const QColor& b) {
    return QColor((a.red() + b.red()) / 2, (a.green() + b.green()) / 2, (a.blue() + b.blue()) / 2);
}

class StrokeEngine : public QIconEngine {
public:
    StrokeEngine(QByteArray drawing, QColor accent) : drawing_(std::move(drawing)), accent_(std::move(accent)) {}

    // Lists paint their icons again and again.
    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
        const qreal ratio = painter->device()->devicePixelRatio();
        // A rectangle of 18 by 18 at ratio 2 needs 36 by 36 pixels. The ratio set on the result
        // makes it cover 18 by 18 again.
        QPixmap drawn = pixmap(rect.size() * ratio, mode, state);
        drawn.setDevicePixelRatio(ratio);
        painter->drawPixmap(rect.topLeft(), drawn);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
        const QPalette palette = QApplication::palette();
        const auto group = mode == QIcon::Disabled ? QPalette::Disabled : QPalette::Active;
        const bool isSelected = mode == QIcon::Selected;
        const QColor text = palette.color(group, isSelected ? QPalette::HighlightedText : QPalette::WindowText);
        const QColor background = palette.color(group, isSelected ? QPalette::Highlight : QPalette::Window);
        const QByteArray ink = text.name().toLatin1();
        // On the colour of a selection, an accent could be lost. Surfaces get a shade on which strokes still show.
        const bool colourful = accent_.isValid() && mode != QIcon::Disabled && !isSelected;
        const QByteArray surface = (colourful ? accent_ : Between(text, background)).name().toLatin1();
        QByteArray body = drawing_;
        // Single quotes become double ones so that both spellings of a fill match. Fills go first,
        // since the next replacement takes each "accent" that is left: in a disabled icon, fills
        // get the mean of text and background, but strokes the ink.
        body.replace('\'', '"').replace("fill=\"accent\"", "fill=\"" + surface + '"');
        body.replace("accent", colourful ? surface : ink);

        // The ink is in the key because the body need not contain it. Of the size, only the width
        // is: 18 by 18 and 18 by 20 share a key, and the comparison of sizes tells them apart.
        const QString key = QString::fromLatin1(ink + body) + QString::number(size.width());
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap) && pixmap.size() == size) return pixmap;
        pixmap = QPixmap(size);
        // A new pixmap has undefined content until it is filled.
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        QSvgRenderer renderer(
            QByteArray(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 18 18"><g fill="none")"
                       R"( stroke-width="1.2" stroke-linecap="round" stroke-linejoin="round" stroke=")") +
            ink + "\">" + body + "</g></svg>");
        renderer.render(&painter, QRect(QPoint(), size));
        // Painting has to end before the pixmap is shared with the cache.
        painter.end();
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }

    QIconEngine* clone() const override { return new StrokeEngine(*this); }

private:
    QByteArray drawing_;
    QColor accent_;
};

} // namespace

// The QIcon owns the engine and deletes it.
QIcon StrokeIcon(const QByteArray& drawing, const QColor& accent) { return QIcon(new StrokeEngine(drawing, accent)); }

} // namespace desktop
