#include "rules/common/codes.h"

CodeKind kindOf(const QString& code) {
  if (code.size() == kPaddedGroup) return CodeKind::Group;
  switch (code.trimmed().size()) {
    case kMajorCode:
      return CodeKind::Major;
    case kClassCode:
      return CodeKind::Class;
    case 11:
      return CodeKind::Group;
    case kStudentCode:
      return CodeKind::Student;
    default:
      return CodeKind::Other;
  }
}
