/*
 * Edits one constraint as a type, a value and up to four objects, either from an existing
 * constraint through Load or from the selection through LoadSelection. Each change of the type
 * enables the fields it needs, offers objects from the selection and then a value measured on
 * them. Each change of an object offers the value again. OnOK checks everything in turn, and
 * leaves the result in arguments_ and enteredValue_.
 */
#include "sketch/program/CDPKTestConstraintDlg.h"

#include "desktop/Texts.h"
#include "sketch/app/texts.h"
#include "sketch/program/ExistingConstraints.h"
#include "sketch/program/accepted_objects.h"
#include "sketch/program/measured_values.h"

#include <QAbstractListModel>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QListView>

#include <algorithm>

// Every point and edge of the sketch; their texts are made when they are seen.
class ShapeList : public QAbstractListModel {
public:
    // The labels are collected once, here: the list doesn't follow later changes of the sketch,
    // and the sketch must outlive it.
    ShapeList(const CDPKTestDoc& sketch, QObject* parent) : QAbstractListModel(parent), sketch_(sketch) {
        Add(sketch.GetSketchLabel());
    }
    int rowCount(const QModelIndex& parent = {}) const override {
        // The list is flat, so no row has rows below it.
        return parent.isValid() ? 0 : static_cast<int>(labels_.size());
    }
    QVariant data(const QModelIndex& index, int role) const override {
        return role == Qt::DisplayRole ? sketch_.LabelPathText(labels_[index.row()]) : QVariant();
    }
    const TDF_Label& At(int row) const { return labels_[row]; }
    int Find(const TDF_Label& label) const {
        const auto found = std::find(labels_.begin(), labels_.end(), label);
        return found == labels_.end() ? -1 : static_cast<int>(found - labels_.begin());
    }

private:
    void Add(const TDF_Label& parent) {
        for (const TDF_Label& label : CollectChildLabels(parent)) {
            // A label without a shape is passed over with all that lies below it.
            if (GetLabelShape(label).IsNull()) continue;
            labels_.push_back(label);
            Add(label);
        }
    }

    const CDPKTestDoc& sketch_;
    std::vector<TDF_Label> labels_;
};

// The sign of a dimension says on which side something lies. Whoever types over it means another size.
class DimensionField : public desktop::NumberField {
public:
    void SelectSize() {
        // The sign is also the number of letters to skip: for "-12.5" the selection starts at 1
        // and is 4 long, so typing 20 gives "-20".
        const int sign = text().startsWith(QLatin1Char('-'));
        setSelection(sign, static_cast<int>(text().size()) - sign);
    }

protected:
    void focusInEvent(QFocusEvent* event) override {
        NumberField::focusInEvent(event);
        // Only a selection of the whole text, as the Tab key makes it, is narrowed. A cursor
        // placed elsewhere stays.
        if (selectedText() == text()) SelectSize();
    }
};

