#pragma once

#include "scheduler/model/TQXDataProvider.h"

// Keeps projects in memory only: nothing is loaded or saved.
class TQXMemoryProvider : public TQXDataProvider {
public:
    TQXMemoryProvider();

    IQXProject& createProject(IQXSession& session) override;
};
