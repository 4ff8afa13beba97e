/*
 * Gives each test a machine with its providers loaded and takes both down afterwards. A test calls
 * open() for a session, fills the session's project through the static helpers and reads the times
 * of a solution with time(). The helpers keep no state and change only the project they are given,
 * while the sessions of one test share the machine.
 */
#pragma once

#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/model/IQXVM.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/dump.h"
#include "scheduler/model/model.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

// A session of the real session layer with the plug-ins that lie beside the test program, and short ways to say what a
// test is about.
class OpenSession : public testing::Test {
protected:
    OpenSession() : vm(IQXVM::create()) {
        // On Linux this link leads to the running program, so the plug-ins are found whatever the
        // working directory is.
        vm.initProviders(std::filesystem::read_symlink("/proc/self/exe").parent_path().c_str());
    }
    ~OpenSession() override {
        // The providers belong to the machine and have to be finished while it still exists.
        vm.finiProviders();
        IQXVM::destroy(vm);
    }

    IQXSession& open(int provider = memoryProvider) { return vm.findProvider(provider, 0, 0)->createSession(); }

    static IQXJob& addJob(IQXProject& project, const char* name, int duration) {
        IQXJob& job = project.createJob(nullptr);
        job.setName(name);
        job.getSlots().getAt(durationSlot)->setValue(TIValue(duration));
        return job;
    }
    // The arguments read as finish of first plus lag <= start of second. If first ends at 5 and
    // the lag is 2, second starts at 7 or later.
    static void order(IQXProject& project, IQXJob& first, IQXJob& second, int lag = 0) {
        auto& args = project.addStatement(idJobOrderCC)->getArgs();
        args.getAt(firstJobArg)->setObject(&first);
        args.getAt(firstSlotArg)->setValue(TIValue(finishSlot));
        args.getAt(lagArg)->setValue(TIValue(lag));
        args.getAt(relationArg)->setValue(TIValue(cmLessEqual));
        args.getAt(secondJobArg)->setObject(&second);
        args.getAt(secondSlotArg)->setValue(TIValue(startSlot));
    }
    static void finishBy(IQXProject& project, int latest) {
        // The value is a range, so 30 allows every finish from 0 to 30 and doesn't fix it at 30.
        project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, latest}));
    }
    static IQXProfile& ownProfile(IQXProject& project, int solutions) {
        IQXProfile& profile = project.createProfile();
        profile.setMaxSolutions(solutions);
        project.setActiveProfile(profile);
        return profile;
    }
    // "[0, 12]" or "5": the start (0), finish (1) or duration (2) of a job in a solution.
    static std::string time(const IQXSolution& solution, const IQXJob& job, int slot) {
        const TIInt value = solution.findObject(*job.getSlots().getAt(slot))->asIInt();
        return value.lo == value.hi ? std::to_string(value.lo)
                                    : "[" + std::to_string(value.lo) + ", " + std::to_string(value.hi) + "]";
    }

    // Though a reference, it is owned here: the constructor creates the machine and the destructor
    // destroys it.
    IQXVM& vm;
};
