#include "grid/history.h"

namespace grid {

void History::keep(Row& row) {
  if (!inAction() || forgotten_ || takingBack_ || row.keptAt == action_) return;
  row.keptAt = action_;
  running_.rows.emplace_back(&row, row.copy());
}

void History::keepEntry(Row& row, int column) {
  keep(row);
  if (!std::exchange(changed_, true)) running_.column = column;
  row.keepBefore(column, action_);
}

void History::forget() {
  actions_.clear();
  running_ = {};
  forgotten_ = inAction();
}

bool History::beginEnd() {
  ++ending_;
  return std::exchange(changed_, false);
}

void History::end(bool taken) {
  constexpr size_t kMost = 50;
  // What the window writes when it hears of the end belongs to the action, and so do its own edits there.
  if (--ending_ > 0) return;
  forgotten_ = false;
  ++action_;
  if (running_.rows.empty()) return;
  if (!taken) return forget();  // the window wrote something else
  actions_.push_back(std::exchange(running_, {}));
  if (actions_.size() > kMost) actions_.erase(actions_.begin());
}

std::pair<const Row*, int> History::takeBack(int numbers) {
  Action last = std::move(actions_.back());
  actions_.pop_back();
  for (auto& [row, was] : last.rows) {
    if (!row->isEmpty(numbers) && size_t(numbers) <= was.texts.size())
      std::swap(row->texts[numbers - 1], was.texts[numbers - 1]);
    static_cast<RowContent&>(*row) = std::move(was);
  }
  return {last.rows.front().first, last.column};
}

}  // namespace grid
