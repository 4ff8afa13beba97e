#pragma once

#include "scheduler/model/TQXProject.h"
#include "scheduler/model/TQXSaveGuard.h"

// A project that is kept in a file of its own: a storage file with one section for each table. The first parameter of
// the session names the file.
class TQXFileProject : public TQXProject {
public:
    using TQXProject::TQXProject;

    // False, with the last error set and the open project untouched, for a file that can't be read.
    bool load(const IQXParams& params) override;
    // False, with the last error set and the old file untouched, when anything goes wrong.
    bool save(const IQXParams& params) override;

private:
    TQXSaveGuard guard;
};
