/*
 * Shows a sketch in a Qt widget and turns mouse, wheel and keys into changes of the view,
 * selections and drags. The mouse handlers sort events by button and key and pass them to OnPress,
 * OnDrag and OnRelease, which act by mode_ and keep what they know of the current press in press_.
 * The document answers with hints, and OnUpdate hands these on to context_, which exists only from
 * OnInitialUpdate on. Whoever changes mapping_ ends with RedrawAll, so that the picture is drawn
 * anew; update alone repaints what passes over it.
 */
#include "sketch/program/CDPKTest2DView.h"

#include "desktop/Application.h"
#include "desktop/Boxes.h"
#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/commands.h"
#include "sketch/program/GridCommands.h"
#include "sketch/program/context_menu.h"
#include "sketch/program/outline_texts.h"
#include "sketch/program/pictures.h"
#include "sketch/program/program_commands.h"

#include <QColorDialog>
#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QTimer>
#include <QToolTip>

#include <cmath>

using desktop::CommandState;

namespace {

constexpr double zoomSpeed = 0.005; // for each pixel
constexpr double wheelStep = 1.2;
constexpr double shakyHand = 5; // pixels
constexpr double firstSize = 50;
constexpr double margin = 0.01;
constexpr double markRoom = 5.5; // millimetres, for an anchor
constexpr double hitSize = 5;

gp_XY PlaceOf(const QPointF& pixel) { return {pixel.x(), pixel.y()}; }

// Tiny remainders of a calculation, also negative ones, become a plain 0. Six digits count in all,
// not behind the point: 123.456789 gives 123.457.
QString CoordinateText(double value) { return QString::number(std::abs(value) < samePlace ? 0 : value, 'g', 6); }

} // namespace

CDPKTest2DView::CDPKTest2DView() {
    // Without tracking, Qt sends moves only while a button is down, and nothing under the pointer
    // would be detected before a press.
    setMouseTracking(true);
    // Qt no longer clears the widget before painting, so paintEvent has to cover all of it.
    setAttribute(Qt::WA_OpaquePaintEvent);
    mapping_.Place({0, 0}, firstSize);
    AddCommands();
    gridCommands_ = std::make_unique<GridCommands>(*this);
}

CDPKTest2DView::~CDPKTest2DView() = default;

// The cast is unchecked: this view may be attached to no other kind of document.
CDPKTestDoc& CDPKTest2DView::GetSketch() const { return *static_cast<CDPKTestDoc*>(GetDocument()); }

// Commands -----------------------------------------------------------------------------------------------------------

void CDPKTest2DView::AddCommands() {
    OnCommand(FitAll, [this] { FitEverything(); });
    // Running the command of the current mode again goes back to Pick. With endsItself it stays
    // enabled for that; otherwise it is disabled while its mode lasts, and a release or
    // StopToolsCommand ends the mode.
    const auto addMode = [this](int command, Mode mode, bool endsItself) {
        OnCommand(
            command, [this, mode] { SwitchMode(mode_ == mode ? Mode::Pick : mode); },
            [this, mode, endsItself](CommandState& state) {
                state.Check(mode_ == mode);
                state.Enable(endsItself || mode_ != mode);
            });
    };
    addMode(ZoomWindow, Mode::ZoomWindow, false);
    addMode(DynamicZooming, Mode::Zoom, true);
    addMode(DynamicPanning, Mode::Pan, true);
    addMode(GlobalPanning, Mode::PlaceCentre, false);
    // A selection rectangle counts as a mode, so stopping takes that away first and leaves the
    // tools of the document for the next time.
    const auto isInMode = [this] { return mode_ != Mode::Pick || bandVisible_; };
    OnCommand(
        StopToolsCommand, [this, isInMode] { isInMode() ? LeaveMode() : GetSketch().StopTools(); },
        [this, isInMode](CommandState& state) { state.Enable(isInMode() || GetSketch().HasTools()); });
    // The flag is no member, as the empty captures show: switching it here switches it for other
    // views, too.
    OnCommand(
        AllowDragElements, [] { allowsDragging = !allowsDragging; },
        [](CommandState& state) { state.Check(allowsDragging); });
    OnCommand(SavePicture, [this] { SaveThePicture(); });
    OnCommand(ChooseBackground, [this] { ChooseTheBackground(); });
}

