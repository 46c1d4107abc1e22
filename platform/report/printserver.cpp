#include "report/printserver.h"

#include <QLibrary>

namespace report {

namespace {

// What servers answer (RFC 8011). Below the first error are kinds of success.
constexpr int kFirstError = 0x400;
constexpr char kUnreachable[] = "không liên lạc được với máy in";
constexpr struct {
  int answer;
  const char* meaning;
} kRefusals[] = {{0x401, "bạn không có quyền in ở máy này"},
                 {0x403, "bạn không có quyền in ở máy này"},
                 {0x406, kUnreachable},
                 {0x500, kUnreachable},
                 {0x502, kUnreachable},
                 {0x506, "máy in đang từ chối mọi lệnh in"}};

}  // namespace

/// The library is the one that the toolkit's own printing has loaded.
QString refusalOfServer() {
  static const auto answer = reinterpret_cast<int (*)()>(QLibrary::resolve("cups", 2, "cupsLastError"));
  static const auto words =
      reinterpret_cast<const char* (*)()>(QLibrary::resolve("cups", 2, "cupsLastErrorString"));
  const int last = answer ? answer() : 0;
  if (last >= 0 && last < kFirstError) return {};
  for (const auto& refusal : kRefusals)
    if (refusal.answer == last) return refusal.meaning;
  return words ? QString::fromUtf8(words()) : QString::number(last);
}

}  // namespace report
