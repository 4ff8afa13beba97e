/*
 * Writes a project as MPX text, record by record, with separators, notation and dates supplied by
 * the form. The order of the steps in run counts: the fixed times decide whether there are date
 * columns, resources and jobs get their numbers before orders and usages refer to them, and the
 * predecessors are collected before the job rows print them. Times of the project are multiplied
 * by unit to get the minutes that the form works with.
 */
#include "scheduler/providers/mpx/MPXExport.h"

#include "scheduler/model/TQXUid.h"
#include "scheduler/providers/mpx/MPXImport.h"
#include "scheduler/providers/mpx/codePages.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

// What came from such a file keeps the name that it has there until somebody gives it another one.
std::string MPXExport::nameOf(const IQXComponent& item) const {
    // The property holds the item's name as imported, a line break and the name in the file. With
    // "Cut" and "Cut 1/2" in it, an item still called Cut is written as "Cut 1/2"; once renamed to
    // Saw, it no longer matches and is written as Saw.
    const std::string name = item.getName().str();
    const TIValue* kept = item.findProperty(MPXImport::nameProperty);
    const std::string both = kept ? fromCodePage(kept->asString().view(), form.getCodePage()) : "";
    return both.starts_with(name + '\n') ? both.substr(name.size() + 1) : name;
}

static std::string cell(const std::string& value) { return value; }
static std::string cell(const char* value) { return value; }
static std::string cell(int value) { return std::to_string(value); }

template <class... Cells>
void MPXExport::line(const Cells&... cells) {
    text += form.line({cell(cells)...});
}

template <class Visit>
void MPXExport::forEachFixedTime(Visit visit) const {
    const auto visitJob = [&](const IQXJob& job) {
        for (const JobSlot slot : {startSlot, finishSlot})
            if (const std::optional<int> time = fixedTime(job, slot)) visit(*time * unit, slot == finishSlot);
    };
    visitJob(project.getMainJob());
    for (const IQXJob& job : project.getJobs()) visitJob(job);
}

// Compares the two calendars only at the start, one unit later and at the fixed times. They may
// differ elsewhere.
bool MPXExport::hasDatesOf(const MPXFile& other) const {
    const auto isSame = [&](double minutes, bool isFinish) {
        return form.momentAfter(minutes, isFinish) == other.momentAfter(minutes, isFinish);
    };
    bool areSame = isSame(0, false) && isSame(unit, false); // days may have other lengths
    forEachFixedTime([&](double minutes, bool isFinish) { areSame = areSame && isSame(minutes, isFinish); });
    return areSame;
}

std::string MPXExport::run() {
    forEachFixedTime([this](double, bool) { hasDates = true; });
    // Start date and name have to be in the form before asString turns it into the head of the
    // text.
    if (hasDates && !form.isDated()) form.beginToday();
    form.setName(nameOf(project.getMainJob()));

    text = form.asString();
    writeResources();
    writeTaskFields();
    numberJobs();
    readOrders();
    writeJobs();
    return form.encode(text);
}

void MPXExport::writeTaskFields() {
    // One list gives both the line of names and the line of numbers, so the two can't get out of
    // step. writeJob has to fill its cells in this same order, with the two baseline dates last.
    std::vector<std::pair<const char*, const char*>> fields{
        {"ID", "90"},     {"Unique ID", "98"}, {"Name", "1"},          {"Start", "50"},
        {"Finish", "51"}, {"Duration", "40"},  {"Predecessors", "70"}, {"Outline Level", "3"}};
    if (hasDates) fields.insert(fields.end(), {{"Baseline Start", "56"}, {"Baseline Finish", "57"}});
    std::vector<std::string> names{"60"}, numbers{"61"};
    for (const auto& [name, number] : fields) {
        names.push_back(name);
        numbers.push_back(number);
    }
    text += form.line(names) + form.line(numbers);
}

void MPXExport::writeResources() {
    line("40", "ID", "Unique ID", "Name", "Max Units", "Standard Rate");
    line("41", "40", "49", "1", "41", "42");
    for (const IQXResource& resource : project.getResources()) writeResource(resource, 1);
    // Discretes go on with the numbers of the resources, so a usage can refer to either kind in
    // the same way. The value of the first slot serves as the number of units.
    for (const IQXDiscrete& discrete : project.getDiscretes())
        writeResource(discrete, discrete.getSlots().getAt(0)->getValue().asInt());
}

// Some resources are counted in parts of one.
static int partsOf(const IQXObject& resource) {
    const TIValue* parts = resource.findProperty(MPXImport::partsProperty);
    // At least 1, even if the property says 0 or less, because unitsText divides by it.
    return parts ? std::max(1, parts->asInt()) : 1;
}

