#include "scheduler/ui/common/text.h"

#include "scheduler/base/TError.h"

bool showRefusal() {
    showLastError(getLastError());
    return false;
}

QString takeRefusal() { return toQString(parseLastError(getLastError())); }
