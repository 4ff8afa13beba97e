#include "scheduler/providers/common/bench/measureStore.h"

#include <filesystem>

int main() { measureStore(std::filesystem::temp_directory_path() / "bench.qxp"); }
