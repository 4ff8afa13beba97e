/*
 * Builds the menu bar, the popup menus and the key list as tables of command ids; nothing here
 * runs a command. mainMenu and programKeys fill a static table on the first call and hand out a
 * reference to it, while popupMenu puts together a new list on each call from the kind it is
 * given. classesOf, withEnd and addOnly supply the pieces that several menus share. An entry is
 * its text, its command id and its child entries, in that order; one that opens a submenu has id 0
 * and carries its children in the third field.
 */
#include "scheduler/ui/app/menus.h"

#include "desktop/commands.h"
#include "scheduler/ui/app/commands.h"

using desktop::MenuEntry;
using Entries = std::vector<MenuEntry>;

// A default entry that stands between groups of commands. One object serves the bar and the
// popups, since each table takes its own copy.
static const MenuEntry separator{};

// All five ids are plain ints, so arguments in the wrong order still compile and give entries that
// run each other's commands. Keep to job, resource, discrete, quantity, constraint. The bar passes
// one set of ids and the popups pass the set ending in Selected.
static Entries classesOf(int job, int resource, int discrete, int quantity, int constraint) {
    // The letter after & picks an entry from the keyboard. Constraint uses o because Consumable
    // already has C, so J, R, D, C and O stay distinct within this list.
    return {{"&Job Class...", job, {}},
            {"&Resource Class...", resource, {}},
            {"&Discrete Resource Class...", discrete, {}},
            {"&Consumable Resource Class...", quantity, {}},
            {"C&onstraint Class...", constraint, {}}};
}

