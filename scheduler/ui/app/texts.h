#pragma once

// Enters the program's texts: those of the windows, and a prompt and tool tip for each command.
void addSchedulerTexts();