void CDPKTest2DView::SwitchMode(Mode mode) {
    mode_ = mode;
    bandVisible_ = false;
    if (mode != Mode::Pick) setFocus(); // Escape leaves it
    // The whole sketch comes into sight so that a click can choose the new centre. Centre and size
    // are kept before the fit changes them: OnRelease needs the old size, LeaveMode both.
    if (mode == Mode::PlaceCentre) {
        centreBefore_ = mapping_.GetCentre();
        sizeBefore_ = mapping_.GetSize();
        FitEverything();
    }
    ShowCursor();
    update();
}

// It tells what the next press does.
void CDPKTest2DView::ShowCursor() {
    const bool draws = mode_ == Mode::Pick && context_->IsDragMode() && GetSketch().IsCreating();
    setCursor(draws || mode_ == Mode::ZoomWindow ? Qt::CrossCursor
              : mode_ == Mode::Pick              ? Qt::ArrowCursor
              : mode_ == Mode::Zoom              ? Qt::SizeVerCursor
                                                 : Qt::SizeAllCursor);
}

void CDPKTest2DView::LeaveMode() {
    // Comes before SwitchMode, which forgets the mode that was on.
    if (mode_ == Mode::PlaceCentre) mapping_.Place(centreBefore_, sizeBefore_);
    // If the button is still down, the rest of this press must do nothing; otherwise its release
    // would count as a click in Pick mode and select something.
    press_.isOver = press_.isHeld;
    context_->ForgetDetected();
    SwitchMode(Mode::Pick);
    RedrawAll();
}

// Of the shapes. Dimensions count for a fit as far as they stand here, with their value or as a whole: who gives a flat
// arc its radius would otherwise see little but the way to its centre.
Bounds CDPKTest2DView::FindSurroundings() const {
    // Shapes of 100 by 40 get 100 more around them, shapes of 2 by 1 get 5.
    constexpr double closeBy = 5; // sketch units: dimension lines keep a distance, also from the smallest sketch
    Bounds shapes;
    for (const auto& object : context_->GetDisplayed())
        if (!object->GetBox().isSymbol) shapes.Add(object->GetBox().GetOwnBounds());
    return shapes.Grown(std::max({shapes.Width(), shapes.Height(), closeBy}));
}

// Texts and marks keep their size, so how much room they need shows only after a first fit.
void CDPKTest2DView::FitEverything() {
    const Bounds surroundings = FindSurroundings();
    // The first pass counts a text by its place alone. The later ones measure it at the scale of
    // the pass before and turn its window bounds back into sketch units, which changes the scale
    // again, by less.
    for (int pass = 0; pass < 3; ++pass) {
        Bounds part;
        for (const auto& object : context_->GetDisplayed()) {
            const CDPKTestGraphic2dDimensionBox& box = object->GetBox();
            const Bounds place = box.GetOwnBounds();
            if (surroundings.Contains(place.low) && surroundings.Contains(place.high)) part.Add(place);
            if (!box.text || !surroundings.Contains(box.text->place)) continue;
            part.Add(box.text->place);
            if (pass == 0) continue;
            const Bounds text = box.text->InWindow(mapping_);
            part.Add(Bounds::Between(mapping_.ToSketch(text.low), mapping_.ToSketch(text.high)));
        }
        // With nothing to show, the view stays where it is.
        if (part.IsEmpty()) return;
        if (part.Width() + part.Height() > 0) {
            // Room for marks is given in millimetres and needed in sketch units: at 4 pixels per
            // millimetre and 2 pixels per unit, 5.5 mm make 5.5 * 4 / 2 = 11 units. The first pass
            // leaves it out, since the scale before it may have nothing to do with the sketch.
            const double marks = pass == 0 ? 0 : markRoom * mapping_.PixelsPerMillimetre() / mapping_.PixelsPerUnit();
            part = part.Grown(margin / 2 * std::max(part.Width(), part.Height()) + marks);
        }
        mapping_.Fit(part);
    }
    RedrawAll();
}

void CDPKTest2DView::SaveThePicture() {
    const QString path = desktop::AskSaveFile(
        {{}, QStringLiteral("BMP Files (*.bmp);;GIF Files (*.gif);;XWD Files (*.xwd)"), QStringLiteral(".bmp"), {}});
    if (path.isEmpty()) return;
    const desktop::WaitCursor waiting;
    // Takes the picture alone: the grid hit, the coordinates and the selection rectangle, which
    // paintEvent puts on top, don't get into the file.
    const QImage picture = picture_.Draw(*context_, devicePixelRatio()).toImage();
    if (const QString failure = WritePicture(picture, path); !failure.isEmpty())
        desktop::ShowBox(QStringLiteral("%1 can't be saved. %2").arg(path, failure));
}

