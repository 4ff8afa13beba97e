/*
 * Builds a project from a parsed MPX file: resources that consume money, jobs with their
 * assignments, orders between jobs, the outline and the times. Tasks, orders and times are first
 * gathered in lists, with all times in minutes of work. Only when everything is known does run
 * choose one unit for the whole plan, fill the slots and create the orders. Tasks point to records
 * inside the file, so these must stay in place until the import ends. Last, run stores the file's
 * form, the unit and the first day as properties of the project.
 */
#include "scheduler/providers/mpx/MPXImport.h"

#include "scheduler/model/TQXAutoUpdate.h"
#include "scheduler/model/TQXUid.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <limits>
#include <set>

namespace {

using ResourceField = MPXFile::ResourceField;
using TaskField = MPXFile::TaskField;

dstring textOf(const std::string& text) { return dstring(text.c_str()); }

void setName(IQXComponent& item, const std::string& text) {
    // Each letter that names can't have becomes one underscore, not one for each of its bytes.
    std::string letters = text;
    // Drops the bytes that continue a letter in UTF-8, so "Büro" with its five bytes becomes four,
    // one for each letter.
    std::erase_if(letters, [](char c) { return (c & 0xC0) == 0x80; });
    item.setName(textOf(letters));
    // When the item's name differs from the text, a property keeps both, the name first, with a
    // line break between them.
    if (!(item.getName() == text.c_str()))
        item.addProperty(MPXImport::nameProperty, TIValue(item.getName() + "\n" + textOf(text), TIValue::ttString));
}

int toInt(double value) {
    // A double beyond the range of int has no defined conversion, so huge values end at 2147483645
    // on either side.
    constexpr double most = std::numeric_limits<int>::max() - 2;
    return int(std::clamp(value, -most, most));
}

// Divisions leave small errors behind, so a value within a millionth of a whole number counts as
// whole.
bool isWhole(double value) { return std::abs(value - std::round(value)) < 1e-6; }

} // namespace

void MPXImport::run() {
    const TQXAutoUpdate update(project);
    // Assignments look resources up, so these come before the tasks. Links may name tasks further
    // down and take a lag from the other's duration, so orders wait until all tasks are read.
    readResources();
    readTasks();
    readOrders();
    readOutline();
    readTimes();
    // A plan in whole days can keep its start. Otherwise times are moved to count from the
    // beginning of work, which may call for a finer unit, so it is sought again below. With a
    // start at 10:00 and work from 8:00, a first task of 240 minutes goes from 0 to 240 before and
    // from 120 to 360 after; in hours it starts at 2, ends at 6 and lasts 4.
    if (findUnit() < notation.minutes("1d")) beginWithWork();

    // Up to here everything is in minutes.
    const double unit = findUnit();
    // Rounding clears the small errors that isWhole lets pass. If not even the finest unit fitted,
    // it rounds real fractions too.
    const auto counted = [unit](double minutes) { return TIValue(toInt(std::round(minutes / unit))); };
    for (const Time& time : times) time.slot->setValue(counted(time.minutes));
    for (const Order& order : orders) addOrder(order, counted(order.lag));
    // Must come after beginWithWork, since the form's header takes over the start that was set
    // there.
    project.addProperty(formProperty) = TIValue(file.getForm().asString().c_str(), TIValue::ttString);
    project.addProperty(exchangeUnitProperty) = TIValue(unit);
    if (file.isDated()) project.addProperty(exchangeStartProperty) = TIValue(int(file.getFirstDay()));
}

// ---- resources

IQXClass& MPXImport::createMoneyClass(const TUid& base, const char* descr) {
    IQXClass& item = *project.createClass(base);
    item.setName("employee");
    item.setDescr(descr);
    // consumeMoney finds this slot as the last one of the class, so no other may be added behind
    // it.
    IQXClassSlot& rate = item.addSlot(vkVolume, vtReal);
    rate.setName(MPXFile::rateSlot);
    rate.setValue(TIValue(0));
    return item;
}