// A count of 6 with 4 parts to the whole is written as 1.5 units.
std::string MPXExport::unitsText(const IQXObject& resource, int count) const {
    return form.getNotation().numberText(double(count) / partsOf(resource));
}

// What a whole one costs. The last digits that are left of the division among its parts go.
static double wholeRate(double rate, int parts) {
    constexpr double digits = 1e6;
    return parts == 1 ? rate : std::round(rate * parts * digits) / digits;
}

void MPXExport::writeResource(const IQXStruct& resource, int units) {
    const int number = numbers[&resource] = ++resourceCount;
    const IQXSlot* slot = project.findSlot(resource, MPXFile::rateSlot);
    const TIValue* unit = resource.findProperty(MPXImport::rateUnitProperty);
    const std::string rate =
        form.getNotation().moneyText(slot ? wholeRate(slot->getValue().asReal(), partsOf(resource)) : 0);
    line("50", number, number, nameOf(resource), unitsText(resource, units),
         rate + (unit ? unit->asString().str() : MPXFile::hourly));
    if (const std::string& calendar = form.getCalendarName(); !calendar.empty())
        line("55", calendar, "2", "2", "2", "2", "2", "2", "2");
}

// A job's number is followed by those of its sub-jobs; jobs without any come last.
void MPXExport::numberJobs() {
    // The main job has its fixed number, so the count of the others starts at 1.
    numbers[&project.getMainJob()] = 0;
    int last = 0;
    std::vector<const IQXJob*> open;
    for (const IQXJob& job : project.getJobs()) {
        if (job.getJobs().getCount() > 0) open.push_back(&job);
        while (!open.empty()) {
            const IQXJob* next = open.back();
            open.pop_back();
            // A job below two parents, or one reached earlier through its parent, keeps its first
            // number. This also ends the walk if jobs contain each other.
            if (!numbers.try_emplace(next, last + 1).second) continue;
            ++last;
            // Pushed backwards, so that the first sub-job is popped first. For D, A, B and C,
            // where B and C are sub-jobs of A, this gives A 1, B 2 and C 3; the loop below then
            // gives D 4.
            for (int i = next->getJobs().getCount(); i-- > 0;) open.push_back(next->getJobs().getAt(i));
        }
    }
    for (const IQXJob& job : project.getJobs())
        if (numbers.try_emplace(&job, last + 1).second) ++last;
}

// The format knows one relation: the successor's end is no earlier than the predecessor's and the lag. Times are whole
// numbers, so "earlier" is "one earlier or more".
void MPXExport::readOrders() {
    static const std::string ends = "SF";
    for (const IQXStatement& statement : project.getStatements()) {
        if (statement.getBaseClass().getID() != idJobOrderCC) continue;
        const auto& args = statement.getArgs();
        const auto* first = dynamic_cast<const IQXJob*>(args.getAt(firstJobArg)->getObject());
        const auto* second = dynamic_cast<const IQXJob*>(args.getAt(secondJobArg)->getObject());
        // The cast gives null for an argument that isn't a job, and such an order is left out.
        if (!first || !second) continue;
        const int firstSlot = args.getAt(firstSlotArg)->getValue().asInt(),
                  secondSlot = args.getAt(secondSlotArg)->getValue().asInt();
        const int lag = args.getAt(lagArg)->getValue().asInt();
        std::string forward, backward;
        // True only if both slots are 0 or 1, the start and the finish, which are also the indices
        // into ends. For other slots the letters stay empty and the reference consists of the
        // number and the lag.
        if ((firstSlot | secondSlot | 1) == 1) {
            forward = {ends[firstSlot], ends[secondSlot]};
            backward = {ends[secondSlot], ends[firstSlot]};
        }
        // An equality becomes two links, one each way: with lag 2, the second job follows the
        // first by 2 and the first follows the second by -2. For "less" with lag 2 the link gets
        // 3, for "greater" it gets 1 - 2 = -1.
        const int relation = args.getAt(relationArg)->getValue().asInt();
        if (relation == cmLessEqual || relation == cmLess || relation == cmEqual)
            addPredecessor(*second, *first, forward, relation == cmLess ? lag + 1 : lag);
        if (relation == cmGreaterEqual || relation == cmGreater || relation == cmEqual)
            addPredecessor(*first, *second, backward, relation == cmGreater ? 1 - lag : -lag);
    }
}

void MPXExport::addPredecessor(const IQXJob& job, const IQXJob& predecessor, const std::string& ends, int lag) {
    std::string& all = predecessors[&job];
    if (!all.empty()) all += form.getSeparator();
    all += std::to_string(numbers[&predecessor]) + ends;
    if (lag > 0) all += '+';
    // A lag of 0 is left out, so that only number and ends remain, as in 3FS.
    if (lag != 0) all += form.getNotation().durationText(lag * unit);
}

