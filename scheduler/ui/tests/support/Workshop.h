/*
 * Fills a new project before each test with two jobs, a resource class with slots of four types,
 * two resources, a pool, a quantity, a discrete and a variable. The pointers lead to them, and
 * dump() gives the whole project as text to compare.
 */
#pragma once
// A project with an object of each kind.

#include "scheduler/ui/tests/support/Program.h"

class Workshop : public Program {
protected:
    void SetUp() override {
        // Comes first, so the answers are in place before the project opens.
        Program::SetUp();
        session = &newProject();
        project = session->getProject();
        saw = &addJob(*session, "Saw", 3);
        polish = &addJob(*session, "Polish", 4);
        machine = &project->createClass(*project->getResourceClasses().getAt(0));
        machine->setName("Machine");
        // The slots come before the resources, so Lathe and Mill are made from a finished class.
        addSlot(vkPower, vtIntervalReal, "Speed");
        addSlot(vkCommon, vtIntervalBoolean, "Free");
        addSlot(vkCommon, vtString, "Note");
        addSlot(vkCommon, vtReal, "Price");
        lathe = &project->createResource(machine);
        lathe->setName("Lathe");
        mill = &project->createResource(machine);
        mill->setName("Mill");
        pool = &project->createResourcePool();
        pool->setName("Tools");
        // Mill stays outside, so there is also a resource of this class without a pool.
        pool->attachResource(*lathe);
        steel = &project->createQuantity(nullptr);
        steel->setName("Steel");
        workers = &project->createDiscrete(nullptr);
        workers->setName("Workers");
        volume = &project->createVariable(vkVolume, vtIntervalReal);
        volume->setName("Amount");
        volume->setValue(TIValue(ireal(0.123456, 7)));
    }
    // Works on machine, which must be set already.
    void addSlot(TQXVariableKind kind, TQXVariableType type, const char* name) {
        machine->addSlot(kind, type).setName(name);
    }
    std::string dump() const { return TQXDump::of(*project); }

    QXUISession* session = nullptr;
    IQXProject* project = nullptr;
    IQXJob *saw = nullptr, *polish = nullptr;
    IQXClass* machine = nullptr;
    IQXResource *lathe = nullptr, *mill = nullptr;
    IQXResourcePool* pool = nullptr;
    IQXQuantity* steel = nullptr;
    IQXDiscrete* workers = nullptr;
    IQXVariable* volume = nullptr;
};
