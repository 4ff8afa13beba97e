/*
 * Builds the menu bar, the popup menus and the table of keys as plain data: nested lists of
 * entries, each with a label, a command number and a list of children. An entry with children has
 * command 0, and one with a command has no children. No command is carried out here; the lists
 * only name the numbers. The menu bar and the keys are built once, at the first call, and handed
 * out by reference, while a popup is built anew for each call. objectMenu turns an object type
 * into a kind of tree item and asks popupMenu, so both give the same menu for the same thing; only
 * usages get a list of their own.
 */
#include "scheduler/ui/common/menus.h"

#include "desktop/commands.h"
#include "scheduler/ui/common/commands.h"

using desktop::MenuEntry;
using Entries = std::vector<MenuEntry>;

// An entry with no label, command or children stands for a dividing line. Each list takes a copy
// of it. mainMenu and the popups read it when they are called, so they must not be called while
// another file's statics are being set up, when this object may not be constructed yet.
static const MenuEntry separator{};

// The submenu is the same in three places and only the commands differ: mainMenu passes the plain
// ones, projectMenu and popupMenu the Selected ones. All five parameters are int, so two arguments
// in the wrong order still compile and put a command under the wrong label. The constraint entry
// is marked at its second letter because the consumable one already has the C.
static Entries classesOf(int job, int resource, int discrete, int quantity, int constraint) {
    return {{"&Job Class...", job, {}},
            {"&Resource Class...", resource, {}},
            {"&Discrete Resource Class...", discrete, {}},
            {"&Consumable Resource Class...", quantity, {}},
            {"C&onstraint Class...", constraint, {}}};
}

// In a label, & stands before the letter that picks the entry from the keyboard, and the text
// after \t is the key shown beside it. That text binds nothing by itself: keys are bound by tables
// such as programKeys, so a changed key has to be changed in both places. Within one list each
// letter is best used once.
const Entries& mainMenu() {
    // Built at the first call and kept to the end of the program. The lists are copied from the
    // initialiser, so an entry can't be shared between two menus; a command that should appear in
    // two places is written twice.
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
    // The caller gets a reference to the one const table, so it can hold on to it but can't grey
    // out or tick an entry through it.
    return menu;
}

// What most objects end with.
static Entries withEnd(Entries entries, bool deletable = true) {
    // The line is added only when something stands above it, so that a menu never starts with one.
    // For ikGoal the list comes in empty and leaves as Delete, Description, Properties; for
    // ikConstraint it becomes Compile, a line, then those three.
    if (!entries.empty()) entries.push_back(separator);
    // Passing false leaves this out and changes nothing else. The things inside a solution use
    // that: ikSolutionVariable gets Value, a line, Description and Properties.
    if (deletable) entries.push_back({"&Delete", cmdDelete, {}});
    entries.push_back({"De&scription", cmdDescription, {}});
    entries.push_back({"&Properties", cmdProperties, {}});
    // The parameter was taken by value, so the entries were added to this function's own list,
    // which is moved out to the caller.
    return entries;
}

// A menu of one entry, without the common ending. In spite of the name it also serves commands
// that add nothing, such as Exclude for a pool member.
static Entries addOnly(const char* text, int command) { return {{text, command, {}}}; }

