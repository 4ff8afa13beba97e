/*
 * Turns short SVG fragments into icons for the commands and for the kinds of the outline. A
 * fragment and its accent colour form a Drawing, and Make hands both to desktop::StrokeIcon.
 * CommandIcon looks up a drawing by command number and makes a new icon at each call; KindIcon
 * makes its icons once and then returns references to them. The geometry fragments serve both, so
 * a change to one shows in the command and in the kind.
 */
#include "sketch/program/icons.h"

#include "desktop/commands.h"
#include "desktop/icons.h"
#include "sketch/app/commands.h"
#include "sketch/program/program_commands.h"

#include <array>
#include <map>

namespace {

// Blue: creating and editing geometry, and the geometric kinds.
const QColor geometryAccent(0x2f, 0x86, 0xe8);
// Green: constraints, and also Calculate and Incremental Solving, in spite of the name of the next
// colour.
const QColor constraintAccent(0x2b, 0xa0, 0x4e);
// Orange: rigid sets, Shake and Move Underconstrained.
const QColor solverAccent(0xe0, 0x7b, 0x12);
// Teal: zooming and global panning, but also import, export, the grid values and About.
const QColor viewAccent(0x12, 0x9a, 0x94);
// Red: what stops, deletes or erases, and also script recording and Snap to Point.
const QColor warningAccent(0xd6, 0x45, 0x3d);

// The word accent in the shapes is no colour that SVG knows; the real one travels beside them.
// Drawings that leave the colour out, such as FileNew, don't use the word, so whoever adds it to
// their shapes has to give a colour too.
struct Drawing {
    QByteArray shapes;
    QColor accent = {};
};

// A filled spot for end points and centres. QByteArray::number writes a decimal point whatever the
// locale, as SVG requires: Dot(3, 12.5) gives cx='3' cy='12.5'.
QByteArray Dot(double x, double y) {
    return "<circle cx='" + QByteArray::number(x) + "' cy='" + QByteArray::number(y) +
           "' r='1.5' fill='accent' stroke='accent'/>";
}

// These fragments are drawn around the centre 9, 9 and stay inside a square of 18 units. As in all
// SVG, y grows downwards.
const QByteArray point = "<path d='M9 3.5v11M3.5 9h11'/>" + Dot(9, 9);
const QByteArray segment = "<path d='M4 14L14 4'/>" + Dot(4, 14) + Dot(14, 4);
const QByteArray line = "<path d='M1.5 13.5L16.5 4.5'/>" + Dot(9, 9);
const QByteArray circle = "<circle cx='9' cy='9' r='6.5'/>" + Dot(9, 9);
const QByteArray ellipse = "<ellipse cx='9' cy='9' rx='7' ry='4.5'/>" + Dot(9, 9);
// Radius 7 over a chord of 12 rises 7 - sqrt(49 - 36), about 3.4, so the top of the arc is near y
// = 9.1. The last flag, 1, takes it over the top; with 0 it would hang below its ends.
const QByteArray circularArc = "<path d='M3 12.5A7 7 0 0 1 15 12.5'/>" + Dot(3, 12.5) + Dot(15, 12.5);
// The solid path is the arc and runs below from dot to dot. The dashed one starts at the same left
// end and goes over the top, with the opposite sweep flag.
const QByteArray ellipticArc =
    "<path d='M2.5 8A7 4.5 0 0 0 15 11.5'/><path d='M2.5 8A7 4.5 0 0 1 9 4.5' stroke-dasharray='1.5 2'/>" +
    Dot(2.5, 8) + Dot(15, 11.5);
// The control point at y = 25 lies outside the square, but the curve goes only half the way to it:
// its lowest point is 0.5 * 3 + 0.5 * 25 = 14.
const QByteArray parabola = "<path d='M3 3Q9 25 15 3'/>" + Dot(9, 9.5);
// The control points coincide at 9, 9, yet the branches turn at x = 5.75 and x = 12.25, which
// leaves room for the dot between them.
const QByteArray hyperbola = "<path d='M2.5 3Q9 9 2.5 15M15.5 3Q9 9 15.5 15'/>" + Dot(9, 9);
const QByteArray spline = "<path d='M3 13C5 3 8 4 9 9S13 15 15 5'/>" + Dot(3, 13) + Dot(9, 9) + Dot(15, 5);
const QByteArray constraint =
    "<path d='M3.5 3.5v11M14.5 3.5v11'/><path d='M5 9h8M7 7L5 9l2 2M11 7l2 2-2 2' stroke='accent'/>";
const QByteArray rigidSet = "<rect x='3' y='3' width='12' height='12' rx='2' stroke-dasharray='2.2 2' stroke='accent'/>"
                            "<path d='M6 11.5L9 6l3 5.5z'/>";
// The handle starts about 5.2 from the centre of the lens, just outside its radius of 5. Additions
// inside the lens are centred on 7.5, 7.5 instead of 9, 9.
const QByteArray magnifier = "<circle cx='7.5' cy='7.5' r='5'/><path d='M11.2 11.2L15.5 15.5'/>";

QIcon Make(const Drawing& drawing) { return desktop::StrokeIcon(drawing.shapes, drawing.accent); }

const std::map<int, Drawing>& CommandDrawings() {
    static const QByteArray zoomWindow = magnifier + "<rect x='5.2' y='5.8' width='4.6' height='3.4' stroke='accent'/>";
    static const QByteArray dynamicZoom = magnifier + "<path d='M7.5 5v5M5 7.5h5' stroke='accent'/>";
    // The plus ends at y = 6 and the arrow of the constraint begins at y = 7, so the two don't
    // touch.
    static const QByteArray newConstraint = constraint + "<path d='M9 2v4M7 4h4'/>";
    // Keyed by command number, so the numbers from the three command headers must not collide: a
    // number listed twice would silently keep one entry. In the grids with points, strokes of
    // length .01 become visible as dots through their line caps. The dashes set how many there
    // are: the circle of radius 6 is 37.7 long, and a dot every 4.72 makes 8; radius 3 with a dot
    // every 2.36 makes 8 as well.
    static const std::map<int, Drawing> drawings{
        {desktop::FileNew, {"<path d='M4.5 2.5h6l3 3v10h-9z'/><path d='M10.5 2.5v3h3'/>"}},
        {desktop::FileOpen, {"<path d='M2.5 14.5v-10h4l1.5 2h6v2M2.5 14.5l2.2-6h11l-2.2 6z'/>"}},
        {desktop::FileSave, {"<path d='M3.5 3.5h9l2 2v9h-11zM6 3.5v3.5h5.5V3.5M5.5 14.5v-4.5h7v4.5'/>"}},
        {desktop::EditUndo, {"<path d='M3.5 7h7a3.7 3.7 0 0 1 0 7.4H7M6.5 4l-3 3 3 3'/>"}},
        {desktop::EditRedo, {"<path d='M14.5 7h-7a3.7 3.7 0 0 0 0 7.4H11M11.5 4l3 3-3 3'/>"}},
        {desktop::AppAbout,
         {"<circle cx='9' cy='9' r='6.5'/><path d='M9 8.2v4.3M9 5.5v.2' stroke='accent'/>", viewAccent}},
        {CalculateCommand, {"<path d='M5 3.5l9 5.5-9 5.5z' fill='accent' stroke='accent'/>", constraintAccent}},
        {StopSolving,
         {"<rect x='4.5' y='4.5' width='9' height='9' rx='1' fill='accent' stroke='accent'/>", warningAccent}},
        {IncrementalSolving,
         {"<path d='M14.5 6.5A6 6 0 0 0 3.2 8M3.5 11.5A6 6 0 0 0 14.8 10M14.5 3v3.5H11M3.5 15v-3.5H7'/>"
          "<path d='M7.7 7l3.2 2-3.2 2z' fill='accent' stroke='accent'/>",
          constraintAccent}},
        {MoveUnderconstrained,
         {"<path d='M3.5 14.5L9 9'/><circle cx='3.5' cy='14.5' r='1.3'/><path d='M9 9l5.5-5.5M10.5 3.5h4v4' "
          "stroke='accent'/>",
          solverAccent}},
        {CreatePoint, {point, geometryAccent}},
        {CreateSegment, {segment, geometryAccent}},
        {CreateLine, {line, geometryAccent}},
        {CreateCircle, {circle, geometryAccent}},
        {CreateEllipse, {ellipse, geometryAccent}},
        {CreateCircularArc, {circularArc, geometryAccent}},
        {CreateEllipticArc, {ellipticArc, geometryAccent}},
        {CreateParabola, {parabola, geometryAccent}},
        {CreateHyperbola, {hyperbola, geometryAccent}},
        {CreateSpline, {spline, geometryAccent}},
        {InsertPointIntoSpline,
         {"<path d='M2.5 13C5 2 9 6 10 9s4 5 5.5 0'/><path d='M12 2.5v5M9.5 5h5' stroke='accent'/>", geometryAccent}},
        {AddConstraintCommand, {newConstraint, constraintAccent}},
        {ShowQuickConstraints,
         {"<path d='M3.5 3.5v11M14.5 3.5v11'/><path d='M9.8 3L6.5 9.5h5L8.2 15' stroke='accent'/>", constraintAccent}},
        {CreateRigidSetCommand, {rigidSet, solverAccent}},
        {AddToRigidSetCommand,
         {"<rect x='2.5' y='2.5' width='13' height='13' rx='2' stroke-dasharray='2.2 2'/>"
          "<path d='M9 6v6M6 9h6' stroke='accent'/>",
          solverAccent}},
        {RemoveFromRigidSetCommand,
         {"<rect x='2.5' y='2.5' width='13' height='13' rx='2' stroke-dasharray='2.2 2'/><path d='M6 9h6' "
          "stroke='accent'/>",
          solverAccent}},
        {ShakeCommand,
         {"<rect x='5.5' y='5.5' width='7' height='7' transform='rotate(15 9 9)'/>"
          "<path d='M2.5 6.5v5M15.5 6.5v5' stroke='accent'/>",
          solverAccent}},
        {ShowProperties,
         {"<path d='M3 5h5M12 5h3M3 9h2M9 9h6M3 13h7M14 13h1'/><circle cx='10' cy='5' r='1.5' stroke='accent'/>"
          "<circle cx='7' cy='9' r='1.5' stroke='accent'/><circle cx='12' cy='13' r='1.5' stroke='accent'/>",
          geometryAccent}},
        {DeleteSelected,
         {"<path d='M3.5 5h11M7 5V3h4v2M4.8 5l.7 10h7l.7-10'/><path d='M7.5 7.5v5M10.5 7.5v5' stroke='accent'/>",
          warningAccent}},
        {ImportExchangeFile,
         {"<path d='M3 11v4h12v-4'/><path d='M9 2.5v8M6 7.8l3 3 3-3' stroke='accent'/>", viewAccent}},
        {ExportExchangeFile,
         {"<path d='M3 11v4h12v-4'/><path d='M9 11V3M6 5.8l3-3 3 3' stroke='accent'/>", viewAccent}},
        {RecordScriptCommand,
         {"<path d='M4.5 2.5h6l3 3v10h-9z'/><circle cx='9' cy='10.5' r='2' fill='accent' stroke='accent'/>",
          warningAccent}},
        {ReloadCommand, {"<path d='M14.5 9A5.5 5.5 0 1 1 12.5 4.7M13 2v3.2H9.8'/>"}},
        {FitAll,
         {"<path d='M2.5 6v-3.5H6M12 2.5h3.5V6M15.5 12v3.5H12M6 15.5H2.5V12'/>"
          "<rect x='6' y='6' width='6' height='6' stroke='accent'/>",
          viewAccent}},
        {ZoomWindow, {zoomWindow, viewAccent}},
        {DynamicZooming, {dynamicZoom, viewAccent}},
        {DynamicPanning, {"<path d='M9 2.5v13M2.5 9h13M7 4.5l2-2 2 2M7 13.5l2 2 2-2M4.5 7l-2 2 2 2M13.5 7l2 2-2 2'/>"}},
        {GlobalPanning,
         {"<rect x='2.5' y='3.5' width='13' height='11'/><path d='M9 6v6M6 9h6' stroke='accent'/>", viewAccent}},
        {RectangularGridLines, {"<path d='M3 6h12M3 12h12M6 3v12M12 3v12'/>"}},
        {RectangularGridPoints,
         {"<path stroke-width='2' d='M4 4h.01M9 4h.01M14 4h.01M4 9h.01M9 9h.01M14 9h.01M4 14h.01M9 14h.01M14 "
          "14h.01'/>"}},
        {CircularGridLines, {"<circle cx='9' cy='9' r='3'/><circle cx='9' cy='9' r='6.5'/><path d='M9 2v14M2 9h14'/>"}},
        {CircularGridPoints,
         {"<g stroke-width='2'><circle cx='9' cy='9' r='6' stroke-dasharray='.01 4.71'/>"
          "<circle cx='9' cy='9' r='3' stroke-dasharray='.01 2.35'/><path d='M9 9h.01'/></g>"}},
        {EditGridValues,
         {"<path d='M3 6h12M3 12h5M6 3v12M12 3v4'/><path d='M9.5 15l.7-2.5 4.3-4.3 1.8 1.8-4.3 4.3z' stroke='accent'/>",
          viewAccent}},
        {EraseGrid,
         {"<path d='M3 6h12M3 12h6M6 3v12M12 3v6'/><path d='M11 11l4.5 4.5M15.5 11L11 15.5' stroke='accent'/>",
          warningAccent}},
        {SnapToPoint,
         {"<path d='M4 3v6a5 5 0 0 0 10 0V3h-3v6a2 2 0 0 1-4 0V3z'/><path d='M4 5.5h3M11 5.5h3' stroke='accent'/>",
          warningAccent}},
        {AllowDragElements,
         {"<path d='M4 3l8.5 7.5H8.3L6.2 14z'/><path d='M11 15h5M14 13l2 2-2 2' stroke='accent'/>", geometryAccent}},
    };
    return drawings;
}

} // namespace

