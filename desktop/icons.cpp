#include "desktop/icons.h"

#include <QApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QSvgRenderer>

#include <utility>

namespace desktop {

namespace {

class StrokeEngine : public QIconEngine {
public:
    StrokeEngine(QByteArray drawing, QColor accent) : drawing_(std::move(drawing)), accent_(std::move(accent)) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
        const QPalette palette = QApplication::palette();
        const auto group = mode == QIcon::Disabled ? QPalette::Disabled : QPalette::Active;
        const auto role = mode == QIcon::Selected ? QPalette::HighlightedText : QPalette::WindowText;
        const QByteArray ink = palette.color(group, role).name().toLatin1();
        const bool colourful = accent_.isValid() && mode != QIcon::Disabled;
        QByteArray body = drawing_;
        body.replace("accent", colourful ? accent_.name().toLatin1() : ink);
        QSvgRenderer renderer(
            QByteArray(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 18 18"><g fill="none")"
                       R"( stroke-width="1.2" stroke-linecap="round" stroke-linejoin="round" stroke=")") +
            ink + "\">" + body + "</g></svg>");
        renderer.render(painter, rect);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        QPixmap pixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        paint(&painter, QRect(QPoint(), size), mode, state);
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
