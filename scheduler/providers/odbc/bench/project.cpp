#include "scheduler/base/tests/support/TempFolder.h"
#include "scheduler/providers/common/bench/measureStore.h"

// A connection string as the argument measures another database.
int main(int count, char** arguments) {
    const TempFolder folder;
    measureStore(count > 1 ? arguments[1] : "Driver=SQLite3;Database=" + (folder / "bench.db").string());
}
