#pragma once
// A date, a time, or both, as text.
//
// One part of it is marked at a time (the day, the month, the hours): the one that was clicked, or the next one with an
// arrow key. What is typed replaces that part; a separator, or a full number of digits, leads to the next. So a whole
// date can be typed from the first part on or over everything, and pasted in any usual form. Up and Down change the
// marked part, F4 opens a calendar. What can't be read stays as it is until read() refuses it.

#include "scheduler/ui/dialogs/DateForm.h"

#include <QAbstractSpinBox>
#include <QDateTime>
#include <QLineEdit>

#include <optional>
#include <vector>

class DateField : public QAbstractSpinBox {
public:
    // What the form doesn't show is taken from the date that was given. A date typed without a time gets that of its
    // day.
    DateField(const QDateTime& given, const QString& pattern, DateForm::TimeOfDay timeOn = DateForm::midnight);

    bool isTouched() const { return text() != shown_; }
    // Call it from a dialog's OnOK. The date as it was given, as long as nobody touched it.
    QDateTime read();
    std::optional<QDateTime> parse(const QString& text) const { return form_.read(text, given_.date(), timeOn_); }
    // Shows that text instead, as for a time that is infinite; an empty one brings the date back.
    void showInstead(const QString& text);
    // Shows this date first, unless somebody has chosen one here.
    void beginWith(const QDateTime& date) {
        if (!isTouched()) lineEdit()->setText(form_.write(date));
    }
    // Changes along with that field, until somebody changes this one.
    void follow(const DateField& other);

    void stepBy(int steps) override;
    QSize sizeHint() const override;
    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    StepEnabled stepEnabled() const override { return isReadOnly() ? StepNone : StepUpEnabled | StepDownEnabled; }
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    using Part = DateForm::Part;

    // Each piece of the text is one part of the form.
    bool isComplete() const { return DateForm::piecesOf(text()).size() == form_.getParts().size(); }
    bool isFixed(int piece) const;
    int getPiece() const;                    // the one with the caret
    bool mark(int piece, int direction = 1); // or, if that can't be typed, the next one; false: there is none
    void followTyping();
    void takeYearFirst();
    QDateTime movedTo(const QDate& date, const QDateTime& before) const;
    void moveTimeAlong();
    void openCalendar();

    DateForm form_;
    QDateTime given_;
    DateForm::TimeOfDay timeOn_;
    QString shown_;             // the text of what was given
    QString hidden_;            // while another text is shown
    int caret_ = 0;             // where the last key or paste went
    QString typed_, typedOver_; // in a row, and the whole date that stood there before
};
