/*
 * Builds and edits quantities, their lists of breaks, and the usages that tie a quantity to a
 * consumer. A quantity owns its breaks: both forms of addBreak() create them, and destroyBreak()
 * is where delBreak() and initBreaks() end them. The usage setters store a link or value, and most
 * then send atChange so that listeners hear of it.
 */
#include "scheduler/model/TQXQuantity.h"

#include "scheduler/model/TQXProject.h"

TQXBreak::TQXBreak(TQXProject* project)
    : TQXObject(project), time(TIValue::ttIInt, getFormat()), addition(TIValue::ttIReal, getFormat()) {
    setObjectType(otBreak);
}

TQXQuantity::TQXQuantity(TQXProject* project, TQXClass& quantityClass)
    : TQXStruct(project, quantityClass), breaks(this, breaks.owning) {
    setObjectType(otQuantity);
}

// The list is set up anew for this object, since a list belongs to one holder, and then filled
// from the other's.
TQXQuantity::TQXQuantity(const TQXQuantity& other) : TQXStruct(other), breaks(this, breaks.owning) {
    breaks.copy(other.breaks);
}

IQXQuantity& TQXQuantity::copy(const IQXQuantity& other) {
    const auto& source = implementation<const TQXQuantity>(other);
    // If copyStruct() reports false, the breaks stay as they are and no atCopy goes out.
    if (!copyStruct(source)) return *this;
    breaks.copy(source.breaks);
    sendNotification(atCopy);
    return *this;
}

IQXBreak& TQXQuantity::addBreak() {
    auto* item = new TQXBreak(project);
    breaks.append(*item);
    sendNotification(atChange);
    return *item;
}

IQXBreak& TQXQuantity::addBreak(const TIValue& time, const TIValue& addition) {
    IQXBreak& item = addBreak();
    item.setTime(time);
    item.setAddition(addition);
    return item;
}

bool TQXQuantity::delBreak(const IQXBreak& item) {
    // A break of another quantity is not found, gives a negative position and is left alone.
    const int position = breaks.indexOf(implementation<const TQXBreak>(item));
    if (position < 0) return false;
    destroyBreak(position);
    return true;
}

void TQXQuantity::initBreaks() {
    while (breaks.size() > 0) destroyBreak(0);
}

void TQXQuantity::destroyBreak(int position) {
    // The break leaves the list before it is deleted. References that addBreak() handed out for it
    // are dead from here on.
    delete &breaks.remove(position);
    sendNotification(atChange);
}

TQXQuantityUsage::TQXQuantityUsage(TQXProject* project, TQXConsumptionType consumptionType, TQXStruct* consumer)
    : TQXComponent(project, false),
      quantity(*this),
      variable(*this),
      consumer(*this, consumer),
      consumptionType(consumptionType),
      value(ireal(0.0), getFormat()) {
    setObjectType(otQuantityUsage);
}

void TQXQuantityUsage::setQuantity(IQXQuantity* newQuantity) {
    quantity = implementation<TQXQuantity>(newQuantity);
    sendNotification(atChange);
}

void TQXQuantityUsage::setConsumptionType(TQXConsumptionType newType) {
    consumptionType = newType;
    sendNotification(atChange);
}

void TQXQuantityUsage::setConsumptionVariable(const IQXVariable& newVariable) {
    // The type tells which of the two counts. The value set earlier stays stored, as does the
    // variable when setConsumptionValue() switches back.
    type = qutVariable;
    variable = const_cast<TQXVariable*>(implementation<const TQXVariable>(&newVariable));
    sendNotification(atChange);
}

void TQXQuantityUsage::setConsumptionValue(const TIValue& newValue) {
    type = qutValue;
    value.set(newValue);
    sendNotification(atChange);
}

void TQXQuantityUsage::setStruct(IQXStruct* newConsumer) { consumer = implementation<TQXStruct>(newConsumer); }
