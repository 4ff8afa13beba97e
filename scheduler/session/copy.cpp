// Takes over the content of another project. Both projects meet as tables: what a project file can hold, a copy has.

#include "scheduler/model/TQXAutoUpdate.h"
#include "scheduler/model/tables/TQXTableReader.h"
#include "scheduler/model/tables/TQXTableWriter.h"
#include "scheduler/model/visit.h"
#include "scheduler/session/TQXSession.h"
#include "scheduler/session/modelTexts.h"
#include "scheduler/session/solverNames.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace {

// Gives every object of the tables a new identifier, and every reference to it the same. Predefined objects keep
// theirs: the other project has them, too.
class Renumbering {
public:
    void set(const TUid& from, const TUid& to) { fresh[from] = to; }
    TUid map(const TUid& id) {
        if (id.isEmpty() || id.isNamed()) return id;
        const auto [place, isNew] = fresh.try_emplace(id);
        if (isNew) place->second.generateUnique();
        return place->second;
    }

    void run(TQXRowSets& rows) {
        for (const TQXTable* table : allTables)
            for (const TQXRow& row : rows[*table])
                for (int column = 0; column < row.getCount(); ++column)
                    if (table->getColumns()[column].kind == ckIdentifier)
                        rows[*table].setText(row, column, map(row.getUid(column)).asString().view());
        for (const TQXRow& row : rows[tModels]) {
            const dstring text =
                replaceIdentifiers(row.getString(tModels.text), [this](const TUid& id) { return map(id); });
            rows[tModels].setText(row, tModels.text, text.view());
        }
    }

private:
    std::unordered_map<TUid, TUid> fresh;
};

// What got another name than it has in the other project, because that was taken here.
std::vector<TQXRenaming> findRenamed(const IQXProject& other, const IQXProject& project, Renumbering& renumbering) {
    std::vector<TQXRenaming> renamings;
    const auto compare = [&](const IQXComponent& original, const IQXComponent* copy) {
        if (copy && !(copy->getName() == original.getName())) renamings.push_back({copy, original.getName()});
    };
    for (const IQXVariable& variable : other.getVariables())
        compare(variable, project.findVariable(renumbering.map(variable.getID())));
    forEachStruct(other,
                  [&](const IQXStruct& item) { compare(item, project.findStruct(renumbering.map(item.getID()))); });
    return renamings;
}

// Below other jobs a project begins when its turn comes. What it says of its own begin and end is how long it may take.
void takeTimes(const IQXJob& project, IQXJob& place, int infinity) {
    const auto timeOf = [&](JobSlot slot) { return project.getSlots().getAt(slot)->getValue(); };
    if (place.isMainJob()) {
        for (const JobSlot slot : {startSlot, finishSlot, durationSlot})
            place.getSlots().getAt(slot)->setValue(timeOf(slot));
        return;
    }
    const long begin = timeOf(startSlot).asIInt().lo, end = timeOf(finishSlot).asIInt().hi;
    TIInt length = timeOf(durationSlot).asIInt();
    if (begin > -infinity && end < infinity) length.hi = int(std::min<long>(length.hi, end - begin));
    place.getSlots().getAt(durationSlot)->setValue(TIValue(length));
}

} // namespace

bool TQXSession::copyFrom(const IQXSession& source) {
    copyProject(source.getProject(), nullptr);
    return true;
}

void TQXSession::copyProject(const IQXProject& other, const IQXSolution* only) {
    TQXRowSets rows;
    TQXTableWriter::write(other, rows, only);

    const TQXAutoUpdate update(*project);
    const Loading copying(*this);
    project->setModified(other.isModified());
    nameCounters.fill(1);
    project->init();
    TQXTableReader::read(rows, *project);
}

bool TQXSession::appendFrom(const IQXSession& source, IQXJob* target) {
    const IQXProject& other = source.getProject();
    TQXRowSets rows;
    TQXTableWriter::write(other, rows);

    // What the other project says of itself as a whole goes for the job that holds it here.
    IQXJob& place = target ? *target : project->getMainJob();
    Renumbering renumbering;
    renumbering.set(other.getID(), project->getID());
    renumbering.set(other.getMainJob().getID(), place.getID());
    renumbering.run(rows);
    for (int i = other.getProfiles().getCount(); i-- > 0;)
        if (other.getProfiles().getAt(i)->isDefault()) rows[tProfiles].remove(i);

    const TQXAutoUpdate update(*project);
    const Loading appending(*this);
    TQXTableReader::append(rows, *project, place);
    std::unordered_set<TUid> appended;
    for (const TQXRow& row : rows[tStatements]) appended.insert(row.getUid(tStatements.id));
    followNames(*this, findRenamed(other, *project, renumbering),
                [&](const IQXStatement& statement) { return appended.contains(statement.getID()); });

    if (place.isDefault()) takeTimes(other.getMainJob(), place, getIntInf());
    if (place.isMainJob()) return true; // which has every job
    // Nested jobs come along with theirs.
    std::unordered_set<TUid> nested;
    for (const TQXRow& row : rows[tJobsHierarchy]) nested.insert(row.getUid(tJobsHierarchy.innerID));
    for (const IQXJob& job : other.getJobs()) {
        const TUid id = renumbering.map(job.getID());
        IQXJob* copied = nested.contains(id) ? nullptr : project->findJob(id);
        if (copied) place.attachJob(*copied);
    }
    return true;
}
