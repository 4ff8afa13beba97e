#pragma once
// How a date, a time, or both are written, and how people type them.
//
// A text has pieces: its numbers and words. In a text as this form writes it, each piece is one part of the date or a
// word between them, so a field can mark and change one at a time. Where a language's names would break that, as
// Vietnamese months ("tháng 2") do, there are numbers.

#include <QDateTime>
#include <QString>

#include <functional>
#include <optional>
#include <vector>

class DateForm {
public:
    // Words are those of "3 de marzo de 2027"; zeros stand for minutes that aren't counted.
    enum class Part { Word, Weekday, Day, Month, Year, Hour, Minute, Second, Zeros };
    static bool isFixed(Part part) { return part <= Part::Weekday; } // can't be typed: it follows from the date
    static bool isOfDate(Part part) { return part <= Part::Year; }
    struct Piece {
        int start, end;
    };
    using TimeOfDay = std::function<QTime(const QDate&)>;
    static QTime midnight(const QDate&) { return QTime(0, 0); }

    explicit DateForm(const QString& pattern); // one of QLocale::toString

    const std::vector<Part>& getParts() const { return parts_; }
    bool shows(Part part) const;
    static std::vector<Piece> piecesOf(const QString& text);

    QString write(const QDateTime& moment) const;
    // In any usual form; nothing for what makes no sense. Untold parts are those of the other date; without any time it
    // is the one of that day.
    std::optional<QDateTime> read(const QString& text, const QDate& other, const TimeOfDay& timeOn = midnight) const;

private:
    struct Typed {
        QStringList numbers;
        int month = 0; // if it is named
    };

    void findParts();
    bool hasNames() const;
    bool readsItsOwnTexts() const;
    std::optional<Typed> take(const QString& text) const;
    std::vector<Part> orderOf(const Typed& typed) const;

    QString pattern_;
    std::vector<Part> parts_;
};