void CDPKTest2DView::ChooseTheBackground() {
    const QColor chosen = QColorDialog::getColor(picture_.background, this);
    // A cancelled dialog gives an invalid colour.
    if (!chosen.isValid()) return;
    picture_.background = chosen;
    RedrawAll();
}

// Hints --------------------------------------------------------------------------------------------------------------

void CDPKTest2DView::OnInitialUpdate() {
    context_ = std::make_unique<CDPKTestSession2DInteractiveContext>(mapping_, grid_, GetSketch(), *this);
    context_->PresentSketch();
    // The fit waits for the event loop instead of running amid the setup. With this as its
    // context, the timer doesn't fire once the view is gone.
    if (!context_->GetDisplayed().empty()) QTimer::singleShot(0, this, [this] { FitEverything(); });
    update();
}

void CDPKTest2DView::OnUpdate(desktop::View*, const desktop::Hint& any) {
    // Has to come before the cast: a hint with code 0 carries no sketch data. Other codes are
    // taken for a SketchHint unchecked.
    if (!context_ || any.code == 0) return update();
    const auto& hint = static_cast<const SketchHint&>(any);
    switch (hint.code) {
    case HintAdded:
    case HintChanged:
    case HintArgumentsChanged:
    case HintReleased:
        context_->Present(hint.label);
        break;
    case HintRemoved:
        context_->Unpresent(hint.label);
        break;
    case HintDragged:
        context_->Hide(hint.label);
        break;
    case HintSketchOpened:
        context_->PresentSketch();
        break;
    case HintSketchClosing:
        // The label belongs to the sketch that is closing; a drag that is still held would
        // otherwise begin with it.
        press_.picked.Nullify();
        context_->UnpresentSketch();
        break;
    case HintSelected:
        context_->SelectLabel(hint.label);
        break;
    case HintDeselected:
        context_->DeselectLabel(hint.label);
        break;
    case HintSelectionCleared:
        context_->ClearSelection();
        break;
    case HintToolShapes:
        context_->DisplayTemporary(*hint.tool);
        if (!hint.tool->GetPreview().empty()) drawnSize_ = TellSize(GetSketch(), hint.tool->GetPreview().front().shape);
        break;
    case HintToolShapesRemoved:
        context_->RemoveTemporaries();
        drawnSize_.clear();
        break;
    case HintSelection:
        for (const TDF_Label& label : *hint.labels) context_->SelectLabel(label);
        break;
    case HintDragMode:
        // When drag mode ends with the button down, the rest of the press is over, so that the
        // release doesn't select as well.
        context_->SetDragMode(hint.on);
        if (!hint.on)
            press_.isOver = press_.isHeld;
        else if (mode_ != Mode::Pick)
            LeaveMode(); // the next click draws
        ShowCursor();
        break;
    case HintFilled:
        FitEverything();
        break;
    case HintInOrder:
        context_->PutInOrder();
        break;
    case HintFaulty:
        context_->SetLabelColor(hint.label, Red);
        break;
    case HintHolds:
        context_->SetLabelColor(hint.label, Green);
        break;
    default:
        break;
    }
    update();
}

// Mouse --------------------------------------------------------------------------------------------------------------

void CDPKTest2DView::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        OnPress(PlaceOf(event->position()), event->modifiers() & Qt::ControlModifier);
    else
        current_ = PlaceOf(event->position());
}

// While something is drawn, two fast clicks are two clicks, also when the first of them ends the drawing.
void CDPKTest2DView::mouseDoubleClickEvent(QMouseEvent* event) {
    // Has to be read first, because the press below replaces press_. Properties open on the
    // release that follows, not here.
    const bool drew = press_.draws;
    mousePressEvent(event);
    press_.wantsProperties = event->button() == Qt::LeftButton && mode_ == Mode::Pick && !drew && !press_.draws &&
                             !(event->modifiers() & Qt::ControlModifier);
}

