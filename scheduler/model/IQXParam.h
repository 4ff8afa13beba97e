#pragma once

#include "scheduler/base/dstring.h"
#include "scheduler/model/IQXContainer.h"

// What kind of text a parameter holds. Only windows care: they choose by it how to edit the value.
enum TQXParamType : int { patNone = 0, patText = 1, patFile = 5 };

// One setting that a data provider needs to reach its store, such as the name of a file.
class IQXParam {
public:
    virtual ~IQXParam() = default;

    virtual TQXParamType getType() = 0;
    virtual const dstring& getName() const = 0;
    virtual const dstring& getDescr() const = 0;

    // setValue keeps the old value, and answers false, when checkValue refuses the new one.
    virtual bool checkValue(const dstring& value) const = 0;
    virtual bool setValue(const dstring& value) = 0;
    virtual const dstring& getValue() const = 0;

    virtual bool isEnabled() const = 0;
    virtual bool isRequired() const = 0;
};

// Finds a parameter by its exact name.
struct CompareParamName {
    bool operator()(const IQXParam& param, const dstring& name) const { return param.getName() == name; }
};
