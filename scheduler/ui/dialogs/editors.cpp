// Dialogs that are still being written answer Cancel.

#include "scheduler/ui/dialogs/editors.h"

bool runTimescale(TimeUnit, TimeUnit&, TimeUnit&) { return false; }
