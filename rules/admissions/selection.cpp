#include "rules/admissions/selection.h"

#include <QCollator>

#include "rules/common/cachedtable.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"
#include "rules/records/access.h"
#include "sql/columntexts.h"
#include "sql/lock.h"
#include "system/numberformat.h"
#include "system/search.h"

namespace admissions {
namespace {

constexpr char kFormulaSetting[] = "congthuctuyensinh";

constexpr std::pair<const char*, QString ColumnRule::*> kRuleParts[] = {
    {"Sx", &ColumnRule::priority}, {"kieu", &ColumnRule::direction}, {"fi", &ColumnRule::sought},
    {"dk", &ColumnRule::sign},     {"Gtri", &ColumnRule::value},
};

/// How words follow each other in a list, "2A1" before "12A1": below 0 when these come first.
int inOrder(const QString& words, const QString& others) {
  QCollator order(QLocale(QLocale::Vietnamese));
  order.setNumericMode(true);
  return order.compare(words, others);
}

QString SelectionSettingKey(const QString& column, const char* part) {
  return "xetTrungTuyen" + column + part;
}

/// Years of intake as codes have them, "26", in which groups have books for their notices.
QStringList yearsWithBooks() {
  return sql::textsIn(db().query(
      "select distinct substring(Malop, 6, 2) from udeLop where Malop like '2%' and len(NhomSoGB) > 0"));
}

/// Whoever has none yet, or has brought one along that isn't from his group's book. `g` is his group. That
/// may have had another book before: those who have always been there have numbers from it.
Condition needsNumber() {
  QList<Condition> cases{{"isnull(udeHoSoSV.SoGiayBao, 0) = 0"}};
  if (db().tableExists("udeMaCu")) {
    const QString hasCome =
        "exists (select 1 from udeMaCu r where r.IDHoSo = %1.ID and len(r.Ma) = 12 and r.Ma like '2%' and "
        "left(r.Ma, 10) <> left(%1.mahs, 10))";
    cases += Condition{"g.NhomSoGB <> '' and g.NhomSoGB <> isnull(udeHoSoSV.NhomSoGB, '') and " +
                       hasCome.arg("udeHoSoSV") +
                       " and not exists (select 1 from udeHoSoSV o where left(o.mahs, 10) = g.Malop and "
                       "o.NhomSoGB = udeHoSoSV.NhomSoGB and not " +
                       hasCome.arg("o") + ')'};
  }
  return anyOf(cases);
}

/// By `lookupKey`; the numbers that were given without a book are a book of their own.
QHash<QString, int> lastNumbersIn(QStringList books) {
  QHash<QString, int> last;
  if (books.isEmpty()) return last;
  books.removeDuplicates();
  QList<Condition> inBooks{oneOf("NhomSoGB", books)};
  if (books.contains(QString())) inBooks += Condition{"NhomSoGB is null"};
  const Condition where = anyOf(inBooks);
  for (const sql::Row row :
       db().query("select NhomSoGB, max(SoGiayBao) from udeHoSoSV where " + where.sql + " group by NhomSoGB",
                  where.values)) {
    int& number = last[lookupKey(row.text(0))];
    number = std::max(number, row.integer(1));
  }
  return last;
}

}  // namespace

ScoreFormula::ScoreFormula(const QString& text) : text_(text) {
  if (text.trimmed().isEmpty()) return;
  static const QRegularExpression known("^DIEM([1-6]|TONG)$");
  for (const QString& operand : grades::operandsOf(text))
    if (!known.match(operand).hasMatch())
      throw Refusal(QString("Công thức tính điểm tổng sai tại vị trí %1: không có điểm [%2].\n"
                            "Chỉ dùng được [DIEM1] đến [DIEM6].")
                        .arg(text.indexOf('[' + operand) + 1)
                        .arg(operand));
  try {
    formula_ = grades::Formula(text);
  } catch (const grades::FormulaError& fault) {
    throw Refusal("Công thức tính điểm tổng không dùng được.\n" + fault.message());
  }
}

QString ScoreFormula::stored() { return GetConfig(kFormulaSetting, kUsualFormula); }

void ScoreFormula::store(QString seen) const {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "settings");
  requireRight(kSelectionCommand, Right::Edit);
  Joining joining;
  QString now = text_;
  joining.lay(seen, now, stored(), "Công thức tính điểm tổng");
  joining.finish();
  SetConfig(kFormulaSetting, now);
  transaction.commit();
}

double ScoreFormula::total(const std::function<double(const QString&)>& read) const {
  return sys::roundHalfUp(
      formula_.value([&](const QString& score) { return sys::roundHalfUp(read(score), 1); }), 1);
}

Condition candidatesIn(const QString& group, bool admitted, bool others) {
  QList<Condition> sides;
  if (admitted) sides += Condition{"TrungTuyen = 1"};
  if (others) sides += Condition{"isnull(TrungTuyen, 0) = 0"};
  return under(group) && Condition{"len(Hoten) > 0"} && anyOf(sides);
}

