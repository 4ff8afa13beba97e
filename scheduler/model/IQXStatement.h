#pragma once

#include "scheduler/model/IQXComponent.h"

// One argument of a statement: an object of the project, or a value.
class IQXArg : public virtual IQXObject {
public:
    virtual const IQXStatement& getStatement() const = 0;
    virtual IQXStatement& getStatement() = 0;
    virtual const IQXParameter* getParameter() const = 0;

    // Starts anew as an argument of that type, silently.
    virtual void setType(TQXParameterType type) = 0;
    virtual TQXArgType getType() const = 0;

    virtual bool setObject(IQXObject* object) = 0;
    virtual const IQXObject* getObject() const = 0;
    virtual IQXObject* getObject() = 0;

    virtual bool setValue(const TIValue& value) = 0;
    virtual const TIValue& getValue() const = 0;
    virtual TIValue& getValue() = 0;

    // False, with the last error set, for an object argument without object.
    virtual bool checkArg() const = 0;
};

// The arguments of an order of two jobs (idJobOrderCC): this end of the first one, plus the lag, is less than, equal to
// or greater than that end of the second.
enum TQXJobOrderArg : int { firstJobArg, firstSlotArg, lagArg, relationArg, secondJobArg, secondSlotArg };

// One constraint or goal. By the type of its class it has one argument a parameter, a list of arguments, or a text in
// the modelling language.
class IQXStatement : public virtual IQXComponent {
public:
    // Null for a statement that no compound holds.
    virtual const IQXCompound* getCompound() const = 0;
    virtual IQXCompound* getCompound() = 0;

    // A temporary copy, to be released with destroy.
    virtual IQXStatement& clone() const = 0;
    virtual void destroy() const = 0;
    virtual IQXStatement& copy(const IQXStatement& other) = 0;

    virtual const IQXStatementClass& getBaseClass() const = 0;

    // Only lists grow and shrink: for other statements addArg answers null and delArg false.
    virtual const IQXObjectContainer<IQXArg>& getArgs() const = 0;
    virtual IQXObjectContainer<IQXArg>& getArgs() = 0;
    virtual IQXArg* addArg() = 0;
    virtual bool delArg(const IQXArg& arg) = 0;
    virtual void initArgs() = 0;

    // False, with the last error set, when the arguments make no sense together.
    virtual bool checkArgs() const = 0;

    // The text as the user wrote it, or, parsed by the session, in the form that survives renaming.
    virtual bool setModel(const dstring& text, bool parse) = 0;
    virtual dstring& getModel(dstring& text, bool unparse) const = 0;
    virtual void setParsed(bool parsed) = 0;
    virtual bool isParsed() const = 0;
};
