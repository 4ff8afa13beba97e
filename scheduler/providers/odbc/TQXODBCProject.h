#pragma once

#include "scheduler/model/TQXProject.h"
#include "scheduler/model/TQXSaveGuard.h"

// A project that is kept in a relational database, one project a database. The first parameter of the session names the
// data source. A save is one transaction: others see the old project or the new one, never anything between.
class TQXODBCProject : public TQXProject {
public:
    using TQXProject::TQXProject;

    // Both answer false, with the last error set, when the database refuses; the project, or what is stored, is as
    // before. A save asks before it replaces another project, or what somebody else has made of this one.
    bool load(const IQXParams& params) override;
    bool save(const IQXParams& params) override;

private:
    TQXSaveGuard guard;
};
