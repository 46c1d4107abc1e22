#pragma once
#include <QScopedValueRollback>
#include <QString>
#include <functional>

/// While it lives, the first question or information (messages.h) begins with this text, unless it is empty
/// then.
class Foreword {
 public:
  explicit Foreword(std::function<QString()> text);

 private:
  QScopedValueRollback<std::function<QString()>> text_;
};