void MPXImport::consumeMoney(IQXStruct& consumer, IQXQuantity& money, const IQXClass& of, const std::string& rate,
                             int parts) {
    IQXSlot& slot = *consumer.getSlots().locate(of.getSlots().getAt(of.getSlots().getCount() - 1)->getID());
    const std::string& symbol = notation.getCurrency();
    const bool hasSymbol = !symbol.empty() && rate.starts_with(symbol);
    // The rate is for a whole one, but a discrete may be counted in parts: 50 an hour with 100
    // parts becomes 0.5 for each, and all parts together still cost 50.
    slot.setValue(TIValue(notation.number(hasSymbol ? rate.substr(symbol.size()) : rate) / parts));
    // Takes the text from the slash on, or nothing without one. A rate by another unit, such as
    // "/d", isn't converted to hours: the number stays and the unit is kept as a property.
    const std::string unit = rate.substr(std::min(rate.find('/'), rate.size()));
    if (unit.size() > 1 && unit != MPXFile::hourly)
        consumer.addProperty(rateUnitProperty, TIValue(textOf(unit), TIValue::ttString));

    IQXQuantityUsage& usage = project.createQuantityUsage(ctPerTime);
    usage.setName(consumer.getName() + " consumes money");
    usage.setQuantity(&money);
    usage.setConsumptionVariable(slot);
    consumer.attachQuantity(usage);
}

// Discretes count in whole numbers, but tasks may take a part of somebody.
IQXDiscrete& MPXImport::createDiscrete(IQXClass& of, const Resource& made) {
    IQXDiscrete& discrete = project.createDiscrete(&of);
    // With 100 parts, 1.5 units become an amount of 150. The parts must have been chosen before,
    // as readResources does.
    discrete.getSlots().getAt(0)->setValue(TIValue(toInt(std::round(made.units * made.parts))));
    if (made.parts == 1) return discrete;
    discrete.addProperty(partsProperty, TIValue(made.parts));
    discrete.setDescr("Counted in percent of one");
    return discrete;
}

// A resource whose assignments take other parts of it than all or nothing has a capacity. So has one that nobody takes
// yet and of which there isn't just one: written as a single one it would have changed.
static bool hasCapacity(double units, const std::set<double>& assigned) {
    if (assigned.empty()) return units > 0 && units != 1;
    return std::any_of(assigned.begin(), assigned.end(),
                       [units](double part) { return part != 0 && !(part == 1 && units == 1); });
}

void MPXImport::readResources() {
    // Gathered in a pass of its own, because a resource's record doesn't tell which parts of it
    // are taken, and that decides what it becomes.
    std::unordered_map<std::string, std::set<double>> assigned;
    bool any = false;
    for (const MPXFile::Record& record : file.getRecords()) {
        any |= record.kind == MPXFile::resource;
        if (record.kind == MPXFile::assignment) assigned[record.cell(1)].insert(notation.number(record.cell(2)));
    }
    // A file without resources gets neither the two classes nor the money.
    if (!any) return;

    IQXClass& plain = createMoneyClass(idStandardRC, "class of resources which consume money");
    IQXClass& shared = createMoneyClass(idStandardDC, "class of discrete resources which consume money");
    IQXQuantity& money = project.createQuantity(nullptr);
    money.setName("Money");

    for (const MPXFile::Record& record : file.getRecords()) {
        if (record.kind != MPXFile::resource) continue;
        Resource made;
        if (const std::string& units = file.cell(record, ResourceField::maxUnits); !units.empty())
            made.units = notation.number(units);
        const std::string& id = file.cell(record, ResourceField::id);
        const std::set<double>& parts = assigned[id];
        const bool isShared = hasCapacity(made.units, parts);
        if (isShared) {
            // One fraction, in the units or in any assignment, is enough to count in percent. One
            // unit taken by 0.5 gives 100 parts, while three units taken by 1 and 2 stay a
            // discrete of 3. One unit taken only as a whole becomes a plain resource.
            if (!isWhole(made.units) || !std::all_of(parts.begin(), parts.end(), isWhole)) made.parts = 100;
            made.discrete = &createDiscrete(shared, made);
        } else {
            made.resource = &project.createResource(&plain);
        }
        IQXStruct& item = isShared ? static_cast<IQXStruct&>(*made.discrete) : *made.resource;
        setName(item, file.cell(record, ResourceField::name));
        consumeMoney(item, money, isShared ? shared : plain, file.cell(record, ResourceField::standardRate),
                     made.parts);
        // Exactly one of the two pointers is set, which readAssignment relies on. If an id comes
        // twice, assignments go to the later resource.
        resources[id] = made;
    }
}

// ---- tasks

std::optional<double> MPXImport::duration(const MPXFile::Record& record) const {
    // What was really worked goes before the plan. Zero counts as not given.
    const double actual = notation.minutes(file.cell(record, TaskField::actualDuration));
    if (actual != 0) return actual;
    const std::string& planned = file.cell(record, TaskField::plannedDuration);
    // A planned "0d" is a known duration of zero, while a cell without digits gives none at all;
    // readTimes treats the two differently.
    const bool isKnown = planned.find_first_of("0123456789") != planned.npos;
    return isKnown ? std::optional(notation.minutes(planned)) : std::nullopt;
}

