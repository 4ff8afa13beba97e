#pragma once
// A table of entries with buttons to add, remove and edit them: working hours, holidays, intake points. Insert, Delete,
// F2 and a double click do the same. The entries themselves are kept by whoever owns the list.

#include <QStringList>
#include <QWidget>

#include <functional>
#include <vector>

class QPushButton;
class QTreeWidget;

class EntryList : public QWidget {
public:
    struct Row {
        QStringList texts;
        QString toolTip = {};
    };
    struct Actions {
        std::function<void()> add;
        std::function<void(int row)> remove;
        std::function<void(int row)> edit;
    };

    EntryList(const QStringList& headers, Actions actions);

    // The row becomes the selected one, if there is such a row.
    void setRows(const std::vector<Row>& rows, int selected);
    int getSelected() const; // -1: none
    void setReadOnly(bool readOnly);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void enableButtons();
    void act(const std::function<void(int)>& action);

    Actions actions_;
    QTreeWidget* list_;
    QPushButton *add_, *remove_, *edit_;
    bool readOnly_ = false;
};
