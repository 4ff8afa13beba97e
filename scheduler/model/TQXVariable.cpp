/*
 * Keeps a variable's kind, type and value in step and reports changes through notifications sent
 * after the fields are set.
 */
#include "scheduler/model/TQXVariable.h"

TQXVariable::TQXVariable(TQXProject* project, TQXVariableKind kind, TQXVariableType type)
    : TQXComponent(project), kind(kind), type(type), value(TIValue::TType(type), getFormat()) {
    setObjectType(otVariable);
}

IQXVariable& TQXVariable::copy(const IQXVariable& other) {
    const auto& source = implementation<const TQXVariable>(other);
    // Copying onto itself ends here, without an atCopy notification.
    if (this == &source) return *this;
    *this = source;
    sendNotification(atCopy);
    return *this;
}

void TQXVariable::setKind(TQXVariableKind newKind, TQXVariableType newType) {
    kind = newKind;
    // Sends the one atChange for both changes, once the kind is already set.
    setType(newType);
}

void TQXVariable::setType(TQXVariableType newType) {
    type = newType;
    value.setType(TIValue::TType(newType));
    sendNotification(atChange);
}

bool TQXVariable::setValue(const TIValue& newValue) {
    value.set(newValue);
    sendNotification(atChange);
    return true;
}
