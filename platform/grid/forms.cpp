#include "grid/forms.h"

#include <functional>

#include "grid/ticks.h"
#include "system/numberformat.h"
#include "system/search.h"

namespace grid {
namespace {

/// "5/3/95", "05.03.1995", "050395" and "1995-03-05" are the fifth of March 1995. Two digits of a year mean
/// 1950 to 2049, as the database reads them.
std::optional<QString> readDate(const QString& text) {
  static const QRegularExpression kForms(QStringLiteral(R"(^(?:(\d{1,2})[-/. ](\d{1,2})[-/. ](\d{4}|\d{2})|)"
                                                        R"((\d{2})(\d{2})(\d{4}|\d{2})|)"
                                                        R"((\d{4})-(\d{1,2})-(\d{1,2}))$)"));
  const QRegularExpressionMatch match = kForms.match(text);
  if (!match.hasMatch()) return {};
  const auto part = [&match](int group) { return match.captured(group).toInt(); };
  int day = part(1) + part(4) + part(9), month = part(2) + part(5) + part(8),
      year = part(3) + part(6) + part(7);
  if (year < 100) year += year < 50 ? 2000 : 1900;
  const QDate date(year, month, day);
  return date.isValid() ? std::optional(date.toString(u"dd/MM/yyyy")) : std::nullopt;
}

/// Money and other whole numbers have nothing behind a point, so that one parts thousands.
bool holdsWhole(const Column& column) { return !column.format.isEmpty() && !column.format.contains(u'.'); }

/// Some lists know their items by number.
QString codeOf(const ui::ComboItem& item) {
  return item.key.isEmpty() ? QString::number(item.number) : item.key.trimmed();
}

}  // namespace

bool holdsInteger(const Column& column) {
  return !column.format.isEmpty() && column.format.count(u'0') == column.format.size();
}

/// Some keyboards and files write a letter and its accents one by one; nobody would find such a text again.
std::optional<QString> inForm(const Column& column, const QString& typed) {
  const QString composed = typed.normalized(QString::NormalizationForm_C), text = composed.trimmed();
  switch (column.kind) {
    case Cell::Number: {
      if (text.isEmpty()) return text;
      const std::optional<double> number =
          holdsWhole(column) ? sys::parseAmount(text) : sys::parseNumber(text);
      if (!number || (holdsInteger(column) && *number != int(std::clamp(*number, -2e9, 2e9)))) return {};
      return sys::formatNumber(*number, {});
    }
    case Cell::Date:
      return text.isEmpty() ? text : readDate(text);
    case Cell::Check:
      if (const std::optional<bool> tick = tickCalled(column, text)) return QString::number(*tick);
      return {};
    default:
      return composed;
  }
}

QString asShown(const Column& column, const QString& text) {
  if (column.format.isEmpty() || column.kind != Cell::Number || text.isEmpty()) return text;
  const std::optional<double> number = sys::parseNumber(text);
  return number ? sys::formatNumber(*number, column.format) : text;
}

bool isSameValue(const Column& column, const QString& text, const QString& other, bool isLocked) {
  const QString one = text.trimmed(), two = other.trimmed();
  if (one == two) return true;
  if (one.isEmpty() != two.isEmpty() && column.kind != Cell::Check) return false;
  if (const auto value = inForm(column, one); value && value == inForm(column, two)) return true;
  if (column.kind == Cell::List) return one.compare(two, Qt::CaseInsensitive) == 0;
  // A spreadsheet makes 8 of "8.0" and 05/03/2006 of "5/3/2006"; where texts are typed, that may be meant.
  if (!isLocked) return false;
  if (const auto amount = sys::parseNumber(one)) return amount == sys::parseNumber(two);
  const auto date = readDate(one);
  return date && date == readDate(two);
}

QList<const ui::ComboItem*> findItems(const ui::ComboItems& items, const QString& typed,
                                      const QString& code) {
  using Item = ui::ComboItem;
  const QString text = typed.trimmed();
  QString whole;  // with the province's name, under which a school stands
  const auto isText = [&text](const QString& own) { return own.compare(text, Qt::CaseInsensitive) == 0; };
  const std::function<bool(const Item&)> ways[] = {
      [&](const Item& item) { return isText(item.text.trimmed()); },
      [&](const Item& item) { return isText(item.key.trimmed()); },
      [&](const Item& item) { return sys::isSameName(item.text.trimmed(), text); },
      [&](const Item& item) { return sys::isSameName(item.text.trimmed(), whole); }};
  QList<const Item*> found;
  for (const auto& isMeant : ways) {
    whole = text;
    for (const Item& item : items) {
      if (item.heading) whole = text + ", " + item.text.trimmed();
      if (item.heading || !isMeant(item)) continue;
      if (!code.isEmpty() && codeOf(item) == code) return {&item};
      if (std::ranges::none_of(found, [&](auto* other) { return codeOf(*other) == codeOf(item); }))
        found += &item;
    }
    if (!found.isEmpty()) break;
  }
  return found;
}

}  // namespace grid
