#pragma once
// The menu bar, the popup menus and the keys of the program.

#include "desktop/menus.h"
#include "scheduler/model/types.h"
#include "scheduler/ui/common/itemKinds.h"

#include <vector>

const std::vector<desktop::MenuEntry>& mainMenu();

// Popups; empty: there is none. The first is that of an item of the tree, except for usages.
std::vector<desktop::MenuEntry> popupMenu(ItemKind kind);
std::vector<desktop::MenuEntry> objectMenu(TQXObjectType type);

const std::vector<desktop::Accelerator>& programKeys();
