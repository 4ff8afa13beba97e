#pragma once
// The menu bar, the popup menus and the keys of the program.

#include "desktop/menus.h"

#include <vector>

const std::vector<desktop::MenuEntry>& mainMenu();

// The popup of an object or folder by its kind, the number of its image (app/objectImages.h); empty: none. A usage may
// be one of a resource or a consumption.
std::vector<desktop::MenuEntry> popupMenu(int kind, bool isConsumption = false);

const std::vector<desktop::Accelerator>& programKeys();
