#pragma once
// The PERT chart of a project, of a solution, or of one job's sub-jobs (QXUISession::getSubject says which).

#include "desktop/View.h"

#include <memory>

std::unique_ptr<desktop::View> makePERTChartView();
