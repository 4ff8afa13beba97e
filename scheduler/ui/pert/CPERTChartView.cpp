#include "scheduler/ui/pert/CPERTChartView.h"

std::unique_ptr<desktop::View> makePERTChartView() { return std::make_unique<desktop::View>(); }
