/*
 * Runs the modal dialogs behind four sketch commands and hands what was entered to the document.
 * Each command first calls LetGo() on the sketch, and a dialog's values are used only after exec()
 * returns Accepted. The two dialog classes here merely gather a choice or three numbers; the
 * changes are made by the sketch. EditProperties() uses one dialog for constraints and another for
 * objects, and shows the latter again until its values are taken.
 */
#include "sketch/program/object_dialogs.h"

#include "desktop/Application.h"
#include "desktop/Boxes.h"
#include "desktop/Dialog.h"
#include "desktop/MainFrame.h"
#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/texts.h"
#include "sketch/program/CDPKTestConstraintDlg.h"
#include "sketch/program/geometry_dialogs.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

#include <random>

namespace {

// The box belongs to the dialog but is in no layout yet; the caller has to place it.
QDialogButtonBox* AddButtons(QDialog& dialog) {
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, &dialog);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    return buttons;
}

// Row 0 offers a new set and row n stands for sets[n - 1]. With row 2 chosen, GetChoice() gives 1,
// the second set.
class CDPKTestRigidSetChoiceDlg : public desktop::Dialog {
public:
    CDPKTestRigidSetChoiceDlg(const std::vector<TDF_Label>& sets, QWidget* parent)
        : Dialog(QStringLiteral("Rigid Set Choice"), parent), list_(new QListWidget) {
        auto* layout = new QVBoxLayout(this);
        auto* label = new QLabel(QStringLiteral("&Rigid sets"));
        label->setBuddy(list_);
        layout->addWidget(label);
        layout->addWidget(list_);
        QDialogButtonBox* buttons = AddButtons(*this);
        layout->addWidget(buttons);
        list_->addItem(desktop::GetText(CreateNewSet));
        for (const TDF_Label& set : sets) list_->addItem(RigidSetName(set));
        list_->setCurrentRow(0);
        // With no current row GetChoice() would give -2, which AskForRigidSet() would take for a
        // new set, so OK is off meanwhile.
        connect(list_, &QListWidget::currentRowChanged, this,
                [buttons](int row) { buttons->button(QDialogButtonBox::Ok)->setEnabled(row >= 0); });
        connect(list_, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    }
    int GetChoice() const { return list_->currentRow() - 1; } // -1: a new set

private:
    QListWidget* list_;
};

class CDPKTestShakeDlg : public desktop::Dialog {
public:
    CDPKTestShakeDlg(const ShakeMaxima& maxima, QWidget* parent)
        : Dialog(QStringLiteral("Shaking Parameters"), parent),
          rotation_(new desktop::NumberField(maxima.rotation)),
          translation_(new desktop::NumberField(maxima.translation)),
          scale_(new desktop::NumberField(maxima.scale)) {
        auto* form = new QFormLayout(this);
        rotation_->SetIsAngle(true);
        form->addRow(QStringLiteral("&Rotate Shake Maximum:"), rotation_);
        form->addRow(QStringLiteral("&Translate Shake Maxium:"), translation_);
        form->addRow(QStringLiteral("&Scale ShakeMaximum:"), scale_);
        form->addRow(AddButtons(*this));
    }
    // Read it only after Accepted. The constructor's parameter of the same name hides it, so the
    // values passed in reach the fields but not this member.
    ShakeMaxima maxima;

private:
    void OnOK() override {
        const ShakeMaxima entered{rotation_->Read(), translation_->Read(), scale_->Read()};
        // Zero and negative scales are refused; rotation and translation are not checked here.
        if (entered.scale <= 0) Refuse(scale_, desktop::GetText(IncorrectValue));
        maxima = entered;
    }

    desktop::NumberField* rotation_;
    desktop::NumberField* translation_;
    desktop::NumberField* scale_;
};

QWidget* MainWindow() { return desktop::Application::Get().GetMainFrame(); }

} // namespace

// Needs a selection, since front() is taken without asking, and edits its first entry only.
void EditProperties(CDPKTestDoc& sketch) {
    sketch.LetGo();
    if (!sketch.IsCreating()) sketch.StopTools(); // the dialog takes the mouse from what is dragged
    const TDF_Label label = sketch.ResolveObjectLabel(sketch.GetSelection().front());
    if (!GetLabelConstraint(label).IsNull()) {
        CDPKTestConstraintDlg dialog(sketch, MainWindow());
        dialog.Load(label);
        if (dialog.exec() == QDialog::Accepted)
            sketch.EditConstraint(label, dialog.GetType(), dialog.GetValue(), dialog.GetArguments());
        return;
    }
    // May be null, and then the loop below is not entered.
    const std::unique_ptr<ObjectDialog> dialog = MakeObjectDialog(sketch, label, MainWindow());
    // What the document refuses is asked for again.
    while (dialog && dialog->exec() == QDialog::Accepted) {
        // An untouched dialog skips Apply() and counts as done, so a plain OK changes nothing.
        // Otherwise Apply() gives 0 or the number of the text to show, and the same dialog opens
        // again.
        const int failure = dialog->IsTouched() ? dialog->Apply() : 0;
        if (failure == 0) return;
        desktop::ShowBox(desktop::GetText(failure));
    }
}

void AskForConstraint(CDPKTestDoc& sketch) {
    sketch.LetGo();
    sketch.StopTools();
    CDPKTestConstraintDlg dialog(sketch, MainWindow());
    dialog.LoadSelection();
    if (dialog.exec() == QDialog::Accepted)
        sketch.AddConstraint(dialog.GetType(), dialog.GetValue(), dialog.GetArguments());
}

void AskForRigidSet(CDPKTestDoc& sketch) {
    sketch.LetGo();
    const std::vector<TDF_Label> sets = sketch.GetRigidSetChoices();
    // Without any set there is nothing to choose from. The null label stands for a new set, as it
    // does below.
    if (sets.empty()) return sketch.AddSelectionToRigidSet({});
    CDPKTestRigidSetChoiceDlg dialog(sets, MainWindow());
    if (dialog.exec() != QDialog::Accepted) return;
    const int choice = dialog.GetChoice();
    sketch.AddSelectionToRigidSet(choice < 0 ? TDF_Label() : sets[choice]);
}

void AskForShake(CDPKTestDoc& sketch) {
    sketch.LetGo();
    CDPKTestShakeDlg dialog(sketch.GetShakeMaxima(), MainWindow());
    if (dialog.exec() == QDialog::Accepted) sketch.Shake(dialog.maxima, std::random_device()());
}
