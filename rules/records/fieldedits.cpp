#include "rules/records/fieldedits.h"

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/addresses.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/names.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"
#include "system/clock.h"
#include "system/search.h"

namespace records {
namespace {

constexpr int kFaultsShown = 12;

bool holdsStudents(const QString& table) { return isField(table, {kStudentTable}); }
bool holdsPeople(const QString& table) { return isField(table, {kStudentTable, kStaffTable}); }

/// Many know only the year, or month and year; old papers write 00 for what is not known.
bool isBirthDate(const QString& text) {
  static const QRegularExpression form(R"(^(?:(?:(\d{1,2})/)?(\d{1,2})/)?((?:19|20)\d\d)$)");
  const QRegularExpressionMatch match = form.match(NormalizeDateText(text));
  const auto part = [&](int group) { return std::max(1, match.captured(group).toInt()); };
  const QDate date(part(3), part(2), part(1));
  return match.hasMatch() && date.isValid() && date <= sys::today();
}

bool isYear(const QString& text) {
  static const QRegularExpression form(R"(^(?:19|20)\d\d$)");
  return form.match(text.trimmed()).hasMatch();
}

/// The record book prints parents' contacts as their telephones.
bool isTelephone(const QString& field) {
  return isField(field, {"DienThoai", "Mobile", "LienLacBa", "LienLacMe"});
}

bool isIdentityCard(const QString& field) { return isField(field, {"CMND"}); }

/// With what a spreadsheet has taken from the front: one zero of a telephone, up to two of a card.
QString withZeros(const QString& field, const QString& text) {
  static const QRegularExpression telephone("^([1-9]\\d{8}|2\\d{9})$"), card("^[1-9]\\d{9,10}$");
  const QString number = text.trimmed();
  if (isTelephone(field) && telephone.match(number).hasMatch()) return '0' + number;
  if (isIdentityCard(field) && card.match(number).hasMatch()) return number.rightJustified(12, '0');
  return text;
}

/// As a narrow column of a spreadsheet shows a long number, and gives it to the clipboard.
bool isCutNumber(const QString& text) {
  static const QRegularExpression form(R"(^(\d([.,]\d+)?E\+\d+|#+)$)",
                                       QRegularExpression::CaseInsensitiveOption);
  return form.match(text.trimmed()).hasMatch();
}

/// Empty when the column takes the value.
QString faultOf(const sql::ColumnInfo& column, const sql::Value& value) {
  const QString text = value.text();
  if (column.type.endsWith("char") && column.length > 0 && text.size() > column.length)
    return QString("dài %1 ký tự, chỉ lưu được %2").arg(text.size()).arg(column.length);
  if (column.type.endsWith("int") &&
      (value.number() != std::floor(value.number()) || std::abs(value.number()) > INT_MAX))
    return "cần một số nguyên";
  if (column.type == "smalldatetime" && !value.isNull() &&
      (value.date().year() < 1900 || value.date().year() > 2078))
    return "ngày không hợp lệ";
  return faultOfText(column.name, text);
}

bool mayEdit(const Edits& edits, int record, const QString& field) {
  if (!holdsPeople(edits.table)) return true;
  if (isField(field, {"mahs"})) return edits.now.isAdded(record);
  // Logins are given in the window of accounts.
  if (!holdsStudents(edits.table) && (isSecretField(field) || isField(field, {"account", "accountRight"})))
    return false;
  return IsFieldVisible(field, edits.table, edits.now.row(record).text("mahs"),
                        edits.where == EditedIn::Admissions);
}

/// What students' records get by default: for each group of the category dictionary, its first field.
QHash<QString, QString> defaultItems(const QList<RecordField>& fields, EditedIn where) {
  QHash<QString, QString> items;
  if (where == EditedIn::Record) return items;
  QSet<QString> groups;
  for (const RecordField& field : fields) {
    if (fieldKind(field.kind) == FieldKind::State) items.insert(field.name, "1");
    if (where != EditedIn::Admissions || fieldKind(field.kind) != FieldKind::Category ||
        groups.contains(field.kind))
      continue;
    groups += field.kind;
    if (const QString item = GetDefaultTieuThuc(field.kind); !item.isEmpty()) items.insert(field.name, item);
  }
  return items;
}

void completeStudents(const Edits& edits, const QList<int>& records) {
  const QList<RecordField> fields = recordFields(kStudentTable);
  const QHash<QString, QString> defaults = defaultItems(fields, edits.where);
  QHash<QString, QString> placeColumns;
  for (const RecordField& field : fields)
    if (const QString column = lookups::placeColumnOf(kStudentTable, field.name);
        isAddressField(field.name) && !column.isEmpty())
      placeColumns.insert(field.name, column);

  const bool inAdmissions = edits.where == EditedIn::Admissions;
  const bool withPlaces = inAdmissions || picksAddresses();
  sql::Recordset& now = edits.now;
  for (const int record : records) {
    const sql::Row student = now.row(record);
    const QString code = student.text("mahs");
    if (now.isAdded(record) && student.isNull("btvh")) now.set(record, "btvh", false);
    now.set(record, "manganh", code.left(kMajorCode));
    now.set(record, "khoa", GetKhoaLop(code));
    now.set(record, "account", StripAccents(student.text("masv")));
    // Applicants whose files aren't there yet may have the day of their registration.
    const bool hasDay =
        edits.changed(record, "ngaynopHS") || (inAdmissions && !student.isNull("ngaynopHS") &&
                                               student.date("ngaynopHS") != student.date("Ngaytao"));
    if (edits.changed(record, "NopHS") && student.flag("NopHS") && !hasDay)
      now.set(record, "ngaynopHS", sys::today());
    // The admissions count by the places, also of addresses that were typed.
    for (const auto& [field, column] : placeColumns.asKeyValueRange())
      if ((withPlaces || isApplicant(code)) && edits.changed(record, field))
        now.set(record, column, lookups::TachDiaChi(student.text(field)).place);
    for (const RecordField& field : fields)
      if (defaults.contains(field.name) &&
          (fieldKind(field.kind) == FieldKind::State ? student.text(field.name).isEmpty()
                                                     : student.isNull(field.name)))
        now.set(record, field.name, defaults[field.name]);
  }
}

}  // namespace

bool Edits::changed(int record, const QString& field) const {
  const sql::Value value = now.row(record)[field];
  if (!now.isAdded(record)) return value != seen.row(record)[field];
  return value.type() == sql::Value::Type::Text ? !value.text().isEmpty()
                                                : value.type() == sql::Value::Type::DateTime || value.flag();
}

QList<int> Edits::changedRecords() const { return ::changedRecords(seen, now, lines); }

QString faultOfText(const QString& field, const QString& text) {
  if (text.isEmpty()) return {};
  if (isField(field, {"ngaySinh"}) && !isBirthDate(text))
    return "\"" + text + "\" không phải là ngày/tháng/năm sinh";
  if (isField(field, {"namTN"}) && !isYear(text)) return "\"" + text + "\" không phải là một năm";
  if ((isTelephone(field) || isIdentityCard(field)) && isCutNumber(text))
    return "\"" + text + "\" thiếu chữ số: hãy nới rộng cột trong bảng tính rồi copy lại";
  return {};
}

QString tidied(const QString& field, const QString& text) {
  if (isField(field, {"Hoten"})) return ProperCase(sys::withVietnameseD(text.simplified()));
  const QString date = isField(field, {"ngaySinh"}) ? NormalizeDateText(text) : QString();
  return date.isEmpty() ? withZeros(field, text) : date;
}

QString selectRecords(const QString& table) {
  QStringList columns{"ID"};
  for (const sql::ColumnInfo& column : db().columns(table))
    if (!isField(column.name, {"ID", "anh"})) columns += db().column(table, column.name);
  return "select " + columns.join(", ") + " from " + db().table(table);
}

void checkFields(const Edits& edits) {
  const QList<int> records = edits.changedRecords();
  if (records.isEmpty()) return;
  QHash<QString, QString> captions;
  for (const RecordField& field : recordFields(edits.table))
    captions.insert(lookupKey(field.name), field.caption);
  const QList<sql::ColumnInfo> columns = db().columns(edits.table);

  QStringList faults;
  for (const int record : records) {
    const qsizetype line = edits.lines.indexOf(record) + 1;
    if (holdsPeople(edits.table) && edits.now.row(record).text("Hoten").trimmed().isEmpty())
      faults += QString("Chưa có thông tin Họ và tên tại dòng: %1").arg(line);
    for (const sql::ColumnInfo& column : columns) {
      if (edits.now.column(column.name) < 0 || !edits.changed(record, column.name)) continue;
      const QString fault = mayEdit(edits, record, column.name)
                                ? faultOf(column, edits.now.row(record)[column.name])
                                : "bạn không có quyền sửa";
      const QString caption = captions.value(lookupKey(column.name), column.name);
      if (fault.isEmpty()) continue;
      faults += edits.lines.size() == 1 ? caption + ": " + fault
                                        : QString("Dòng %1, cột %2: %3").arg(line).arg(caption, fault);
    }
  }
  if (faults.size() > kFaultsShown)
    faults = faults.first(kFaultsShown) << QString("... và %1 lỗi khác").arg(faults.size() - kFaultsShown);
  if (!faults.isEmpty()) throw Refusal(faults.join('\n'));
}

void giveCodes(const Edits& edits, const QList<int>& added, const FreeCodes& free,
               const std::function<QString(int record)>& chosen, const char* noneLeft) {
  QStringList codes;
  for (const int record : added) codes += chosen(record);
  codes = free.forNew(codes);
  if (codes.contains(QString())) throw Refusal(noneLeft);
  for (qsizetype i = 0; i < added.size(); ++i) edits.now.set(added[i], "mahs", codes[i]);
}

void completeRecords(const Edits& edits) {
  const QList<int> records = edits.changedRecords();
  if (records.isEmpty()) return;
  if (holdsStudents(edits.table)) completeStudents(edits, records);
  sql::Recordset& now = edits.now;
  for (const int record : records) {
    if (now.isAdded(record)) {
      now.set(record, "NGUOITAO", gMaHs);
      now.set(record, "Ngaytao", sys::today());
    }
    now.set(record, "NGUOISUA", gMaHs);
    now.set(record, "NGAYSUA", sys::today());
    now.set(record, "tenviet", NameSortKey(now.row(record).text("Hoten")));
  }
}

QList<RecordField> missingFields(const sql::Row& record, const QList<RecordField>& fields) {
  QList<RecordField> missing;
  for (const RecordField& field : fields)
    if (field.mandatory && fieldText(field.name, field.kind, record[field.name]).isEmpty()) missing += field;
  return missing;
}

}  // namespace records
