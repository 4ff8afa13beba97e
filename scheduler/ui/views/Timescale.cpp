/*
 * Decides what a cell of the time axis stands for and paints the ruler above the charts. reset,
 * fit and edit choose the units of cells and labels, and apply turns them into units per cell,
 * cell width and an aligned position in axis_, which the painting then reads. fit compares the
 * plan with the visible cells, so setWidth has to come before it. Without a calendar cellUnit_ is
 * tuNone, a cell is one unit and the ruler shows plain numbers.
 */
#include "scheduler/ui/views/Timescale.h"

#include "scheduler/ui/dialogs/editors.h"

#include <QLocale>
#include <QPainter>

#include <utility>
#include <vector>

namespace {

const QColor paper(255, 255, 128), freeTime(224, 224, 224), dayOff(255, 95, 64), cursorMark(0, 128, 0);

// Months and years differ in length, so they are stepped by the calendar instead of by seconds.
QDateTime nextCell(const QDateTime& date, TimeUnit unit) {
    if (unit == tuMonth) return date.addMonths(1);
    if (unit == tuYear) return date.addYears(1);
    return date.addSecs(secondsPerTimeUnit(unit, date));
}

int numberInDate(const QDateTime& date, TimeUnit unit) {
    switch (unit) {
    case tuSecond:
        return date.time().second();
    case tuMinute:
        return date.time().minute();
    case tuHour:
        return date.time().hour();
    case tuDay:
        return date.date().day();
    case tuMonth:
        return date.date().month();
    default:
        return date.date().year();
    }
}

// In the order that the user's language writes dates in.
QString labelText(const QDateTime& date, TimeUnit unit) {
    const QLocale locale;
    // The first letter of the short format decides: M/d/yy gives "March 05, 2024", dd.MM.yyyy
    // gives "05 March 2024".
    const QChar first = locale.dateFormat(QLocale::ShortFormat).at(0).toLower();
    const bool yearFirst = first == 'y', monthFirst = first == 'm';
    QString day = yearFirst ? "yyyy MMMM dd" : monthFirst ? "MMMM dd, yyyy" : "dd MMMM yyyy";
    switch (unit) {
    case tuMinute:
        day += " HH:mm";
        break;
    case tuHour:
        day += " HH:00";
        break;
    case tuMonth:
        day = yearFirst ? "yyyy MMMM" : "MMMM, yyyy";
        break;
    case tuYear:
        day = "yyyy";
        break;
    default:
        break;
    }
    return locale.toString(date, day);
}

} // namespace

// numberWidth_ is computed from rulerHeight_, so rulerHeight_ must stay declared before it. A font
// 16 high gives a ruler of 36 and numbered cells of 12.
Timescale::Timescale(const QFontMetrics& metrics)
    : rulerHeight_(2 * metrics.height() + 4),
      dateWidth_(3 * metrics.horizontalAdvance('8')),
      numberWidth_(rulerHeight_ / 3) {}

// Labels that the user chose stay while the project counts in the same unit.
void Timescale::reset(const ProjectTime& time, std::optional<int> planEnd) {
    const TimeUnit unit = time.usesCalendar() ? time.getUsage().unit : tuNone;
    if (cellUnit_ != unit) {
        cellUnit_ = unit;
        labelUnit_ = unit == tuNone ? tuNone : TimeUnit(std::min<int>(unit + 1, tuYear));
        isFitted_ = false;
    }
    apply(time, planEnd);
}

// Up to days: the plan is a few windows side by side at most.
bool Timescale::fit(const ProjectTime& time, std::optional<int> planEnd) {
    constexpr int mostWindows = 4;
    if (isFitted_ || !planEnd || cellUnit_ == tuNone) return false;
    isFitted_ = true;
    // With 50 visible cells up to 200 are accepted. A plan of 10000 one-minute units is too long
    // in minutes, but as hours it takes 166 cells and the loop stops. Each round needs apply,
    // because the test reads unitsPerCell.
    const auto isTooLong = [&] {
        return *planEnd / axis_.unitsPerCell > mostWindows * std::int64_t(axis_.visibleCells);
    };
    const TimeUnit before = cellUnit_;
    while (cellUnit_ < tuDay && isTooLong()) {
        cellUnit_ = TimeUnit(cellUnit_ + 1);
        labelUnit_ = std::max(labelUnit_, TimeUnit(cellUnit_ + 1));
        apply(time, planEnd);
    }
    return cellUnit_ != before;
}

bool Timescale::edit(const ProjectTime& time, std::optional<int> planEnd) {
    if (!runTimescale(time.getUsage().unit, labelUnit_, cellUnit_)) return false;
    isFitted_ = true;
    apply(time, planEnd);
    return true;
}

