#pragma once

#include "scheduler/model/TQXProject.h"
#include "scheduler/model/TQXSaveGuard.h"

// A project that is exchanged with other planners. Loading adds what the file holds to the project; saving writes what
// the format can hold. The first parameter of the session names the file.
class TQXMPXProject : public TQXProject {
public:
    using TQXProject::TQXProject;

    // False, with the last error set, for a file that can't be opened or is no MPX file.
    bool load(const IQXParams& params) override;
    // False, with the last error set and the old file untouched, when anything goes wrong.
    bool save(const IQXParams& params) override;

private:
    TQXSaveGuard guard;
};
