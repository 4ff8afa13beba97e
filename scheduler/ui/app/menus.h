#pragma once
// The menu bar, the popup menus and the keys of the program.

#include "desktop/menus.h"
#include "scheduler/ui/app/itemKinds.h"

#include <vector>

const std::vector<desktop::MenuEntry>& mainMenu();

// The popup of an object or folder; empty: none. A usage may be one of a resource or a consumption.
std::vector<desktop::MenuEntry> popupMenu(ItemKind kind, bool isConsumption = false);

const std::vector<desktop::Accelerator>& programKeys();