void MPXImport::readTasks() {
    constexpr std::size_t mostLinks = 100'000;
    std::size_t linkCount = 0;
    IQXJob* job = nullptr;
    for (const MPXFile::Record& record : file.getRecords()) {
        // An assignment names no task: it belongs to the last one above it, and before the first
        // task it is ignored.
        if (record.kind == MPXFile::assignment && job) readAssignment(record, *job);
        if (record.kind != MPXFile::task) continue;
        const std::string& id = file.cell(record, TaskField::id);
        // The task with id 0 is the plan's own summary and takes the main job instead of a new
        // one.
        job = id == "0" ? &project.getMainJob() : &project.createJob(nullptr);
        setName(*job, file.cell(record, TaskField::name));
        // The index is taken before the task is added, so it is the place that the task gets. If
        // an id comes twice, links lead to the later task.
        taskByID[id] = tasks.size();
        tasks.push_back({&record, job, duration(record), readLinks(file.cell(record, TaskField::predecessors))});
        linkCount += tasks.back().links.size();
        if (linkCount > mostLinks) throw std::bad_alloc(); // nobody plans so much
    }
    // The header's name serves only when no task 0 has named the main job already.
    const std::string name = file.getName();
    if (!name.empty() && !taskByID.contains("0")) setName(project.getMainJob(), name);
}

void MPXImport::readAssignment(const MPXFile::Record& record, IQXJob& job) {
    const auto found = resources.find(record.cell(1));
    if (found == resources.end()) return;
    const Resource& used = found->second;
    const double units = notation.number(record.cell(2));
    // The comparison is true when the assignment takes as much as there is, as 1 of 1, and false
    // for 0 of 1. A discrete gets the number of its parts instead, so 0.5 of one with 100 parts is
    // 50.
    if (used.resource)
        job.attachResource(*used.resource, units == used.units, nullptr, nullptr);
    else
        job.attachDiscrete(*used.discrete, TIValue(toInt(std::round(units * used.parts))));
}

// "3", "3FS+2d", "4 SS - 50%": the predecessor, which ends are tied, and the lag between them.
std::vector<MPXImport::Link> MPXImport::readLinks(const std::string& text) const {
    std::vector<Link> links;
    if (text.empty()) return links;
    // The list within the cell is divided by the same separator as the cells of the file.
    for (const std::string& entry : file.split(text)) {
        std::string packed;
        for (const char c : entry)
            if (!std::isspace(static_cast<unsigned char>(c)))
                packed += char(std::toupper(static_cast<unsigned char>(c)));
        // "4 SS - 50%" is packed to "4SS-50%": digits is 1, sign is 3, the type is "SS" and the
        // lag "-50%". Capitals go for the lag as well, so its unit reaches the notation as "2D".
        // An entry that doesn't begin with a number is skipped.
        const std::size_t digits = std::min(packed.find_first_not_of("0123456789"), packed.size());
        if (digits == 0) continue;
        // Slot 1 is the finish and 0 the start. A link without a type of two letters thus ties the
        // predecessor's finish to this task's start.
        Link link{packed.substr(0, digits), 1, 0, {}};
        const std::size_t sign = std::min(packed.find_first_of("+-", digits), packed.size());
        const std::string type = packed.substr(digits, sign - digits);
        if (type.size() >= 2) {
            link.firstSlot = type[0] == 'F';
            link.secondSlot = type[1] == 'F';
        }
        link.lag = packed.substr(sign);
        links.push_back(std::move(link));
    }
    return links;
}

void MPXImport::readOrders() {
    for (const Task& task : tasks) {
        for (const Link& link : task.links) {
            const auto found = taskByID.find(link.predecessor);
            // Links to tasks that the file doesn't have are left out.
            if (found == taskByID.end()) continue;
            const Task& before = tasks[found->second];
            // The predecessor's duration is what a lag in percent refers to: -50% of 480 minutes
            // is -240. An unknown duration counts as 0.
            orders.push_back({before.job, task.job, link.firstSlot, link.secondSlot,
                              notation.minutes(link.lag, before.duration.value_or(0))});
        }
    }
}

