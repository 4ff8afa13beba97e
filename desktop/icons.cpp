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

class StrokeEngine : public QIconEngine {
public:
    StrokeEngine(QByteArray drawing, QColor accent) : drawing_(std::move(drawing)), accent_(std::move(accent)) {}

    // Lists paint their icons again and again.
    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
        const qreal ratio = painter->device()->devicePixelRatio();
        QPixmap drawn = pixmap(rect.size() * ratio, mode, state);
        drawn.setDevicePixelRatio(ratio);
        painter->drawPixmap(rect.topLeft(), drawn);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
        const QPalette palette = QApplication::palette();
        const auto group = mode == QIcon::Disabled ? QPalette::Disabled : QPalette::Active;
        const auto role = mode == QIcon::Selected ? QPalette::HighlightedText : QPalette::WindowText;
        const QByteArray ink = palette.color(group, role).name().toLatin1();
        // On the colour of a selection, an accent could be lost.
        const bool colourful = accent_.isValid() && mode != QIcon::Disabled && mode != QIcon::Selected;
        QByteArray body = drawing_;
        body.replace("accent", colourful ? accent_.name().toLatin1() : ink);

        const QString key = QString::fromLatin1(ink + body) + QString::number(size.width());
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap) && pixmap.size() == size) return pixmap;
        pixmap = QPixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        QSvgRenderer renderer(
            QByteArray(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 18 18"><g fill="none")"
                       R"( stroke-width="1.2" stroke-linecap="round" stroke-linejoin="round" stroke=")") +
            ink + "\">" + body + "</g></svg>");
        renderer.render(&painter, QRect(QPoint(), size));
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

QIcon StrokeIcon(const QByteArray& drawing, const QColor& accent) { return QIcon(new StrokeEngine(drawing, accent)); }

} // namespace desktop