void saveSelection(const records::Edits& edits) {
  sql::Transaction transaction(db());
  requireRight(kSelectionCommand, Right::Edit);
  for (const int record : edits.changedRecords()) {
    if (edits.now.isAdded(record))
      throw Refusal(
          QString("Dòng %1: hồ sơ mới phải nhập ở Danh sách đăng ký.").arg(edits.lines.indexOf(record) + 1));
    requireApplicants({edits.seen.row(record).text("mahs")});
  }
  requireUnmoved(edits);
  edits.now.update();
  transaction.commit();
}

int GenerateNoticeNumbers(const RecordIds& applicants) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "notice numbers");
  requireRight(kSelectionCommand, Right::Edit);
  const sql::Recordset without = db().query(
      "select udeHoSoSV.ID, udeHoSoSV.mahs, g.NhomSoGB from udeHoSoSV "
      "left join udeLop g on g.Malop = left(udeHoSoSV.mahs, 10) where " +
      needsNumber().sql + " and " + withIds(applicants).sql);
  const QStringList codes = sql::codesIn(without, 1);
  requireApplicants(codes);
  Remarks leftOut = notMeantFor(Purpose::Admission, codes);
  const QStringList years = yearsWithBooks();
  QHash<qint64, QString> books;
  for (const sql::Row row : without) {
    const QString code = row.text(1).trimmed(), book = row.text(2).trimmed();
    if (leftOut.contains(code)) continue;
    // Beside books his number would be the second of its kind.
    if (book.isEmpty() && years.contains(cohortOf(code)))
      leftOut.insert(code, "nhóm " + GetThongTinLop(code).name + " chưa có \"Sổ giấy báo\"");
    else
      books.insert(row[0].integer(), book);
  }
  nameWhenStored(leftOut);
  QHash<QString, int> highest = lastNumbersIn(books.values());
  QList<sql::Params> numbered;
  for (const qint64 id : applicants)
    if (books.contains(id)) numbered += sql::Params{++highest[lookupKey(books[id])], books[id], id};
  db().execMany("update udeHoSoSV set SoGiayBao = ?, NhomSoGB = ? where ID = ?", numbered);
  transaction.commit();
  return int(numbered.size());
}

int noticeTemplateOf(const QString& group) {
  return int(db().value("select MauGiayBao from udeLop where Malop = ?", {group}).integer());
}

bool compares(double number, const QString& sign, double other) {
  const QString bare = sign.trimmed();
  return bare == "="        ? number == other
         : bare == ">"      ? number > other
         : bare == ">="     ? number >= other
         : bare == "<"      ? number < other
         : bare == "<="     ? number <= other
         : bare == kDiffers ? number != other
                            : true;
}

bool ColumnRule::passes(const QString& text, std::optional<double> number) const {
  const QString asked = sign == kContains && !sought.isEmpty() ? sought : value;
  if (sign.isEmpty() || asked.isEmpty()) return true;
  const QString words = sys::inOneSpelling(text.trimmed()), askedWords = sys::inOneSpelling(asked.trimmed());
  if (sign == kContains) return words.contains(askedWords);
  const std::optional<double> askedNumber = sys::parseNumber(asked);
  if (!askedNumber) return compares(inOrder(words, askedWords), sign, 0);
  if (!number) number = sys::parseNumber(text).value_or(sql::Value(QString(text).remove(' ')).number());
  return compares(*number, sign, *askedNumber);
}

bool ColumnRule::passesBirthDate(const QString& typed) const {
  const QDate asked = birthDay(value), born = birthDay(typed);
  if (!asked.isValid() || sign.isEmpty() || sign == kContains) return passes(typed);
  if (sign == kDiffers) return born != asked;
  return born.isValid() && compares(double(born.toJulianDay()), sign, double(asked.toJulianDay()));
}

ColumnRules LoadSelectionSettings(const QStringList& columns) {
  QStringList keys;
  for (const QString& column : columns)
    for (const auto& [part, member] : kRuleParts) keys += SelectionSettingKey(column, part);
  const StoredSettings stored(keys);
  ColumnRules rules;
  for (const QString& column : columns)
    for (const auto& [part, member] : kRuleParts)
      rules[column].*member = stored.value(SelectionSettingKey(column, part));
  return rules;
}

void SaveSelectionSettings(const ColumnRules& rules, const ColumnRules& seen) {
  sql::Transaction transaction(db());
  requireRight(kSelectionCommand, Right::Edit);
  for (const auto& [column, rule] : rules.asKeyValueRange())
    for (const auto& [part, member] : kRuleParts)
      if (rule.*member != seen.value(column).*member)
        SetConfig(SelectionSettingKey(column, part), rule.*member);
  transaction.commit();
}

}  // namespace admissions
