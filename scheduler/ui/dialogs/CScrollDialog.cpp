/*
 * Builds a dialog with a scrolling area above a fixed row of buttons, and helps to make fields
 * read-only and their marks visible in dark windows. The rows are filled in after the constructor
 * has run, so what depends on the finished fields waits for setVisible(): the size, the letters
 * for Alt and the frames. setReadOnly() likewise reaches only fields that exist by then, and it
 * also decides which way accept() takes.
 */
#include "scheduler/ui/dialogs/CScrollDialog.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListView>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSet>
#include <QShortcut>
#include <QStyle>
#include <QVBoxLayout>

void makeReadOnly(QWidget& fields) {
    const auto shade = [](QWidget& field) {
        QPalette palette = field.palette();
        palette.setColor(QPalette::Base, palette.color(QPalette::Window));
        field.setPalette(palette);
    };
    for (auto* edit : fields.findChildren<QLineEdit*>()) {
        edit->setReadOnly(true);
        shade(*edit);
    }
    for (auto* number : fields.findChildren<QAbstractSpinBox*>()) {
        number->setReadOnly(true);
        shade(*number);
    }
    // Buttons and combo boxes have no read-only state, so they are disabled instead.
    for (auto* button : fields.findChildren<QAbstractButton*>()) button->setEnabled(false);
    for (auto* box : fields.findChildren<QComboBox*>()) box->setEnabled(false);
}

// The frame of a mark is the window's colour, darkened.
void frameMarks(QWidget& fields) {
    if (fields.palette().color(QPalette::Window).lightness() >= 128) return;
    for (auto* field : fields.findChildren<QWidget*>()) {
        if (!qobject_cast<QCheckBox*>(field) && !qobject_cast<QRadioButton*>(field) && !qobject_cast<QListView*>(field))
            continue;
        // A fresh palette sets just this one role; the others are still inherited. The colour
        // comes from WindowText, which stays as it is, so showing the dialog again doesn't darken
        // it further.
        QPalette own;
        own.setColor(QPalette::Window, field->palette().color(QPalette::Active, QPalette::WindowText).darker(130));
        field->setPalette(own);
    }
}

CScrollDialog::CScrollDialog(const QString& title, QWidget* parent)
    : desktop::Dialog(title, parent ? parent : desktop::GetDialogParent()) {
    area_ = new QScrollArea;
    area_->setWidgetResizable(true);
    area_->setFrameShape(QFrame::NoFrame);
    // Otherwise Tab would stop at the area itself, between the fields and the buttons.
    area_->setFocusPolicy(Qt::NoFocus);
    content_ = new QWidget;
    area_->setWidget(content_);
    buttons_ = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons_, &QDialogButtonBox::accepted, this, [this] { accept(); });
    connect(buttons_, &QDialogButtonBox::rejected, this, &QDialog::reject);
    for (const int enter : {Qt::Key_Return, Qt::Key_Enter})
        connect(new QShortcut(QKeySequence(Qt::CTRL | enter), this), &QShortcut::activated, this, [this] { accept(); });

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(area_);
    layout->addWidget(buttons_);
    buttons_->button(QDialogButtonBox::Ok)->setDefault(true); // whatever other buttons there are

    // The signal comes for the whole application, with null when no widget has the focus, hence
    // both tests. The margin of the widget's own height brings a bit of its neighbourhood into
    // view as well.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        if (now && content_->isAncestorOf(now)) area_->ensureWidgetVisible(now, 0, now->height());
    });
}

void CScrollDialog::setReadOnly(bool readOnly) {
    readOnly_ = readOnly;
    if (!readOnly) return;
    makeReadOnly(*content_);
    buttons_->button(QDialogButtonBox::Ok)->setFocus();
}

void CScrollDialog::accept() {
    // Goes past desktop::Dialog's own accept(), since there is nothing to take over from the
    // fields.
    if (readOnly_)
        QDialog::accept();
    else
        Dialog::accept();
}

// Names of slots and parameters come without a letter: each gets the first of its own that is free.
void CScrollDialog::giveLetters() {
    QSet<QKeySequence> taken;
    const auto labels = content_->findChildren<QLabel*>();
    // Searched from the dialog, not from the rows, so that the letters of OK, Cancel and the like
    // count as taken, too.
    const auto buttons = findChildren<QAbstractButton*>();
    for (const QLabel* label : labels) taken << QKeySequence::mnemonic(label->text());
    for (const QAbstractButton* button : buttons) taken << QKeySequence::mnemonic(button->text());
    const auto withLetter = [&](const QString& text) {
        if (!QKeySequence::mnemonic(text).isEmpty()) return text;
        // With S taken, "Speed" becomes "S&peed" and answers to Alt+P. When no character is free,
        // the text stays without a letter.
        for (qsizetype i = 0; i < text.size(); ++i) {
            const QString lettered = QString(text).insert(i, '&');
            const QKeySequence key = QKeySequence::mnemonic(lettered);
            if (!text[i].isLetterOrNumber() || taken.contains(key)) continue;
            taken << key;
            return lettered;
        }
        return text;
    };
    // A label's letter works only through its buddy, so labels without one get none and use up
    // none.
    for (QLabel* label : labels)
        if (label->buddy()) label->setText(withLetter(label->text()));
    for (QAbstractButton* button : buttons)
        if (qobject_cast<QCheckBox*>(button)) button->setText(withLetter(button->text()));
}

// By itself a dialog would take two thirds of the screen at most.
void CScrollDialog::setVisible(bool visible) {
    // resize() sets WA_Resized itself, so this happens once, and a size given earlier stays.
    if (visible && !testAttribute(Qt::WA_Resized)) resize(sizeHint());
    // Tab goes to the chosen one of a group from the start; Qt sees to it only after the first visit.
    for (auto* choice : content_->findChildren<QRadioButton*>())
        if (!choice->isChecked()) choice->setFocusPolicy(Qt::ClickFocus);
    if (visible) giveLetters();
    if (visible) frameMarks(*content_);
    Dialog::setVisible(visible);
}

// As large as the rows and the title want to be, as far as the screen allows.
QSize CScrollDialog::sizeHint() const {
    const QMargins margins = layout()->contentsMargins();
    const QSize rows = content_->sizeHint();
    const int frame = 2 * area_->frameWidth() + 1; // a scaled screen may round the height down
    // Reserved even while no bar is needed, so that its appearance takes no width from the rows.
    const int bar = area_->verticalScrollBar()->sizeHint().width();
    const int title =
        fontMetrics().horizontalAdvance(windowTitle()) + 5 * style()->pixelMetric(QStyle::PM_TitleBarHeight);
    const QSize wanted(
        std::max({rows.width() + frame + bar, buttons_->sizeHint().width(), title}) + margins.left() + margins.right(),
        rows.height() + frame + buttons_->sizeHint().height() + layout()->spacing() + margins.top() + margins.bottom());
    // On a screen with 1000 free pixels in height at most 900 are taken; the area then shrinks and
    // scrolls.
    return wanted.boundedTo(screen()->availableSize() * 9 / 10);
}
