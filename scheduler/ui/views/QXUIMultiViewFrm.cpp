#include "scheduler/ui/views/QXUIMultiViewFrm.h"

std::unique_ptr<desktop::ChildFrame> makeMultiviewFrame() { return std::make_unique<desktop::ChildFrame>(); }
