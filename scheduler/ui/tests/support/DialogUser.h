#pragma once
// Somebody who fills dialogs by the keyboard.

#include "scheduler/ui/dialogs/DateField.h"
#include "scheduler/ui/tests/support/Program.h"

#include <QAbstractSpinBox>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QListView>
#include <QRadioButton>
#include <QTimer>

// Runs what opens a dialog, and does with the dialog what the user does. One that is still open then is cancelled.
template <class Run>
auto withDialog(Run run, const std::function<void(QDialog&)>& user) {
    QTimer::singleShot(0, [&user] {
        const QPointer<QDialog> dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog) << "no dialog opened";
        ASSERT_TRUE(QTest::qWaitFor([&] { return dialog->isAncestorOf(QApplication::focusWidget()); }));
        user(*dialog);
        if (dialog && dialog->isVisible()) dialog->reject();
    });
    return run();
}

// Does that as soon as another dialog has followed this one.
inline void inNextDialog(const QPointer<QDialog>& before, const std::function<void()>& user) {
    auto* look = new QTimer(qApp);
    QObject::connect(look, &QTimer::timeout, look, [look, before, user] {
        const QWidget* dialog = QApplication::activeModalWidget();
        if (!dialog || dialog == before || !dialog->isAncestorOf(QApplication::focusWidget())) return;
        look->stop();
        look->deleteLater();
        user();
    });
    look->start(10);
}

// Tab and Return as "\t" and "\r", Shift+Tab as "\b", Delete as "~", Down as "|"; everything else as it is typed, into
// the field with the focus.
inline void press(const QString& keys) {
    for (const QChar key : keys) {
        QWidget* const field = QApplication::focusWidget();
        ASSERT_TRUE(field);
        if (key == '\t')
            QTest::keyClick(field, Qt::Key_Tab);
        else if (key == '\b')
            QTest::keyClick(field, Qt::Key_Tab, Qt::ShiftModifier);
        else if (key == '~')
            QTest::keyClick(field, Qt::Key_Delete);
        else if (key == '|')
            QTest::keyClick(field, Qt::Key_Down);
        else if (key == '\r')
            QTest::keyClick(field, Qt::Key_Return);
        else
            QTest::keyClick(field, key.toLatin1());
    }
}

inline std::vector<DateField*> findDates(const QDialog& dialog) {
    std::vector<DateField*> found;
    for (auto* field : dialog.findChildren<QAbstractSpinBox*>())
        if (auto* date = dynamic_cast<DateField*>(field)) found.push_back(date);
    return found;
}

// What all fields show that are in use, one after the other.
inline QStringList shownIn(const QDialog& dialog) {
    QStringList shown;
    for (const auto* field : dialog.findChildren<QWidget*>()) {
        if (!field->isVisible() || !field->isEnabled()) continue;
        if (auto* edit = qobject_cast<const QLineEdit*>(field)) shown << edit->text();
        if (auto* box = qobject_cast<const QComboBox*>(field)) shown << box->currentText();
        if (auto* check = qobject_cast<const QCheckBox*>(field)) shown << QString::number(check->checkState());
        if (auto* radio = qobject_cast<const QRadioButton*>(field)) shown << QString::number(radio->isChecked());
        if (auto* list = qobject_cast<const QListView*>(field))
            for (int row = 0; row < list->model()->rowCount(); ++row) {
                const QModelIndex entry = list->model()->index(row, 0);
                shown << entry.data().toString() + '=' + entry.data(Qt::CheckStateRole).toString();
            }
    }
    return shown;
}
