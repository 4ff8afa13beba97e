/*
 * Goes through the ways to fill a job's pool usages and works out how short and how long the job
 * can be with each. The constructor collects the volumes of work and the power of the resources
 * that are fixed. The recursion adds the power of each chosen resource to its volume and takes it
 * away on the way back; once all units are chosen, the sums become a range of whole durations.
 * FindTeams then narrows the job's durations to those of the teams found.
 */
#include "scheduler/engine/plan/teams.h"
#include "scheduler/engine/QXEJob.h"
#include "scheduler/engine/QXEResource.h"
#include "scheduler/engine/QXEResourcePool.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

using Numbers = std::unordered_map<const QXEObject*, int>;

// Goes through all choices, usage by usage. Equal units are chosen in the order of their places.
class TeamFinder {
public:
    TeamFinder(const QXEJob& job, ProjectPlan::Time shortest, ProjectPlan::Time longest, const Numbers& people,
               const Numbers& choices)
        : shortest_(shortest), longest_(longest), people_(people), choices_(choices) {
        // These resources aren't chosen, so their power counts in each team.
        for (const auto& usage : job.GetResourceUsages())
            if (usage->volume && !usage->powerName.empty())
                WorkOf(usage->volume).Join(PowerOf(usage->resource, usage->powerName.c_str()), 1);
        for (QXEPoolUsage* usage : job.GetPoolUsages())
            if (usage->GetVolume() && *usage->GetPowerName() && usage->GetUnits() > 0) {
                // Makes the entry before anyone is chosen: if nobody is, MakeTeam still finds the
                // volume, without power, and refuses the choice.
                WorkOf(usage->GetVolume());
                usages_.push_back(usage);
            }
    }

    std::vector<ProjectPlan::Team> Find() {
        unsigned units = 0;
        for (const QXEPoolUsage* usage : usages_) units += usage->GetUnits();
        if (units > 0 && units <= mostUnits) Choose(0, 0, 0);
        // Choose stops at 1001 teams, which is the sign of too many. A part of them would pass for
        // the whole, so none are kept.
        if (teams_.size() > mostTeams) teams_.clear();
        return std::move(teams_);
    }
    bool HasRefused() const { return hasRefused_; } // a choice that can't do the work

private:
    static constexpr std::size_t mostTeams = 1000;
    static constexpr unsigned mostUnits = 10; // of one job
    struct Power {                            // may be for the solver to choose
        double least = 0, most = 0;
    };
    // A volume and the summed power of those who work on it. Usages with the same variable share
    // one entry.
    struct Work {
        QXEVariable* volume;
        Power power;

        void Join(Power other, int sign) {
            power.least += sign * other.least;
            power.most += sign * other.most;
        }
    };

    const ProjectPlan::Time shortest_, longest_;
    const Numbers &people_, &choices_;
    std::vector<Work> works_;
    std::vector<QXEPoolUsage*> usages_;
    std::vector<ProjectPlan::Member> members_;
    std::vector<ProjectPlan::Team> teams_;
    bool hasRefused_ = false;

    Work& WorkOf(QXEVariable* volume) {
        for (Work& work : works_)
            if (work.volume == volume) return work;
        // The reference holds until the next volume is added, so callers use it at once.
        return works_.emplace_back(Work{volume, {}});
    }

    static Power PowerOf(const QXEResource* resource, const char* slot) {
        Power power;
        // A resource without this slot has no power: it can be chosen but adds nothing.
        if (QXEVariable* variable = resource->GetSlot(slot)) variable->GetValue(power.least, power.most);
        return power;
    }

    void Choose(std::size_t usage, unsigned unit, int last) {
        if (teams_.size() > mostTeams) return;
        if (usage == usages_.size()) return Add();
        QXEPoolUsage& from = *usages_[usage];
        if (unit == from.GetUnits()) return Choose(usage + 1, 0, 0);
        // The units of a usage have successive numbers, from that of its first choice.
        const int choice = choices_.at(&from) + int(unit);
        if (unit == 0 && !from.IsStrong()) {
            // Place 0 and person -1 mark a unit that nobody fills; no power is added for it.
            members_.push_back({choice, 0, -1, false});
            Choose(usage, 1, 0);
            members_.pop_back();
        }
        // Places count from 1 and go up from unit to unit: two units from three free resources
        // give 1 and 2, 1 and 3, 2 and 3, but not 2 and 1.
        for (int place = last + 1; place <= int(from.GetPool()->Count()); ++place) {
            const QXEResource* resource = from.GetPool()->GetResources()[place - 1];
            const int person = people_.at(resource);
            // The same person may be in several pools but can fill only one unit of the team.
            const bool isTaken =
                std::any_of(members_.begin(), members_.end(),
                            [person](const ProjectPlan::Member& member) { return member.person == person; });
            if (isTaken) continue;
            const Power power = PowerOf(resource, from.GetPowerName());
            members_.push_back({choice, place, person, from.IsExclusive()});
            WorkOf(from.GetVolume()).Join(power, 1);
            Choose(usage, unit + 1, place);
            WorkOf(from.GetVolume()).Join(power, -1);
            members_.pop_back();
        }
    }

    void Add() {
        if (const std::optional<ProjectPlan::Team> team = MakeTeam())
            teams_.push_back(*team);
        else
            hasRefused_ = true;
    }

    // The shortest time in which each volume of work is done.
    std::optional<ProjectPlan::Team> MakeTeam() const {
        constexpr double rounding = 1e-9;
        double least = double(shortest_), most = double(longest_);
        for (const Work& work : works_) {
            double low = 0, high = 0;
            work.volume->GetValue(low, high);
            if (work.power.most <= 0 && low > 0) return {};
            // A volume of 10 with a power of at most 4 takes 2.5, so 3 units of time. The rounding
            // keeps a quotient like 3.0000000001 at 3 instead of raising it to 4.
            if (work.power.most > 0) least = std::max(least, std::ceil(low / work.power.most - rounding));
            // The least power limits the time from above: with at least 3, a volume of at most 10
            // is used up after 3 whole units. Without a least power there is no such limit.
            if (work.power.least > 0) most = std::min(most, std::floor(high / work.power.least + rounding));
        }
        // No whole duration fits: a volume of exactly 10 at a power of exactly 4 needs at least 3
        // and at most 2.
        if (least > most) return {};
        return ProjectPlan::Team{ProjectPlan::Time(least), ProjectPlan::Time(most), members_};
    }
};

} // namespace

std::vector<ProjectPlan::Team> FindTeams(const QXEJob& job, ProjectPlan::Time& shortest, ProjectPlan::Time& longest,
                                         const Numbers& people, const Numbers& choices) {
    TeamFinder finder(job, shortest, longest, people, choices);
    std::vector<ProjectPlan::Team> teams = finder.Find();
    if (teams.empty()) return teams;
    shortest = ProjectPlan::never;
    longest = 0;
    for (const ProjectPlan::Team& team : teams) {
        shortest = std::min(shortest, team.stretch);
        longest = std::max(longest, team.longest);
    }
    // If all teams take the same time, the narrowed durations say enough. After a refusal the list
    // has to stay, as it alone tells which choices can do the work.
    if (shortest == longest && !finder.HasRefused()) teams.clear(); // whoever does it
    return teams;
}
