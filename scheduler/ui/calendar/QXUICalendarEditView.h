#pragma once
// The window of a calendar document.

#include "desktop/View.h"

#include <memory>

std::unique_ptr<desktop::View> makeCalendarEditView();
