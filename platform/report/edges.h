#pragma once
#include <algorithm>
#include <cstdlib>
#include <vector>

namespace report {

/// Sorted places at which texts begin, those that nearly agree taken as one.
inline std::vector<int> edges(std::vector<int> places, int tolerance) {
  std::sort(places.begin(), places.end());
  std::vector<int> result;
  for (const int place : places)
    if (result.empty() || place - result.back() > tolerance) result.push_back(place);
  return result;
}

/// Number of the edge that lies nearest.
inline int nearest(const std::vector<int>& edges, int place) {
  const auto next = std::lower_bound(edges.begin(), edges.end(), place);
  if (next == edges.begin()) return 0;
  if (next == edges.end() || place - *(next - 1) <= *next - place) return int(next - edges.begin()) - 1;
  return int(next - edges.begin());
}

}  // namespace report
