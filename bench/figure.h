#pragma once
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>

// Figures are ratios measured in one run, each against the plain alternative, so that they mean the same on
// any machine. A bench prints one line for each and exits with `bench::result()`.

namespace bench {

inline bool allReached = true;

/// That this program has used the processor; a busy machine hardly changes it.
inline double processorSeconds() { return double(std::clock()) / CLOCKS_PER_SEC; }

/// Fastest of a few runs, in seconds of the processor.
inline double seconds(const std::function<void()>& work, int runs = 3) {
  double best = 1e9;
  for (int i = 0; i < runs; ++i) {
    const double begun = processorSeconds();
    work();
    best = std::min(best, processorSeconds() - begun);
  }
  return best;
}

struct Times {
  double work, plain;
};

/// The work against its plain alternative, measured in turn so that both meet the same machine: the best of
/// three tries, each the fastest of so many runs.
inline Times sideBySide(const std::function<void()>& work, const std::function<void()>& plain, int runs = 1) {
  Times best{1e9, 1};
  for (int i = 0; i < 3; ++i) {
    const Times times{seconds(work, runs), seconds(plain, runs)};
    if (times.work * best.plain < best.work * times.plain) best = times;
  }
  return best;
}

inline void line(const char* name, double value, const char* relation, double aim, bool reached) {
  std::printf("%s: %.2f, %s %.2f, %s\n", name, value, relation, aim, reached ? "ok" : "short");
  std::fflush(stdout);
  allReached = allReached && reached;
}
inline void atMost(const char* name, double value, double aim) {
  line(name, value, "at most", aim, value <= aim);
}
inline void atLeast(const char* name, double value, double aim) {
  line(name, value, "at least", aim, value >= aim);
}

inline int result() { return allReached ? 0 : 1; }

}  // namespace bench
