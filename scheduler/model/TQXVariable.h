/*
 * Stores a value together with its kind and type, read through inline getters and changed through
 * overridable setters.
 */
#pragma once

#include "scheduler/model/IQXVariable.h"
#include "scheduler/model/TQXComponent.h"

class TQXVariable : public TQXComponent, public virtual IQXVariable {
public:
    explicit TQXVariable(TQXProject* project, TQXVariableKind kind = vkCommon, TQXVariableType type = vtString);

    IQXVariable& clone() const override { return makeWorkingCopy(*this); }
    /* Deletes the object itself, so it must come from new and not be used afterwards. */
    void destroy() const override { delete this; }
    IQXVariable& copy(const IQXVariable& other) override;
    TUid getStructID() const override { return {}; }
    void setKind(TQXVariableKind newKind, TQXVariableType newType) override;
    TQXVariableKind getKind() const override { return kind; }
    void setType(TQXVariableType newType) override;
    TQXVariableType getType() const override { return type; }
    bool setValue(const TIValue& newValue) override;
    const TIValue& getValue() const override { return value; }
    /* Gives direct access to the value: a change made through it does not pass setValue and its
       atChange. */
    TIValue& getValue() override { return value; }

private:
    TQXVariableKind kind;
    TQXVariableType type;

protected:
    TIValue value;
};
