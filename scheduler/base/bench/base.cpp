#include "scheduler/base/TFileStorage.h"
#include "scheduler/base/TIValue.h"
#include "scheduler/base/TSDMap.h"

#include <benchmark/benchmark.h>
#include <sstream>
#include <vector>

namespace {

constexpr int count = 100000;

std::vector<dstring> names() {
    std::vector<dstring> all;
    for (int i = 0; i < count; ++i) all.push_back("Job name " + dstring(int(i * 7919LL % count)));
    return all;
}

void mapOfNames(benchmark::State& state) {
    const std::vector<dstring> keys = names();
    for (auto _ : state) {
        TSDMap<dstring, int> map;
        for (const dstring& key : keys) map[key] = 1;
        for (const dstring& key : keys) benchmark::DoNotOptimize(map.find(key));
        for (const dstring& key : keys) map.remove(key);
    }
}
BENCHMARK(mapOfNames)->Unit(benchmark::kMillisecond);

// A table of 100,000 rows of ten cells, as a project file holds it.
std::string projectFile() {
    TFSTableSection table;
    for (int i = 0; i < count; ++i) {
        auto* row = new TFSTableRow;
        row->append(new dstring(TUid(std::uint32_t(i), 1, 0, 1)));
        for (int column = 1; column < 10; ++column) row->append(new dstring(i * column));
        table.append(row);
    }
    TFileStorage storage("Scheduler Data");
    table.compose(storage["JOBS"]);
    std::ostringstream out;
    storage.save(out);
    return out.str();
}

void loadProjectFile(benchmark::State& state) {
    const std::string text = projectFile();
    for (auto _ : state) {
        std::istringstream in(text);
        TFileStorage storage;
        storage.load(in);
        const TFSTableSection table(*storage.find("JOBS"));
        benchmark::DoNotOptimize(table.getAt(count - 1)->getUid(0));
    }
    state.SetBytesProcessed(std::int64_t(state.iterations() * text.size()));
}
BENCHMARK(loadProjectFile)->Unit(benchmark::kMillisecond);

void saveProjectFile(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(projectFile());
}
BENCHMARK(saveProjectFile)->Unit(benchmark::kMillisecond);

void valueTexts(benchmark::State& state) {
    const TIValue value(ireal(1234.5678, 98765.4321));
    for (auto _ : state) benchmark::DoNotOptimize(value.asString());
}
BENCHMARK(valueTexts);

} // namespace

BENCHMARK_MAIN();
