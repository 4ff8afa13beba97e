/*
 * Makes the icons, fonts and selection colour of the user interface from short SVG fragments kept
 * in the code. An object's image is put together from two parts: a Thing, which gives shape and
 * colour, and a Role, which adds a frame, folder or mark around it. images() pairs the two for
 * each image number, drawingOf joins them into one fragment and iconOf hands that to StrokeIcon.
 * Object images are all made at the first request, those for commands one by one as they are asked
 * for, and both are then kept.
 */
#include "scheduler/ui/common/objectImages.h"

#include "desktop/commands.h"
#include "desktop/icons.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/itemKinds.h"

#include <QApplication>
#include <QFontDatabase>

#include <array>
#include <map>

namespace {

// One drawing and one colour for each kind of thing.
struct Thing {
    // An SVG fragment without its outer element, drawn in a square of 18 units with its centre at
    // 9,9; drawingOf counts on that size when it shrinks and moves the shape. The word accent is
    // no SVG colour, so the fragment relies on StrokeIcon to make sense of it. The pointer owns
    // nothing and has to point to text that lasts, such as a literal.
    const char* drawing;
    // Written as #rrggbb, which iconOf has QColor parse.
    const char* colour;
};

const Thing workspace{R"(<rect x="2.5" y="3.5" width="13" height="11" rx="1"/><path d="M2.5 7h13M7 7v7.5"/>)",
                      "#5b7fa6"};
const Thing project{R"(<path d="M4 2.5h7l3 3v10H4z" fill="accent"/><path d="M6.5 8h5M6.5 11h5"/>)", "#f2c14e"};
const Thing job{R"(<rect x="2" y="6" width="14" height="6" rx="1.5" fill="accent"/>)", "#5aa0e6"};
const Thing mainJob{R"(<rect x="2" y="4" width="14" height="4" rx="1" fill="accent"/><path d="M4 8v6M14 8v6"/>)",
                    "#5aa0e6"};
const Thing resource{
    R"(<circle cx="9" cy="5.5" r="3" fill="accent"/><path d="M3.5 15.5c0-4 2.5-5.5 5.5-5.5s5.5 1.5 5.5 5.5z" fill="accent"/>)",
    "#6cc07a"};
const Thing pool{
    R"(<circle cx="6" cy="6" r="2.3" fill="accent"/><circle cx="12" cy="6" r="2.3" fill="accent"/><path d="M2 14.5c0-3 1.8-4.5 4-4.5s3 1 3 1 .8-1 3-1 4 1.5 4 4.500z" fill="accent"/>)",
    "#8fb94b"};
const Thing quantity{
    R"(<path d="M3.5 5v8c0 1.4 2.5 2.5 5.5 2.500s5.5-1.1 5.5-2.500V5" fill="accent"/><ellipse cx="9" cy="5" rx="5.5" ry="2.3" fill="accent"/>)",
    "#e8964a"};
const Thing discrete{
    R"(<rect x="2.5" y="9" width="3.5" height="6.5" fill="accent"/><rect x="7.2" y="5.5" width="3.5" height="10" fill="accent"/><rect x="12" y="2.5" width="3.5" height="13" fill="accent"/>)",
    "#3fb8af"};
const Thing constraint{R"(<path d="M13.5 3L5 7.500l8.5 4.500M5 15h8.5" stroke="accent" stroke-width="1.8"/>)",
                       "#d9534f"};
const Thing goal{R"(<circle cx="9" cy="9" r="6.5"/><circle cx="9" cy="9" r="2.8" fill="accent"/>)", "#d9534f"};
// The variable, constant, parameter and slot share one colour, as do job and main job, or
// constraint and goal. Within such a group only the shape tells them apart, so it has to stay
// clear at small scales too.
const Thing variable{
    R"(<path d="M4.5 4.500c4.5 0 4.5 9 9 9M13.5 4.500c-4.5 0-4.5 9-9 9" stroke="accent" stroke-width="1.7"/>)",
    "#9b6dd0"};
const Thing constant{R"(<path d="M4 7h10M4 11h10" stroke="accent" stroke-width="1.7"/>)", "#9b6dd0"};
const Thing parameter{
    R"(<path d="M6 3c-3 3-3 9 0 12M12 3c3 3 3 9 0 12"/><circle cx="9" cy="9" r="1.8" fill="accent"/>)", "#9b6dd0"};
const Thing solution{R"(<circle cx="9" cy="9" r="6.5" fill="accent"/><path d="M5.8 9.200l2.3 2.4 4.2-4.8"/>)",
                     "#f2c14e"};
const Thing profile{
    R"(<path d="M3 5h12M3 9h12M3 13h12"/><circle cx="6" cy="5" r="1.7" fill="accent"/><circle cx="12" cy="9" r="1.7" fill="accent"/><circle cx="8" cy="13" r="1.7" fill="accent"/>)",
    "#5b7fa6"};
const Thing slot{R"(<rect x="3" y="5.5" width="12" height="7"/><path d="M6 9h6" stroke="accent" stroke-width="1.7"/>)",
                 "#9b6dd0"};
const Thing provider{
    R"(<path d="M3.5 4.500v9c0 1.4 2.5 2.5 5.5 2.500s5.5-1.1 5.5-2.500v-9"/><path d="M3.5 9c0 1.4 2.5 2.5 5.5 2.500s5.5-1.1 5.5-2.5"/><ellipse cx="9" cy="4.5" rx="5.5" ry="2.3" fill="accent"/>)",
    "#5b7fa6"};
// The default of Image, and so what an image number shows when images() gives it nothing else.
const Thing nothing{R"(<circle cx="9" cy="9" r="6"/><path d="M5 13l8-8"/>)", "#888888"};

// What a thing is here differs in form: a folder of them, a class, one in a solution, an argument, a usage.
enum class Role { Itself, Folder, Class, ClassFolder, InSolution, Argument, Usage, ExclusiveUsage, Consumes, Chosen };

// Wraps the shape in a group with an SVG transform. Such a list works from right to left on the
// shape: it is scaled first and then moved, so the offsets in translate are in units of the full
// square. Line widths shrink along with the shape.
QByteArray inside(const Thing& thing, const char* place) {
    return QByteArray("<g transform=\"") + place + "\">" + thing.drawing + "</g>";
}

// What comes later in the text is painted over what came before, so folders and frames go before
// the shape and the small marks after it.
QByteArray drawingOf(const Thing& thing, Role role) {
    static const char folder[] = R"(<path d="M1.5 15V3.500h5l1.5 2h8.500V15z"/>)";
    // The first leaves the shape at the top left: 18 units become about 14, which frees the lower
    // right corner for a mark. The second centres it on the body of the folder: 9 * .48 is 4.32,
    // so the centre moves to 9.12,10.32, while the body, from 5.5 to 15, has its middle at 10.25.
    static const char upperLeft[] = "scale(.78)", middle[] = "translate(4.8 6) scale(.48)";
    switch (role) {
    case Role::Itself:
        return thing.drawing;
    case Role::Folder:
        return folder + inside(thing, middle);
    // A square frame with the shape at .6 inside it. The centre stays in place: 9 * .6 + 3.6 = 9.
    case Role::Class:
        return R"(<rect x="1.5" y="1.5" width="15" height="15" rx="2"/>)" +
               inside(thing, "translate(3.6 3.6) scale(.6)");
    case Role::ClassFolder:
        // The explicit QByteArray is needed because two character arrays can't be joined with +.
        return folder + QByteArray(R"(<rect x="4.5" y="6.5" width="9" height="7.5" rx="1"/>)") +
               inside(thing, "translate(5.9 7.2) scale(.34)");
    case Role::InSolution:
        return inside(thing, upperLeft) + R"(<path d="M10.5 14l2 2 4-4.5" stroke-width="1.8"/>)";
    // The shape moves up and to the right, and an arrow at the lower left points into it.
    case Role::Argument:
        return inside(thing, "translate(4.5 2) scale(.75)") + R"(<path d="M1 16h6M4.5 13.500L7 16l-2.5 2"/>)";
    // A hollow dot marks a usage; the filled one of the next case marks an exclusive usage.
    case Role::Usage:
        return inside(thing, upperLeft) + R"(<circle cx="14" cy="14" r="2.5"/>)";
    case Role::ExclusiveUsage:
        return inside(thing, upperLeft) + R"(<circle cx="14" cy="14" r="2.5" fill="accent"/>)";
    case Role::Consumes:
        return inside(thing, upperLeft) + R"(<path d="M14 11v5M11.8 14l2.2 2.3 2.2-2.3"/>)";
    case Role::Chosen:
        return QByteArray(R"(<rect x="1" y="1" width="16" height="16" rx="2" stroke-width="2"/>)") +
               inside(thing, "translate(1.8 1.8) scale(.8)");
    }
    // Every Role has a case, so this is reached only by a value outside the enum. There is no
    // default on purpose of the switch alone: a compiler can then warn when a new role has no
    // case.
    return {};
}

// The defaults let images() name just a thing when the role is Itself, and make an entry that is
// never set a valid one.
struct Image {
    const Thing* thing = &nothing;
    Role role = Role::Itself;
};

// The index is the image number, which for objects is their ItemKind. The array doesn't check it,
// so each kind used here must be below objectImageCount. Numbers not assigned keep the picture of
// nothing. Four entries, 5, 14, 16 and 41, are set by bare number, so they don't follow if the
// kinds are renumbered.
std::array<Image, objectImageCount> images() {
    std::array<Image, objectImageCount> all;
    all[ikWorkspace] = {&workspace};
    all[ikProject] = {&project};
    // Kinds joined in one assignment look alike: the folder of jobs is the same in a project, in a
    // solution and under a job.
    all[ikJobs] = all[ikSolutionJobs] = all[ikNestedJobs] = {&job, Role::Folder};
    all[ikResources] = all[ikSolutionResources] = all[ikUsages] = {&resource, Role::Folder};
    all[ikConstraints] = all[ikInnerConstraints] = {&constraint, Role::Folder};
    all[5] = {&goal, Role::Folder};
    all[ikPools] = {&pool, Role::Folder};
    all[ikVariables] = all[ikSolutionVariables] = {&variable, Role::Folder};
    all[ikClasses] = {&slot, Role::Folder};
    all[ikJob] = {&job};
    all[ikConstraint] = {&constraint};
    all[ikGoal] = {&goal};
    all[ikResource] = {&resource};
    all[ikVariable] = {&variable};
    all[14] = {&slot, Role::Class};
    all[ikPool] = {&pool};
    all[16] = {&constant};
    all[ikJobArg] = {&job, Role::Argument};
    all[ikMainJobArg] = {&mainJob, Role::Argument};
    all[ikJobClasses] = {&job, Role::ClassFolder};
    all[ikJobClass] = {&job, Role::Class};
    all[ikResourceClasses] = {&resource, Role::ClassFolder};
    all[ikResourceClass] = {&resource, Role::Class};
    all[ikSlots] = {&slot, Role::Folder};
    all[ikSolution] = {&solution};
    all[ikSolutions] = {&solution, Role::Folder};
    all[ikSolutionJob] = {&job, Role::InSolution};
    all[ikSolutionResource] = {&resource, Role::InSolution};
    all[ikSolutionVariable] = {&variable, Role::InSolution};
    all[ikSolutionMainJob] = {&mainJob, Role::InSolution};
    // A pool member is drawn as a resource in use, exactly like ikUsage below.
    all[ikPoolMember] = {&resource, Role::Usage};
    all[ikExclusivePoolUsage] = {&pool, Role::ExclusiveUsage};
    all[ikPoolUsage] = {&pool, Role::Usage};
    all[ikExclusiveUsage] = {&resource, Role::ExclusiveUsage};
    all[ikUsage] = {&resource, Role::Usage};
    all[41] = {&resource, Role::Consumes};
    all[ikQuantities] = all[ikSolutionQuantities] = {&quantity, Role::Folder};
    all[ikQuantity] = {&quantity};
    all[ikSolutionQuantity] = {&quantity, Role::InSolution};
    all[ikQuantityClass] = {&quantity, Role::Class};
    all[ikQuantityClasses] = {&quantity, Role::ClassFolder};
    all[ikConsumption] = {&quantity, Role::Consumes};
    all[ikVariableArg] = {&variable, Role::Argument};
    all[ikNone] = {&nothing};
    all[ikProfile] = {&profile};
    all[ikProfiles] = {&profile, Role::Folder};
    all[ikActiveProfile] = {&profile, Role::Chosen};
    // An assignment shows the job, where ikUsage and ikExclusiveUsage show the resource; the dot
    // means the same in both.
    all[ikAssignment] = {&job, Role::Usage};
    all[ikExclusiveAssignment] = {&job, Role::ExclusiveUsage};
    all[ikConstraintClasses] = {&constraint, Role::ClassFolder};
    all[ikConstraintClass] = {&constraint, Role::Class};
    all[ikParameter] = {&parameter};
    all[ikParameters] = {&parameter, Role::Folder};
    all[ikResourceArg] = {&resource, Role::Argument};
    all[ikQuantityArg] = {&quantity, Role::Argument};
    all[ikPoolArg] = {&pool, Role::Argument};
    all[ikDiscrete] = {&discrete};
    all[ikSolutionDiscrete] = {&discrete, Role::InSolution};
    all[ikDiscretes] = all[ikSolutionDiscretes] = {&discrete, Role::Folder};
    all[ikDiscreteClass] = {&discrete, Role::Class};
    // Discrete usage has a single kind here, and it takes the filled dot.
    all[ikDiscreteUsage] = {&discrete, Role::ExclusiveUsage};
    all[ikDiscreteClasses] = {&discrete, Role::ClassFolder};
    all[ikDiscreteConsumes] = {&discrete, Role::Consumes};
    all[ikProvider] = {&provider};
    all[ikAssignments] = {&job, Role::Folder};
    return all;
}

// Joins shape and role, then passes the fragment and its colour on. The role may be left out, as
// commandIcon does, since commands have no folders or marks.
QIcon iconOf(const Thing& thing, Role role = Role::Itself) {
    return desktop::StrokeIcon(drawingOf(thing, role), QColor(QLatin1String(thing.colour)));
}

} // namespace