void CDPKTest2DView::mouseMoveEvent(QMouseEvent* event) {
    const gp_XY pixel = PlaceOf(event->position());
    const bool control = event->modifiers() & Qt::ControlModifier;
    const Qt::MouseButtons buttons = event->buttons();
    const bool left = buttons & Qt::LeftButton, right = buttons & Qt::RightButton;
    // The middle button, or left and right together, pans only with Control. Without it the place
    // is still recorded, so that a pan that starts later doesn't jump.
    if ((buttons & Qt::MiddleButton) || (left && right)) {
        if (control) {
            mapping_.Pan(pixel - current_);
            RedrawAll();
        }
        current_ = pixel;
    } else if (left) {
        OnDrag(pixel, control);
    } else {
        // The button is up, but no release has come. It is made up for at the last known place;
        // passing hasZoomed for Control keeps a zoom from ending in a selection.
        if (press_.isHeld) OnRelease(current_, press_.hasZoomed, false); // a message took the release
        current_ = pixel;
        if (!(event->modifiers() & Qt::ShiftModifier)) ShowHit(pixel);
        // A copy to compare with, so that a move repaints for detection only when something else
        // is detected.
        const std::vector<CDPKTestAISShape*> before = context_->GetDetected();
        context_->MoveTo(pixel);
        const bool joins = event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier);
        if (joins && !context_->IsDragMode()) context_->LookBeneath(pixel); // as the click will
        if (context_->GetDetected() != before) update();
    }
}

void CDPKTest2DView::mouseReleaseEvent(QMouseEvent* event) {
    const gp_XY pixel = PlaceOf(event->position());
    const bool control = event->modifiers() & Qt::ControlModifier;
    if (event->button() == Qt::LeftButton) OnRelease(pixel, control, event->modifiers() & Qt::ShiftModifier);
    if (event->button() == Qt::RightButton && !control) OnRightRelease(pixel, event->globalPosition().toPoint());
}

// By a key, for what is selected; the right button opens the menu when it comes up.
void CDPKTest2DView::contextMenuEvent(QContextMenuEvent* event) {
    if (event->reason() == QContextMenuEvent::Keyboard)
        ShowContextMenu(GetSketch(), mapToGlobal(QPointF(current_.X(), current_.Y()).toPoint()));
}

bool CDPKTest2DView::event(QEvent* event) {
    // Returning true tells Qt that the tip is dealt with; the other events go to the base class.
    if (event->type() != QEvent::ToolTip) return View::event(event);
    ShowTip(static_cast<const QHelpEvent*>(event)->pos());
    return true;
}

// What is there, until the pointer goes on.
void CDPKTest2DView::ShowTip(const QPoint& pixel) {
    constexpr int reach = 5;
    const TDF_Label label = context_->IsDragMode() ? TDF_Label() : context_->GetSelectedLabel();
    if (label.IsNull()) return QToolTip::hideText();
    const QString text = DescribeWhole(GetSketch(), label).join(QLatin1Char('\n'));
    QToolTip::showText(mapToGlobal(pixel), desktop::PlainTip(text), this,
                       QRect(pixel, QSize()).adjusted(-reach, -reach, reach, reach));
}

void CDPKTest2DView::wheelEvent(QWheelEvent* event) {
    // Qt counts 120 for a usual wheel notch: one notch gives a factor of 1.2, two give 1.44, and
    // half a notch from a finer device about 1.095. Turning back the same way undoes the zoom.
    mapping_.ZoomAt(PlaceOf(event->position()), std::pow(wheelStep, event->angleDelta().y() / 120.0));
    RedrawAll();
    event->accept();
}

// Enter ends a spline, or opens what is selected: a dimension can be typed over at once. While the mouse drags, it does
// nothing. Escape comes here when there is nothing to stop, and lets go of the selection.
void CDPKTest2DView::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape) return GetSketch().ClearSelection();
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter || press_.isHeld) return View::keyPressEvent(event);
    desktop::Application& program = desktop::Application::Get();
    // ShowProperties gets its turn only if Execute returns false for FinishSpline.
    if (!program.Execute(FinishSpline)) program.Execute(ShowProperties);
}

void CDPKTest2DView::leaveEvent(QEvent*) {
    hit_.reset();
    // The pointer can leave before OnInitialUpdate has made the context. In drag mode, what is
    // detected is kept.
    if (context_ && !context_->IsDragMode()) context_->ForgetDetected();
    update();
}

