/*
 * Fills a project with 300 jobs, 15 for each of 20 orders, and links each job to the next of its
 * order by 14 statements per order. The fixed seed repeats the same numbers on every run, though
 * std::shuffle may use them differently from one library to another.
 */
#pragma once

#include "scheduler/model/TQXUid.h"
#include "scheduler/model/model.h"

#include <algorithm>
#include <random>
#include <vector>

// A shop that takes minutes to be proven: every order goes through all machines, each in its own sequence, and the
// shortest plan is wanted.
inline void fillHardShop(IQXProject& project) {
    constexpr int orders = 20, machineCount = 15, longest = 99;
    enum { duration = 2 }; // a slot
    std::mt19937 random(1);
    std::vector<IQXResource*> machines;
    for (int i = 0; i < machineCount; ++i) machines.push_back(&project.createResource(nullptr));
    for (int order = 0; order < orders; ++order) {
        std::shuffle(machines.begin(), machines.end(), random);
        IQXJob* before = nullptr;
        for (IQXResource* machine : machines) {
            IQXJob& job = project.createJob(nullptr);
            // The remainder is 0 to 98, so durations run from 1 to 99 and none is zero.
            job.getSlots().getAt(duration)->setValue(TIValue(int(random() % longest) + 1));
            job.attachResource(*machine, true, nullptr, nullptr);
            if (before) {
                auto& args = project.addStatement(idJobOrderCC)->getArgs();
                args.getAt(firstJobArg)->setObject(before);
                // The second slot keeps its default, the start, so the earlier job must finish
                // before this one starts.
                args.getAt(firstSlotArg)->setValue(TIValue(finishSlot));
                args.getAt(secondJobArg)->setObject(&job);
            }
            before = &job;
        }
    }
    IQXProfile& profile = project.createProfile();
    profile.setMaxSolutions(1);
    profile.addStatement(idMinimizeJobDurationGC)->getArgs().getAt(0)->setObject(&project.getMainJob());
    project.setActiveProfile(profile);
}
