#include <ranges>

#include "grid/listing.h"
#include "grid/pasted.h"
#include "system/numberformat.h"

// Examiners' lists begin with codes, while the cursor waits on the marks beside them. Codes are whole and
// come once each, but for a slip. Marks have decimals or come again. What may be either goes nowhere.

namespace grid {
namespace {

QStringList withoutBlanks(const QStringList& texts) {
  QStringList filled;
  for (const QString& text : texts)
    if (!text.trimmed().isEmpty()) filled += text.trimmed();
  return filled;
}

bool areCodes(const QStringList& texts) {
  const auto hasDecimals = [](const QString& text) {
    return (text.contains(u',') || text.contains(u'.')) && sys::parseNumber(text);
  };
  return !texts.isEmpty() && std::ranges::none_of(texts, hasDecimals) &&
         QSet<QString>(texts.begin(), texts.end()).size() >= texts.size() - 1;
}

/// "7", but not "000007".
bool isUpToTen(const QString& text) { return text == QString::number(std::clamp(text.toInt(), 0, 10)); }

/// "Phách" for "Số phách", and "SBD" for "Số báo danh".
bool isCaptionOf(const Column& column, const QString& text) {
  const QString caption = column.caption.simplified().toLower(),
                last = text.simplified().toLower().section(u' ', -1);
  QString initials;
  for (const QString& word : caption.split(u' ')) initials += word.left(1);
  return !last.isEmpty() && (last == initials || last == caption.section(u' ', -1));
}

/// Spreadsheets make "33" of "000033". Texts that several rows may have stay as they are.
QString withZeros(const QString& text, const QStringList& codes) {
  QStringList found;
  for (const QString& code : codes)
    if (text == code || sys::lacksZeros(text, code)) found += code;
  return found.size() == 1 ? found[0] : text;
}

/// Codes are typed in columns of whole numbers.
bool takesMarks(const Column& column) { return column.kind == Cell::Number && column.format.contains(u'.'); }

}  // namespace

/// Where an exam's numbers or codes tell whose each row is. Other lists have students' own codes first, and
/// may take scores beyond 100.
int Pasted::codeColumn() const {
  for (const int column : shownColumns(grid))
    if (const RowName names = grid.columnAt(column).names; names > RowName::Title)
      return names == RowName::Number ? column : 0;
  return 0;
}

/// A list by numbers has the codes of the papers behind them, and "7" may be one's number and another's code.
bool Pasted::areHidden(const QStringList& texts) const {
  const int named = codeColumn();
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (const QString behind = QString::number(qint64(grid.number(row, named)));
        behind != grid.text(row, named) && texts.contains(behind))
      return true;
  return false;
}

/// Lines that begin with codes begin in their column, though the cursor is on the marks. One column of marks
/// stands beside them: with more, the first may be running numbers or envelopes, or the second tell who was
/// absent.
void Pasted::beginAtCodes() {
  const int named = codeColumn();
  const qsizetype first = columns[0] == named ? 1 : 0;
  if (named == 0 || first == columns.size() || !takesMarks(grid.columnAt(columns[first]))) return;
  const QStringList captions = takeCaptions();
  QStringList more;
  for (const QStringList& line : lines) more += withoutBlanks(line.mid(2));
  if (first == 1)
    compareWithCodes(captions, !more.isEmpty());
  else if (!more.isEmpty())
    isUnclear = true;
  else if (withoutBlanks(textsOf(1)).isEmpty())  // marks, unless it is the column of the codes
    isUnclear = !captions.isEmpty() || std::ranges::is_permutation(withoutBlanks(textsOf(0)), shownCodes());
  else
    moveToCodes(!captions.isEmpty());
}

/// The first line, if it says that codes stand below. They get back their zeros.
QStringList Pasted::takeCaptions() {
  const int named = codeColumn();
  if (lines.size() < 2 || !isCaptionOf(grid.columnAt(named), lines[0][0])) return {};
  const QStringList captions = lines[0];
  dropLine(0);
  QStringList codes;
  for (int row = 1; row <= grid.rowCount(); ++row) codes += grid.text(row, named);
  for (QStringList& line : lines) line[0] = withZeros(line[0], codes);
  return captions;
}

QStringList Pasted::shownCodes() const {
  QStringList shown;
  for (const int row : rows) shown += grid.text(row, codeColumn());
  return withoutBlanks(shown);
}

/// With the cursor on the codes, running numbers may be there, and codes or absences on the marks.
void Pasted::compareWithCodes(const QStringList& captions, bool hasMore) {
  const QStringList texts = withoutBlanks(textsOf(1)), shown = shownCodes();
  const bool isOtherColumn =
      !captions.isEmpty() && !isCaptionOf(grid.columnAt(columns[1]), captions.value(1));
  const auto isNoMark = [&](const QString& text) { return !isUpToTen(text) || shown.contains(text); };
  isUnclear = hasMore && (isOtherColumn || (areCodes(texts) && std::ranges::any_of(texts, isNoMark)));
  // Candidate "000001" isn't code "1".
  const auto isOther = [pasted = textsOf(0)](const QString& code) { return withZeros(code, pasted) != code; };
  needsCodes = std::ranges::any_of(shown, isOther);
}

/// Two columns, from the marks on, are codes and marks, or marks alone. Names, which have no digits, stay
/// there: they are refused as words.
void Pasted::moveToCodes(bool isHeaded) {
  const QStringList texts = withoutBlanks(textsOf(0));
  needsCodes = isHeaded || areCodes(texts);
  if (!needsCodes) return;
  const int named = codeColumn();
  const Column& next = grid.columnAt(columns.value(1, named));
  const bool isNextTyped = takesMarks(next) && !next.passedOver;
  isUnclear = !isHeaded && isNextTyped && std::ranges::all_of(texts, isUpToTen);
  const auto isDigit = [](QChar sign) { return sign.isDigit(); };
  const bool areNames = std::ranges::none_of(texts.value(0), isDigit);
  if (isHeaded || !(areNames || areHidden(texts))) columns.prepend(named);
  while (lines.size() > 1 && withoutBlanks(lines.last()).isEmpty()) dropLine(lines.size() - 1);
}

/// Says that codes and marks can't be told apart, or which line has nobody's code.
QString Pasted::unclearCode() const {
  const qsizetype line = needsCodes ? owners.indexOf(0) : -1;
  if (!isUnclear && line < 0) return {};
  const QString caption = grid.columnAt(codeColumn()).caption.simplified();
  const QString why =
      isUnclear
          ? Grid::tr(
                "Không rõ cột nào là mã, cột nào là điểm, nên chưa dán ô nào. "
                "Danh sách có \"%1\" thì đặt cột mang đúng tên ấy trước cột điểm, copy chỉ hai cột này, "
                "kèm tên cột, rồi dán vào cột điểm")
                .arg(caption)
          : Grid::tr(
                "Theo \"%1\" không rõ dòng \"%2\" là của ai, nên chưa dán ô nào. "
                "Hãy copy cột \"%1\" đứng trước cột điểm, kèm tên cột, hoặc sửa dòng đó")
                .arg(caption, lines[line].join(QStringLiteral(" | ")).simplified());
  return why + Grid::tr(
                   "; có mã khác thì hiện danh sách theo mã ấy; không có mã nào thì dán từng cột điểm một, "
                   "theo đúng thứ tự ở đây");
}

}  // namespace grid