// The table is built once and lives until the program ends, so callers may keep the reference. It
// is the same for every caller and doesn't depend on what is open or selected.
const Entries& mainMenu() {
    // The part of a text after the tab only names a key; an entry has no field that binds one.
    // Bindings stand in programKeys, for example Ctrl+N for desktop::FileNew, so a changed key has
    // to be changed in both places.
    static const Entries menu = {
        {"&File",
         0,
         {{"&New",
           0,
           {{"&Workspace\tCtrl+N", desktop::FileNew, {}},
            {"&Project...", cmdNewProject, {}},
            {"&Calendar", cmdNewCalendar, {}}}},
          {"&Open",
           0,
           {{"&Workspace...\tCtrl+O", desktop::FileOpen, {}},
            {"&Project...", cmdOpenProject, {}},
            {"&Calendar", cmdOpenCalendar, {}}}},
          {"&Close Workspace", cmdCloseWorkspace, {}},
          {"&Detach project", cmdDetachProject, {}},
          separator,
          {"&Save",
           0,
           {{"&Workspace\tCtrl+S", cmdSaveWorkspace, {}},
            {"&Project", cmdSaveProject, {}},
            {"&Calendar", cmdSaveCalendar, {}}}},
          {"Save &As",
           0,
           {{"&Workspace...", cmdSaveWorkspaceAs, {}},
            {"&Project...", cmdSaveProjectAs, {}},
            {"&Calendar...", cmdSaveCalendarAs, {}}}},
          {"Save A&ll", cmdSaveAll, {}},
          separator,
          {"&Print...\tCtrl+P", desktop::FilePrint, {}},
          {"Print Pre&view", desktop::FilePrintPreview, {}},
          {"P&rint Setup...", desktop::FilePrintSetup, {}},
          separator,
          {"Recent Workspace", desktop::FileRecentFirst, {}},
          separator,
          {"E&xit", desktop::AppExit, {}}}},
        {"&Edit",
         0,
         {{"&Undo\tCtrl+Z", desktop::EditUndo, {}},
          separator,
          {"Cu&t\tCtrl+X", desktop::EditCut, {}},
          {"&Copy\tCtrl+C", desktop::EditCopy, {}},
          {"&Paste\tCtrl+V", desktop::EditPaste, {}}}},
        {"&View",
         0,
         {{"&Toolbar", desktop::ViewToolBar, {}},
          {"&Status Bar", desktop::ViewStatusBar, {}},
          {"&Workspace", cmdWorkspaceBar, {}},
          separator,
          {"&Multiview", cmdMultiview, {}},
          {"PE&RT Chart", cmdPERT, {}},
          separator,
          {"&Jobs Table", cmdJobsTable, {}},
          {"&Gantt Chart", cmdGanttChart, {}},
          {"R&esource Table", cmdResourceTable, {}},
          {"Resource &Chart", cmdResourceChart, {}},
          {"&Quantifiable Resource Diagram", cmdDiagram, {}},
          separator,
          {"O&pen\tGray +", cmdOpenRow, {}},
          {"C&lose\tGray -", cmdCloseRow, {}},
          {"C&omparison", cmdComparison, {}},
          {"&Timescale", cmdTimescale, {}}}},
        {"&Project",
         0,
         {{"Set &Active", cmdSetActive, {}},
          {"A&dd",
           0,
           {{"&Job...", cmdAddJob, {}},
            {"&Resource...", cmdAddResource, {}},
            {"&Discrete Resource...", cmdAddDiscrete, {}},
            {"Con&sumable Resource...", cmdAddQuantity, {}},
            {"Reso&urce Pool...", cmdAddPool, {}},
            {"&Constraint...", cmdAddConstraint, {}},
            {"&Profile...", cmdAddProfile, {}},
            {"C&lass", 0,
             classesOf(cmdAddJobClass, cmdAddResourceClass, cmdAddDiscreteClass, cmdAddQuantityClass,
                       cmdAddConstraintClass)},
            {"&Variable...", cmdAddVariable, {}}}},
          {"Append Anot&her Project...", cmdAppendProject, {}},
          separator,
          {"Refi&ne", cmdRefine, {}},
          {"Su&bdefinite Solutions", cmdSubdefiniteSolutions, {}},
          {"&Exact Solutions", cmdExactSolutions, {}},
          {"S&top Solutions Search", cmdStopSearch, {}},
          {"Destroy All &Solutions", cmdDestroySolutions, {}},
          separator,
          {"Values &Format...", cmdValuesFormat, {}},
          {"Cal&endar Usage...", cmdCalendarUsage, {}},
          {"Descr&iption", cmdProjectDescription, {}},
          {"Proper&ties", cmdProjectProperties, {}}}},
        {"&Operations",
         0,
         {{"&Manage Nested Jobs Set", cmdManageNestedJobs, {}},
          {"Assign &Resource...", cmdAssignResource, {}},
          {"Assi&gn Discrete Resource...", cmdAssignDiscrete, {}},
          {"&Consume Resource...", cmdConsumeResource, {}},
          {"&Involve...", cmdInvolve, {}},
          {"Append Pro&ject...", cmdAppendProjectIntoJob, {}},
          separator,
          {"Set &Active", cmdSetActiveProfile, {}},
          {"D&etach", cmdDetach, {}},
          {"D&ismiss", cmdDismiss, {}},
          separator,
          {"PER&T Chart", cmdJobPERT, {}},
          {"&Open multiview", cmdOpenSolution, {}},
          {"&Confirm", cmdConfirmSolution, {}},
          {"&Make Project", cmdMakeProject, {}},
          separator,
          {"Add &Goal...", cmdAddGoal, {}},
          {"Add &Inner Constraint...", cmdAddInnerConstraint, {}},
          {"Add &Parameter...", cmdAddParameter, {}},
          {"Add &Slot...", cmdAddSlot, {}},
          separator,
          {"&Delete", cmdDelete, {}},
          {"&Compile", cmdCompile, {}},
          {"&Value", cmdValue, {}},
          {"&Intake...", cmdIntake, {}},
          {"&Job Properties", cmdJobProperties, {}},
          {"&Consumer Properties", cmdConsumerProperties, {}},
          {"&Resource Properties", cmdResourceProperties, {}},
          {"De&scription", cmdDescription, {}},
          {"&Properties\tAlt+Enter", cmdProperties, {}}}},
        {"Op&tions", 0, {{"Set Default Data &Provider...", cmdDefaultProvider, {}}}},
        {"&Window",
         0,
         {{"&Cascade", desktop::WindowCascade, {}},
          {"&Tile", desktop::WindowTile, {}},
          {"&Arrange Icons", desktop::WindowArrange, {}},
          {"C&lose All", cmdCloseAll, {}},
          separator,
          {"Windows", desktop::WindowFirst, {}}}},
        {"&Help", 0, {{"&Help Topics", cmdHelpTopics, {}}, {"&About QXUI...", desktop::AppAbout, {}}}}};
    return menu;
}

