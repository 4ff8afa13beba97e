#pragma once
// Takes a picture of a program at work.

#include "desktop/Application.h"
#include "desktop/MainFrame.h"

#include <QElapsedTimer>
#include <QHash>
#include <QSettings>
#include <QTemporaryDir>

#include <algorithm>

class Picture {
public:
    // Before the program is made: nobody's settings show.
    Picture() { QSettings::setPath(QSettings::IniFormat, QSettings::UserScope, settings_.path()); }

    // Answers what main() returns.
    static int Take(const QString& path) {
        QElapsedTimer clock;
        for (clock.start(); clock.elapsed() < 500;) QCoreApplication::processEvents();
        const QImage image = desktop::Application::Get().GetMainFrame()->grab().toImage();
        constexpr int smallest = 0; // file
        return WithFewColours(image).save(path, "PNG", smallest) ? 0 : 1;
    }

private:
    // Up to 256, the frequent ones first, without shades that nobody tells apart: a third of the size.
    static QImage WithFewColours(const QImage& image) {
        QHash<QRgb, int> uses;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x) ++uses[image.pixel(x, y)];
        QList<QRgb> all = uses.keys(), chosen;
        std::sort(all.begin(), all.end(),
                  [&](QRgb a, QRgb b) { return std::pair(-uses[a], a) < std::pair(-uses[b], b); });
        for (const QRgb colour : all) {
            const auto isClose = [&](QRgb other) {
                return std::abs(qRed(colour) - qRed(other)) + std::abs(qGreen(colour) - qGreen(other)) +
                           std::abs(qBlue(colour) - qBlue(other)) <
                       24;
            };
            if (chosen.size() < 256 && std::none_of(chosen.begin(), chosen.end(), isClose)) chosen << colour;
        }
        return image.convertToFormat(QImage::Format_Indexed8, chosen, Qt::ThresholdDither);
    }

    QTemporaryDir settings_;
};
