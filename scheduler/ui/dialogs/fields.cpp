/*
 * Lets dialogs edit a name, choose one object or mark several, and tells them later whether the
 * user changed anything. Callers fill an ObjectEntries list and pass it to ObjectBox or CheckList,
 * which both keep it in an ObjectModel that serves the view. Each field remembers in shown_ what
 * it displayed first and compares later input with that. Nothing is written to the project before
 * NameField::store() or the dialog's own OK code runs.
 */
#include "scheduler/ui/dialogs/fields.h"

#include "desktop/Dialog.h"
#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/usages.h"

#include <QAbstractListModel>
#include <QScrollBar>
#include <QStyleOptionComboBox>

#include <algorithm>

namespace {

constexpr int boxWidth = 28; // characters

// Describes an object that a caller's list lacked. A slot gets its owner's name in front, as
// addVariables() writes it, so Start of Job1 reads "Job1.Start".
ObjectEntry entryOf(const IQXObject& object) {
    const auto* slot = dynamic_cast<const IQXSlot*>(&object);
    const QString owner = slot ? nameOf(&slot->getStruct()) + QLatin1Char('.') : QString();
    const int image = dynamic_cast<const IQXVariable*>(&object) ? ikVariable : getObjectImage(&object);
    return {const_cast<IQXObject*>(&object), owner + nameOf(dynamic_cast<const IQXComponent*>(&object)), image};
}

// Long lists are laid out at once when all entries are equally high. "Job.Start" and "Job.Finish" differ at their ends.
void prepare(QListView& view) {
    view.setUniformItemSizes(true);
    view.setTextElideMode(Qt::ElideMiddle);
}

} // namespace

NameField::NameField(IQXComponent& named) : QLineEdit(nameOf(&named)), named_(named), shown_(text()) { selectAll(); }

// Blanks count as empty here, yet store() passes the text on as typed, not trimmed.
void NameField::check() {
    if (text().trimmed().isEmpty()) desktop::Dialog::Refuse(this, desktop::GetText(txNameMissing));
}

// An unchanged name is not written at all, so it can't be refused either.
void NameField::store() {
    if (text() != shown_ && !storeName(named_, text())) desktop::Dialog::Refuse(this, {});
}

void addVariables(ObjectEntries& entries, IQXProject& project, bool withMainJob, bool withPredefined,
                  std::optional<TQXVariableKind> kind) {
    const auto addSlots = [&](IQXStruct& owner) {
        const QString prefix = nameOf(&owner) + QLatin1Char('.');
        for (IQXSlot& slot : owner.getSlots()) {
            if (slot.getType() == vtString || (kind && slot.getKind() != *kind)) continue;
            if (!withPredefined && slot.getBaseSlot().isPredefined()) continue;
            entries.push_back({&slot, prefix + nameOf(&slot), ikVariable});
        }
    };
    if (withMainJob) addSlots(project.getMainJob());
    for (IQXJob& job : project.getJobs()) addSlots(job);
    for (IQXResource& resource : project.getResources()) addSlots(resource);
    for (IQXQuantity& quantity : project.getQuantities()) addSlots(quantity);
    // Strings are kept out above for slots alone; a project variable is tested for its kind only.
    for (IQXVariable& variable : project.getVariables())
        if (!kind || variable.getKind() == *kind) entries.push_back({&variable, nameOf(&variable), ikVariable});
}

// Flat list model behind both ObjectBox and CheckList. The marks live in its entries, so a dialog
// reads the user's choice from there, not from the view.
class ObjectModel : public QAbstractListModel {
public:
    ObjectModel(QObject* parent, bool checkable, bool readOnly = false)
        : QAbstractListModel(parent), checkable_(checkable), readOnly_(readOnly) {}

