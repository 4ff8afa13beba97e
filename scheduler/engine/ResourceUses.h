#pragma once

class QXEScheduler;

// Who takes which resource, where that isn't plain: resources of pools, and those that some users share. One statement
// of the solver keeps all of their users apart, without a boolean for each job and resource.
void GenerateResourceUses(QXEScheduler& scheduler, unsigned model);
