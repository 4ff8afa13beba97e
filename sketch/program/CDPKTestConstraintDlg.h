#pragma once
// Kind, value and objects of a constraint.

#include "desktop/Dialog.h"
#include "sketch/app/CDPKTestDoc.h"

class QComboBox;
class DimensionField;
class ShapeList;

class CDPKTestConstraintDlg : public desktop::Dialog {
public:
    CDPKTestConstraintDlg(CDPKTestDoc& sketch, QWidget* parent);

    void Load(const TDF_Label& constraint);
    void LoadSelection();

    const CDPKTestConstrProp& GetType() const;
    double GetValue() const { return enteredValue_; }
    const std::vector<ConstraintArgument>& GetArguments() const { return arguments_; }

private:
    void OnOK() override;
    void EnableFields();
    void OfferObjects();
    void OfferValue();
    void SetObject(std::size_t place, const TDF_Label& object);

    CDPKTestDoc& sketch_;
    QComboBox* type_;
    DimensionField* value_;
    ShapeList* shapes_; // one for all four lists
    std::vector<QComboBox*> objects_;
    std::vector<TDF_Label> selection_;               // offered for a new constraint, until an object is chosen here
    TDF_Label loaded_;                               // null: a new one is asked for
    const CDPKTestConstrProp* loadedType_ = nullptr; // of an existing constraint, which keeps its value
    double loadedValue_ = 0;
    double enteredValue_ = 0;
    std::vector<ConstraintArgument> arguments_;
};
