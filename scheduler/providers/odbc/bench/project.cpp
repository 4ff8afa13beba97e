#include "scheduler/providers/common/bench/measureStore.h"

#include <filesystem>

// A connection string as the argument measures another database.
int main(int count, char** arguments) {
    const std::string file = (std::filesystem::temp_directory_path() / "bench.db").string();
    measureStore(count > 1 ? arguments[1] : "Driver=SQLite3;Database=" + file);
}
