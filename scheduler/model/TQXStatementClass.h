/*
 * Declares a statement class and the parameters it owns, the pattern from which statements get
 * their arguments. A parameter carries a type, a subtype, a default value and, for an enumeration,
 * a set of choices. TQXStatement reads the parameters container directly, by position, so its
 * order is part of the contract.
 */
#pragma once

#include "scheduler/model/IQXStatementClass.h"
#include "scheduler/model/TQXCompound.h"
#include "scheduler/model/TQXEnum.h"

#include <optional>

class TQXStatementClass;

class TQXParameter : public TQXComponent, public virtual IQXParameter {
public:
    TQXParameter(TQXProject* project, TQXParameterType type, TQXStatementClass& owner);

    const IQXStatementClass& getClass() const override;
    IQXStatementClass& getClass() override;
    void setType(TQXParameterType newType) override;
    TQXParameterType getType() const override { return type; }
    void setSubType(TQXObjectType newType) override;
    TQXObjectType getSubType() const override { return subType; }
    bool setValue(const TIValue& newValue) override;
    const TIValue& getValue() const override { return value; }
    TIValue& getValue() override { return value; }
    // Points into the optional, so it is valid as long as the parameter keeps its choices. Null
    // means there are none, and TQXArg::setType then starts at 0.
    const IQXEnum* getEnum() const override { return choices ? &*choices : nullptr; }
    IQXEnum* getEnum() override { return choices ? &*choices : nullptr; }

private:
    // Lets the constructor for predefined classes fill the private fields without the side effects
    // of the setters.
    friend class TQXStatementClass;

    TQXParameterType type;
    TQXObjectType subType = otClass;
    TIValue value;
    std::optional<TQXEnum> choices;
};

class TQXStatementClass : public TQXCompound, public virtual IQXStatementClass {
public:
    // A constraint class of the user, without parameters yet.
    explicit TQXStatementClass(TQXProject* project);

    // One of the predefined classes, by its fixed identifier.
    TQXStatementClass(TQXProject* project, const TUid& id);

    TQXStatementClass(const TQXStatementClass& other);
    ~TQXStatementClass() override;

    TQXStatementType getType() const override { return type; }
    const IQXObjectContainer<IQXParameter>& getParameters() const override { return parameters; }
    IQXObjectContainer<IQXParameter>& getParameters() override { return parameters; }
    IQXParameter& addParameter(TQXParameterType type) override;
    bool delParameter(const IQXParameter& parameter) override;
    void initParameters() override;

    TQXObjectContainer<IQXParameter, TQXParameter> parameters;

private:
    // Expects a parameter of this class; delParameter checks that first.
    void destroyParameter(TQXParameter& parameter);

    // Holds for the classes of the user, since no setter is declared here.
    TQXStatementType type = stFixed;
};