// Mirrors the Project menu of the menu bar, with Detach, Multiview and PERT Chart added. Apart
// from Set Active and Detach, which use the same commands as the menu bar, its entries carry the
// Selected variant of each command. The two lists are separate, so an entry added to one has to be
// added to the other by hand, with the matching variant.
static Entries projectMenu() {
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

// Chooses the list by kind. Folders get the commands that fill them, mostly through addOnly;
// single objects get their own commands followed by the ending of withEnd. The result is a new
// list that the caller owns and may change.
Entries popupMenu(ItemKind kind) {
    switch (kind) {
    case ikProject:
        return projectMenu();
    case ikJobs:
        return addOnly("&Job...", cmdAddJobSelected);
    case ikResources:
        return addOnly("&Resource...", cmdAddResourceSelected);
    case ikConstraints:
        return addOnly("&Constraint...", cmdAddConstraintSelected);
    case ikPools:
        return addOnly("Resource &Pool...", cmdAddPoolSelected);
    case ikVariables:
        return addOnly("&Variable...", cmdAddVariableSelected);
    // Kinds without a case come here, for example ikWorkspace, ikNone and the argument kinds.
    // Because of this branch a compiler won't warn about a new kind that was forgotten above; it
    // just has no popup.
    case ikClasses:
        return classesOf(cmdAddJobClassSelected, cmdAddResourceClassSelected, cmdAddDiscreteClassSelected,
                         cmdAddQuantityClassSelected, cmdAddConstraintClassSelected);
    // Shares its commands with the Operations menu, so a handler can't tell from the number which
    // of the two menus was used. The list has eight entries here and twelve after withEnd: a line
    // and the three common ones follow.
    case ikJob:
        return withEnd({{"&Manage Nested Jobs Set", cmdManageNestedJobs, {}},
                        {"Assign &Resource...", cmdAssignResource, {}},
                        {"Assi&gn Discrete Resource...", cmdAssignDiscrete, {}},
                        {"&Consume Resource...", cmdConsumeResource, {}},
                        {"Add &Inner Constraint...", cmdAddInnerConstraint, {}},
                        {"Append Pro&ject...", cmdAppendProjectIntoJob, {}},
                        {"D&etach", cmdDetach, {}},
                        {"PER&T Chart", cmdJobPERT, {}}});
    case ikConstraint:
        return withEnd({{"&Compile", cmdCompile, {}}});
    case ikGoal:
        return withEnd({});
    case ikResource:
        return withEnd({{"&Involve...", cmdInvolve, {}},
                        {"&Consume Resource...", cmdConsumeResource, {}},
                        {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    case ikVariable:
        return withEnd({{"&Value", cmdValue, {}}});
    // These four kinds of class take slots. A constraint class is kept apart below because it
    // takes parameters instead.
    case ikJobClass:
    case ikResourceClass:
    case ikQuantityClass:
    case ikDiscreteClass:
        return withEnd({{"Add &Slot...", cmdAddSlot, {}}, {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    case ikPool:
        return withEnd({});
    case ikNestedJobs:
        return addOnly("&Manage Nested Jobs Set", cmdManageNestedJobs);
    // Repeats the three assigning and consuming entries of ikJob, but without the common ending,
    // since withEnd would offer Delete and Properties for the folder itself.
    case ikUsages:
        return {{"Assign &Resource...", cmdAssignResource, {}},
                {"Assi&gn Discrete Resource...", cmdAssignDiscrete, {}},
                {"&Consume Resource...", cmdConsumeResource, {}}};
    case ikInnerConstraints:
        return addOnly("Add &Inner Constraint...", cmdAddInnerConstraint);
    case ikJobClasses:
        return addOnly("&Job Class...", cmdAddJobClassSelected);
    case ikResourceClasses:
        return addOnly("&Resource Class...", cmdAddResourceClassSelected);
    case ikSlots:
        return addOnly("Add &Slot...", cmdAddSlot);
    // Written out rather than passed to withEnd, because that would add Properties, which a
    // solution doesn't offer here. cmdJobPERT is also used for jobs and for jobs in a solution, so
    // the number alone doesn't say what the chart is wanted for.
    case ikSolution:
        return {{"&Open multiview", cmdOpenSolution, {}},
                {"PER&T Chart", cmdJobPERT, {}},
                separator,
                {"&Confirm", cmdConfirmSolution, {}},
                {"&Make Project", cmdMakeProject, {}},
                separator,
                {"&Delete", cmdDelete, {}},
                {"De&scription", cmdDescription, {}}};
    // The same four commands as in projectMenu, under the same labels; a change to one list
    // belongs in the other too.
    case ikSolutions:
        return {{"Su&bdefinite Solutions", cmdSubdefiniteSolutionsSelected, {}},
                {"&Exact Solutions", cmdExactSolutionsSelected, {}},
                {"S&top Solutions Search", cmdStopSearchSelected, {}},
                {"Destroy All &Solutions", cmdDestroySolutionsSelected, {}}};
    case ikSolutionJob:
        return withEnd({{"PER&T Chart", cmdJobPERT, {}}}, false);
    // An empty list and no Delete leave just Description and Properties, with no line above them.
    case ikSolutionResource:
    case ikSolutionMainJob:
    case ikSolutionQuantity:
    case ikSolutionDiscrete:
        return withEnd({}, false);
    case ikSolutionVariable:
        return withEnd({{"&Value", cmdValue, {}}}, false);
    case ikPoolMember:
        return addOnly("&Exclude", cmdExclude);
    case ikQuantities:
        return addOnly("&Consumable Resource...", cmdAddQuantitySelected);
    // Differs from ikResource and ikDiscrete in its second entry: they have Consume Resource,
    // while this has Intake.
    case ikQuantity:
        return withEnd({{"&Involve...", cmdInvolve, {}},
                        {"&Intake...", cmdIntake, {}},
                        {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    case ikQuantityClasses:
        return addOnly("&Consumable Resource Class...", cmdAddQuantityClassSelected);
    // Both kinds share one menu, so Set Active is offered for ikActiveProfile as well. The command
    // is cmdSetActiveProfile, not the cmdSetActive that stands under the same label in the project
    // menus.
    case ikProfile:
    case ikActiveProfile:
        return withEnd({{"Set &Active", cmdSetActiveProfile, {}}, {"Add &Goal...", cmdAddGoal, {}}});
    case ikProfiles:
        return addOnly("Pro&file...", cmdAddProfileSelected);
    case ikConstraintClasses:
        return addOnly("C&onstraint Class...", cmdAddConstraintClassSelected);
    case ikConstraintClass:
        return withEnd(
            {{"Add &Parameter...", cmdAddParameter, {}}, {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    case ikParameter:
        return withEnd({{"&Value", cmdValue, {}}});
    case ikParameters:
        return addOnly("Add &Parameter...", cmdAddParameter);
    case ikDiscrete:
        return withEnd({{"&Involve...", cmdInvolve, {}},
                        {"&Consume Resource...", cmdConsumeResource, {}},
                        {"Add &Inner Constraint...", cmdAddInnerConstraint, {}}});
    case ikDiscretes:
        return addOnly("&Discrete Resource...", cmdAddDiscreteSelected);
    case ikDiscreteClasses:
        return addOnly("&Discrete Resource Class...", cmdAddDiscreteClassSelected);
    case ikAssignments:
        return addOnly("&Involve...", cmdInvolve);
    default:
        return {};
    }
}

// The menu of a usage, which joins two objects: the properties of either side can be opened, and
// then those of the usage itself. Only the entry for the using side varies, so the caller passes
// it in; it is copied into the list, which makes a temporary argument fine.
static Entries usageMenu(const MenuEntry& userProperties) {
    return {{"&Dismiss", cmdDismiss, {}},
            separator,
            userProperties,
            {"&Resource Properties", cmdResourceProperties, {}},
            {"De&scription", cmdDescription, {}},
            {"&Properties", cmdProperties, {}}};
}

// The first five types are translated to the tree's kind, so a change to popupMenu shows up here
// without further work: otDiscrete gives exactly what ikDiscrete gives. Types not listed get an
// empty list.
Entries objectMenu(TQXObjectType type) {
    switch (type) {
    case otJob:
        return popupMenu(ikJob);
    case otResource:
        return popupMenu(ikResource);
    case otResourcePool:
        return popupMenu(ikPool);
    case otQuantity:
        return popupMenu(ikQuantity);
    case otDiscrete:
        return popupMenu(ikDiscrete);
    case otResourceUsage:
    case otDiscreteUsage:
        return usageMenu({"&Job Properties", cmdJobProperties, {}});
    // Consume Resource is offered for resources and discrete resources as well as jobs, which fits
    // the wider label and separate command here.
    case otQuantityUsage:
        return usageMenu({"&Consumer Properties", cmdConsumerProperties, {}});
    default:
        return {};
    }
}

// The keys for the focus, trace, model dump, name editing and pane commands belong to commands
// that stand in none of the menus above, so removing a line can leave a command with no way to
// reach it from here.
const std::vector<desktop::Accelerator>& programKeys() {
    // Lets the table below be written with key names as text. It is used only while the table is
    // first filled.
    const auto key = [](const char* text) { return QKeySequence(QString::fromLatin1(text)); };
    // Qt tells the main Return key from the Enter key of the number pad, so cmdProperties needs
    // both Alt+Return and Alt+Enter.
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