    const ObjectEntries& getEntries() const { return entries_; }
    void setEntries(ObjectEntries entries) {
        beginResetModel();
        entries_ = std::move(entries);
        endResetModel();
    }
    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(entries_.size()); }
    QVariant data(const QModelIndex& index, int role) const override {
        if (!index.isValid()) return {};
        const ObjectEntry& entry = entries_[std::size_t(index.row())];
        if (role == Qt::DisplayRole || role == Qt::EditRole) return entry.text;
        if (role == Qt::DecorationRole && entry.image) return objectImage(entry.image);
        if (role == Qt::CheckStateRole && checkable_) return int(entry.checked ? Qt::Checked : Qt::Unchecked);
        return {};
    }
    bool setData(const QModelIndex& index, const QVariant& value, int role) override {
        if (role != Qt::CheckStateRole || readOnly_) return false;
        entries_[std::size_t(index.row())].checked = value.toInt() == Qt::Checked;
        emit dataChanged(index, index, {role});
        return true;
    }
    Qt::ItemFlags flags(const QModelIndex& index) const override {
        const Qt::ItemFlags plain = QAbstractListModel::flags(index);
        return checkable_ && !readOnly_ ? plain | Qt::ItemIsUserCheckable : plain;
    }

private:
    ObjectEntries entries_;
    bool checkable_;
    bool readOnly_;
};

ObjectBox::ObjectBox() : model_(new ObjectModel(this, false)) {
    // The width follows from boxWidth and the icon, so Qt needn't measure every entry of a long
    // list.
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(boxWidth);
    setPlaceholderText(QStringLiteral("Choose"));
    auto* view = new QListView;
    prepare(*view);
    setView(view);
    setModel(model_);
}

void ObjectBox::setEntries(ObjectEntries entries, const IQXObject* chosen) {
    const auto found = std::find_if(entries.begin(), entries.end(),
                                    [chosen](const ObjectEntry& entry) { return entry.object == chosen; });
    // Taken before push_back, which invalidates found. With three entries and an unlisted object,
    // index is 3, the row that the added entry then gets; with null and no "None" entry it becomes
    // -1 and the placeholder shows.
    int index = int(found - entries.begin());
    if (found == entries.end()) {
        if (chosen)
            entries.push_back(entryOf(*chosen));
        else
            index = -1;
    }
    model_->setEntries(std::move(entries));
    setCurrentIndex(index);
    shown_ = index;
}

// Qt would cut off the end of a long name.
void ObjectBox::initStyleOption(QStyleOptionComboBox* option) const {
    QComboBox::initStyleOption(option);
    constexpr int gap = 4; // beside the image, and of the frame
    const QRect field = style()->subControlRect(QStyle::CC_ComboBox, option, QStyle::SC_ComboBoxEditField, this);
    // A field 200 pixels wide with a 16 pixel icon leaves 200 - 4 - (16 + 4) = 176 for the text.
    const int width = field.width() - gap - (option->currentIcon.isNull() ? 0 : option->iconSize.width() + gap);
    option->currentText = fontMetrics().elidedText(option->currentText, Qt::ElideMiddle, width);
}

IQXObject* ObjectBox::getObject() const {
    return currentIndex() < 0 ? nullptr : model_->getEntries()[std::size_t(currentIndex())].object;
}

CheckList::CheckList(ObjectEntries entries, bool readOnly) : model_(new ObjectModel(this, true, readOnly)) {
    // Copied before the entries are moved away; shown_[i] belongs to row i from here on.
    for (const ObjectEntry& entry : entries) shown_.push_back(entry.checked);
    model_->setEntries(std::move(entries));
    prepare(*this);
    setModel(model_);
    if (model_->rowCount() > 0) setCurrentIndex(model_->index(0));
}

QSize CheckList::sizeHint() const {
    constexpr int fewestRows = 7, mostRows = 20;
    // Three entries still get 7 rows, fifty get 20 and a scroll bar.
    const int rows = std::clamp(model_->rowCount(), fewestRows, mostRows);
    const int width = sizeHintForColumn(0) + verticalScrollBar()->sizeHint().width() + 2 * frameWidth();
    // An empty list has no row 0 and a hint of -1, so the font's height stands in.
    const int rowHeight = std::max(sizeHintForRow(0), fontMetrics().height());
    return {std::max(QListView::sizeHint().width(), width), rows * rowHeight + 2 * frameWidth()};
}

// Marking an entry and unmarking it again counts as untouched.
bool CheckList::isTouched() const {
    for (std::size_t i = 0; i < shown_.size(); ++i)
        if (model_->getEntries()[i].checked != shown_[i]) return true;
    return false;
}

// Visits the rows in order with their present entry and first mark, so the caller can write just
// the differences.
void CheckList::forEach(const std::function<void(const ObjectEntry&, int, bool)>& action) const {
    for (std::size_t i = 0; i < shown_.size(); ++i) action(model_->getEntries()[i], int(i), shown_[i]);
}
