/*
 * Sets the column widths of an object table, whose titles come from a model without rows. setSlots
 * names the columns, fitValues gives the value columns their widths, and fitNames shares out what
 * they leave, so it has to run last. Widths that the user drags are kept by slot name, and
 * fitting_ keeps the class's own resizing from being taken for such a choice.
 */
#include "scheduler/ui/views/TableColumns.h"

#include "scheduler/ui/common/text.h"

#include <QScopedValueRollback>
#include <QStandardItemModel>

#include <algorithm>
#include <utility>

TableColumns::TableColumns(const QString& nameTitle, Table table, QWidget* parent)
    : QHeaderView(Qt::Horizontal, parent), table_(std::move(table)), titles_(new QStandardItemModel(0, 1, this)) {
    titles_->setHorizontalHeaderLabels({nameTitle});
    setModel(titles_);
    setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    setMinimumSectionSize(30);
    setHighlightSections(false);
    connect(this, &QHeaderView::sectionResized, this, [this](int column, int, int width) {
        if (fitting_) return;
        if (column > 0) keptNames_ = sectionSize(0);
        chosen_[keyOf(column)] = width;
        table_.onWidthChosen();
    });
    // It fits again; a name gets all the room that it needs.
    connect(this, &QHeaderView::sectionHandleDoubleClicked, this, [this](int column) {
        // Resizing emits sectionResized, which records the width as chosen; for a value column
        // that record is dropped again, so later fits measure it anew.
        resizeSection(column, measure(column));
        if (column > 0) chosen_.remove(keyOf(column));
    });
}

void TableColumns::setSlots(std::vector<dstring> names, bool areHidden) {
    const QScopedValueRollback fitting(fitting_, true);
    slots_ = std::move(names);
    titles_->setColumnCount(getCount());
    for (int column = 1; column < getCount(); ++column) {
        titles_->setHeaderData(column, Qt::Horizontal, toQString(getSlot(column)));
        setSectionHidden(column, areHidden);
    }
}

QString TableColumns::getTitle(int column) const { return titles_->headerData(column, Qt::Horizontal).toString(); }
QString TableColumns::keyOf(int column) const { return column == 0 ? QString() : toQString(getSlot(column)); }

int TableColumns::measure(int column) const { return std::max(table_.measure(column), sectionSizeHint(column)); }

int TableColumns::getWantedWidth() const {
    return chosen_.value(keyOf(0), std::max(measure(0), keptNames_)) + length() - sectionSize(0);
}

void TableColumns::setWidth(int column, int width) {
    const QScopedValueRollback fitting(fitting_, true);
    resizeSection(column, width);
}

void TableColumns::fitValues() {
    for (int column = 1; column < getCount(); ++column) {
        const auto chosen = chosen_.constFind(keyOf(column));
        setWidth(column, chosen == chosen_.constEnd() ? measure(column) : *chosen);
    }
}

// A long name is cut before it drives the values out of sight, but not so short that one can't be told from another.
void TableColumns::fitNames(int all, int telling) {
    const int room = all - (length() - sectionSize(0));
    // With a table 600 wide, telling 80 and values taking 500, the room of 100 is under 200, so
    // names may take up to 300 and the columns add up to 800. With values taking 250, names that
    // need 200 still get the whole room of 350.
    const int most = room < std::max(all / 3, telling) ? std::max(all / 2, telling) : room;
    const int fitted = std::max(std::min(measure(0), most), keptNames_ > 0 ? keptNames_ : room);
    setWidth(0, chosen_.value(keyOf(0), fitted));
}

void TableColumns::showWholeNames(int atLeast) { setWidth(0, std::max(measure(0), atLeast)); }
