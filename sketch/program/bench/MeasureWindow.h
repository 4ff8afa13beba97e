#pragma once

#include "sketch/program/CDPKTestApp.h"

#include <benchmark/benchmark.h>

// Runs a program's benchmarks in a window that nobody sees, once it was filled.
inline void MeasureWindow(int argc, char** argv, void (*fill)(CDPKTestApp&)) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    benchmark::Initialize(&argc, argv);
    static int count = 1;
    static char name[] = "tamrel", *arguments[] = {name, nullptr};
    auto* program = new CDPKTestApp(count, arguments); // stays until the process ends
    program->Start();
    fill(*program);
    benchmark::RunSpecifiedBenchmarks();
}