void CDPKTest2DView::OnPress(const gp_XY& pixel, bool zooms) {
    // Replaces the whole record, so nothing of the press before, such as its zoom or its picked
    // label, carries over.
    press_ = {.place = pixel, .isHeld = true, .draws = context_->IsDragMode()};
    current_ = pixel;
    if (mode_ != Mode::Pick) return;
    // The last move may be long ago: a menu or a zoom came between.
    context_->MoveTo(pixel);
    // A press with Control is meant for zooming, so it picks nothing that a later move could drag.
    if (!zooms) press_.picked = context_->GetDraggedLabel(pixel);
    update();
}

void CDPKTest2DView::OnDrag(const gp_XY& pixel, bool zooms) {
    // Sets current_ at once and keeps the old place: zoom and pan work on the step since the last
    // event, not on the way since the press.
    const gp_XY before = std::exchange(current_, pixel);
    if (zooms || mode_ == Mode::Zoom) {
        mapping_.Zoom(before, pixel, zoomSpeed);
        // OnRelease looks at this, so that letting go after a zoom with Control selects nothing.
        press_.hasZoomed = true;
        RedrawAll();
    } else if (mode_ == Mode::Pan) {
        mapping_.Pan(pixel - before);
        RedrawAll();
    } else if (mode_ == Mode::ZoomWindow) {
        bandVisible_ = true;
        update();
    } else if (mode_ == Mode::Pick) {
        DragOrSelect(pixel);
    }
}

void CDPKTest2DView::DragOrSelect(const gp_XY& pixel) {
    if (press_.isOver) return;
    const gp_XY way = pixel - press_.place;
    // A way of 5 pixels in both directions is still a click, 6 in one of them is a drag. Once
    // left, the place counts as left for the whole press, even if the pointer comes back.
    if (!press_.hasLeftPlace && std::abs(way.X()) <= shakyHand && std::abs(way.Y()) <= shakyHand) return;
    press_.hasLeftPlace = true;
    ShowHit(pixel);
    CDPKTestDoc& sketch = GetSketch();
    if (!press_.picked.IsNull() && !context_->IsDragMode() && !sketch.IsBusy() && allowsDragging) {
        // The drag begins where the button went down, not where the pointer is now, so the first
        // few pixels aren't lost. Taking picked out by exchange lets it begin once for a press.
        gp_XY from = mapping_.ToSketch(press_.place);
        if (sketch.SnapsToPoint()) from = grid_.Snap(from);
        sketch.DragBegin(std::exchange(press_.picked, {}), from.X(), from.Y());
    }
    // Drag mode is asked for anew, after DragBegin: the rectangle shows only while it is off.
    bandVisible_ = !context_->IsDragMode();
    context_->SelectArea(press_.place, pixel);
    update();
}

void CDPKTest2DView::OnRelease(const gp_XY& pixel, bool zooms, bool joins) {
    current_ = pixel;
    press_.isHeld = bandVisible_ = false;
    switch (mode_) {
    case Mode::Pick:
        if (press_.isOver || (zooms && press_.hasZoomed)) break;
        if (context_->IsDragMode()) context_->MoveTo(pixel);
        // A click that joins looks beneath what lies on top, as the move before it did; after a
        // drag there is a rectangle instead, and nothing to look beneath.
        if ((zooms || joins) && !press_.hasLeftPlace && !context_->IsDragMode()) context_->LookBeneath(pixel);
        context_->Select(zooms || joins);
        if (press_.hasLeftPlace) context_->ForgetDetected(); // the rectangle is gone, and the selection may go, too
        // Runs from the event loop, when this release has been dealt with, rather than inside the
        // mouse handler. The exchange uses the wish up.
        if (std::exchange(press_.wantsProperties, false))
            QTimer::singleShot(0, this, [] { desktop::Application::Get().Execute(ShowProperties); });
        break;
    case Mode::ZoomWindow:
        // Needs more than one pixel in at least one direction; a mere click leaves the scale alone
        // but still ends the mode.
        if (std::abs(pixel.X() - press_.place.X()) > 1 || std::abs(pixel.Y() - press_.place.Y()) > 1)
            mapping_.Fit(Bounds::Between(mapping_.ToSketch(press_.place), mapping_.ToSketch(pixel)));
        SwitchMode(Mode::Pick);
        break;
    case Mode::PlaceCentre:
        // The pixel is read in the fitted view, then the old size comes back around it.
        // SwitchMode, not LeaveMode, follows, as that would bring back the old centre, too.
        mapping_.Place(mapping_.ToSketch(pixel), sizeBefore_);
        SwitchMode(Mode::Pick);
        break;
    default:
        SwitchMode(Mode::Pick);
        break;
    }
    RedrawAll();
}

