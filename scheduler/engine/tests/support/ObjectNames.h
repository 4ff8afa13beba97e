/*
 * Answers the text parser's questions for objects from a map of names. One lookup gives an object
 * if its dynamic type fits the asked kind, the other goes on from an owner to one of its slots,
 * and both give null when the name is unknown or the type doesn't fit. The map holds plain
 * pointers, so the objects must outlive their use here.
 */
#pragma once

#include "scheduler/engine/engine.h"

#include <map>
#include <string>

// Finds what texts call by its name, as the session does: each kind on its own.
class ObjectNames : public QXEFindObject {
public:
    std::map<std::string, IQXEObject*> names;

    IQXEObject* find(const dstring& name, int& kind) override {
        const auto found = names.find(name.str());
        if (found == names.end()) return nullptr;
        // The typed null pointer is there just to choose Kind; nothing reads through it.
        const auto is = [&]<class Kind>(Kind*) { return dynamic_cast<Kind*>(found->second) != nullptr; };
        // Even pdAny asks for a type, IQXEStructObject, and a kind that isn't listed finds
        // nothing.
        const bool fits = kind == pdAny                ? is((IQXEStructObject*)nullptr)
                          : kind == pdJob              ? is((IQXEJob*)nullptr)
                          : kind == pdResource         ? is((IQXEResource*)nullptr)
                          : kind == pdQuantityResource ? is((IQXEQuantityResource*)nullptr)
                          : kind == pdDiscreteResource ? is((IQXEDiscreteResource*)nullptr)
                          : kind == pdClass            ? is((IQXEClass*)nullptr)
                          : kind == pdVariable         ? is((IQXEVariable*)nullptr)
                          : kind == pdResourcePool     ? is((IQXEResourcePool*)nullptr)
                                                       : false;
        return fits ? found->second : nullptr;
    }
    IQXEObject* findMember(const dstring& owner, const dstring& member, int&) override {
        const auto found = names.find(owner.str());
        auto* object = found == names.end() ? nullptr : dynamic_cast<IQXEStruct*>(found->second);
        return object ? object->QXIGetSlot(member.str()) : nullptr;
    }
};
