/*
 * Times reading an int through a Ref, which is hidden from the optimizer on each pass.
 */
#include "base/ref.h"

#include <benchmark/benchmark.h>

static void CheckedReference(benchmark::State& state) {
  int row = 5;
  Ref<int> ref(&row);
  for (auto _ : state) {
    benchmark::DoNotOptimize(ref);
    benchmark::DoNotOptimize(*ref);
  }
}
BENCHMARK(CheckedReference);