// While something is drawn, the menu belongs to its tool.
void CDPKTest2DView::OnRightRelease(const gp_XY& pixel, const QPoint& screenPosition) {
    // Selects what is under the pointer first, so that the menu opens for that.
    if (!context_->IsDragMode()) {
        context_->MoveTo(pixel);
        context_->Select(false);
        update();
    }
    ShowContextMenu(GetSketch(), screenPosition);
}

void CDPKTest2DView::ShowHit(const gp_XY& pixel) {
    if (!grid_.IsActive()) return;
    hit_ = grid_.Snap(mapping_.ToSketch(pixel));
    update();
}

// Painting -----------------------------------------------------------------------------------------------------------

// What was in sight stays so beside a bar that opens, and is as large as before once that has closed again.
void CDPKTest2DView::resizeEvent(QResizeEvent*) {
    // Kept over a whole row of resizes: each fits the same part instead of the result of the last,
    // so changes don't add up. RedrawAll drops it as soon as the view itself changes. It has to be
    // read before SetWindow alters the mapping.
    if (!inSight_) inSight_ = mapping_.VisiblePart();
    // An inch has 25.4 mm, so 96 dots per inch make about 3.78 pixels per millimetre. Fit needs
    // the new window size and comes after.
    mapping_.SetWindow(width(), height(), logicalDpiX() / 25.4);
    mapping_.Fit(*inSight_);
    picture_.Forget();
}

void CDPKTest2DView::RedrawAll() {
    inSight_.reset();
    if (!grid_.IsActive()) hit_.reset();
    picture_.Forget();
    update();
}

void CDPKTest2DView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // Before OnInitialUpdate there is nothing to draw, but the widget still has to be covered.
    if (!context_) return painter.fillRect(rect(), picture_.background);
    painter.drawPixmap(0, 0, picture_.Draw(*context_, devicePixelRatio()));
    PaintPassing(painter, mapping_, *context_, picture_.background);
    PaintPlace(painter);
    if (bandVisible_) PaintBand(painter);
}

void CDPKTest2DView::PaintBand(QPainter& painter) const {
    // A drag up or to the left gives a rectangle of negative size; normalized turns it round.
    const QRectF band =
        QRectF(QPointF(press_.place.X(), press_.place.Y()), QPointF(current_.X(), current_.Y())).normalized();
    QColor inside = ShadeOf(Blue, picture_.background);
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.setPen(QPen(inside, 1, Qt::DashLine));
    // Set after the pen has taken its copy of the colour, so the border stays solid and only the
    // inside becomes faint.
    inside.setAlphaF(0.12F);
    painter.setBrush(inside);
    painter.drawRect(band);
}

// The nearest grid point, and where and how large something is being drawn, or where that point is.
void CDPKTest2DView::PaintPlace(QPainter& painter) const {
    if (hit_) {
        const gp_XY pixel = mapping_.ToWindow(*hit_);
        painter.setPen(QPen(ShadeOf(Yellow, picture_.background), 1.5));
        painter.drawEllipse(QPointF(pixel.X(), pixel.Y()), hitSize, hitSize);
    }
    // Where a tool has a place, that is told; the grid point steps in only without one.
    const std::optional<gp_XY> place = context_->GetToolPlace() ? context_->GetToolPlace() : hit_;
    if (!place) return;
    QString text = CoordinateText(place->X()) + QStringLiteral(", ") + CoordinateText(place->Y());
    if (!drawnSize_.isEmpty()) text += QStringLiteral("    ") + drawnSize_;
    constexpr int corner = Qt::AlignLeft | Qt::AlignBottom;
    const QRect room = rect().adjusted(8, 0, 0, -6);
    // Comes before boundingRect, which measures the text in the painter's font; the patch of
    // background behind it would otherwise not fit.
    painter.setFont(font());
    painter.fillRect(painter.boundingRect(room, corner, text).adjusted(-4, -2, 4, 2), picture_.background);
    painter.setPen(ShadeOf(LightGray, picture_.background));
    painter.drawText(room, corner, text);
}
