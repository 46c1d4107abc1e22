#pragma once
#include <algorithm>
#include <array>
#include <optional>
#include <vector>

namespace grid {

/// Where rows or columns stand along one side of the view. Items count from 1; the first `frozen` ones stand
/// still, the others scroll under them. A hidden item has no length.
class Axis {
 public:
  int frozen = 0;
  int scroll = 0;  ///< how far the others are moved
  int origin = 0;  ///< where the first item starts in the view

  void clear() { ends_.assign(1, 0); }
  void reserve(size_t items) { ends_.reserve(items + 1); }
  void add(int length) { ends_.push_back(ends_.back() + length); }

  int count() const { return int(ends_.size()) - 1; }
  int length() const { return ends_.back(); }
  int length(int item) const { return ends_[item] - ends_[item - 1]; }
  int frozenLength() const { return ends_[std::min(frozen, count())]; }
  int scrollLimit(int viewLength) const { return std::max(0, origin + length() - viewLength); }

  /// Start of an item in the view; the item behind the last one starts where that ends.
  int start(int item) const { return origin + ends_[item - 1] - (item > frozen ? scroll : 0); }
  int end(int item) const { return start(item) + length(item); }

  /// How far the others have to be moved for an item to be seen; nothing where it is.
  std::optional<int> scrollFor(int item, int viewLength) const {
    const int border = origin + frozenLength(), above = start(item) - border, below = end(item) - viewLength;
    if (item <= frozen || (above >= 0 && below <= 0)) return {};
    return scroll + (above < 0 || length(item) > viewLength - border ? above : below);
  }

  /// The item at a place in the view, or 0 where there is none.
  int itemAt(int place) const {
    if (place < origin) return 0;
    const int inside = place - origin;
    return itemAtLength(inside < frozenLength() ? inside : inside + scroll);
  }

  /// What can be seen: the frozen items, and the others that are scrolled into the rest of the view.
  struct Part {
    int first, last;  ///< empty when first > last
    int from, to;     ///< in the view
  };
  std::array<Part, 2> parts(int viewLength) const {
    const int border = origin + frozenLength();
    const int first = std::max(itemAtLength(frozenLength() + scroll), std::min(frozen, count()) + 1);
    const int last = itemAtLength(std::max(0, viewLength - 1 - origin + scroll));
    const bool anyScrolls = length() > frozenLength() + scroll && viewLength > border;
    return {{{1, std::min(frozen, count()), origin, std::min(border, viewLength)},
             {anyScrolls ? first : 1, anyScrolls ? (last ? last : count()) : 0, border, viewLength}}};
  }

 private:
  int itemAtLength(int place) const {
    const auto after = std::upper_bound(ends_.begin() + 1, ends_.end(), place);
    return after == ends_.end() ? 0 : int(after - ends_.begin());
  }

  std::vector<int> ends_{0};
};

}  // namespace grid
