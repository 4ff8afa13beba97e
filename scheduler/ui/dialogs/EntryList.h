#pragma once
// A table of entries with buttons to add, remove and edit them: working hours, holidays, intake points. Insert, Delete,
// F2 and a double click do the same. A derived list keeps the entries themselves and shows them with setRows.

#include <QStringList>
#include <QWidget>

#include <vector>

class QPushButton;
class QTreeWidget;

class EntryList : public QWidget {
public:
    explicit EntryList(const QStringList& headers);

    int getSelected() const; // -1: none
    void setReadOnly(bool readOnly);
    void giveLetters(); // to its buttons, where it is the only such list

protected:
    struct Row {
        QStringList texts;
        QString toolTip = {};
    };
    // The row becomes the selected one, if there is such a row.
    void setRows(const std::vector<Row>& rows, int selected);

    virtual void onAdd() = 0;
    virtual void onRemove(int row) = 0;
    virtual void onEdit(int row) = 0;

    void keyPressEvent(QKeyEvent* event) override;

private:
    void enableButtons();

    QTreeWidget* list_;
    QPushButton *add_, *remove_, *edit_;
    bool readOnly_ = false;
};