void Timescale::apply(const ProjectTime& time, std::optional<int> planEnd) {
    const bool dated = cellUnit_ != tuNone;
    const qint64 before = std::exchange(unitSeconds_, dated ? time.getChartUnitSeconds() : 0);
    // Position 120 in units of 60 seconds becomes 2 in units of 3600.
    if (before > 0 && dated) axis_.position = axis_.position * before / unitSeconds_; // the date at the left edge stays
    const qint64 cellSeconds = dated ? secondsPerTimeUnit(cellUnit_, time.getUsage().origin) : 0;
    axis_.unitsPerCell = dated ? int(std::max<qint64>(cellSeconds / unitSeconds_, 1)) : 1;
    axis_.cellWidth = dated ? dateWidth_ : numberWidth_;
    axis_.range = 300;
    // The left edge goes back to the start of a cell: with 60 units per cell, 130 becomes 120.
    axis_.position -= axis_.position % axis_.unitsPerCell;
    extendTo(planEnd);
}

void Timescale::extendTo(std::optional<int> planEnd) {
    // The division drops a begun cell, so two are added: 24100 units at 60 per cell give 401 + 2
    // cells.
    if (planEnd) axis_.range = std::max<std::int64_t>(axis_.range, *planEnd / axis_.unitsPerCell + 2);
}

// Both arguments are in units, not cells, and last must not be negative for the clamp to be valid.
// The range grows so that a whole window fits from the new position on, which keeps that position
// within reach of the scroll bar.
bool Timescale::setPosition(std::int64_t position, std::int64_t last) {
    position = std::clamp<std::int64_t>(position, 0, last);
    axis_.range = std::max(axis_.range, position / axis_.unitsPerCell + axis_.visibleCells);
    return std::exchange(axis_.position, position) != position;
}

void Timescale::paintRuler(QPainter& painter, const QRect& strip, const ProjectTime& time, int markedX) const {
    painter.save();
    painter.setClipRect(strip);
    painter.fillRect(strip, paper);
    painter.setPen(Qt::black);
    if (cellUnit_ != tuNone)
        paintDates(painter, strip, time);
    else
        paintNumbers(painter, strip);
    painter.drawLine(strip.bottomLeft(), strip.bottomRight());
    if (markedX >= 0) {
        painter.setPen(cursorMark);
        painter.drawLine(markedX, strip.top(), markedX, strip.bottom());
    }
    painter.restore();
}

void Timescale::paintNumbers(QPainter& painter, const QRect& strip) const {
    const int bottom = strip.bottom(), height = strip.height(), ascent = painter.fontMetrics().ascent();
    for (int x = 0, cell = 0; x < strip.width(); x += axis_.cellWidth, ++cell) {
        const std::int64_t number = axis_.position + cell;
        const int tick = number % 10 == 0 ? height : number % 5 == 0 ? height * 3 / 4 : height / 2;
        painter.drawLine(x, bottom, x, bottom - tick);
        if (number % 10 == 0) painter.drawText(x + 3, strip.top() + ascent + 1, QString::number(number));
    }
}

// Labels of the larger unit above, numbers of the cells below, and free time in colour behind them.
void Timescale::paintDates(QPainter& painter, const QRect& strip, const ProjectTime& time) const {
    const int bottom = strip.bottom(), middle = strip.top() + strip.height() / 2;
    const int ascent = painter.fontMetrics().ascent();
    QDateTime date = time.offsetToDate(axis_.position, time.getChartUnit());

    struct Label {
        int x;
        QString text;
    };
    std::vector<Label> labels;
    qint64 sameFor = 0; // cells
    QColor colour = paper;
    for (int x = 0; x < strip.width(); x += axis_.cellWidth, --sameFor) {
        // classifyDate also tells in sameFor how many cells stay alike, so it is asked again only
        // after that stretch.
        if (sameFor <= 0) {
            const TimeSituation situation = time.classifyDate(date, cellUnit_, sameFor);
            colour = situation == TimeSituation::Working ? paper : situation == TimeSituation::Gap ? freeTime : dayOff;
            sameFor = std::max<qint64>(sameFor, 1);
        }
        painter.fillRect(x, middle, axis_.cellWidth, bottom - middle, colour);
        // Both sides are truncated because cells needn't start on a full unit: 00:30 gives 00:00
        // for days and for hours and begins a label, 05:30 gives 00:00 and 05:00 and doesn't.
        const bool beginsLabel = truncateDate(date, labelUnit_) == truncateDate(date, cellUnit_);
        if (beginsLabel || x == 0) labels.push_back({x, labelText(date, labelUnit_)});
        painter.drawLine(x, bottom, x, beginsLabel ? strip.top() : middle);
        painter.drawText(x + 3, middle + ascent,
                         QStringLiteral("%1").arg(numberInDate(date, cellUnit_), 2, 10, QChar('0')));
        date = nextCell(date, cellUnit_);
    }
    // The last label has no successor, so its room reaches 1000 pixels past the strip and the clip
    // cuts it.
    for (std::size_t i = 0; i < labels.size(); ++i) {
        // The unit that began before the left edge is named when there is room.
        const int room = (i + 1 < labels.size() ? labels[i + 1].x : strip.width() + 1000) - labels[i].x;
        const QRect place(labels[i].x + 3, strip.top(), room - 4, middle - strip.top());
        if (i > 0 || painter.fontMetrics().horizontalAdvance(labels[i].text) <= place.width())
            painter.drawText(place, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine, labels[i].text);
    }
}
