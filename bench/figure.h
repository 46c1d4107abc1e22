#pragma once
#include <QElapsedTimer>
#include <cstdio>
#include <functional>

// Figures are ratios measured in one run, each against the plain alternative, so that they mean the same on
// any machine. A bench prints one line for each and exits with `bench::result()`.

namespace bench {

inline bool allReached = true;

/// Fastest of a few runs, in seconds.
inline double seconds(const std::function<void()>& work, int runs = 3) {
  double best = 1e9;
  for (int i = 0; i < runs; ++i) {
    QElapsedTimer timer;
    timer.start();
    work();
    best = std::min(best, timer.nsecsElapsed() / 1e9);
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
