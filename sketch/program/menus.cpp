/*
 * Lists what the user can choose: the menus, the keys, the two toolbars and the texts of the
 * commands. Nothing is carried out here; the functions only return tables of command numbers, and
 * AddProgramTexts passes its table to desktop::AddTexts. The number is what ties the tables
 * together, and it also finds the icon in CommandIcon. A new command therefore usually needs a
 * line in several of them, and no function here checks that they agree.
 */
#include "sketch/program/menus.h"

#include "desktop/Texts.h"
#include "desktop/commands.h"
#include "sketch/app/commands.h"
#include "sketch/program/program_commands.h"

using desktop::MenuEntry;

namespace {

// One default entry, copied wherever a menu needs a dividing line.
const MenuEntry separator;

// A command has a number and no entries of its own. In the text, & marks the letter that picks the
// item from the keyboard, and what follows the tab is the key shown beside it. That key is only
// text: a binding needs a row in ProgramKeys. fromLatin1 reads one byte as one character, so UTF-8
// text beyond ASCII would come out garbled.
MenuEntry Item(const char* text, int command) { return {QString::fromLatin1(text), command, {}}; }

// The opposite of Item: entries, and 0 in place of a command number. Because the entries may hold
// menus again, Recent Files can sit inside File.
MenuEntry Menu(const char* text, std::vector<MenuEntry> entries) {
    return {QString::fromLatin1(text), 0, std::move(entries)};
}

} // namespace

// The letters after & differ within each menu and along the menu bar, so that one key press is
// enough to choose. That is why the marks sit in odd places: Create has the C, so Constraints is
// marked at its o, and Circular Arc uses its i because Circle comes first. Check a new item
// against its neighbours. The items for FileRecentFirst and WindowFirst have an empty text here.
std::vector<MenuEntry> ProgramMenus() {
    return {
        Menu("&File",
             {Item("&New\tCtrl+N", desktop::FileNew), Item("&Open...\tCtrl+O", desktop::FileOpen),
              Item("&Close", desktop::FileClose), Item("&Save\tCtrl+S", desktop::FileSave),
              Item("Save &As...", desktop::FileSaveAs), Item("&Reload", ReloadCommand), separator,
              Item("&Import...", ImportExchangeFile), Item("&Export...", ExportExchangeFile),
              Item("Record Scri&pt...", RecordScriptCommand), separator,
              Item("Prin&t Setup...", desktop::FilePrintSetup), separator,
              Menu("Recent &Files", {Item("", desktop::FileRecentFirst)}), separator, Item("E&xit", desktop::AppExit)}),
        Menu("&Edit", {Item("&Undo\tCtrl+Z", desktop::EditUndo), Item("&Redo\tCtrl+Y", desktop::EditRedo), separator,
                       Item("&Delete\tDel", DeleteSelected), Item("&Properties\tAlt+Enter", ShowProperties), separator,
                       Item("S&hake...", ShakeCommand), separator, Item("&Cancel Drawing\tEsc", StopToolsCommand)}),
        Menu("&Create",
             {Item("&Point...", CreatePoint), Item("&Line", CreateLine), Item("&Segment...", CreateSegment),
              Item("&Circle...", CreateCircle), Item("C&ircular Arc...", CreateCircularArc),
              Item("&Ellipse...", CreateEllipse), Item("Elliptic &Arc...", CreateEllipticArc),
              Item("Pa&rabola By Focus...", CreateParabola), Item("&Hyperbola By Focus", CreateHyperbola),
              Item("Spli&ne", CreateSpline), separator, Item("Insert Poin&t Into Spline", InsertPointIntoSpline),
              Item("&Finish spline creation\tEnter", FinishSpline)}),
        Menu("C&onstraints",
             {Item("&Add Constraint...", AddConstraintCommand), Item("Quick Co&nstraints", ShowQuickConstraints),
              separator, Item("Create Rigid S&et", CreateRigidSetCommand),
              Item("Add &to Rigid Set...", AddToRigidSetCommand),
              Item("&Remove from Rigid Set", RemoveFromRigidSetCommand), separator,
              Item("&Calculate\tF5", CalculateCommand), Item("&Stop", StopSolving),
              Item("&Incremental Solving", IncrementalSolving), Item("&Move Underconstrained", MoveUnderconstrained)}),
        Menu("&View", {Item("&Toolbar", desktop::ViewToolBar), Item("&2D Toolbar", Show2DToolBar),
                       Item("Status &Bar", desktop::ViewStatusBar), separator, Item("&FitAll", FitAll),
                       Item("&Zoom Window", ZoomWindow), Item("&Dynamic Zooming", DynamicZooming),
                       Item("Dynamic &Panning", DynamicPanning), Item("&Global Panning", GlobalPanning), separator,
                       Item("&Rectangular Grid with Lines", RectangularGridLines),
                       Item("Rectangular Grid with P&oints", RectangularGridPoints),
                       Item("&Circular Grid with Lines", CircularGridLines),
                       Item("Circular Grid with Po&ints", CircularGridPoints),
                       Item("Edit Grid &Values", EditGridValues), Item("&Erase Grid", EraseGrid), separator,
                       Item("&Snap to Point", SnapToPoint), Item("&Allow Drag Elements", AllowDragElements)}),
        Menu("&Window", {Item("&Cascade", desktop::WindowCascade), Item("&Tile", desktop::WindowTile),
                         Item("&Arrange Icons", desktop::WindowArrange), separator, Item("", desktop::WindowFirst)}),
        Menu("&Help", {Item("&About Tamrel...", desktop::AppAbout)}),
    };
}