// Commands such as FinishSpline or FileSaveAs have no entry in the map and get a null icon, which
// is no error.
QIcon CommandIcon(int command) {
    const auto found = CommandDrawings().find(command);
    return found == CommandDrawings().end() ? QIcon() : Make(found->second);
}

// The position in the array is the value of the kind, and the index isn't checked. A new kind
// needs its icon at the matching place and a larger array size: entries too few leave null icons
// at the end, entries too many don't compile. The reference stays valid until the program ends,
// because the array is static.
const QIcon& KindIcon(OutlineKind kind) {
    // In the order of the kinds.
    static const std::array<QIcon, 15> icons{
        Make({point, geometryAccent}),
        Make({segment, geometryAccent}),
        Make({circle, geometryAccent}),
        Make({ellipse, geometryAccent}),
        Make({constraint, constraintAccent}),
        Make({circularArc, geometryAccent}),
        Make({ellipticArc, geometryAccent}),
        Make({"<path d='M3 14.5L9 3.5l6 11z'/><circle cx='9' cy='11' r='1.5' fill='accent' stroke='accent'/>",
              geometryAccent}),
        Make({"<path d='M3.5 3.5v11M14.5 3.5v11M3.5 9h11'/><path d='M6.5 6l-3 3 3 3M11.5 6l3 3-3 3' stroke='accent'/>",
              constraintAccent}),
        Make({line, geometryAccent}),
        Make({parabola, geometryAccent}),
        Make({hyperbola, geometryAccent}),
        Make({rigidSet, solverAccent}),
        Make({spline, geometryAccent}),
        Make({"<path d='M3.5 3.5v11M14.5 3.5v11'/><path d='M6 6l6 6M12 6l-6 6' stroke='accent'/>", warningAccent}),
    };
    return icons[static_cast<std::size_t>(kind)];
}
