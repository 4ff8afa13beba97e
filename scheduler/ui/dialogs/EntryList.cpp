/*
 * Shows rows in a flat list beside three buttons and hands each action to the derived class with
 * the index of the selected row. Keys and double clicks don't call the handlers themselves but
 * click the buttons, so the enabled state set in enableButtons() decides for all of them. That
 * state depends on readOnly_ and the selection, and is worked out again whenever either changes or
 * new rows are set.
 */
#include "scheduler/ui/dialogs/EntryList.h"

#include "desktop/Texts.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

EntryList::EntryList(const QStringList& headers)
    : list_(new QTreeWidget),
      add_(new QPushButton(QStringLiteral("Add..."))),
      remove_(new QPushButton(QStringLiteral("Remove"))),
      edit_(new QPushButton(QStringLiteral("Edit..."))) {
    list_->setHeaderLabels(headers);
    list_->setRootIsDecorated(false);
    list_->setUniformRowHeights(true);
    list_->setAllColumnsShowFocus(true);
    list_->header()->setMinimumSectionSize(fontMetrics().averageCharWidth() * 8);
    list_->header()->setSectionResizeMode(QHeaderView::Stretch);
    // Has to come after the call for all columns, which would set the first one back to Stretch.
    list_->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    list_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff); // the last column takes what is left
    list_->setMinimumSize(fontMetrics().averageCharWidth() * 24, fontMetrics().height() * 5);
    connect(list_, &QTreeWidget::itemSelectionChanged, this, [this] { enableButtons(); });
    // click() does nothing on a disabled button, so a double click can't edit a read-only list.
    connect(list_, &QTreeWidget::itemDoubleClicked, edit_, &QPushButton::click);

    add_->setToolTip(QStringLiteral("Insert"));
    remove_->setToolTip(QStringLiteral("Delete"));
    edit_->setToolTip(QStringLiteral("F2"));
    connect(add_, &QPushButton::clicked, this, [this] { onAdd(); });
    connect(remove_, &QPushButton::clicked, this, [this] { onRemove(getSelected()); });
    connect(edit_, &QPushButton::clicked, this, [this] { onEdit(getSelected()); });
    auto* buttons = new QVBoxLayout;
    for (QPushButton* button : {add_, remove_, edit_}) {
        button->setAutoDefault(true); // Enter presses the one with the focus
        buttons->addWidget(button);
    }
    buttons->addStretch();

    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(list_, 1);
    layout->addLayout(buttons);
    setFocusPolicy(Qt::StrongFocus);
    // The list takes the focus in place of this widget; keys that it ignores come up to
    // keyPressEvent().
    setFocusProxy(list_);
    enableButtons();
}

void EntryList::setRows(const std::vector<Row>& rows, int selected) {
    QList<QTreeWidgetItem*> items;
    for (const Row& row : rows) {
        auto* item = new QTreeWidgetItem(row.texts);
        for (int column = 0; column < row.texts.size(); ++column)
            item->setToolTip(column, desktop::PlainTip(row.toolTip));
        items << item;
    }
    list_->clear();
    // The list owns the new items from here on; clear() has deleted the old ones.
    list_->addTopLevelItems(items);
    // An index outside the rows selects nothing: with two rows left, 2 is out of range, and Remove
    // and Edit go off.
    if (selected >= 0 && selected < items.size()) list_->setCurrentItem(items[selected]);
    enableButtons();
}

int EntryList::getSelected() const {
    const QList<QTreeWidgetItem*> selected = list_->selectedItems();
    // Rows have no children and aren't sorted, so this is also the index in what setRows() was
    // given.
    return selected.isEmpty() ? -1 : list_->indexOfTopLevelItem(selected.front());
}

void EntryList::setReadOnly(bool readOnly) {
    // Kept in a member because each later change of the selection works out the buttons again.
    readOnly_ = readOnly;
    enableButtons();
}

void EntryList::giveLetters() {
    add_->setText(QStringLiteral("&Add"));
    remove_->setText(QStringLiteral("&Remove"));
    edit_->setText(QStringLiteral("&Edit"));
}

void EntryList::keyPressEvent(QKeyEvent* event) {
    switch (event->key()) {
    case Qt::Key_Insert:
        return add_->click();
    case Qt::Key_Delete:
        return remove_->click();
    case Qt::Key_F2:
        return edit_->click();
    case Qt::Key_Up: // the list leaves them to us where there is no other row
    case Qt::Key_Down:
        if (QTreeWidgetItem* only = list_->currentItem()) only->setSelected(true);
        return;
    default:
        // Other keys go on to the parent, so a dialog still gets its Escape.
        QWidget::keyPressEvent(event);
    }
}

void EntryList::enableButtons() {
    const bool hasEntry = !readOnly_ && getSelected() >= 0;
    add_->setEnabled(!readOnly_);
    remove_->setEnabled(hasEntry);
    edit_->setEnabled(hasEntry);
}
