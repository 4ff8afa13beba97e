#pragma once

#include "scheduler/model/IQXParam.h"
#include "scheduler/model/TQXContainer.h"

// A parameter that takes every text. A provider fills the members; a derived class may refuse values in checkValue.
class TQXParam : public IQXParam {
public:
    TQXParamType getType() override { return type; }
    const dstring& getName() const override { return name; }
    const dstring& getDescr() const override { return descr; }
    bool checkValue(const dstring&) const override { return true; }
    bool setValue(const dstring& text) override {
        if (!checkValue(text)) return false;
        value = text;
        return true;
    }
    const dstring& getValue() const override { return value; }
    bool isEnabled() const override { return enabled; }
    bool isRequired() const override { return required; }

    // The same parameter, not one like it.
    bool operator==(const TQXParam& other) const { return this == &other; }

    // A copy of the same class, so that a session's copy refuses what the provider's own refuses.
    virtual TQXParam* clone() const { return new TQXParam(*this); }

    dstring name; // unique among the parameters of a provider; session files use it as key
    dstring descr;
    TQXParamType type = patNone;
    dstring value;
    bool enabled = true;
    bool required = false;
};

using TQXParams = TQXContainer<IQXParam, TQXParam>;
