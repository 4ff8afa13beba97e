/*
 * Builds one connected project from variables, classes, resources, jobs, statements, a profile and
 * two solutions. Many values are chosen to be awkward to write and read back: line breaks, quotes,
 * backslashes, empty texts and reals that need all their digits. Later steps use the references
 * and names of earlier ones, so the order matters. The predefined classes and statement classes
 * must already exist, because the results of looking them up are used without a test.
 */
#pragma once

#include "scheduler/model/TQXUid.h"
#include "scheduler/model/model.h"

#include <string>

// Fills an empty project with every kind of object, reference and value that a store has to keep.
inline void fillSampleProject(IQXProject& project) {
    IQXVariable& text = project.createVariable(vkCommon, vtString);
    text.setName("Motto");
    text.setValue(TIValue("first\r\nsecond, \"third\"", TIValue::ttString));
    IQXVariable& amount = project.createVariable(vkCommon, vtReal);
    amount.setName("Amount");
    // The sum is 0.30000000000000004 as a double, so a store that writes 15 digits would read back
    // 0.3, another number.
    amount.setValue(TIValue(0.1 + 0.2));

    // A class that other things are made from, with slots and statements of its own.
    IQXClass& welding = project.createClass(*project.findClass(idStandardJC));
    welding.setName("Welding");
    IQXClassSlot& cost = welding.addSlot(vkCommon, vtIntervalReal);
    cost.setName("Cost");
    cost.setValue(TIValue(TIReal{1, 1e9}));
    IQXClassSlot& rods = welding.addSlot(vkVolume, vtInteger);
    rods.setName("Rods");
    // A text of 600 characters, far longer than the others here.
    rods.setDescr(dstring(std::string(600, 'x').c_str()));
    // The text names both slots, so it follows them.
    welding.addStatement(idClassFreeHandCC)->setModel("Cost = 2 * Duration;\r\nRods > 0;", false);
    IQXClass& machineClass = project.createClass(*project.findClass(idStandardRC));
    machineClass.setName("Machine");
    IQXClassSlot& speed = machineClass.addSlot(vkPower, vtInteger);
    speed.setName("Speed");

    IQXQuantity& steel = project.createQuantity(nullptr);
    steel.setName("Steel");
    // One break at a single point and one over an interval from 10 to 12.
    steel.addBreak(TIValue(5), TIValue(100.5));
    steel.addBreak(TIValue(TIInt{10, 12}), TIValue(7));
    IQXDiscrete& crew = project.createDiscrete(nullptr);
    crew.setName("Crew");
    crew.attachQuantity(steel, TIValue(2), ctPerTime);

    IQXResource& first = project.createResource(&machineClass);
    IQXResource& second = project.createResource(&machineClass);
    // The second machine keeps the name that it was created with, so given and generated names
    // both occur.
    first.setName("Lathe");
    project.findSlot(first, "Speed")->setValue(TIValue(3));
    IQXResourcePool& pool = project.createResourcePool();
    pool.setName("Lathes");
    pool.attachResource(first);
    pool.attachResource(second);

    IQXJob& outer = project.createJob(nullptr);
    IQXJob& weld = project.createJob(&welding);
    IQXJob& paint = project.createJob(nullptr);
    weld.setName("Weld");
    // The end is a backslash and the digit zero, not a null character. A store that escapes
    // characters must not mix up the two.
    outer.setDescr("Two lines,\r\nwith \"quotes\"\tand a tab \\0");
    // These properties cover a bare line feed, an empty text, a text that looks like an escape,
    // and a value made from its type alone.
    outer.addProperty("Colour", TIValue("a\nb", TIValue::ttString));
    outer.addProperty("Empty", TIValue("", TIValue::ttString));
    outer.addProperty("Mark", TIValue("\\1", TIValue::ttString));
    outer.addProperty("Undefined", TIValue(TIValue::ttReal));
    outer.setTightSubjobs(true);
    outer.attachJob(weld);
    outer.attachJob(paint);
    weld.addProperty("Note", TIValue("rush", TIValue::ttString));
    weld.getSlots().getAt(startSlot)->addProperty("Two\nlines", TIValue(3));
    // Even an empty property name has to survive, here on a slot of the main job.
    project.getMainJob().getSlots().getAt(finishSlot)->addProperty("", TIValue(TIReal{0.1, 2}));
    project.addProperty("Client, \\2:", TIValue(true));
    project.findSlot(weld, "Rods")->setValue(TIValue(12));
    // The consumption refers to slots of jobs that a store reads later.
    crew.attachQuantity(steel, *project.findSlot(weld, "Rods"), ctAllAtStart);
    outer.attachQuantity(steel, *project.findSlot(weld, "Rods"), ctAllAtFinish);
    // A constant amount here, a variable in the next line: the two ways to state a consumption.
    weld.attachDiscrete(crew, TIValue(2));
    paint.attachDiscrete(crew, amount);
    weld.attachResource(first, true, &speed, &amount);
    IQXResourceUsage& choice = paint.attachResource(pool, 1, true, false, nullptr, project.findSlot(weld, "Rods"));
    // Narrows the usage of the pool to one of its two members.
    choice.attachResource(second);

    IQXStatementClass& gap = project.createConstraintClass();
    gap.setName("Gap");
    // One parameter of each type: object, value and choice.
    IQXParameter& job = gap.addParameter(ptObject);
    job.setSubType(otJob);
    IQXParameter& length = gap.addParameter(ptValue);
    length.getValue().setType(TIValue::ttInt);
    length.setValue(TIValue(4));
    gap.addParameter(ptEnum);
    // A class reads its statements before the statement class that they are made from.
    weld.addStatement(idStructFreeHandCC)->setModel("Start >= 2;", false);

    IQXStatement& order = *project.addStatement(idJobOrderCC);
    order.setName("WeldFirst");
    // The first argument becomes the weld job and any other object argument the paint job;
    // arguments with values stay as they were created.
    for (IQXArg& arg : order.getArgs())
        if (arg.getType() == artObject) arg.setObject(&arg == order.getArgs().getAt(0) ? &weld : &paint);
    IQXStatement& unsimultaneous = *project.addStatement(idUnsimultCC);
    // A statement over a list gets its arguments one by one, here three.
    for (IQXJob* member : {&outer, &weld, &paint}) {
        IQXArg* arg = unsimultaneous.addArg();
        arg->setObject(member);
    }
    project.addStatement(gap);
    IQXStatement& free = *project.addStatement(idFreeHandCC);
    free.setModel("Amount < 5; // \"sure\"\r\n", false);

    IQXProfile& quick = project.createProfile();
    quick.setName("Quick");
    quick.setAccuracyDigits(2);
    quick.setMaxSolutions(7);
    // Turns the heuristic to the opposite of its present state, so the stored setting differs from
    // the initial one whichever that is.
    quick.setHeuristic(htPoolsFirst, !quick.findHeuristic(htPoolsFirst)->getState());
    quick.addStatement(idMinimizeGC)->getArgs().getAt(0)->setObject(&amount);
    project.setActiveProfile(quick);

    IQXSolution& refined = project.createSolution(true);
    // The values must exist before findObject can answer them. The real set next is the double
    // just above that of the model, and both look alike at 15 digits.
    refined.createValues();
    // Nearer to the model's value than anybody prints it.
    refined.findObject(amount)->asReal(0.30000000000000010);
    IQXSolution& found = project.createSolution(false);
    found.createValues();
    // The model has 12 in this slot, so a mix-up of the two would show.
    found.findObject(*project.findSlot(weld, "Rods"))->asInt(13);
    found.createUsages();
    found.getUsage(paint)->addUsage(choice).attachResource(first);
    // Comes after the record has been added and given its resource.
    found.linkUsages();
}
