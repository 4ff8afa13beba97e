/*
 * Measures the store with a project file in a temporary folder.
 */
#include "scheduler/base/tests/support/TempFolder.h"
#include "scheduler/providers/common/bench/measureStore.h"

int main() {
    const TempFolder folder;
    measureStore(folder / "bench.qxp");
}