CDPKTestConstraintDlg::CDPKTestConstraintDlg(CDPKTestDoc& sketch, QWidget* parent)
    : Dialog(QStringLiteral("Constraint Properties"), parent),
      sketch_(sketch),
      type_(new QComboBox),
      value_(new DimensionField),
      shapes_(new ShapeList(sketch, this)) {
    constexpr int shownLetters = 36;
    auto* form = new QFormLayout(this);
    form->addRow(QStringLiteral("&Type:"), type_);
    form->addRow(QStringLiteral("&Value:"), value_);
    for (const CDPKTestConstrProp& type : GetConstraintTypes()) type_->addItem(type.GetName());
    type_->setMaxVisibleItems(type_->count());
    type_->setCurrentIndex(-1);
    for (const char* label : {"&First object:", "&Second object:", "T&hird object:", "F&ourth object:"}) {
        auto* object = new QComboBox;
        // Keeps the box from measuring every entry, as the equal item sizes below do for the
        // popup. Each text is made on request, and a sketch can have very many.
        object->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        object->setMinimumContentsLength(shownLetters);
        auto* popup = new QListView;
        popup->setUniformItemSizes(true);
        object->setView(popup);
        object->setModel(shapes_);
        object->setCurrentIndex(-1);
        // The signal activated comes from the user alone. After a choice by hand the selection is
        // forgotten, so another type no longer overwrites the objects. The signal below also comes
        // when the program sets an object.
        connect(object, &QComboBox::activated, this, [this] { selection_.clear(); });
        connect(object, &QComboBox::currentIndexChanged, this, [this] { OfferValue(); });
        objects_.push_back(object);
        form->addRow(QString::fromLatin1(label), object);
    }
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    form->addRow(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(type_, &QComboBox::currentIndexChanged, this, [this] { EnableFields(); });
    // The type was set to none before its signal was connected, so the fields are still to be
    // disabled.
    EnableFields();
}

const CDPKTestConstrProp& CDPKTestConstraintDlg::GetType() const {
    // Needs a chosen type: an index of -1 would become a place far outside the table. Callers ask
    // for that first, directly or through value_ being enabled.
    return GetConstraintTypes()[static_cast<std::size_t>(type_->currentIndex())];
}

void CDPKTestConstraintDlg::SetObject(std::size_t place, const TDF_Label& object) {
    if (place >= objects_.size()) return;
    // An object that isn't in the list gives -1, which leaves the field empty, just as a null
    // label does.
    objects_[place]->setCurrentIndex(object.IsNull() ? -1 : shapes_->Find(sketch_.ResolveObjectLabel(object)));
}

// A dimension is there to be changed: its value can be typed over at once.
void CDPKTestConstraintDlg::Load(const TDF_Label& constraint) {
    const int index = ConstraintTypeIndex(GetLabelConstraint(constraint)->GetType());
    // These must be set before the type: its signal leads to OfferValue, which shows loadedValue_
    // only if the type is the loaded one.
    loaded_ = constraint;
    loadedType_ = &GetConstraintTypes()[index];
    loadedValue_ = GetLabelReal(constraint).value_or(0);
    type_->setCurrentIndex(index);
    std::size_t place = 0;
    for (const TDF_Label& copy : CollectChildLabels(constraint)) SetObject(place++, copy);
    if (!GetType().hasValue) return;
    value_->setFocus();
    value_->SelectSize();
}

void CDPKTestConstraintDlg::LoadSelection() {
    type_->setFocus();
    // Kept beyond this call, so that each type chosen later can pick its objects from the
    // selection anew.
    for (const TDF_Label& label : sketch_.GetSelection())
        if (!GetLabelShape(label).IsNull()) selection_.push_back(label);
    OfferObjects();
}

void CDPKTestConstraintDlg::OfferObjects() {
    if (selection_.empty()) return;
    std::vector<TDF_Label> offered =
        type_->currentIndex() < 0 ? selection_ : GetMeasuredObjects(GetType(), selection_, sketch_);
    // Makes one entry for each field. With two objects offered, the other two entries are null
    // labels, which empty the third and fourth field.
    offered.resize(objects_.size());
    for (std::size_t i = 0; i < objects_.size(); ++i) SetObject(i, offered[i]);
}

void CDPKTestConstraintDlg::EnableFields() {
    const bool hasType = type_->currentIndex() >= 0;
    value_->setEnabled(hasType && GetType().hasValue);
    value_->SetIsAngle(hasType && GetType().HasAngle());
    const std::size_t count = hasType ? GetType().argumentCount : 0;
    for (std::size_t i = 0; i < objects_.size(); ++i) objects_[i]->setEnabled(i < count);
    // The order counts: OfferValue looks at which fields are enabled and measures the objects that
    // OfferObjects has just set.
    OfferObjects();
    OfferValue();
}

// Until somebody types a value, it is what the sketch has now. A dimension that exists keeps its own.
void CDPKTestConstraintDlg::OfferValue() {
    if (!value_->isEnabled() || value_->isModified()) return;
    // Going to another type and back brings the stored value again, not a measured one.
    if (&GetType() == loadedType_) return value_->SetValue(loadedValue_);
    std::vector<TopoDS_Shape> shapes;
    // Fields that the type doesn't use are left out. If one that it needs is still empty, there
    // are too few shapes and the value stays as it is.
    for (const QComboBox* object : objects_)
        if (object->isEnabled() && object->currentIndex() >= 0)
            shapes.push_back(GetLabelShape(shapes_->At(object->currentIndex())));
    const CDPKTestConstrProp& type = GetType();
    if (static_cast<int>(shapes.size()) == type.argumentCount && type.Accepts(sketch_.GetSketchFace(), shapes))
        value_->SetValue(MeasureValue(type, shapes, sketch_));
}

// What is wrong with it; empty when nothing is. The distance from a line or a circle has a sign: the side.
static QString FindFault(double value, const CDPKTestConstrProp& type, const std::vector<TopoDS_Shape>& shapes) {
    using Kind = DPKTestConstraintKind;
    const auto isPoint = [](const TopoDS_Shape& shape) { return shape.ShapeType() == TopAbs_VERTEX; };
    const bool isRadius = type.kind == Kind::Radius || type.kind == Kind::MajorRadius || type.kind == Kind::MinorRadius;
    // The limit is samePlace and not 0, so a radius below that length is refused even if it is
    // positive.
    if (isRadius && value < samePlace) return QStringLiteral("A radius is above 0");
    if (type.kind == Kind::Distance && value < 0 && std::all_of(shapes.begin(), shapes.end(), isPoint))
        return QStringLiteral("The distance between two points is never below 0");
    return {};
}

void CDPKTestConstraintDlg::OnOK() {
    // Each Refuse has to end OnOK: the next line already needs a type, and later ones need every
    // object to be chosen.
    if (type_->currentIndex() < 0) Refuse(type_, desktop::GetText(NoConstraintType));
    const double value = GetType().hasValue ? value_->Read() : 0;
    if (!IsSketchValue(value)) Refuse(value_, desktop::GetText(IncorrectValue));
    std::vector<TopoDS_Shape> shapes;
    // An attempt that was refused may have left some behind.
    arguments_.clear();
    // For four arguments, i / 2 * 2 is where the pair begins: the fourth object (3) is compared
    // only with the third (2), and the third with none. For three arguments, the third is compared
    // with both before it.
    for (std::size_t i = 0; i < objects_.size(); ++i) {
        QComboBox* object = objects_[i];
        if (!object->isEnabled()) continue;
        if (object->currentIndex() < 0) Refuse(object, desktop::GetText(ObjectsMissing));
        // Nothing is tied to itself. Of four, the first two and the last two make a pair.
        for (std::size_t other = GetType().argumentCount == 4 ? i / 2 * 2 : 0; other < i; ++other)
            if (objects_[other]->currentIndex() == object->currentIndex())
                Refuse(object, desktop::GetText(IncompatibleArguments));
        const TDF_Label label = shapes_->At(object->currentIndex());
        shapes.push_back(GetLabelShape(label));
        arguments_.push_back({shapes.back(), sketch_.LabelPathText(label)});
    }
    const TopoDS_Face& face = sketch_.GetSketchFace();
    // Asked only for this one type, and after the loop, which has made sure that its object is
    // there.
    const bool fixesSpline = GetType().code == TDataXtd_FIX && IsSplineEdge(shapes.front(), face);
    if (fixesSpline || !GetType().Accepts(face, shapes))
        Refuse(objects_[0],
               desktop::GetText(IncompatibleArguments) + QStringLiteral(".\n") + TellAcceptedObjects(GetType()));
    if (const QString fault = FindFault(value, GetType(), shapes); !fault.isEmpty())
        Refuse(value_, desktop::GetText(IncorrectValue) + QStringLiteral(".\n") + fault);
    // The loaded constraint is handed over as well, since it ties these same shapes itself when
    // only its value is changed.
    if (ExistingConstraints(sketch_, GetType(), loaded_).Tie(shapes)) Refuse(type_, desktop::GetText(ConstraintExists));
    // Set last, so a refused attempt leaves the former value in place.
    enteredValue_ = value + 0.0; // no minus before a zero
}
