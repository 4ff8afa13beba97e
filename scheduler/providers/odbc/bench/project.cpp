#include "scheduler/providers/common/bench/measureStore.h"

#include <filesystem>

int main() {
    measureStore("Driver=SQLite3;Database=" + (std::filesystem::temp_directory_path() / "bench.db").string());
}
