#pragma once

// The whole scheduling engine as programs see it.
#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/engine/IQXEConstraint.h"
#include "scheduler/engine/IQXEDiscreteResource.h"
#include "scheduler/engine/IQXEGoal.h"
#include "scheduler/engine/IQXEJob.h"
#include "scheduler/engine/IQXEQuantityResource.h"
#include "scheduler/engine/IQXEResource.h"
#include "scheduler/engine/IQXEScheduler.h"
#include "scheduler/engine/PDParse.h"
