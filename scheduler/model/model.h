#pragma once

// The whole project model as its users see it.
#include "scheduler/base/TIValue.h"
#include "scheduler/model/IQXClass.h"
#include "scheduler/model/IQXDiscrete.h"
#include "scheduler/model/IQXEnum.h"
#include "scheduler/model/IQXJob.h"
#include "scheduler/model/IQXParam.h"
#include "scheduler/model/IQXProfile.h"
#include "scheduler/model/IQXProject.h"
#include "scheduler/model/IQXQuantity.h"
#include "scheduler/model/IQXResource.h"
#include "scheduler/model/IQXSession.h"
#include "scheduler/model/IQXSolution.h"
#include "scheduler/model/IQXStatement.h"
#include "scheduler/model/IQXStatementClass.h"
#include "scheduler/model/TQXAutoUpdate.h"
#include "scheduler/model/TQXUid.h"
