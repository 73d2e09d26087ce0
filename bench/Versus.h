#pragma once

#include <benchmark/benchmark.h>

/// Name a benchmark "task/ours" and its peers "task/<peer>": after the run a table says how much time each
/// peer needs as a multiple of ours.
#define KELVO_BENCH(task, who, ...)                                                                          \
    static const auto* KELVO_BENCH_NAME(__LINE__) = benchmark::RegisterBenchmark(task "/" who, __VA_ARGS__)
#define KELVO_BENCH_NAME(line) KELVO_BENCH_JOIN(bench, line)
#define KELVO_BENCH_JOIN(a, b) a##b
