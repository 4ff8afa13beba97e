#pragma once

#include "scheduler/model/IQXObject.h"

// An update bracket for a scope: who listens may wait for its end before looking at the object.
class TQXAutoUpdate {
public:
    explicit TQXAutoUpdate(IQXObject& object) : object(object) { object.beginUpdate(); }
    ~TQXAutoUpdate() { object.endUpdate(); }
    TQXAutoUpdate(const TQXAutoUpdate&) = delete;
    TQXAutoUpdate& operator=(const TQXAutoUpdate&) = delete;

private:
    IQXObject& object;
};
