#pragma once
// A modal dialog that checks its fields on OK, and fields that keep exactly what nobody touched.

#include "desktop/CommandTarget.h"

#include <QDialog>
#include <QLineEdit>
#include <QPointer>

#include <optional>

class QLabel;

namespace desktop {

// What a new dialog belongs to: the window in front. A menu that counts as such until the desktop knows that it has
// closed would take the dialog along when it is destroyed.
QWidget* GetDialogParent();

class Dialog : public QDialog, public CommandTarget {
public:
    explicit Dialog(const QString& title, QWidget* parent = nullptr);

    void accept() override;

    // For OnOK and what it calls: leaves at once and keeps the dialog open, with the focus on the field. Without a text
    // the user knows why already.
    [[noreturn]] static void Refuse(QWidget* field, const QString& text);

protected:
    // Takes the fields over. Check everything first, then write.
    virtual void OnOK() {}
    void showEvent(QShowEvent* event) override;

private:
    struct Refusal {
        QPointer<QWidget> field;
        QString text;
    };
};

// A number in full, with a point whatever the language.
QString NumberText(double value);
// A typed number with a point, also where decimals have a comma and the keypad types one.
QString WithDecimalPoint(QString text);

class NumberField : public QLineEdit {
public:
    explicit NumberField(double value = 0, QWidget* parent = nullptr);

    void SetValue(double value);
    // The value given before, to the last bit, unless the text was edited; nothing when the text is no number.
    std::optional<double> GetValue() const;
    // Call it from a dialog's OnOK: refuses what is no number.
    double Read();
    // Stands at the end of the field; empty for none.
    void SetUnit(const QString& unit);
    // An angle's value is in radians. It may be typed in degrees: "30 deg" or "30°".
    void SetIsAngle(bool isAngle);

private:
    double value_ = 0;
    bool isAngle_ = false;
    QLabel* unit_ = nullptr;
};

} // namespace desktop
