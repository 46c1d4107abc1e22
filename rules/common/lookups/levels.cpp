#include "rules/common/lookups/levels.h"

namespace {

constexpr int kLevel = 8, kMode = 9;  // places in the code

int digitAt(const QString& code, int index) {
  return code.size() > index ? std::max(0, code[index].digitValue()) : 0;
}

}  // namespace

Level levelOf(const QString& code) { return Level(digitAt(code, kLevel)); }
StudyMode studyModeOf(const QString& code) { return StudyMode(digitAt(code, kMode)); }
QString levelAndMode(const QString& code) { return code.mid(kLevel, 2); }
