// What a variable, a slot or a parameter is: its name and type. Its value has a dialog of its own.

#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/dialogs/CScrollDialog.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/dialogs/fields.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QRadioButton>

namespace {

// A short list of codes with their names.
class CodeBox : public QComboBox {
public:
    // The placeholder shows while the index is -1, which is how setChoices leaves the box when
    // there is no code or the code isn't found.
    CodeBox() { setPlaceholderText(QStringLiteral("Choose")); }
    // The code stays chosen when the new choices have it.
    void setChoices(const IQXContainer<IQXEnumValue>& choices, std::optional<int> code) {
        clear();
        for (const IQXEnumValue& choice : choices) addItem(toQString(choice.getName()), choice.getIndex());
        // findData returns -1 for a code that the new choices lack, so an outdated code ends as no
        // choice and not as the wrong one.
        setCurrentIndex(code ? findData(*code) : -1);
    }
    std::optional<int> get() const { return currentIndex() < 0 ? std::nullopt : std::optional(currentData().toInt()); }
};

// Edits a variable's name, kind and type. The types on offer depend on the kind, so each change of
// the kind fills the type box anew.
class QXUINewVariableDlg : public CScrollDialog {
public:
    QXUINewVariableDlg(const QString& title, IQXVariable& edited, IQXProject& project, bool typeIsOpen)
        : CScrollDialog(title), edited_(edited), name_(new NameField(edited)), kind_(new CodeBox), type_(new CodeBox) {
        // Must come before offerTypes, which reads the chosen kind from this box without asking
        // whether there is one.
        kind_->setChoices(project.getVariableKinds().getValues(), edited.getKind());
        const auto offerTypes = [this, &project](std::optional<int> type) {
            type_->setChoices(project.getVariableTypes(TQXVariableKind(*kind_->get())), type);
        };
        // With typeIsOpen the box starts without a choice, and OK is refused until the user has
        // picked a type.
        offerTypes(typeIsOpen ? std::nullopt : std::optional<int>(edited.getType()));
        // Connected after the boxes are filled, because clear() and setCurrentIndex inside
        // setChoices can emit this signal too. The chosen type survives if the new kind has it:
        // type 3 stays when 1 and 3 are offered, and is dropped when only 1 and 2 are.
        connect(kind_, &QComboBox::currentIndexChanged, this, [this, offerTypes] { offerTypes(type_->get()); });

        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("&Name"), name_);
        form->addRow(QStringLiteral("&Kind (role)"), kind_);
        form->addRow(QStringLiteral("&Type"), type_);
        name_->setFocus();
    }

protected:
    void OnOK() override {
        name_->check();
        const std::optional<int> type = type_->get(), kind = kind_->get();
        // Can happen to an existing variable too, when a change of the kind has dropped its type.
        if (!type) Refuse(type_, desktop::GetText(txTypeMissing));
        if (!kind) Refuse(kind_, desktop::GetText(txKindMissing));
        name_->store();
        // Kind and type go in together, since a type is offered only with regard to its kind. If
        // neither differs, the variable isn't touched.
        if (*kind != edited_.getKind() || *type != edited_.getType())
            edited_.setKind(TQXVariableKind(*kind), TQXVariableType(*type));
    }

private:
    IQXVariable& edited_;
    NameField* name_;
    CodeBox *kind_, *type_;
};

