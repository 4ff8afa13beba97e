/*
 * Paints the sketch into a pixmap and hands out the same one until Forget() was called, the
 * context's revision moved on or the size in device pixels differs; 400 by 300 at ratio 1.5 needs
 * 600 by 450.
 */
#include "sketch/program/SketchPicture.h"

#include <QPainter>

const QPixmap& SketchPicture::Draw(const ISession2D_InteractiveContext& context, double pixelRatio) {
    const QSize size = QSizeF(view_.GetWidth() * pixelRatio, view_.GetHeight() * pixelRatio).toSize();
    if (isValid_ && revision_ == context.GetRevision() && picture_.size() == size) return picture_;
    if (picture_.size() != size) picture_ = QPixmap(size);
    picture_.setDevicePixelRatio(pixelRatio);
    QPainter painter(&picture_);
    PaintSketch(painter, view_, grid_, context, background);
    revision_ = context.GetRevision();
    isValid_ = true;
    return picture_;
}
