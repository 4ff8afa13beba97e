#pragma once
// Menus, tool bars, keys and prompts.

#include "desktop/menus.h"

std::vector<desktop::MenuEntry> ProgramMenus();
std::vector<desktop::Accelerator> ProgramKeys();
std::vector<int> MainToolBar();
std::vector<int> ViewToolBar2D();
void AddProgramTexts();