// Says whether a parameter takes a value of some type or an object of some kind. An enum parameter
// is shown as such, but can't be made here.
class QXUICstrParmDlg : public CScrollDialog {
public:
    QXUICstrParmDlg(IQXParameter& edited, IQXProject& project)
        : CScrollDialog(QStringLiteral("Constraint Parameter Properties")),
          edited_(edited),
          name_(new NameField(edited)),
          isValue_(new QRadioButton(QStringLiteral("&Value"))),
          isObject_(new QRadioButton(QStringLiteral("&Object"))),
          valueType_(new CodeBox),
          objectKind_(new QComboBox) {
        const bool hasValue = edited.getType() == ptValue;
        // The type of the value means something only for ptValue. For other parameters the box
        // starts empty, so that switching to Value calls for a deliberate choice.
        valueType_->setChoices(project.getVariableTypes().getValues(),
                               hasValue ? std::optional<int>(edited.getValue().getType()) : std::nullopt);
        objectKind_->setPlaceholderText(QStringLiteral("Choose"));
        for (const auto& [type, text, image] : {std::tuple{otJob, txJob, ikJob},
                                                {otResource, txResource, ikResource},
                                                {otQuantity, txQuantity, ikQuantity},
                                                {otResourcePool, txResourcePool, ikPool},
                                                {otVariable, txVariable, ikVariable}})
            objectKind_->addItem(objectImage(image), desktop::GetText(text), int(type));
        // A kind outside the five above isn't found and leaves the box without a choice, which
        // OnOK refuses while Object is checked.
        objectKind_->setCurrentIndex(edited.getType() == ptObject ? objectKind_->findData(int(edited.getSubType()))
                                                                  : -1);
        // Disabled, yet checked below when the parameter is neither a value nor an object. OK then
        // stores the name alone, as both branches in OnOK are passed over.
        auto* isChoice = new QRadioButton(QStringLiteral("Enum"));
        isChoice->setEnabled(false);
        (hasValue ? isValue_ : edited.getType() == ptObject ? isObject_ : isChoice)->setChecked(true);
        const auto enable = [this] {
            valueType_->setEnabled(isValue_->isChecked());
            objectKind_->setEnabled(isObject_->isChecked());
        };
        // The signals tell only of later changes, so the first state has to be set by hand.
        enable();
        // Both buttons are needed: going from Enum to Object toggles isObject_ but not isValue_.
        connect(isValue_, &QRadioButton::toggled, this, enable);
        connect(isObject_, &QRadioButton::toggled, this, enable);

        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("&Name"), name_);
        auto* group = new QGroupBox(QStringLiteral("Type"));
        auto* types = new QFormLayout(group);
        types->addRow(isValue_, valueType_);
        types->addRow(isObject_, objectKind_);
        types->addRow(isChoice);
        form->addRow(group);
        name_->setFocus();
    }

protected:
    void OnOK() override {
        name_->check();
        const std::optional<int> type = valueType_->get();
        // Only the checked side must be complete; an empty value type doesn't matter while Object
        // is chosen.
        if (isValue_->isChecked() && !type) Refuse(valueType_, desktop::GetText(txTypeMissing));
        if (isObject_->isChecked() && objectKind_->currentIndex() < 0)
            Refuse(objectKind_, desktop::GetText(txTypeMissing));
        // Everything that this method refuses lies above, so the name isn't stored ahead of a
        // refused type.
        name_->store();
        if (isValue_->isChecked()) {
            setType(ptValue);
            // The value is left alone if its type stays the same.
            if (edited_.getValue().getType() == *type) return;
            edited_.getValue().setType(TIValue::TType(*type));
            // The line above changes the type inside the value, without passing through setValue.
            // Handing over a copy keeps the parameter's own value from being its argument.
            edited_.setValue(TIValue(edited_.getValue())); // which tells of the change
        } else if (isObject_->isChecked()) {
            setType(ptObject);
            const auto kind = TQXObjectType(objectKind_->currentData().toInt());
            if (edited_.getSubType() != kind) edited_.setSubType(kind);
        }
    }

private:
    // The setter runs only on a real change, so an OK without changes doesn't call it.
    void setType(TQXParameterType type) {
        if (edited_.getType() != type) edited_.setType(type);
    }

    IQXParameter& edited_;
    NameField* name_;
    QRadioButton *isValue_, *isObject_;
    CodeBox* valueType_;
    QComboBox* objectKind_;
};

} // namespace

bool runVariableProperties(const QString& title, IQXVariable& edited, IQXProject& project, bool readOnly, bool isNew) {
    QXUINewVariableDlg dialog(title, edited, project, isNew);
    // Predefined variables can be looked at but not edited, whatever the caller passes.
    dialog.setReadOnly(readOnly || edited.isPredefined());
    return dialog.exec() == QDialog::Accepted;
}

bool runParameterProperties(IQXParameter& edited, IQXProject& project, bool readOnly) {
    QXUICstrParmDlg dialog(edited, project);
    // As with variables, a predefined parameter is shown for reading only.
    dialog.setReadOnly(readOnly || edited.isPredefined());
    return dialog.exec() == QDialog::Accepted;
}
