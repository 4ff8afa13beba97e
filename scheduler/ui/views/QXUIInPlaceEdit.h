#pragma once
// The editor over a cell of a table. Enter, Tab and losing the focus take the text over, Escape leaves the old one. A
// text that will not do keeps the editor open.

#include "desktop/Application.h"

#include <QLineEdit>

#include <functional>
#include <optional>

class QXUIInPlaceEdit : public QLineEdit, public desktop::OpenEditor {
public:
    enum class End { Cancel, Done, Next, Previous };
    struct Owner {
        std::function<bool(const QString&)> store;
        std::function<void(End)> ended; // the editor is going
    };

    QXUIInPlaceEdit(const QString& text, const QRect& cell, Owner owner, QWidget* parent);
    ~QXUIInPlaceEdit() override;

    bool EndEdit() override { return end(End::Done); }
    bool end(End how); // false: the text was refused

protected:
    bool event(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    Owner owner_;
    bool ending_ = false;
    std::optional<QString> refused_;
};