// Each job once, below its first parent, those with sub-jobs before the others.
void MPXExport::writeJobs() {
    struct Place {
        const IQXJob* job;
        int level;
    };
    std::vector<Place> open;
    std::unordered_set<const IQXJob*> nested, written;
    // Jobs that have a parent are passed over on the first level; they get their row below that
    // parent.
    for (const IQXJob& job : project.getJobs())
        for (const IQXJob& inner : job.getJobs()) nested.insert(&inner);
    // The last one pushed is written first. So the jobs without sub-jobs go in before the others,
    // and each group backwards, which puts the parents ahead and keeps the order within both
    // groups.
    const auto openAll = [&](const IQXObjectContainer<IQXJob>& jobs, int level) {
        for (const bool outer : {false, true})
            for (int i = jobs.getCount(); i-- > 0;) {
                const IQXJob& job = *jobs.getAt(i);
                if ((job.getJobs().getCount() > 0) == outer && (level > 1 || !nested.contains(&job)))
                    open.push_back({&job, level});
            }
    };
    writeJob(project.getMainJob(), 0);
    openAll(project.getJobs(), 1);
    while (!open.empty()) {
        const Place next = open.back();
        open.pop_back();
        // A job with several parents may wait here more than once; only the first visit writes it.
        if (!written.insert(next.job).second) continue;
        writeJob(*next.job, next.level);
        openAll(next.job->getJobs(), next.level + 1);
    }
}

void MPXExport::writeJob(const IQXJob& job, int level) {
    const int number = numbers[&job];
    const std::optional<int> duration = latest(job, durationSlot);
    std::vector<std::string> cells{"70",
                                   cell(number),
                                   cell(number),
                                   nameOf(job),
                                   countText(latest(job, startSlot)),
                                   countText(latest(job, finishSlot)),
                                   duration ? form.getNotation().durationText(*duration * unit) : std::string(),
                                   predecessors[&job],
                                   cell(level)};
    // Has to agree with writeTaskFields, which adds the two columns under the same condition. A
    // job without a fixed time gets an empty cell, so that the columns stay in place.
    if (hasDates)
        for (const JobSlot slot : {startSlot, finishSlot}) {
            const std::optional<int> time = fixedTime(job, slot);
            cells.push_back(time ? form.dateText(*time * unit, slot == finishSlot) : std::string());
        }
    text += form.line(cells);
    for (const IQXResourceUsage& usage : job.getResources()) {
        if (usage.getType() == rutResource) writeUsage(usage.getResource(), usage.isExclusive());
        // The format has no pools, but a schedule says who does the job.
        if (usage.getType() == rutPool)
            for (const IQXResource& chosen : usage.getResources()) writeUsage(&chosen, usage.isExclusive());
    }
    for (const IQXDiscreteUsage& usage : job.getDiscretes()) {
        // A usage by variable takes the amount from there; without one, its own consumption value
        // counts.
        const IQXVariable* amount = usage.getType() == dutVariable ? usage.getConsumptionVariable() : nullptr;
        writeUsage(usage.getDiscrete(), (amount ? amount->getValue() : usage.getConsumptionValue()).asInt());
    }
}

std::string MPXExport::countText(std::optional<int> time) { return time ? std::to_string(*time) : std::string(); }

// The upper end of the slot's range, or nothing if that is unbounded, which leaves the cell empty.
std::optional<int> MPXExport::latest(const IQXJob& job, JobSlot slot) const {
    const int time = job.getSlots().getAt(slot)->getValue().asIInt().hi;
    return time >= infinity || time <= -infinity ? std::nullopt : std::optional(time);
}

// Every project starts at 0, which says nothing.
std::optional<int> MPXExport::fixedTime(const IQXJob& job, JobSlot slot) const {
    const TIInt time = job.getSlots().getAt(slot)->getValue().asIInt();
    // A range of 5 to 5 is fixed, one of 0 to 5 is not. A job held at 0 counts, the main job only
    // from 1 on.
    const bool isFixed = time.lo == time.hi && time.lo >= (job.isMainJob() ? 1 : 0);
    return isFixed ? latest(job, slot) : std::nullopt;
}

void MPXExport::writeUsage(const IQXObject* resource, int units) {
    const auto found = numbers.find(resource);
    // Leaves out a usage without a resource, or with one that writeResources has given no number,
    // as the row would have nothing to refer to.
    if (found == numbers.end()) return;
    const std::string nothing = form.getNotation().moneyText(0);
    line("75", found->second, unitsText(*resource, units), "0h", "0h", "0h", "0h", nothing, nothing, nothing, "NA",
         "NA", "0d", found->second);
}
