#pragma once

#include "scheduler/model/IQXCompound.h"
#include "scheduler/model/IQXEnum.h"

// What one argument of a statement stands for, and the value it starts with.
class IQXParameter : public virtual IQXComponent {
public:
    virtual const IQXStatementClass& getClass() const = 0;
    virtual IQXStatementClass& getClass() = 0;

    virtual void setType(TQXParameterType type) = 0;
    virtual TQXParameterType getType() const = 0;

    // The type of the objects that an object argument is meant for; nothing checks it.
    virtual void setSubType(TQXObjectType type) = 0;
    virtual TQXObjectType getSubType() const = 0;

    virtual bool setValue(const TIValue& value) = 0;
    virtual const TIValue& getValue() const = 0;
    virtual TIValue& getValue() = 0;

    // The choices; null when the parameter has none.
    virtual const IQXEnum* getEnum() const = 0;
    virtual IQXEnum* getEnum() = 0;
};

// A kind of constraint or goal, with the parameters that its statements fill.
class IQXStatementClass : public virtual IQXCompound {
public:
    virtual TQXStatementType getType() const = 0;

    virtual const IQXObjectContainer<IQXParameter>& getParameters() const = 0;
    virtual IQXObjectContainer<IQXParameter>& getParameters() = 0;

    virtual IQXParameter& addParameter(TQXParameterType type) = 0;
    virtual bool delParameter(const IQXParameter& parameter) = 0;
    virtual void initParameters() = 0;
};