const QIcon& objectImage(int image) {
    // The lambda runs once, at the first call, and makes the whole set; later calls only look up.
    // The references handed out stay valid until the program ends.
    static const auto icons = [] {
        std::array<QIcon, objectImageCount> made;
        const auto all = images();
        // The pointer can be followed without a test, since an entry that images() left alone
        // still points to nothing, the crossed circle.
        for (std::size_t i = 0; i < made.size(); ++i) made[i] = iconOf(*all[i].thing, all[i].role);
        return made;
    }();
    // The range is tested before the cast, because a negative int would become a huge index. A
    // number out of range, such as -1 or objectImageCount, gives image 0.
    return icons[std::size_t(image >= 0 && image < objectImageCount ? image : 0)];
}

// State 1 is a triangle pointing right, state 2 one pointing down, and state 0 a null icon.
const QIcon& rowStateImage(int state) {
    static const QIcon icons[] = {{},
                                  desktop::StrokeIcon(R"(<path d="M6.5 4.500L11.5 9l-5 4.500z" fill="accent"/>)"),
                                  desktop::StrokeIcon(R"(<path d="M4.5 6.500L9 11.500l4.5-5z" fill="accent"/>)")};
    // Any other state is treated as 0, so the array is never read past its three entries.
    return icons[state == 1 || state == 2 ? state : 0];
}

