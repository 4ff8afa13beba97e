#pragma once
// A dialog whose rows are made at run time. The rows scroll when they outgrow the screen, the one with the focus comes
// into sight, and the buttons always stay there. Alt with a letter leads to each field, Ctrl+Enter is OK wherever the
// focus is.

#include "desktop/Dialog.h"

class QDialogButtonBox;
class QScrollArea;

class CScrollDialog : public desktop::Dialog {
public:
    // Without a parent it belongs to the active window.
    explicit CScrollDialog(const QString& title, QWidget* parent = nullptr);

    // For the fields made so far: they only show, and OK only closes.
    void setReadOnly(bool readOnly);
    bool isReadOnly() const { return readOnly_; }

    void accept() override;
    void setVisible(bool visible) override;
    QSize sizeHint() const override;

protected:
    QWidget* content() const { return content_; } // give it a layout
    QDialogButtonBox* buttons() const { return buttons_; }

private:
    void giveLetters();

    QScrollArea* area_;
    QWidget* content_;
    QDialogButtonBox* buttons_;
    bool readOnly_ = false;
};

// Nothing inside can be changed; texts can still be read to their end and copied.
void makeReadOnly(QWidget& fields);

// In a dark window the frames of check boxes and radio buttons would be as dark as what they frame.
void frameMarks(QWidget& fields);