void MPXImport::readTimes() {
    const auto date = [&](const Task& task, TaskField actual, TaskField planned) {
        // An actual date goes before a planned one, for start and finish each by itself.
        const auto found = file.minutesUntil(file.cell(*task.record, actual));
        return found ? found : file.minutesUntil(file.cell(*task.record, planned));
    };
    for (const Task& task : tasks) {
        // Whoever has parts may stand there with 0, since they make its length.
        const bool hasDuration = task.duration && (*task.duration != 0 || !isOuter(task));
        const auto start = date(task, TaskField::actualStart, TaskField::plannedStart);
        auto finish = date(task, TaskField::actualFinish, TaskField::plannedFinish);
        // The format's dates round; a duration is what the planner typed.
        if (start && finish && hasDuration) finish = *start + *task.duration;
        const auto add = [&](JobSlot slot, double minutes) {
            times.push_back({task.job->getSlots().getAt(slot), minutes});
        };
        // Each slot is filled only from what is known. A task without dates still gives its
        // duration, and a finish without a start stays as it was read.
        if (start) add(startSlot, *start);
        if (finish) add(finishSlot, *finish);
        if (hasDuration) add(durationSlot, *task.duration);
    }
}

// Calendars count hours from the beginning of work on the first day. A plan may begin in the middle of it.
void MPXImport::beginWithWork() {
    // Moves the file's start back to the beginning of work and returns the minutes between; the
    // times gathered so far must follow by as much.
    const double missed = file.beginWithWork();
    if (missed == 0) return;
    // Only points in time move. Durations are lengths and stay, so start plus duration still gives
    // the finish.
    for (Time& time : times)
        if (time.slot->getKind() == vkTime) time.minutes += missed;
    // If the main job has no start among the times, it gets the missed minutes as one. Otherwise
    // nothing would tell that the plan begins later than time zero.
    IQXVariable* begin = project.getMainJob().getSlots().getAt(startSlot);
    if (std::none_of(times.begin(), times.end(), [begin](const Time& time) { return time.slot == begin; }))
        times.push_back({begin, missed});
}

// The coarsest in which all times are whole.
double MPXImport::findUnit() const {
    // Runs from coarse to fine, so the first unit that fits wins. With days of 480 minutes, times
    // of 480 and 960 fit the day, but a lag of 240 forces a finer one. Lags count because they
    // share the unit with the times. A plan without times and orders gets the first unit.
    const std::vector<double> units = notation.getUnits();
    for (const double unit : units) {
        const auto fits = [unit](double minutes) { return isWhole(minutes / unit); };
        if (std::all_of(times.begin(), times.end(), [&](const Time& time) { return fits(time.minutes); }) &&
            std::all_of(orders.begin(), orders.end(), [&](const Order& order) { return fits(order.lag); }))
            return unit;
    }
    // Nothing fitted, so the last unit is taken and run rounds the times to it.
    return units.back();
}

void MPXImport::addOrder(const Order& order, const TIValue& lag) {
    IQXStatement& statement = *project.addStatement(idJobOrderCC);
    const TQXAutoUpdate update(statement);
    // The format has no names for links, and a project that loads gives none by itself.
    dstring name;
    session.getNextName(name, otConstraint, &project);
    statement.setName(name);
    // The arguments read as first slot + lag <= second slot. "3FS+2d" in a plan of days says that
    // the finish of task 3 plus 2 is at most this task's start.
    auto& args = statement.getArgs();
    args.getAt(firstJobArg)->setObject(order.first);
    args.getAt(firstSlotArg)->setValue(TIValue(order.firstSlot));
    args.getAt(lagArg)->setValue(lag);
    args.getAt(relationArg)->setValue(TIValue(cmLessEqual));
    args.getAt(secondJobArg)->setObject(order.second);
    args.getAt(secondSlotArg)->setValue(TIValue(order.secondSlot));
}

// A task belongs to the nearest one before it that stands further out. The project's own summary has no level.
void MPXImport::readOutline() {
    struct Outer {
        int level;
        IQXJob* job;
    };
    // Holds the chain of tasks that are still open, with levels that rise from front to back.
    std::vector<Outer> outers;
    for (const Task& task : tasks) {
        const int level = toInt(notation.number(file.cell(*task.record, TaskField::outlineLevel)));
        // Tasks without a level above 0 are attached to nobody, and they leave the chain as it is.
        if (level <= 0 || task.job->isMainJob()) continue;
        while (!outers.empty() && outers.back().level >= level) outers.pop_back();
        // After the loop above, the last in the chain stands further out than this task. With
        // levels 1, 2, 3, 2 the fourth task removes the third and the second and goes to the
        // first. A jump from 1 to 3 is attached to the 1 as well.
        if (!outers.empty()) outers.back().job->attachJob(*task.job);
        outers.push_back({level, task.job});
    }
}