// The highlight colour made see-through, so that what is painted beneath still shows: 90 of 255 is
// about 35 percent with the focus, and 45 about 18 percent without it.
QColor selectionColour(const QPalette& palette, bool focused) {
    QColor colour = palette.color(QPalette::Highlight);
    colour.setAlpha(focused ? 90 : 45);
    return colour;
}

// Changes a copy of the application's font, not the font itself. It is read at each call, so a
// later change of the application's font is picked up.
QFont labelFont() {
    QFont font = QApplication::font();
    font.setBold(true);
    return font;
}

QFont constraintTextFont() { return QFontDatabase::systemFont(QFontDatabase::FixedFont); }

QIcon commandIcon(int command) {
    static const char run[] = R"(<path d="M5 3.500l9 5.5-9 5.500z" fill="accent"/>)";
    // Keyed by command number; a command listed twice would keep only one drawing. The jobs table
    // and the resource table share a drawing and differ only in colour, which is that of job and
    // resource above.
    static const std::map<int, Thing> drawings = {
        {cmdNewProject,
         {R"(<path d="M4 2.500h6.500L14 6v9.500H4z"/><path d="M9 7.500v5M6.5 10h5" stroke="accent" stroke-width="1.7"/>)",
          "#3f9b58"}},
        {cmdOpenProject,
         {R"(<path d="M2 14.500v-11h5l1.5 2H14v2.5"/><path d="M2 14.500l2.5-6.500h12L14 14.500z" fill="accent"/>)",
          "#f2c14e"}},
        {cmdSave, {R"(<path d="M3 3h10l2 2v10H3z" fill="accent"/><path d="M6 3v4h6V3M6 15v-5h6v5"/>)", "#5aa0e6"}},
        {desktop::EditCut,
         {R"(<circle cx="5" cy="13.5" r="2"/><circle cx="13" cy="13.5" r="2"/><path d="M6 12L12.5 3M12 12L5.5 3"/>)",
          "#888888"}},
        {desktop::EditCopy, {R"(<rect x="3" y="3" width="8" height="10"/><path d="M7 13v2.500h8V6h-4"/>)", "#888888"}},
        {desktop::EditPaste,
         {R"(<path d="M6 3.500H3.500v12h11v-12H12"/><rect x="6" y="2" width="6" height="3" fill="accent"/><path d="M6 9h6M6 12h6"/>)",
          "#888888"}},
        {cmdRefine,
         {R"(<path d="M2 9h4.500M16 9h-4.500M4.5 6.500L7 9l-2.5 2.500M13.5 6.500L11 9l2.5 2.500M9 3v12" stroke="accent" stroke-width="1.5"/>)",
          "#5aa0e6"}},
        {cmdSubdefiniteSolutions,
         {R"(<path d="M5 3.500l9 5.5-9 5.500z" stroke="accent" stroke-width="1.7"/>)", "#3f9b58"}},
        {cmdExactSolutions, {run, "#3f9b58"}},
        {cmdStopSearch, {R"(<rect x="4" y="4" width="10" height="10" rx="1" fill="accent"/>)", "#d9534f"}},
        {cmdCompile, {R"(<path d="M6 4L2 9l4 5M12 4l4 5-4 5M10.5 3l-3 12"/>)", "#888888"}},
        {desktop::FilePrint,
         {R"(<path d="M5 7V2.500h8V7M5 12H2.500V7h13v5H13"/><rect x="5" y="10" width="8" height="5.5" fill="accent"/>)",
          "#cccccc"}},
        {desktop::AppAbout,
         {R"(<circle cx="9" cy="9" r="6.5"/><path d="M9 8v4.500M9 5.500v.2" stroke="accent" stroke-width="1.8"/>)",
          "#5aa0e6"}},
        {cmdContextHelp,
         {R"(<path d="M6 6.500c0-4 6.5-4 6.5 0 0 2.5-3.5 2.5-3.5 5M9 14.500v.2" stroke-width="1.6"/>)", "#888888"}},
        {cmdJobsTable,
         {R"(<rect x="2.5" y="3.5" width="13" height="11"/><path d="M2.5 7h13M2.5 10.800h13M7 3.500v11"/><rect x="2.5" y="3.5" width="4.5" height="11" fill="accent"/>)",
          "#5aa0e6"}},
        {cmdGanttChart,
         {R"(<rect x="2" y="3" width="7" height="3" fill="accent"/><rect x="6" y="7.5" width="6" height="3" fill="accent"/><rect x="10" y="12" width="6" height="3" fill="accent"/>)",
          "#5aa0e6"}},
        {cmdResourceTable,
         {R"(<rect x="2.5" y="3.5" width="13" height="11"/><path d="M2.5 7h13M2.5 10.800h13M7 3.500v11"/><rect x="2.5" y="3.5" width="4.5" height="11" fill="accent"/>)",
          "#6cc07a"}},
        {cmdResourceChart,
         {R"(<rect x="2" y="3" width="5" height="3" fill="accent"/><rect x="9" y="3" width="7" height="3" fill="accent"/><rect x="4" y="7.5" width="9" height="3" fill="accent"/><rect x="2" y="12" width="10" height="3" fill="accent"/>)",
          "#6cc07a"}},
        {cmdDiagram, {R"(<path d="M2.5 2.500v13h13"/><path d="M4 14V9h3V5h4v6h4v3z" fill="accent"/>)", "#3fb8af"}},
    };
    // Unlike the drawings, this map goes on changing after the first call and has no lock, so
    // calls should all come from one thread.
    static std::map<int, QIcon> icons;
    const auto found = drawings.find(command);
    // Returning before the lookup below keeps unknown commands out of the cache. The caller gets a
    // null icon for them.
    if (found == drawings.end()) return {};
    // The lookup inserts a null icon when the command is new, and that null is the sign that the
    // icon still has to be made. The reference lets the next line fill the entry in place.
    QIcon& icon = icons[command];
    if (icon.isNull()) icon = iconOf(found->second);
    return icon;
}
