#pragma once

#include <QImage>
#include <QString>

// Writes a BMP, GIF or XWD file, as the name's extension says; others become BMP. Answers what went wrong, or nothing.
QString WritePicture(const QImage& picture, const QString& path);
