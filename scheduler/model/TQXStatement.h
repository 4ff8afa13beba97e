/*
 * Declares a statement, which is a constraint or a goal, and its arguments. The statement owns the
 * arguments and keeps them in order; each links to a parameter of the class and refers to an
 * object or carries a value, as its type tells. Callers change arguments through addArg, delArg
 * and initArgs, while addParameter and delParameter pass on changes of the class.
 */
#pragma once

#include "scheduler/model/IQXStatement.h"
#include "scheduler/model/TQXComponent.h"
#include "scheduler/model/TQXObjectContainer.h"

class TQXCompound;
class TQXParameter;
class TQXStatement;
class TQXStatementClass;

class TQXArg : public TQXObject, public virtual IQXArg {
public:
    TQXArg(TQXProject* project, TQXStatement& owner, TQXParameter* parameter);
    TQXArg(const TQXArg& other);

    const IQXStatement& getStatement() const override;
    IQXStatement& getStatement() override;
    const IQXParameter* getParameter() const override;
    void setType(TQXParameterType parameterType) override;
    TQXArgType getType() const override { return type; }
    bool setObject(IQXObject* newObject) override;
    const IQXObject* getObject() const override { return object.get(); }
    IQXObject* getObject() override { return object.get(); }
    bool setValue(const TIValue& newValue) override;
    const TIValue& getValue() const override { return value; }
    TIValue& getValue() override { return value; }
    bool checkArg() const override;

    TQXLink<TQXParameter> parameter;
    // A link without ownership: deleting the argument leaves the object alone.
    TQXLink<TQXObject> object;

private:
    TQXArgType type = artObject;
    // Keeps its old content when setType turns the argument into an object argument.
    TIValue value;
};

class TQXStatement : public TQXComponent, public virtual IQXStatement {
public:
    TQXStatement(TQXProject* project, const TQXStatementClass& baseClass, TQXCompound& owner);
    TQXStatement(const TQXStatement& other);
    ~TQXStatement() override;

    const IQXCompound* getCompound() const override;
    IQXCompound* getCompound() override;
    IQXStatement& clone() const override { return makeWorkingCopy(*this); }
    // The statement must come from new, and no reference to it may be used afterwards.
    void destroy() const override { delete this; }
    IQXStatement& copy(const IQXStatement& other) override;
    const IQXStatementClass& getBaseClass() const override;
    const IQXObjectContainer<IQXArg>& getArgs() const override { return args; }
    IQXObjectContainer<IQXArg>& getArgs() override { return args; }
    IQXArg* addArg() override;
    bool delArg(const IQXArg& arg) override;
    void initArgs() override;
    bool checkArgs() const override;
    bool setModel(const dstring& text, bool parse) override;
    dstring& getModel(dstring& text, bool unparse) const override;
    // Only sets the mark that getModel looks at before it asks the session for text.
    void setParsed(bool on) override { parsed = on; }
    bool isParsed() const override { return parsed; }

    // The class has a new parameter, or loses one.
    void addParameter(TQXParameter& parameter);
    void delParameter(const TQXParameter& parameter);

    TQXArg* findArg(const TQXParameter& parameter) const;
    // The argument must belong to this statement; delArg checks that before it calls here.
    void destroyArg(TQXArg& arg);

    // A copy becomes a statement of the project: with identifiers of its own, for the arguments too, and a free name.
    void makeDistinct();

    // Has to lead to a class for the whole life of the statement, as addArg, checkArgs and others
    // dereference it unchecked.
    TQXLink<TQXStatementClass> baseClass;
    TQXObjectContainer<IQXArg, TQXArg> args;

private:
    TQXArg& appendArg(TQXParameter& parameter);

    dstring model;
    bool parsed = false;
};
