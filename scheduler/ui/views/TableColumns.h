#pragma once
// The columns of a table of objects: their names, and one for each slot name that occurs. Values get the width that
// they need and the names what is left, except where the user has chosen. From then on the names only grow with their
// texts: the edge that is dragged stays under the mouse.

#include "scheduler/base/dstring.h"

#include <QHash>
#include <QHeaderView>

#include <functional>
#include <vector>

class QStandardItemModel;

class TableColumns : public QHeaderView {
public:
    struct Table {
        std::function<int(int column)> measure; // the width of its texts
        std::function<void()> onWidthChosen;
    };
    TableColumns(const QString& nameTitle, Table table, QWidget* parent);

    void setSlots(std::vector<dstring> names, bool areHidden);
    int getCount() const { return int(slots_.size()) + 1; }
    const dstring& getSlot(int column) const { return slots_[std::size_t(column) - 1]; }
    QString getTitle(int column) const;

    int getWantedWidth() const; // to show all
    void fitValues();
    // All: the width of the table. Telling: the least in which one name can be told from another.
    void fitNames(int all, int telling);
    void showWholeNames(int atLeast = 0);

private:
    int measure(int column) const;
    void setWidth(int column, int width);
    QString keyOf(int column) const;

    const Table table_;
    QStandardItemModel* titles_;
    std::vector<dstring> slots_; // of column 1 and the following
    QHash<QString, int> chosen_; // widths, for the column of that slot; the names have none
    int keptNames_ = 0;          // the width that the names had when the user chose one for values
    bool fitting_ = false;       // the widths change by themselves
};
