#include "program/common/codes.h"

CodeKind kindOf(const QString& code) {
  constexpr int kPaddedGroup = 13;
  if (code.size() == kPaddedGroup) return CodeKind::Group;
  switch (code.trimmed().size()) {
    case 5:
      return CodeKind::Major;
    case 10:
      return CodeKind::Class;
    case 11:
      return CodeKind::Group;
    case 12:
      return CodeKind::Student;
    default:
      return CodeKind::Other;
  }
}
