#pragma once

#include "scheduler/model/TQXDataProvider.h"
#include "scheduler/model/TQXProject.h"

// The first parameter of a session names the file or data source.
inline dstring placeOf(const IQXParams& params) {
    const IQXParam* first = params.getAt(0);
    return first ? first->getValue() : dstring();
}

// A provider whose projects are of the given class, which loads and saves itself, and has one parameter: the place.
template <class Project>
class TQXStoreProvider : public TQXDataProvider {
public:
    IQXProject& createProject(IQXSession& session) override { return *new Project(session); }

protected:
    TQXStoreProvider(int providerID, const char* providerName, const char* providerDescr,
                     TQXProviderType providerType) {
        id = providerID;
        name = providerName;
        descr = providerDescr;
        type = providerType;
        flags = pfCreate | pfRead | pfWrite;
    }

    void addParam(TQXParam* param, const char* paramName, TQXParamType paramType, const char* value) {
        param->name = paramName;
        param->type = paramType;
        param->value = value;
        defaultParams.append(param);
    }
};
