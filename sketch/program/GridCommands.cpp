/*
 * Binds the grid commands to a view and lets two dialogs, one for each kind of grid, change the
 * grid's values. GridDialog does the common work on a plain list of numbers; its subclasses
 * translate that list from and to the values of their grid. Load() keeps the list and shows it, an
 * edit that leaves all fields complete writes a new list to the grid, and reject() writes the kept
 * one back. GridCommands sees to it that the dialog shown fits the kind of grid.
 */
#include "sketch/program/GridCommands.h"

#include "desktop/Dialog.h"
#include "sketch/program/CDPKTest2DView.h"
#include "sketch/program/program_commands.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>

#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

// The grid keeps its angle in radians while the field shows degrees: 90 typed is stored as about
// 1.5708.
static constexpr double degree = std::numbers::pi / 180;

class GridDialog : public QDialog {
public:
    // Shows what the grid has now.
    void Load();
    // Overridden because Cancel, Escape and the window's close button all end up here.
    void reject() override;

protected:
    using Values = std::vector<double>; // the last one is an angle

    // One field is made for each label, so their number and order must match Read() and Write(),
    // with the angle last.
    GridDialog(CDPKTest2DView& view, const QString& title, const QStringList& labels);
    virtual Values Read() const = 0;
    // False: the grid can't have these.
    virtual bool Write(const Values& values) = 0;

    CDPKTest2DView& view;

private:
    void Apply();

    std::vector<desktop::NumberField*> fields_;
    // Empty until the first Load().
    Values saved_;
};

class CRectangularGrid : public GridDialog {
public:
    explicit CRectangularGrid(CDPKTest2DView& view);

private:
    Values Read() const override;
    bool Write(const Values& values) override;
};

class CCircularGrid : public GridDialog {
public:
    explicit CCircularGrid(CDPKTest2DView& view);

private:
    Values Read() const override;
    bool Write(const Values& values) override;
};

GridDialog::GridDialog(CDPKTest2DView& view, const QString& title, const QStringList& labels)
    : QDialog(&view), view(view) {
    setWindowTitle(title);
    auto* form = new QFormLayout(this);
    for (const QString& label : labels) {
        fields_.push_back(new desktop::NumberField(0, this));
        form->addRow(label, fields_.back());
        // textEdited comes from typing only, so values that the program sets in a field aren't
        // written back to the grid.
        connect(fields_.back(), &QLineEdit::textEdited, this, [this] { Apply(); });
    }
    fields_.back()->SetUnit(QStringLiteral("degrees"));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    form->addRow(buttons);
    // OK has merely to close the dialog: the values are in the grid already.
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void GridDialog::Load() {
    saved_ = Read();
    // Of five values the first four are shown as they are; the fifth, at i = 4, is converted to
    // degrees.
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
    values.back() *= degree;
    if (Write(values)) view.RedrawAll();
}

void GridDialog::reject() {
    // The kept values go back as they were read, without a detour through the fields' text.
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
    // Checked before the cast, as a double outside the range of int has no defined conversion. 12
    // passes; 2.5 fails because its floor is 2, and 0 fails because it is less than 1.
    if (divisions != std::floor(divisions) || divisions < 1 || divisions > std::numeric_limits<int>::max())
        return false;
    const CircularGridValues grid{values[0], values[1], values[2], static_cast<int>(divisions), values[4]};
    if (!grid.IsUsable()) return false;
    view.GetGrid().circular = grid;
    return true;
}

// Commands -----------------------------------------------------------------------------------------------------------

GridCommands::GridCommands(CDPKTest2DView& view)
    : view_(view),
      rectangular_(std::make_unique<CRectangularGrid>(view)),
      circular_(std::make_unique<CCircularGrid>(view)) {
    // The inner handler captures type and mode by value because it outlives this call.
    const auto addGrid = [this](int command, Grid::Type type, Grid::DrawMode mode) {
        view_.OnCommand(command, [this, type, mode] { Activate(type, mode); });
    };
    addGrid(RectangularGridLines, Grid::Type::Rectangular, Grid::DrawMode::Lines);
    addGrid(RectangularGridPoints, Grid::Type::Rectangular, Grid::DrawMode::Points);
    addGrid(CircularGridLines, Grid::Type::Circular, Grid::DrawMode::Lines);
    addGrid(CircularGridPoints, Grid::Type::Circular, Grid::DrawMode::Points);
    const auto whenActive = [this](desktop::CommandState& state) { state.Enable(view_.GetGrid().IsActive()); };
    view_.OnCommand(
        EditGridValues, [this] { Edit(); }, whenActive);
    view_.OnCommand(
        EraseGrid, [this] { Erase(); }, whenActive);
}

// Defined here, where GridDialog is complete: unique_ptr can't delete a type that is only
// declared, as in the header.
GridCommands::~GridCommands() = default;

void GridCommands::Activate(Grid::Type type, Grid::DrawMode mode) {
    // Asked before anything changes: an open dialog has to give way to the one for the new kind,
    // but none opens unasked.
    const bool wasEdited = rectangular_->isVisible() || circular_->isVisible();
    view_.GetGrid().Activate(type, mode);
    if (wasEdited) Edit();
    view_.RedrawAll();
}

void GridCommands::Edit() {
    const bool isRectangular = view_.GetGrid().GetType() == Grid::Type::Rectangular;
    rectangular_->setVisible(isRectangular);
    circular_->setVisible(!isRectangular);
    (isRectangular ? rectangular_ : circular_)->Load();
}

void GridCommands::Erase() {
    view_.GetGrid().Deactivate();
    // hide() bypasses reject(), so erasing the grid doesn't write the kept values back.
    rectangular_->hide();
    circular_->hide();
    view_.RedrawAll();
}
