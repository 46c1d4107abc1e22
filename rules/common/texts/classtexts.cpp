#include "rules/common/texts/classtexts.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/lookups/terms.h"

namespace {

/// Level ("CD") or study mode ("HT") of a digit of the code; none for the 0 of a code that has no such digit.
const Category* itemOfDigit(const char* group, int digit) {
  return digit ? findCategory(group, digit) : nullptr;
}

QString levelName(const QString& code) {
  const Category* level = itemOfDigit("CD", int(levelOf(code)));
  return level ? level->name : QString();
}

/// The major of a class that still trains, with its label; nothing for one that has ended.
QString openMajor(const QString& code, const QString& label) {
  const Major major = majorOf(code);
  return major.code.isEmpty() || major.ended ? QString() : label + major.name + ' ';
}

/// Vocational classes learn a trade, others a discipline.
QString majorLabel(const QString& code) { return learnsTrade(code) ? "  Nghề: " : "  Ngành: "; }

QString durationText(const QString& code) {
  const Major major = majorOf(code);
  return major.ended || major.duration.isEmpty() ? QString() : " - Thời gian đào tạo: " + major.duration;
}

QString modeText(const QString& code) {
  const QString mode = GetTenHeDT(code);
  return mode.isEmpty() ? QString() : "Hình thức đào tạo: " + mode;
}

}  // namespace

QString GetTenCapDT(const QString& code) {
  QString name = levelName(code);
  if (name.isEmpty()) return name;
  const bool inCapitals = name == name.toUpper();
  const Regulation regulation = regulationOf(code);
  constexpr int kLastVocationalCohort = 15;
  if (regulation.mode == StudyMode::Trade && !regulation.isNew &&
      code.mid(5, 2).toInt() <= kLastVocationalCohort)
    name += inCapitals ? " NGHỀ" : " nghề";
  if (regulation.level == Level::Intermediate &&
      (regulation.mode == StudyMode::FullTime || regulation.mode == StudyMode::FullTime22))
    name += inCapitals ? " CHUYÊN NGHIỆP" : " chuyên nghiệp";
  return name;
}

QString cohortTitle(const QString& name) {
  return name.startsWith("Kh", Qt::CaseInsensitive) ? name : "Khoá " + name;
}

QString GetTenHeDT(const QString& code) {
  const Category* mode = itemOfDigit("HT", int(studyModeOf(code)));
  return mode ? mode->name : QString();
}

QString GetTenHeDTE(const QString& code) {
  const Category* mode = itemOfDigit("HT", int(studyModeOf(code)));
  return mode ? mode->nameE : QString();
}

QString GetMoTaLop(const QString& code) {
  if (code.size() > kStudentCode) return {};
  const QString text = openMajor(code, majorLabel(code));
  if (!isHigherEducation(code)) return text + durationText(code);
  const QString level = levelName(code);
  return text + " - Khóa 20" + cohortOf(code) + " - " +
         (level.isEmpty() ? QString() : "Cấp đào tạo: " + level + " - ") + modeText(code);
}

QString GetMoTaLopQD09(const QString& code) {
  if (code.size() > kStudentCode) return {};
  const RegulationLabels labels = GetNhanDonViHocTrinh(regulationOf(code));
  const QString text = openMajor(code, learnsTrade(code) ? ' ' + labels.major + ": " : majorLabel(code));
  if (levelOf(code) > Level::Intermediate) return text + durationText(code);
  const QString level = levelName(code);
  return text + (level.isEmpty() ? QString() : '\n' + labels.level + ": " + level + " - ") + modeText(code);
}

QString GetNganhText(const QString& code, const QString& otherwise) {
  if (code.size() == kMajorCode) return "Ngành/Nghề: " + GetTenNganh(code);
  if (code.size() != kClassCode) return otherwise;
  return (isApplicant(code) ? QString() : QString("Lớp: ")) + GetLopHPInfo(code) +
         openMajor(code, majorLabel(code)) + "\nCấp đào tạo: " + GetTenCapDT(code) +
         " - Hình thức: " + GetTenHeDT(code);
}

QString classOrMajor(const QString& code, const QString& otherwise) {
  if (code.size() == kClassCode) return "Lớp: " + GetLopHPInfo(code);
  return GetNganhText(code.left(kMajorCode), otherwise);
}

QString GetNamHocFromMaLop(const QString& code, int term) {
  const int year = GetNamHocTuHocKy(term, code).year.toInt();
  return QString("%1-%2").arg(year).arg(year + 1);
}

QString GetHocKyText(int term, const QString& classCode) {
  const SchoolTerm found = GetNamHocTuHocKy(term, classCode);
  return QString("%1 (%2-%3)").arg(found.term).arg(found.year.right(2)).arg((found.year.toInt() + 1) % 100);
}

QString GetHocKyFromMaLop(int term, const QString& classCode) {
  const SchoolTerm found = GetNamHocTuHocKy(term, classCode);
  return QString("Học kỳ %1 Năm học %2 - %3").arg(found.term).arg(found.year).arg(found.year.toInt() + 1);
}

QString GetHocKyNamHocText(int term, const QString& code) {
  const SchoolTerm found = GetNamHocTuHocKy(term, code);
  return QString("Học kỳ: %1   năm học: %2 - %3").arg(found.term).arg(found.year).arg(found.year.toInt() + 1);
}

QString planCodeOf(int term, const QString& classCode) {
  const SchoolTerm found = GetNamHocTuHocKy(term, classCode);
  return found.year + QString::number(found.term) + '1' + classCode.left(1);
}