// The keys that are bound to commands, apart from what the menus print. A changed key has to be
// changed in both places. Redo has two keys, of which the menu shows Ctrl+Y, and the two pane
// commands have keys but no menu item. Del and Enter are printed in the menus without a row here,
// so this table doesn't bind them. Qt calls the main key Return and the one on the number pad
// Enter, hence Alt+Return for what the menu shows as Alt+Enter.
std::vector<desktop::Accelerator> ProgramKeys() {
    return {{QKeySequence("Ctrl+N"), desktop::FileNew},
            {QKeySequence("Ctrl+O"), desktop::FileOpen},
            {QKeySequence("Ctrl+S"), desktop::FileSave},
            {QKeySequence("Ctrl+Z"), desktop::EditUndo},
            {QKeySequence("Ctrl+Y"), desktop::EditRedo},
            {QKeySequence("Ctrl+Shift+Z"), desktop::EditRedo},
            {QKeySequence("F5"), CalculateCommand},
            {QKeySequence("Esc"), StopToolsCommand},
            {QKeySequence("Alt+Return"), ShowProperties},
            {QKeySequence("Ctrl+F6"), desktop::NextPane},
            {QKeySequence("Ctrl+Shift+F6"), desktop::PreviousPane}};
}

// The order is that of the buttons, and 0 stands between groups, so no command may have the number
// 0. Each command here also has a menu item, a text in AddProgramTexts and a drawing in icons.cpp;
// without the drawing, CommandIcon would give a new button a null icon.
std::vector<int> MainToolBar() {
    return {desktop::FileNew,
            desktop::FileOpen,
            desktop::FileSave,
            0,
            desktop::EditUndo,
            desktop::EditRedo,
            0,
            CalculateCommand,
            StopSolving,
            0,
            CreatePoint,
            CreateLine,
            CreateSegment,
            CreateCircle,
            CreateCircularArc,
            CreateEllipse,
            CreateEllipticArc,
            CreateParabola,
            CreateHyperbola,
            CreateSpline,
            AddConstraintCommand,
            0,
            AddToRigidSetCommand,
            RemoveFromRigidSetCommand,
            0,
            ShowProperties,
            0,
            DeleteSelected,
            0,
            desktop::AppAbout};
}

// The commands for looking at the sketch, by the same rules as MainToolBar: first zooming and
// panning, then the grids, then the two that affect drawing and dragging with the mouse.
// Show2DToolBar, in the View menu, has a text that names this bar.
std::vector<int> ViewToolBar2D() {
    return {FitAll,
            ZoomWindow,
            DynamicZooming,
            DynamicPanning,
            GlobalPanning,
            0,
            RectangularGridLines,
            RectangularGridPoints,
            CircularGridLines,
            CircularGridPoints,
            EditGridValues,
            EraseGrid,
            0,
            SnapToPoint,
            AllowDragElements};
}

