/*
 * Keeps a small dialog and the grid of the view in step while the user types. Load copies the grid
 * into saved_ and the fields; an edit then runs Apply, and Write changes the grid only if it can
 * have the numbers. OK merely closes, since the grid already has them, while Cancel writes saved_
 * back. Angles are radians except in the last field, which shows degrees.
 */
#include "sketch/program/grid_dialogs.h"

#include "desktop/Dialog.h"
#include "sketch/program/CDPKTest2DView.h"

#include <QDialogButtonBox>
#include <QFormLayout>

#include <cmath>
#include <limits>
#include <numbers>

namespace {

constexpr double degree = std::numbers::pi / 180;

} // namespace

GridDialog::GridDialog(CDPKTest2DView& view, const QString& title, const QStringList& labels)
    : QDialog(&view), view(view) {
    setWindowTitle(title);
    auto* form = new QFormLayout(this);
    for (const QString& label : labels) {
        fields_.push_back(new desktop::NumberField(0, this));
        form->addRow(label, fields_.back());
        // QLineEdit sends textEdited for the user's edits, not for setText.
        connect(fields_.back(), &QLineEdit::textEdited, this, [this] { Apply(); });
    }
    fields_.back()->SetUnit(QStringLiteral("degrees"));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    form->addRow(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

// Has to run before the dialog is used: until then saved_ is empty and Cancel has nothing to
// restore.
void GridDialog::Load() {
    saved_ = Read();
    for (std::size_t i = 0; i < fields_.size(); ++i)
        fields_[i]->SetValue(i + 1 < fields_.size() ? saved_[i] : saved_[i] / degree);
    fields_.front()->setFocus();
    fields_.front()->selectAll();
}

// Half a number isn't worth a message: the grid waits for the rest.
void GridDialog::Apply() {
    Values values;
    for (const desktop::NumberField* field : fields_) {
        const std::optional<double> value = field->GetValue();
        if (!value) return;
        values.push_back(*value);
    }
    // 45 in the field becomes about 0.785.
    values.back() *= degree;
    // Refused values leave the grid with the last ones it accepted.
    if (Write(values)) view.RedrawAll();
}

void GridDialog::reject() {
    // saved_ came from Read and is in radians, so it goes back unconverted.
    if (!saved_.empty() && Write(saved_)) view.RedrawAll();
    QDialog::reject();
}

CRectangularGrid::CRectangularGrid(CDPKTest2DView& view)
    : GridDialog(view, tr("Rectangular Grid"),
                 {tr("X Origin"), tr("Y Origin"), tr("X Step"), tr("Y Step"), tr("Rotation angle")}) {}

GridDialog::Values CRectangularGrid::Read() const {
    const RectangularGridValues& grid = view.GetGrid().rectangular;
    return {grid.x, grid.y, grid.xStep, grid.yStep, grid.angle};
}

bool CRectangularGrid::Write(const Values& values) {
    const RectangularGridValues grid{values[0], values[1], values[2], values[3], values[4]};
    if (!grid.IsUsable()) return false;
    view.GetGrid().rectangular = grid;
    return true;
}

CCircularGrid::CCircularGrid(CDPKTest2DView& view)
    : GridDialog(view, tr("Circular Grid"),
                 {tr("X Origin"), tr("Y Origin"), tr("RadiusStep"), tr("Division number"), tr("Rotation angle")}) {}

GridDialog::Values CCircularGrid::Read() const {
    const CircularGridValues& grid = view.GetGrid().circular;
    return {grid.x, grid.y, grid.radiusStep, static_cast<double>(grid.divisions), grid.angle};
}

bool CCircularGrid::Write(const Values& values) {
    const double divisions = values[3];
    // Checked before the cast, which is undefined outside the range of int. 2.5 fails because its
    // floor is 2, and NaN because it differs even from itself.
    if (divisions != std::floor(divisions) || divisions < 1 || divisions > std::numeric_limits<int>::max())
        return false;
    const CircularGridValues grid{values[0], values[1], values[2], static_cast<int>(divisions), values[4]};
    if (!grid.IsUsable()) return false;
    view.GetGrid().circular = grid;
    return true;
}
