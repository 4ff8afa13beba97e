/*
 * Carries a change of a class slot or a statement class parameter on to the objects made from it.
 * Each function asks referring() for the holders of one link and adds to, removes from, retypes or
 * notifies them in project order. That answer is a separate vector, so a loop may unlink the
 * holder at hand without upsetting its own walk.
 */
#include "scheduler/model/references.h"

// The main job keeps the slots that it was made with.
void TQXProject::addSlot(TQXClass& item, TQXClassSlot& slot) {
    for (TQXStruct* instance : referring(item, &TQXStruct::baseClass))
        if (instance != mainJob.get()) instance->addSlot(slot);
}

void TQXProject::delSlot(TQXClassSlot& slot) {
    // With true, temporary objects count as well, so no copy keeps a slot whose class slot goes
    // away.
    for (TQXSlot* instance : referring(slot, &TQXSlot::baseSlot, true))
        static_cast<TQXStruct&>(*instance->owner).delSlot(slot);
    releaseVariable(slot);
    for (TQXResourceUsage* usage : referring(slot, &TQXResourceUsage::power)) destroy(*usage);
}

void TQXProject::changeSlot(TQXClassSlot& slot, TQXActionType action) {
    for (TQXSlot* instance : referring(slot, &TQXSlot::baseSlot)) instance->sendNotification(action);
}

void TQXProject::changeSlotType(TQXClassSlot& slot, TQXVariableType type) {
    for (TQXSlot* instance : referring(slot, &TQXSlot::baseSlot, true)) instance->setType(type);
}

void TQXProject::addParameter(TQXStatementClass& item, TQXParameter& parameter) {
    for (TQXStatement* statement : referring(item, &TQXStatement::baseClass))
        if (statement->getOwner() == this) statement->addParameter(parameter);
}

void TQXProject::delParameter(TQXStatementClass& item, TQXParameter& parameter) {
    for (TQXStatement* statement : referring(item, &TQXStatement::baseClass))
        if (statement->getOwner() == this) statement->delParameter(parameter);
}

void TQXProject::changeParameter(TQXParameter& parameter, TQXActionType action) {
    for (TQXArg* arg : referring(parameter, &TQXArg::parameter)) arg->sendNotification(action);
}

void TQXProject::changeParameterType(TQXParameter& parameter, TQXParameterType type) {
    // The project is checked through the statement that owns the argument; arguments of statements
    // with another owner keep their type.
    for (TQXArg* arg : referring(parameter, &TQXArg::parameter))
        if (arg->owner->getOwner() == this) arg->setType(type);
}
