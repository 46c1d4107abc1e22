#include "sql/embeddedlike.h"

#include <algorithm>

namespace sql {

LikePattern::LikePattern(std::string_view pattern, std::string_view escape) {
  const char32_t escapes = escape.empty() ? 0 : takeCharacter(escape);
  while (!pattern.empty()) {
    const char32_t c = takeCharacter(pattern);
    if (escapes && c == escapes && !pattern.empty()) {
      steps_.push_back({Step::Kind::Letter, weightOf(takeCharacter(pattern))});
    } else if (c == U'%') {
      steps_.push_back({Step::Kind::AnyText});
    } else if (c == U'_') {
      steps_.push_back({Step::Kind::AnyLetter});
    } else if (c == U'[' && pattern.find(']', 1) != pattern.npos) {
      Step step{pattern.front() == '^' ? Step::Kind::NoneOf : Step::Kind::OneOf};
      if (step.kind == Step::Kind::NoneOf) pattern.remove_prefix(1);
      do {
        const Weight from = weightOf(takeCharacter(pattern));
        Weight to = from;
        if (pattern.size() > 1 && pattern[0] == '-' && pattern[1] != ']') {
          pattern.remove_prefix(1);
          to = weightOf(takeCharacter(pattern));
        }
        step.ranges.push_back({from, to});
      } while (!pattern.empty() && pattern.front() != ']');
      if (!pattern.empty()) pattern.remove_prefix(1);
      steps_.push_back(std::move(step));
    } else {
      steps_.push_back({Step::Kind::Letter, weightOf(c)});
    }
  }
}

bool LikePattern::Step::takes(Weight weight) const {
  if (kind == Kind::Letter) return weight == letter;
  if (kind == Kind::AnyLetter) return true;
  const bool listed = std::any_of(ranges.begin(), ranges.end(), [&](const Range& range) {
    return weight >= range.from && weight <= range.to;
  });
  return listed == (kind == Kind::OneOf);
}

// After a "%" only the last one ever has to take more: whatever the earlier ones took would do as well.
bool LikePattern::matches(std::string_view text) const {
  size_t step = 0;
  size_t retryStep = steps_.size() + 1;
  std::string_view retryText;
  while (!text.empty()) {
    if (step < steps_.size() && steps_[step].kind == Step::Kind::AnyText) {
      retryStep = ++step;
      retryText = text;
      continue;
    }
    std::string_view rest = text;
    if (step < steps_.size() && steps_[step].takes(weightOf(takeCharacter(rest)))) {
      text = rest;
      ++step;
    } else if (retryStep <= steps_.size()) {
      takeCharacter(retryText);
      text = retryText;
      step = retryStep;
    } else {
      return false;
    }
  }
  return std::all_of(steps_.begin() + std::ptrdiff_t(step), steps_.end(),
                     [](const Step& left) { return left.kind == Step::Kind::AnyText; });
}

std::string_view LikePattern::start(std::string_view pattern) {
  return pattern.substr(0, pattern.find_first_of("%_["));
}

}  // namespace sql
