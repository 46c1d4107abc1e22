#include "reportlib/core/students.h"

#include <QRegularExpression>

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/session.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/visibility.h"

StudentRecords::StudentRecords(const QStringList& codes) {
  QStringList trimmed;
  for (const QString& code : codes)
    if (!code.trimmed().isEmpty() && !maySee(code.trimmed())) outside_ += lookupKey(code);
  if (!outside_.isEmpty() && !gMaHs.isEmpty())
    for (const sql::Row row : db().query("select distinct mahs from udeKhoaThiCT where MaGV = ?", {gMaHs}))
      outside_.remove(lookupKey(row.text(0)));
  for (const QString& code : codes)
    if (!outside_.contains(lookupKey(code))) trimmed << code.trimmed();
  read_.emplace(trimmed, "select * from udeHoSoSV where MaHS %1");
  for (const sql::Row row : *read_) rows_.insert(lookupKey(row.text("mahs")), row);
}

std::optional<sql::Row> StudentRecords::find(const QString& code) const {
  const auto row = rows_.constFind(lookupKey(code));
  return row == rows_.cend() ? std::nullopt : std::optional(*row);
}

QStringList StudentRecords::missing(const QStringList& codes) const {
  QStringList unknown, outside, remarks;
  for (const QString& code : codes)
    if (!find(code)) (outside_.contains(lookupKey(code)) ? outside : unknown) += code;
  if (!unknown.isEmpty()) remarks << "Không in vì chưa có hồ sơ: " + unknown.join(", ");
  if (!outside.isEmpty()) remarks << "Không in vì ngoài phạm vi quản lý của bạn: " + outside.join(", ");
  return remarks;
}

namespace {

/// How the field dictionary says that a field of the student's record is stored; nothing for what is no such
/// field.
std::optional<QString> storedAs(const QString& field) {
  static CachedTable<std::optional<QString>> kinds(
      "udeSysFields", "TenField", "select TenField, Kieu from udeSysFields where Tab = 'udehososv'",
      [](std::optional<QString>& kind, const sql::Row& row) { kind = row.text("Kieu"); });
  return kinds[field];
}

QString shownValue(const QString& kind, const QString& value) {
  static const QStringList plain{"202", "203", "3", "4", "135"}, places{"MDP", "MTR", "MDQ"};
  if (plain.contains(kind)) return value;
  if (kind == "11") return {};
  return places.contains(kind) ? GetTenDiaPhuong(value) : GetTieuThuc(value);
}

std::optional<QString> valueOf(const QString& tag, const sql::Row& student) {
  const QString code = student.text("mahs");
  if (tag == "NGANH") return GetTenNganh(code);
  if (tag == "LOP") return GetThongTinLop(code).name;
  if (tag == "KHOAHOC") return GetNamHocLop(code);
  if (tag == "CAP") return GetTenCapDT(code);
  if (tag == "HE") return GetTenHeDT(code);
  if (tag == "KHOA") return GetTieuThuc(majorOf(code).faculty);
  if (tag == "SOGIAYBAO") return student.text(tag);
  const std::optional<QString> value = studentField(student, tag);
  return value ? std::optional(shownValue(*storedAs(tag), *value)) : std::nullopt;
}

}  // namespace

std::optional<QString> studentField(const sql::Row& student, const QString& field) {
  if (field.compare("matkhau", Qt::CaseInsensitive) == 0 || !storedAs(field)) return std::nullopt;
  return student[field].type() == sql::Value::Type::DateTime ? student.date(field).toString("dd/MM/yyyy")
                                                             : student.text(field);
}

QString ReplaceStudentTags(const QString& text, const sql::Row& student) {
  static const QRegularExpression tags("<<([^<>]*)>>");
  QString filled;
  qsizetype done = 0;
  for (auto found = tags.globalMatch(text); found.hasNext();) {
    const QRegularExpressionMatch tag = found.next();
    const auto value = valueOf(tag.captured(1).trimmed().toUpper(), student);
    filled += QStringView(text).mid(done, tag.capturedStart() - done);
    filled += value.value_or(tag.captured());
    done = tag.capturedEnd();
  }
  return filled.append(QStringView(text).mid(done));
}

bool IsMienThiTuChon(const grades::StudentMarks& student, const QString& unit) {
  static CachedTable<bool> elective("udeHocPhan", "mahp", "select mahp from udeHocPhan where tuChon = 1",
                                    [](bool& is, const sql::Row&) { is = true; });
  return elective[unit] && grades::GetLoaiMienThi(student, unit) == grades::Process::Exempt;
}