// What most objects end with.
static Entries withEnd(Entries entries, bool deletable = true) {
    // The separator goes in only when something stands above it, so a menu never opens with one.
    // One entry gives five in all: the entry, the separator, Delete, Description and Properties.
    // An empty list gives just the last three.
    if (!entries.empty()) entries.push_back(separator);
    // With deletable false the Delete entry is left out, but the separator above still depends
    // only on whether the caller gave entries.
    if (deletable) entries.push_back({"&Delete", cmdDelete, {}});
    entries.push_back({"De&scription", cmdDescription, {}});
    entries.push_back({"&Properties", cmdProperties, {}});
    return entries;
}

// A menu of one command, without the common ending of withEnd. It suits kinds that offer a single
// action.
static Entries addOnly(const char* text, int command) { return {{text, command, {}}}; }

// Much the same choices as the Project menu of the bar, gathered for a popup. Most ids here end in
// Selected, so whoever handles them can tell a command from the popup from one given through the
// bar.
static Entries projectMenu() {
    // Set Active and Detach use the same ids as the bar does, so a change to either command shows
    // in both menus.
    return {{"Set &Active", cmdSetActive, {}},
            {"De&tach", cmdDetachProject, {}},
            separator,
            {"&Multiview", cmdMultiviewSelected, {}},
            {"PE&RT Chart", cmdPERTSelected, {}},
            separator,
            {"A&dd",
             0,
             {{"&Job...", cmdAddJobSelected, {}},
              {"&Resource...", cmdAddResourceSelected, {}},
              {"&Discrete Resource...", cmdAddDiscreteSelected, {}},
              {"Con&sumable Resource...", cmdAddQuantitySelected, {}},
              {"Resource &Pool...", cmdAddPoolSelected, {}},
              {"&Constraint...", cmdAddConstraintSelected, {}},
              {"Pro&file...", cmdAddProfileSelected, {}},
              {"C&lass", 0,
               classesOf(cmdAddJobClassSelected, cmdAddResourceClassSelected, cmdAddDiscreteClassSelected,
                         cmdAddQuantityClassSelected, cmdAddConstraintClassSelected)},
              {"&Variable...", cmdAddVariableSelected, {}}}},
            {"Append Anot&her Project...", cmdAppendProjectSelected, {}},
            separator,
            {"Refi&ne", cmdRefineSelected, {}},
            {"Su&bdefinite Solutions", cmdSubdefiniteSolutionsSelected, {}},
            {"&Exact Solutions", cmdExactSolutionsSelected, {}},
            {"S&top Solutions Search", cmdStopSearchSelected, {}},
            {"Destroy All &Solutions", cmdDestroySolutionsSelected, {}},
            separator,
            {"Values &Format...", cmdValuesFormatSelected, {}},
            {"Cal&endar Usage...", cmdCalendarUsageSelected, {}},
            {"De&scription", cmdProjectDescriptionSelected, {}},
            {"&Properties", cmdProjectPropertiesSelected, {}}};
}