// A text has two parts with a line break between them: a sentence on what the command does, then
// its short name, as in "Solve all constraints" and "Calculate". Keep both parts and their order
// when changing one. The sketch's own commands in the menus all have a row; some of the desktop's,
// such as WindowTile and ViewToolBar, have none here.
void AddProgramTexts() {
    // Static, so the rows stay in memory after the function returns.
    static const desktop::NumberedText texts[] = {
        {desktop::FileNew, "Create a new sketch\nNew"},
        {desktop::FileOpen, "Open a sketch\nOpen"},
        {desktop::FileSave, "Save the sketch\nSave"},
        {desktop::FileSaveAs, "Save the sketch under a new name\nSave As"},
        {desktop::FileClose, "Close the sketch\nClose"},
        {desktop::FilePrintSetup, "Choose printer and paper\nPrint Setup"},
        {desktop::EditUndo, "Undo the last change\nUndo"},
        {desktop::EditRedo, "Redo what was undone\nRedo"},
        {desktop::AppAbout, "Show version and build\nAbout"},
        {desktop::AppExit, "Quit the program; asks whether to save\nExit"},
        {ReloadCommand, "Read the sketch from its file again\nReload"},
        {ImportExchangeFile, "Add objects from an exchange file\nImport"},
        {ExportExchangeFile, "Write the model to an exchange file\nExport"},
        {RecordScriptCommand, "Write down all activities into script file\nRecord Script"},
        {CalculateCommand, "Solve all constraints\nCalculate"},
        {StopSolving, "Stop the calculation\nStop"},
        {IncrementalSolving, "Solve after every change\nIncremental Solving"},
        {MoveUnderconstrained, "Keep all constraints while dragging\nMove Underconstrained"},
        {StopToolsCommand, "Give up what is being drawn or dragged\nCancel"},
        {CreatePoint, "Create point\nPoint"},
        {CreateLine, "Create infinite line\nLine"},
        {CreateSegment, "Create segment\nSegment"},
        {CreateCircle, "Create circle\nCircle"},
        {CreateCircularArc, "Create circular arc\nCircular Arc"},
        {CreateEllipse, "Create ellipse\nEllipse"},
        {CreateEllipticArc, "Create elliptic arc\nElliptic Arc"},
        {CreateParabola, "Create parabola\nParabola"},
        {CreateHyperbola, "Create hyperbola\nHyperbola"},
        {CreateSpline, "Create spline\nSpline"},
        {InsertPointIntoSpline, "Add point to existing spline\nInsert Point"},
        {FinishSpline, "Finish the spline with its last point\nFinish Spline"},
        {AddConstraintCommand, "Add constraint to the selected objects\nAdd Constraint"},
        {ShowQuickConstraints, "Show or hide the quick constraints dialog bar\nQuick Constraints"},
        {CreateRigidSetCommand, "Add rigid set\nCreate Rigid Set"},
        {AddToRigidSetCommand, "Add shapes to new/existent rigid set\nAdd to Rigid Set"},
        {RemoveFromRigidSetCommand, "Remove object from rigid set\nRemove from Rigid Set"},
        {ShowProperties, "View/edit object properties\nProperties"},
        {DeleteSelected, "Delete selected object\nDelete"},
        {ShakeCommand, "Shake selected objects\nShake"},
        {Show2DToolBar, "Show or hide the 2D toolbar\n2D Toolbar"},
        {FitAll, "Press to zoom the application objects in the view\nFit All"},
        {ZoomWindow, "Press and drag MB1 to select a zoom window\nZoom Window"},
        {DynamicZooming, "Press and drag MB1 to zoom\nDynamic Zooming"},
        {DynamicPanning, "Press and drag MB1 to pan\nDynamic Panning"},
        {GlobalPanning, "Press and select a new view center t\nGlobal Panning"},
        {EditGridValues, "Press to edit the grid value\nEdit Grid Values"},
        {CircularGridPoints, "Press to activate circular grid with points\nCircular Grid with Points"},
        {EraseGrid, "Press to erase the grid\nErase Grid"},
        {RectangularGridLines, "Press to activate rectangular grid with lines\nRectangular Grid with Lines"},
        {RectangularGridPoints, "Press to activate rectangular grid with points\nRectangular Grid with Points"},
        {CircularGridLines, "Press to activate circular grid with lines\nCircular Grid with Lines"},
        {SnapToPoint, "Draw and drag from grid point to grid point\nSnap to Point"},
        {AllowDragElements, "Let the mouse move shapes\nAllow Drag Elements"},
    };
    desktop::AddTexts(texts);
}
