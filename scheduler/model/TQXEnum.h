#pragma once

#include "scheduler/base/dstring.h"
#include "scheduler/model/IQXEnum.h"
#include "scheduler/model/TQXContainer.h"

class TQXEnumValue : public IQXEnumValue {
public:
    TQXEnumValue() = default;

    // Names itself; an index that the enumeration does not have stays nameless.
    TQXEnumValue(TQXEnumType type, int index);

    const dstring& getName() const override { return name; }
    const dstring& getDescr() const override { return descr; }
    int getIndex() const override { return index; }
    bool getDefaultState() const override { return defaultState; }
    void setState(bool on) override { state = on; }
    bool getState() const override { return state; }
    const IQXContainer<IQXEnumValue>& getValues() const override { return values; }
    IQXContainer<IQXEnumValue>& getValues() override { return values; }

    // The same value, not one like it.
    bool operator==(const TQXEnumValue& other) const { return this == &other; }

private:
    dstring name;
    dstring descr;
    int index = 0;
    bool defaultState = false;
    bool state = false;
    TQXContainer<IQXEnumValue, TQXEnumValue> values;
};

// An enumeration with all its values. Copies are independent.
class TQXEnum : public IQXEnum {
public:
    explicit TQXEnum(TQXEnumType type);
    TQXEnum(TQXEnumType type, int defaultIndex);

    TQXEnumType getType() const override { return type; }
    const IQXContainer<IQXEnumValue>& getValues() const override { return values; }
    IQXContainer<IQXEnumValue>& getValues() override { return values; }
    int getDefaultIndex() const override { return defaultIndex; }

    // The same enumeration, not one like it.
    bool operator==(const TQXEnum& other) const { return this == &other; }

private:
    TQXEnumType type;
    TQXContainer<IQXEnumValue, TQXEnumValue> values;
    int defaultIndex;
};
