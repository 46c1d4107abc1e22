#include "rules/statistics/conditions.h"

#include <QCollator>
#include <QJsonObject>

#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/texts.h"
#include "system/numberformat.h"

namespace statistics {
namespace {

// In the order of their enums. The stored form names them so; the first six comparisons are SQL as they
// stand.
const QStringList kJoints{"and", "or", "and not"};
const QStringList kComparisons{"=", "<>", ">", ">=", "<", "<=", "begins", "ends", "contains"};
const QStringList kParts{"", "day", "month", "year"};

constexpr int kMostBrackets = 20;

bool isPlace(FieldKind kind) {
  return kind == FieldKind::Place || kind == FieldKind::School || kind == FieldKind::MilitaryUnit;
}

bool hasAnyValue(FieldKind kind) { return kind == FieldKind::Category || kind == FieldKind::Major; }

QString comparisonCaption(const RecordField& field, Comparison comparison) {
  for (const ui::ComboItem& item : comparisonItems(field))
    if (item.number == int(comparison)) return item.text;
  return kComparisons[int(comparison)];
}

Condition compared(const QString& what, Comparison comparison, const sql::Value& value) {
  if (comparison > Comparison::AtMost) throw Refusal("Cần phải chọn điều kiện tìm kiếm");
  return {what + ' ' + kComparisons[int(comparison)] + " ?", {value}};
}

double typedNumber(QString typed) { return sql::Value(typed.replace(',', '.')).number(); }

/// Columns hold a time of day as well, so a day reaches up to the next one.
Condition dayTest(const QString& column, Comparison comparison, const QString& typed) {
  const QDate day = DateFromText(typed).date();
  if (!day.isValid() || day.year() < 1900 || day.year() > 9998)
    throw Refusal("Giá trị ngày tháng không hợp lệ");
  const QDate next = day.addDays(1);
  switch (comparison) {
    case Comparison::Equal:
      return {QString("(%1 >= ? and %1 < ?)").arg(column), {day, next}};
    case Comparison::Greater:
      return compared(column, Comparison::AtLeast, next);
    case Comparison::AtMost:
      return compared(column, Comparison::Less, next);
    default:
      return compared(column, comparison, day);
  }
}

/// Without LIKE, so that "%", "_" and "[" are letters like any other.
Condition typedTest(const QString& column, Comparison comparison, const QString& text) {
  switch (comparison) {
    case Comparison::BeginsWith:
      return {QString("left(%1, %2) = ?").arg(column).arg(text.size()), {text}};
    case Comparison::EndsWith:
      return {QString("right(rtrim(%1), %2) = ?").arg(column).arg(text.size()), {text}};
    case Comparison::Contains:
      return {"charindex(?, " + column + ") > 0", {text}};
    default:
      return compared(column, comparison, text);
  }
}

/// People and their keyboards write "Hòa" and "Hoà", so the text is looked for with its tones on the other
/// vowel, too. Only a syllable that ends with the two has both ways, neither "hoàng" nor "quý": who asks for
/// "Hòa" doesn't want every "Hoàng".
Condition textTest(const QString& column, Comparison comparison, const QString& text) {
  constexpr int kMovedAlone = 3;  // further tones go with the last of these
  static const QRegularExpression vowels(R"((?<!q)([òóỏõọ][ae]|o[àáảãạèéẻẽẹ]|[ùúủũụ]y|u[ỳýỷỹỵ])(?!\p{L}))",
                                         QRegularExpression::CaseInsensitiveOption);
  QList<Condition> tests{typedTest(column, comparison, text)};
  if (comparison > Comparison::Equal && comparison <= Comparison::AtMost) return tests[0];

  QStringList spellings{LiteralPattern(text)};
  QString rest = "%";
  int tones = 0;
  for (const QRegularExpressionMatch& tone : vowels.globalMatch(spellings[0])) {
    QString moved = tone.captured().normalized(QString::NormalizationForm_D);  // vowel, tone, vowel
    std::swap(moved[1], moved[2]);
    if (tones++ < kMovedAlone) spellings += QStringList(spellings);
    for (qsizetype i = spellings.size() / 2; i < spellings.size(); ++i)
      spellings[i].replace(tone.capturedStart(), 2, moved.normalized(QString::NormalizationForm_C));
    if (tone.capturedEnd() == spellings[0].size()) rest = "[^a-z]%";
  }
  const bool fromStart = comparison == Comparison::Equal || comparison == Comparison::BeginsWith;
  const bool toEnd = comparison == Comparison::Equal || comparison == Comparison::EndsWith;
  for (const QString& spelling : spellings.sliced(1))
    tests += {"' ' + rtrim(" + column + ") + ' ' like ?",
              {(fromStart ? " " : "%[^q]") + spelling + (toEnd ? " " : rest)}};
  return anyOf(tests);
}

Condition dateTextTest(const QString& column, Comparison comparison, const QString& typed) {
  const QDate day = birthDay(typed);
  const bool isRange = comparison > Comparison::Equal && comparison <= Comparison::AtMost;
  if (!day.isValid() && isRange) throw Refusal("Giá trị ngày tháng không hợp lệ");
  if (!day.isValid() || comparison > Comparison::AtMost) return textTest(column, comparison, typed);
  return compared(birthDaySql(column), comparison, day.toString("yyyyMMdd"));
}

QString typeOf(const QString& table, const QString& column) {
  for (const sql::ColumnInfo& known : db().columns(table))
    if (known.name.compare(column, Qt::CaseInsensitive) == 0) return known.type;
  return {};
}

bool bracketsMatch(const ConditionRows& rows) {
  int depth = 0;
  for (const ConditionRow& row : rows) {
    depth += row.opens - row.closes;
    if (depth < 0) return false;
  }
  return depth == 0;
}

/// What the row asks without "not". A field without a value makes it Null, which is neither true nor false.
Condition plainTestOf(const QString& table, const RecordField& field, const ConditionRow& row) {
  const FieldKind kind = fieldKind(field.kind);
  const QString type = typeOf(table, field.name), value = row.value.trimmed();
  QString column = db().table(table) + '.' + db().column(table, field.name);
  if (type.endsWith("text")) column = "cast(" + column + " as nvarchar(max))";

  if (kind == FieldKind::Tick || (kind == FieldKind::Number && value.isEmpty()))
    return compared("isnull(" + column + ", 0)", row.comparison, value.toInt() != 0);
  if (kind == FieldKind::Number) {
    const std::optional<double> amount = isMoneyField(field.name) ? sys::parseAmount(value) : std::nullopt;
    return compared(column, row.comparison, amount.value_or(typedNumber(value)));
  }
  if (value.isEmpty())
    return {type.endsWith("char") || type.endsWith("text") ? "isnull(" + column + ", '') = ''"
                                                           : column + " is null"};
  if (kind == FieldKind::Date && row.part == DatePart::Whole) return dayTest(column, row.comparison, value);
  if (kind == FieldKind::Date)
    return compared(kParts[int(row.part)] + '(' + column + ')', row.comparison, typedNumber(value));
  if (hasAnyValue(kind) && value == kAnyValue) return {"1 = 1"};
  return holdsDatesAsTexts(field.name, type) ? dateTextTest(column, row.comparison, value)
                                             : textTest(column, row.comparison, value);
}

}  // namespace

QList<RecordField> searchableFields(const QString& table, const Condition& which) {
  QList<RecordField> fields = recordFields(table, which);
  fields.removeIf([](const RecordField& field) { return isSecretField(field.name); });
  return fields;
}

QList<RecordField> byCaption(QList<RecordField> fields) {
  std::ranges::stable_sort(fields, QCollator(QLocale::Vietnamese), &RecordField::caption);
  return fields;
}

ui::ComboItems comparisonItems(const RecordField& field) {
  ui::ComboItems items = FillDieuKien(field.kind);
  // Texts can be asked for a range too, as numbers are.
  if (fieldKind(field.kind) == FieldKind::Text)
    items = FillDieuKien("4") + items.mid(int(Comparison::Greater));
  for (ui::ComboItem& item : items)  // the ways to contain a text follow the signs, in the same order
    item.number = item.number ? int(Comparison::AtMost) + item.number : int(kComparisons.indexOf(item.text));
  return items;
}

ui::ComboItems valueItems(const RecordField& field) {
  const FieldKind kind = fieldKind(field.kind);
  if (kind == FieldKind::Tick)
    return {{.text = valueCaption(field, "1"), .key = "1"}, {.text = valueCaption(field, "0"), .key = "0"}};
  if (!isCoded(kind)) return {};
  if (hasAnyValue(kind)) return withAll(fieldItems(field.kind), kAnyValue);
  const ui::ComboItems none{{.text = "Chưa có giá trị"}};
  if (!isPlace(kind)) return none + fieldItems(field.kind);
  return none + FillDiaPhuong(kind == FieldKind::Place    ? Places::Communes
                              : kind == FieldKind::School ? Places::Schools
                                                          : Places::MilitaryUnits);
}

QString fieldCaption(const RecordField& field, DatePart part) {
  constexpr const char* kEndings[] = {"", " [Ngày]", " [Tháng]", " [Năm]"};
  return field.caption + kEndings[int(part)];
}

QString valueCaption(const RecordField& field, const QString& value) {
  const FieldKind kind = fieldKind(field.kind);
  if (kind == FieldKind::Tick) {
    const bool set = value.toInt() != 0;
    return isField(field.name, {"GIOITINH"}) ? (set ? "nam" : "Nữ") : (set ? "Có" : "Không");
  }
  if (value.isEmpty()) return kind == FieldKind::Number ? "0" : "Chưa có giá trị";
  if (!isCoded(kind)) return value;
  if (hasAnyValue(kind) && value == kAnyValue) return allItem().text;
  const QString name = fieldText(field.name, field.kind, value);
  return name.isEmpty() ? value : name;
}

QString rowCaption(const RecordField& field, const ConditionRow& row) {
  return fieldCaption(field, row.part) + "  " + comparisonCaption(field, row.comparison) + "  " +
         valueCaption(field, row.value);
}

Condition testOf(const QString& table, const RecordField& field, const ConditionRow& row) {
  const bool denied = row.comparison == Comparison::NotEqual;
  ConditionRow asked = row;
  if (denied) asked.comparison = Comparison::Equal;
  const Condition test = plainTestOf(table, field, asked);
  return {"case when " + test.sql + " then 1 else 0 end = " + (denied ? '0' : '1'), test.values};
}

Condition conditionOf(const QString& table, const ConditionRows& rows) {
  if (rows.isEmpty()) return {};
  if (!bracketsMatch(rows)) throw Refusal("Kiểm tra lại điều kiện");
  const QList<RecordField> fields = searchableFields(table);
  Condition all{"("};
  for (const ConditionRow& row : rows) {
    const auto field = std::ranges::find_if(fields, [&](const RecordField& one) {
      return one.name.compare(row.field, Qt::CaseInsensitive) == 0;
    });
    if (field == fields.end()) throw Refusal("Không tìm kiếm được theo dữ liệu \"" + row.field + "\".");
    const Condition test = testOf(table, *field, row);
    if (&row != &rows.first()) all.sql += ' ' + kJoints[int(row.joint)] + ' ';
    all.sql += QString(row.opens, '(') + '(' + test.sql + ')' + QString(row.closes, ')');
    all.values += test.values;
  }
  all.sql += ')';
  return all;
}

ConditionRows narrowed(ConditionRows rows, ConditionRow by) {
  if (rows.size() > 1) {
    ++rows.first().opens;
    ++rows.last().closes;
  }
  by.joint = Joint::And;
  return rows << by;
}

QJsonArray storedForm(const ConditionRows& rows) {
  QJsonArray stored;
  for (const ConditionRow& row : rows)
    stored += QJsonObject{{"joint", kJoints[int(row.joint)]},
                          {"opens", row.opens},
                          {"field", row.field},
                          {"part", kParts[int(row.part)]},
                          {"is", kComparisons[int(row.comparison)]},
                          {"value", row.value},
                          {"closes", row.closes}};
  return stored;
}

std::optional<ConditionRows> rowsFromStored(const QJsonArray& stored) {
  ConditionRows rows;
  for (const QJsonValue row : stored) {
    const qsizetype joint = kJoints.indexOf(row["joint"].toString());
    const qsizetype part = kParts.indexOf(row["part"].toString());
    const qsizetype comparison = kComparisons.indexOf(row["is"].toString());
    const int opens = row["opens"].toInt(), closes = row["closes"].toInt();
    if (std::min({joint, part, comparison}) < 0 || std::min(opens, closes) < 0 ||
        std::max(opens, closes) > kMostBrackets)
      return {};
    rows.append({Joint(joint), opens, row["field"].toString(), DatePart(part), Comparison(comparison),
                 row["value"].toString(), closes});
  }
  return rows;
}

}  // namespace statistics
