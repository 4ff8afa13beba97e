#pragma once

#include <QAbstractSpinBox>

#include <optional>

// A whole number in a range. What was typed stays as it is: it is the dialog that refuses it, not the keyboard. A
// number that nobody touched is answered as it was given, even if it lies outside.
class CountField : public QAbstractSpinBox {
public:
    CountField(int lowest, int highest, int value);

    // Call it from a dialog's OnOK: refuses what is no number of the range.
    int read();

    void stepBy(int steps) override;
    QSize sizeHint() const override;

protected:
    StepEnabled stepEnabled() const override;

private:
    std::optional<int> parse() const; // nothing: no number, or one outside of the range

    int lowest_, highest_;
    int given_;
    QString shown_;
};
