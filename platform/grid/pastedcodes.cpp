#include <QRegularExpression>

#include "grid/listing.h"
#include "grid/pasted.h"

// Examiners' lists begin with codes, and the cursor waits on the marks beside them. Both may be small
// numbers: thirty lines with another one each are no marks, but three may be anything.

namespace grid {
namespace {

bool isWhole(const QString& text) {
  return !text.isEmpty() && std::ranges::all_of(text, [](QChar sign) { return sign.isDigit(); });
}

/// "000117" and 117 are none, but some people type 75 for 7.5.
bool mayBeMark(const QString& text) {
  static const QRegularExpression mark(QStringLiteral(R"(^(\d\d?([.,]\d+)?|100)$)"));
  return mark.match(text).hasMatch();
}

/// As spreadsheets write it.
QString withoutZeros(const QString& text) {
  const QString code = text.trimmed();
  qsizetype zeros = 0;
  while (zeros + 1 < code.size() && code[zeros] == u'0' && code[zeros + 1].isDigit()) ++zeros;
  return code.mid(zeros);
}

/// How likely marks would say the same as these texts, where the rows from the cursor on have these codes,
/// and all rows those of `left`. Codes come once each, and mostly in their places: of whole marks four lines
/// have to do so. Few marks are typed without their point, and hardly any beside others that have theirs.
double chanceOfMarks(const QStringList& texts, const QStringList& codes, QSet<QString> left,
                     bool withoutPoints) {
  constexpr double kInPlace = 0.2, kWholeMarks = 11;
  const bool beginsHere = withoutZeros(texts[0]) == codes.value(0);
  QSet<QString> before;
  double chance = 1;
  for (qsizetype i = 0; i < texts.size(); ++i) {
    const QString code = withoutZeros(texts[i]);
    const bool isLeft = left.contains(code), isLarge = code.toInt() > 10;
    const double inPlace = beginsHere && code == codes.value(i)
                               ? kInPlace
                               : std::clamp(double(left.size()) / kWholeMarks, kInPlace, 1.0);
    const double typedSo = !isLarge ? 1 : withoutPoints ? 0.3 : 0.02;
    if (!mayBeMark(texts[i]) && (isLeft || isWhole(texts[i])))
      chance /= 1000;
    else if (isLeft)
      chance *= inPlace * typedSo;
    else
      chance *= isLarge && !withoutPoints && !before.contains(code) ? 0.2 : 3;
    left.remove(code);
    before += code;
  }
  return chance;
}

bool isBlankLine(const QStringList& line) {
  return std::ranges::all_of(line, [](const QString& text) { return text.trimmed().isEmpty(); });
}

/// "Số phách", but not "A12".
bool isCaption(const QString& text) {
  return !text.isEmpty() && std::ranges::none_of(text, [](QChar sign) { return sign.isDigit(); });
}

/// "Phách" for "Số phách", and "SBD" for "Số báo danh".
bool isSameCaption(const QString& one, const QString& other) {
  const QStringList words = one.simplified().toLower().split(u' ');
  QString initials;
  for (const QString& word : words) initials += word.left(1);
  const QString text = other.simplified().toLower();
  return initials == text || words.last() == text.section(u' ', -1);
}

/// People have several such numbers, and only their caption tells which.
bool isSmallNumber(const QString& text) {
  return isWhole(text) && text.size() < 7 && withoutZeros(text) == text;
}

/// Codes are typed in columns of whole numbers.
bool takesMarks(const Column& column) { return column.kind == Cell::Number && column.format.contains(u'.'); }

}  // namespace

/// Where a shown code tells whose each row is.
int Pasted::codeColumn() const {
  for (const int column : shownColumns(grid))
    if (grid.columnAt(column).names > RowName::Title && tellsWhose(rows[0], column)) return column;
  return 0;
}

/// The number that a window keeps behind a shown code, if it is another one.
QString Pasted::numberBehind(int row, int column) const {
  const QString number = QString::number(qint64(grid.number(row, column)));
  return number == withoutZeros(grid.text(row, column)) ? QString() : number;
}

QHash<QString, int> Pasted::rowsByNumberBehind() const {
  const int named = codeColumn();
  QHash<QString, int> numbered;
  for (int row = 1; row <= grid.rowCount(); ++row) numbered.insert(numberBehind(row, named), row);
  numbered.remove({});
  return numbered;
}

/// Whether the texts at this place of the lines are codes, and no marks that others stand behind.
bool Pasted::areCodes(qsizetype place) const {
  const int named = codeColumn();
  if (named == 0 || place + 1 >= lines.value(0).size()) return false;
  QStringList texts;
  for (const QStringList& line : lines)
    if (const QString text = line.value(place).trimmed(); !text.isEmpty()) texts += text;
  if (texts.size() > 1 && isCaption(texts[0])) {
    if (isSameCaption(grid.columnAt(named).caption, texts[0])) return true;
    texts.removeFirst();
  }
  if (texts.isEmpty()) return false;

  QSet<QString> numbers;
  for (const QString& text : std::as_const(texts))
    if (isWhole(text)) numbers += withoutZeros(text);
  constexpr int kWholeMarks = 10, kSlips = 2;
  if (numbers.size() > kWholeMarks && texts.size() - numbers.size() <= kSlips) return true;

  const bool withoutPoints = std::ranges::any_of(
      lines, [&](const QStringList& line) { return line.value(place + 1).trimmed().toInt() > 10; });
  const auto areThose = [&](const auto& codeOf) {
    QStringList here;
    QSet<QString> all;
    for (const int row : rows) here += codeOf(row);
    for (int row = 1; row <= grid.rowCount(); ++row) all += codeOf(row);
    all.remove({});
    return chanceOfMarks(texts, here, all, withoutPoints) < 0.005;
  };
  return areThose([&](int row) { return withoutZeros(grid.text(row, named)); }) ||
         areThose([&](int row) { return numberBehind(row, named); });
}

/// Whether only codes tell whose the marks behind them are.
bool Pasted::areCoded() const {
  const auto isNamed = [this](int column) { return grid.columnAt(column).names != RowName::None; };
  return columns.size() > 1 && lines.value(0).size() > 1 && columns[0] == codeColumn() &&
         takesMarks(grid.columnAt(columns[1])) &&
         std::ranges::none_of(columns.mid(1, lines[0].size() - 1), isNamed);
}

/// Lines that begin with the list's codes begin in their column, though the cursor is on the marks. Texts are
/// compared as they stand: "1" isn't "000001", but may be the number behind another row's code. Then all stay
/// where they are, and are refused.
void Pasted::beginAtCodes() {
  if (takesMarks(grid.columnAt(columns[0])) && areCodes(0) && !areCodes(1)) {
    const int named = codeColumn();
    const bool isHeaded = isCaption(lines[0][0].trimmed()),
               isOwn = isSameCaption(grid.columnAt(named).caption, lines[0][0]);
    QHash<QString, int> coded;
    for (int row = 1; row <= grid.rowCount(); ++row) coded.insert(grid.text(row, named).trimmed(), row);
    const QHash<QString, int> numbered = rowsByNumberBehind();
    const auto isDoubtful = [&](const QStringList& line) {
      const QString text = line.value(0).trimmed();
      const int row = coded.value(text);
      return numbered.value(text, row) != row || (isHeaded && !isOwn && isSmallNumber(text));
    };
    if (std::ranges::any_of(lines, isDoubtful)) return;
    if (isHeaded) dropLine(0);
    columns.prepend(named);
    needsCodes = true;
  }
  while (areCoded() && lines.size() > 1 && isBlankLine(lines.last())) dropLine(lines.size() - 1);
}

/// Says so where a column of marks would get codes, or the running numbers before them.
QString Pasted::codesForMarks() const {
  const qsizetype first = areCoded() ? 1 : 0;
  if (!takesMarks(grid.columnAt(columns[first])) || (!areCodes(first) && !areCodes(first + 1))) return {};
  const QString caption = lines[0].value(first).simplified(),
                what = isCaption(caption) ? Grid::tr("là \"%1\"").arg(caption)
                                          : Grid::tr("có lẽ là mã, không phải điểm");
  return Grid::tr(
             "Cột đầu %1, còn danh sách này theo \"%2\", nên chưa dán ô nào. "
             "Hãy cho hiện danh sách theo mã đó, hoặc copy từ cột \"%2\"")
      .arg(what, grid.columnAt(codeColumn()).caption.simplified());
}

/// Says which line has marks, but no code from here: a sum, or somebody of another room. Where the cursor is
/// on the codes, those of the lines may lack their zeros.
QString Pasted::strayCode() const {
  if (!areCoded()) return {};
  const QHash<QString, int> numbered = rowsByNumberBehind();
  for (qsizetype i = 0; i < lines.size(); ++i) {
    const QString text = lines[i].value(0).trimmed();
    const bool isInPlace = !needsCodes && !text.isEmpty() && i < rows.size() &&
                           grid.hasValue(rows[i], columns[0], text) &&
                           numbered.value(text, rows[i]) == rows[i];
    if (owners[i] == 0 && !isInPlace && !isBlankLine(lines[i]))
      return Grid::tr(
                 "Dòng \"%1\" không có \"%2\" của ai ở đây, hoặc mã bị trùng, nên chưa dán ô nào. "
                 "Hãy sửa hoặc bỏ dòng đó, rồi copy lại cả mã và điểm")
          .arg(lines[i].join(QStringLiteral(" | ")).simplified(),
               grid.columnAt(columns[0]).caption.simplified());
  }
  return {};
}

}  // namespace grid