// Returns a list by value, which the caller may change without touching later popups. An empty
// list means that the kind has no popup. The flag isConsumption matters only to the group of kinds
// that starts at 37; the other cases ignore it.
Entries popupMenu(int kind, bool isConsumption) {
    // The labels are bare numbers that must agree with the values of ItemKind. If a kind is
    // renumbered, the compiler says nothing and the item gets another kind's menu or none.
    switch (kind) {
    case 1:
        return projectMenu();
    case 2:
        return addOnly("&Job...", cmdAddJobSelected);
    case 3:
        return addOnly("&Resource...", cmdAddResourceSelected);
    case 4:
        return addOnly("&Constraint...", cmdAddConstraintSelected);
    case 6:
        return addOnly("Resource &Pool...", cmdAddPoolSelected);
    case 7:
        return addOnly("&Variable...", cmdAddVariableSelected);
    // The same five entries as the Class submenu of projectMenu, here at the top level and with
    // the same ids.
    case 8:
        return classesOf(cmdAddJobClassSelected, cmdAddResourceClassSelected, cmdAddDiscreteClassSelected,
                         cmdAddQuantityClassSelected, cmdAddConstraintClassSelected);
    // Eight commands, then the common ending: with the separator, Delete, Description and
    // Properties the menu has twelve entries.
    case 9:
        return withEnd({{"&Manage Nested Jobs Set", cmdManageNestedJobs, {}},
                        {"Assign &Resource...", cmdAssignResource, {}},
                        {"Assi&gn Discrete Resource...", cmdAssignDiscrete, {}},
                        {"&Consume Resource...", cmdConsumeResource, {}},
                        {"Add &Inner Constraint...", cmdAddInnerConstraint, {}},
                        {"Append Pro&ject...", cmdAppendProjectIntoJob, {}},
                        {"D&etach", cmdDetach, {}},
                        {"PER&T Chart", cmdJobPERT, {}}});
    case 10:
        return withEnd({{"&Compile", cmdCompile, {}}});
    // No commands of its own, so withEnd adds no separator and the menu is Delete, Description and
    // Properties.
    case 11:
        return withEnd({});
    case 12:
        return withEnd({{"&Involve...", cmdInvolve, {}},
                        {"&Consume Resource...", cmdConsumeResource, {}},
                        {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    case 13:
        return withEnd({{"&Value", cmdValue, {}}});
    // Five kinds share this menu, so an entry added here appears for all of them.
    case 14:
    case 23:
    case 25:
    case 45:
    case 66:
        return withEnd({{"Add &Slot...", cmdAddSlot, {}}, {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    case 15:
        return withEnd({});
    case 16:
        return addOnly("Constant", 1); // nobody runs it, so it is grey
    case 19:
        return addOnly("&Manage Nested Jobs Set", cmdManageNestedJobs);
    // Only the commands that add a usage. withEnd is not called, so there is no Delete,
    // Description or Properties here.
    case 20:
        return {{"Assign &Resource...", cmdAssignResource, {}},
                {"Assi&gn Discrete Resource...", cmdAssignDiscrete, {}},
                {"&Consume Resource...", cmdConsumeResource, {}}};
    case 21:
        return addOnly("Add &Inner Constraint...", cmdAddInnerConstraint);
    case 22:
        return addOnly("&Job Class...", cmdAddJobClassSelected);
    case 24:
        return addOnly("&Resource Class...", cmdAddResourceClassSelected);
    case 26:
        return addOnly("Add &Slot...", cmdAddSlot);
    // Written out in full because withEnd would add Properties, which this menu doesn't have.
    // Delete and Description use the same ids as there.
    case 27:
        return {{"&Open multiview", cmdOpenSolution, {}},
                {"PER&T Chart", cmdJobPERT, {}},
                separator,
                {"&Confirm", cmdConfirmSolution, {}},
                {"&Make Project", cmdMakeProject, {}},
                separator,
                {"&Delete", cmdDelete, {}},
                {"De&scription", cmdDescription, {}}};
    // The group of search commands from projectMenu without Refine, under the same ids.
    case 31:
        return {{"Su&bdefinite Solutions", cmdSubdefiniteSolutionsSelected, {}},
                {"&Exact Solutions", cmdExactSolutionsSelected, {}},
                {"S&top Solutions Search", cmdStopSearchSelected, {}},
                {"Destroy All &Solutions", cmdDestroySolutionsSelected, {}}};
    // Passing false drops Delete but keeps the separator, so the menu is PERT Chart, separator,
    // Description, Properties.
    case 32:
        return withEnd({{"PER&T Chart", cmdJobPERT, {}}}, false);
    // No commands and no Delete leave only Description and Properties, with no separator.
    case 33:
    case 35:
    case 44:
    case 64:
        return withEnd({}, false);
    case 34:
        return withEnd({{"&Value", cmdValue, {}}}, false);
    case 36:
        return addOnly("&Exclude", cmdExclude);
    // The braces around this case are needed: without them the later labels would jump past the
    // initialised constant, which C++ doesn't allow.
    case 37:
    case 38:
    case 39:
    case 40:
    case 47:
    case 54:
    case 55:
    case 67:
    case 70: {
        // Kinds 47 and 70 count as consumptions whatever the flag says; for the others the flag
        // decides. Kind 37 with the flag false shows Job Properties, kind 37 with it true shows
        // Consumer Properties, and kind 47 with it false also shows Consumer Properties.
        const bool consumes = isConsumption || kind == 47 || kind == 70;
        return {{"&Dismiss", cmdDismiss, {}},
                separator,
                consumes ? MenuEntry{"&Consumer Properties", cmdConsumerProperties, {}}
                         : MenuEntry{"&Job Properties", cmdJobProperties, {}},
                {"&Resource Properties", cmdResourceProperties, {}},
                {"De&scription", cmdDescription, {}},
                {"&Properties", cmdProperties, {}}};
    }
    case 42:
        return addOnly("&Consumable Resource...", cmdAddQuantitySelected);
    // Like the menu of kind 12, but with Intake in place of Consume Resource.
    case 43:
        return withEnd({{"&Involve...", cmdInvolve, {}},
                        {"&Intake...", cmdIntake, {}},
                        {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    case 46:
        return addOnly("&Consumable Resource Class...", cmdAddQuantityClassSelected);
    // Both kinds get the same menu, so Set Active is offered for either of them.
    case 51:
    case 53:
        return withEnd({{"Set &Active", cmdSetActiveProfile, {}}, {"Add &Goal...", cmdAddGoal, {}}});
    case 52:
        return addOnly("Pro&file...", cmdAddProfileSelected);
    case 56:
        return addOnly("C&onstraint Class...", cmdAddConstraintClassSelected);
    case 57:
        return withEnd(
            {{"Add &Parameter...", cmdAddParameter, {}}, {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    // Gives the same menu as kind 13; a change to one doesn't reach the other.
    case 58:
        return withEnd({{"&Value", cmdValue, {}}});
    case 59:
        return addOnly("Add &Parameter...", cmdAddParameter);
    // The entries repeat those of kind 12, so the two have to be edited together if they are to
    // stay alike.
    case 63:
        return withEnd({{"&Involve...", cmdInvolve, {}},
                        {"&Consume Resource...", cmdConsumeResource, {}},
                        {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    case 65:
        return addOnly("&Discrete Resource...", cmdAddDiscreteSelected);
    case 69:
        return addOnly("&Discrete Resource Class...", cmdAddDiscreteClassSelected);
    case 73:
        return addOnly("&Involve...", cmdInvolve);
    // Kinds without a label, such as 5 or 17, end here and get no popup. A new kind does too until
    // it is given a case.
    default:
        return {};
    }
}

// Some commands here, such as cmdEditName on F2 and the cmdFocus ones on Alt+0 to Alt+5, stand in
// none of the menus above, so dropping their line takes away the access this file gives to them.
const std::vector<desktop::Accelerator>& programKeys() {
    // Turns a key written as text into a QKeySequence. Only the first call uses it, while the
    // table below is being filled.
    const auto key = [](const char* text) { return QKeySequence(QString::fromLatin1(text)); };
    // One command may stand under several keys. cmdProperties has two because Qt treats Return on
    // the main keyboard and Enter on the number pad as different keys, so either line alone would
    // leave the other key dead.
    static const std::vector<desktop::Accelerator> keys = {
        {key("Alt+0"), cmdFocusWorkspace},
        {key("Alt+1"), cmdFocusJobsTable},
        {key("Alt+2"), cmdFocusGanttChart},
        {key("Alt+3"), cmdFocusResourceTable},
        {key("Alt+4"), cmdFocusResourceChart},
        {key("Alt+5"), cmdFocusDiagram},
        {key("Ctrl+N"), desktop::FileNew},
        {key("Ctrl+O"), desktop::FileOpen},
        {key("Ctrl+P"), desktop::FilePrint},
        {key("Ctrl+S"), desktop::FileSave},
        {key("Ctrl+Shift+N"), cmdTrace},
        {key("Ctrl+Shift+T"), cmdDumpModel},
        {key("Alt+Backspace"), desktop::EditUndo},
        {key("F2"), cmdEditName},
        {key("F6"), desktop::NextPane},
        {key("Shift+F6"), desktop::PreviousPane},
        {key("Alt+Return"), cmdProperties},
        {key("Alt+Enter"), cmdProperties},
    };
    return keys;
}
