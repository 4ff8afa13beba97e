#include "scheduler/providers/mpx/MPXExport.h"

#include "scheduler/base/text.h"
#include "scheduler/model/TQXUid.h"

#include <unordered_set>

static constexpr char separator = ';';

static dstring cell(const dstring& value) { return value; }
static dstring cell(const std::string& value) { return dstring(value.c_str()); }
static dstring cell(const char* value) { return value; }
static dstring cell(int value) { return dstring(value); }

template <class... Cells>
void MPXExport::line(const Cells&... cells) {
    const char* between = "";
    dstring out;
    ((out += between, encodeToCSV(out, cell(cells), separator), between = ";"), ...);
    text.append(out.view()) += '\n';
}

std::string MPXExport::run() {
    text = "MPX;$arnolith;4,0;1251\n"
           "10;$;1;0; ;,\n"
           "11;1;0;1;8,00;40,00;$0/h;$0/h;1;1\n"
           "12;1;1;480;.;:;;;9\n"
           "20;Standard;0;1;1;1;1;1;0\n"
           "25;1\n"
           "25;2;8:00;12:00;13:00;17:00\n"
           "25;3;8:00;12:00;13:00;17:00\n"
           "25;4;8:00;12:00;13:00;17:00\n"
           "25;5;8:00;12:00;13:00;17:00\n"
           "25;6;8:00;12:00;13:00;17:00\n"
           "25;7\n";
    line("30", project.getMainJob().getName(), "", "", "Standard");
    writeResources();
    line("60", "ID", "Unique ID", "Name", "Start", "Finish", "Duration", "Predecessors", "Outline Level");
    line("61", "90", "98", "1", "50", "51", "40", "70", "3");
    numberJobs();
    readOrders();
    writeJobs();
    return std::move(text);
}

void MPXExport::writeResources() {
    line("40", "ID", "Unique ID", "Name", "Max Units", "Standard Rate");
    line("41", "40", "49", "1", "41", "42");
    for (const IQXResource& resource : project.getResources()) writeResource(resource, 1);
    for (const IQXDiscrete& discrete : project.getDiscretes())
        writeResource(discrete, discrete.getSlots().getAt(0)->getValue().asInt());
}

void MPXExport::writeResource(const IQXComponent& resource, int units) {
    const int number = numbers[&resource] = ++resourceCount;
    line("50", number, number, resource.getName(), units, "$0/h");
    line("55", "Standard", "2", "2", "2", "2", "2", "2", "2");
}

// A job's number is followed by those of its sub-jobs; jobs without any come last.
void MPXExport::numberJobs() {
    numbers[&project.getMainJob()] = 0;
    int last = 0;
    std::vector<const IQXJob*> open;
    for (const IQXJob& job : project.getJobs()) {
        if (job.getJobs().getCount() > 0) open.push_back(&job);
        while (!open.empty()) {
            const IQXJob* next = open.back();
            open.pop_back();
            if (!numbers.try_emplace(next, last + 1).second) continue;
            ++last;
            for (int i = next->getJobs().getCount(); i-- > 0;) open.push_back(next->getJobs().getAt(i));
        }
    }
    for (const IQXJob& job : project.getJobs())
        if (numbers.try_emplace(&job, last + 1).second) ++last;
}

void MPXExport::readOrders() {
    enum Relation { lessOrEqual, greaterOrEqual, less, greater, equal };
    static const std::string ends = "SF";
    for (const IQXStatement& statement : project.getStatements()) {
        if (statement.getBaseClass().getID() != idJobOrderCC) continue;
        const auto& args = statement.getArgs();
        const auto* first = dynamic_cast<const IQXJob*>(args.getAt(0)->getObject());
        const auto* second = dynamic_cast<const IQXJob*>(args.getAt(4)->getObject());
        if (!first || !second) continue;
        const int firstSlot = args.getAt(1)->getValue().asInt(), secondSlot = args.getAt(5)->getValue().asInt();
        const int lag = args.getAt(2)->getValue().asInt();
        std::string forward, backward;
        if ((firstSlot | secondSlot | 1) == 1) {
            forward = {ends[firstSlot], ends[secondSlot]};
            backward = {ends[secondSlot], ends[firstSlot]};
        }
        const int relation = args.getAt(3)->getValue().asInt();
        if (relation <= lessOrEqual || relation == less || relation == equal)
            addPredecessor(*second, *first, forward, lag);
        if (relation == greaterOrEqual || relation == greater || relation == equal)
            addPredecessor(*first, *second, backward, lag);
    }
}

void MPXExport::addPredecessor(const IQXJob& job, const IQXJob& predecessor, const std::string& ends, int lag) {
    std::string& all = predecessors[&job];
    if (!all.empty()) all += separator;
    all += std::to_string(numbers[&predecessor]) + ends;
    if (lag > 0) all += '+';
    if (lag != 0) all += std::to_string(lag);
}

// Each job once, below its first parent, those with sub-jobs before the others.
void MPXExport::writeJobs() {
    struct Place {
        const IQXJob* job;
        int level;
    };
    std::vector<Place> open;
    std::unordered_set<const IQXJob*> nested, written;
    for (const IQXJob& job : project.getJobs())
        for (const IQXJob& inner : job.getJobs()) nested.insert(&inner);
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
        if (!written.insert(next.job).second) continue;
        writeJob(*next.job, next.level);
        openAll(next.job->getJobs(), next.level + 1);
    }
}

void MPXExport::writeJob(const IQXJob& job, int level) {
    const int number = numbers[&job];
    line("70", number, number, job.getName(), timeOf(job, startSlot), timeOf(job, finishSlot),
         timeOf(job, durationSlot), predecessors[&job], level);
    for (const IQXResourceUsage& usage : job.getResources()) writeUsage(usage.getResource(), usage.isExclusive());
    for (const IQXDiscreteUsage& usage : job.getDiscretes()) {
        const IQXVariable* amount = usage.getType() == dutVariable ? usage.getConsumptionVariable() : nullptr;
        writeUsage(usage.getDiscrete(), (amount ? amount->getValue() : usage.getConsumptionValue()).asInt());
    }
}

std::string MPXExport::timeOf(const IQXJob& job, JobSlot slot) const {
    const int latest = job.getSlots().getAt(slot)->getValue().asIInt().hi;
    return latest >= infinity || latest <= -infinity ? std::string() : std::to_string(latest);
}

void MPXExport::writeUsage(const IQXObject* resource, int units) {
    const auto found = numbers.find(resource);
    if (found == numbers.end()) return;
    line("75", found->second, units, "0h", "0h", "0h", "0h", "$0", "$0", "$0", "NA", "NA", "0d", found->second);
}
