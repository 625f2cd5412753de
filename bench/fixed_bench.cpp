#include "base/fixed.h"

#include <benchmark/benchmark.h>

#include <array>

#include "base/random.h"
#include "base/vector.h"

// The cost of one operation on numbers as battles have them: between -50 and 50, each result independent of the last.
template <class Operation>
static void Measure(benchmark::State& state, Operation operation) {
  Random random;
  std::array<Fixed, 1024> numbers;
  for (Fixed& number : numbers) number = random.Range(Fixed(-50), Fixed(50)) + Fixed(0.0005);
  for (auto _ : state) {
    for (std::size_t i = 1; i < numbers.size(); ++i) {
      auto result = operation(numbers[i - 1], numbers[i]);
      benchmark::DoNotOptimize(result);
    }
  }
  state.SetItemsProcessed(state.iterations() * int64_t(numbers.size() - 1));
}

BENCHMARK_CAPTURE(Measure, FixedMultiply, [](Fixed a, Fixed b) { return a * b; });
BENCHMARK_CAPTURE(Measure, FixedDivide, [](Fixed a, Fixed b) { return a / b; });
BENCHMARK_CAPTURE(Measure, FixedSqrt, [](Fixed a, Fixed) { return Sqrt(Abs(a)); });
BENCHMARK_CAPTURE(Measure, FixedSin, [](Fixed a, Fixed) { return Sin(a); });
BENCHMARK_CAPTURE(Measure, FixedAtan2, [](Fixed a, Fixed b) { return Atan2(a, b); });
BENCHMARK_CAPTURE(Measure, VectorMagnitude, [](Fixed a, Fixed b) { return Vec2{a, b}.Magnitude(); });
BENCHMARK_CAPTURE(Measure, VectorNormalized, [](Fixed a, Fixed b) { return Vec2{a, b}.Normalized(); });
BENCHMARK_CAPTURE(Measure, VectorTurned, [](Fixed a, Fixed b) { return Vec2{a, b}.Turned(a); });
BENCHMARK_CAPTURE(Measure, QuaternionFromTo, [](Fixed a, Fixed b) { return Quat::FromTo(kRight, Vec2{a, b}); });
BENCHMARK_CAPTURE(Measure, Power, [](Fixed a, Fixed) { return Pow(Abs(a).ToDouble(), 1.7); });
