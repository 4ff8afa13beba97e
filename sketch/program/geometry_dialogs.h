#pragma once
// The values that define an object of the sketch. Angles are radians.

#include "desktop/Dialog.h"

#include <TDF_Label.hxx>
#include <TopoDS_Shape.hxx>
#include <gp_Pnt2d.hxx>

#include <memory>

class CDPKTestDoc;
class QFormLayout;

class ObjectDialog : public desktop::Dialog {
public:
    bool IsTouched() const; // somebody typed something
    // Changes the object. Answers the number of the text that refuses the values, or 0.
    virtual int Apply();

protected:
    ObjectDialog(const QString& title, CDPKTestDoc& sketch, const TDF_Label& object, QWidget* parent);

    desktop::NumberField* AddNumber(const char* label, double value);
    desktop::NumberField* AddAngle(const char* label, double value);
    struct PointFields {
        desktop::NumberField* x;
        desktop::NumberField* y;
        gp_Pnt2d Get() const;
    };
    PointFields AddPoint(const char* label, const gp_Pnt2d& value);
    void AddButtons();
    static double ValueOf(const desktop::NumberField* field) { return field->GetValue().value_or(0); }
    [[noreturn]] static void Refuse(QWidget* field, int text);

    void OnOK() override;
    virtual void Check() const {}
    virtual TopoDS_Shape Build() const = 0;

    CDPKTestDoc& sketch;
    const TDF_Label object;
    QLineEdit* const name;

private:
    desktop::NumberField* MakeNumber(double value);

    QFormLayout* form_;
    std::vector<desktop::NumberField*> numbers_;
};

// Null for objects without a dialog: splines.
std::unique_ptr<ObjectDialog> MakeObjectDialog(CDPKTestDoc& sketch, const TDF_Label& object, QWidget* parent);
