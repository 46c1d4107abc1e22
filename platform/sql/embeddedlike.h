#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "sql/embeddedcollation.h"

namespace sql {

/// A pattern of LIKE: "%", "_", "[a-z]", "[^abc]"; letters compare as everywhere in the file.
class LikePattern {
 public:
  /// `escape` is one character or none.
  explicit LikePattern(std::string_view pattern, std::string_view escape = {});
  bool matches(std::string_view text) const;

  /// The letters with which every text that matches begins: those before the first "%", "_" or "[".
  static std::string_view start(std::string_view pattern);

 private:
  struct Range {
    Weight from, to;
  };
  struct Step {
    enum class Kind : quint8 { Letter, AnyLetter, AnyText, OneOf, NoneOf };
    Kind kind;
    Weight letter;
    std::vector<Range> ranges;

    bool takes(Weight weight) const;
  };
  std::vector<Step> steps_;
};

}  // namespace sql
