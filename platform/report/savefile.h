#pragma once
#include <QIODevice>
#include <functional>

namespace report {

constexpr const char* kNothingToPrint = "Báo cáo không có trang nào.";

/// Writes a file as a whole or not at all: an older one stays as it was until the new one is complete. Throws
/// std::runtime_error with a readable message.
void saveFile(const QString& path, const std::function<void(QIODevice&)>& write);

}  // namespace report
