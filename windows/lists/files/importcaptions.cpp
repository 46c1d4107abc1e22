#include <QRegularExpression>

#include "grid/listing.h"
#include "grid/sheettext.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/settings.h"
#include "system/numberformat.h"
#include "windows/lists/files/clipimport.h"
#include "windows/lists/files/rowindex.h"

namespace lists {

namespace {

constexpr qsizetype kTitleRows = 50, kEnough = 2;

/// Captions that were misspelt, as files from then still have them.
constexpr std::pair<const char*, const char*> kMisspelt[] = {
    {"mật định", "mặc định"},
    {"đia chỉ thường trú", "địa chỉ thường trú"},
    {"hũy", "hủy"},
    {"miển giảm", "miễn giảm"},
    {"loại miển giảm", "loại miễn giảm"},
    {"phân quyền nhập điêm", "phân quyền nhập điểm"},
    {"ngày gủi", "ngày gửi"},
    {"người đại diên", "người đại diện"},
    {"tên bệnh viên", "tên bệnh viện"},
    {"quận/huyên", "quận/huyện"},
};

/// Stands over the second half of a name only.
constexpr char kGivenName[] = "tên";

QString captionForm(const QString& text) {
  const QString form = nameForm(text);
  const auto misspelt = std::ranges::find_if(kMisspelt, [&](const auto& one) { return form == one.first; });
  return misspelt == std::end(kMisspelt) ? form : misspelt->second;
}

/// What other programs, and lists that were written before, call a column.
struct OtherName {
  const char* caption;
  bool (*means)(const grid::Column& column);
};

/// "Mã số sinh viên" is "mã số", and "tên học sinh" the whole name.
QString withoutWhose(const QString& caption) {
  static const QRegularExpression whose(
      "^(mã|mã số|ms|họ tên|họ và tên|tên) ?(?:học sinh|sinh viên|học viên|thí sinh|hs-?sv|hs|sv|hv|ts)$");
  const QRegularExpressionMatch match = whose.match(caption);
  if (!match.hasMatch()) return caption;
  return match.captured(1) == kGivenName ? QString("họ tên") : match.captured(1);
}

bool isCodeOfUnit(const grid::Column& column) { return isCode(column) && isField(column.key, {"MaHP"}); }
bool isCodeOfPerson(const grid::Column& column) { return isCode(column) && isField(column.key, {"mahs"}); }
bool isSex(const grid::Column& column) { return isField(column.key, {"GioiTinh"}); }
bool isFileNumber(const grid::Column& column) { return isField(column.key, {"soHS"}); }
bool isIdentityCard(const grid::Column& column) { return isField(column.key, {"CMND"}); }
bool isMobile(const grid::Column& column) { return isField(column.key, {"Mobile"}); }

// clang-format off
const OtherName kOtherNames[] = {
    {"ngày tháng năm sinh",   isBirthDate},
    {"ngày, tháng, năm sinh", isBirthDate},
    {"năm sinh",              isBirthDate},
    {"điện thoại",            isMobile},
    {"số điện thoại",         isMobile},
    {"sđt",                   isMobile},
    {"giới tính",             isSex},
    {"phái",                  isSex},
    {"số hồ sơ",              isFileNumber},
    {"cccd",                  isIdentityCard},
    {"số cccd",               isIdentityCard},
    {"cmnd",                  isIdentityCard},
    {"số cmnd",               isIdentityCard},
    {"mã học phần",           isCodeOfUnit},
    {"mã môn học",            isCodeOfUnit},
    {"mssv",                  isStudentNumber},
    {"mã sv",                 isStudentNumber},
    {"mã số sv",              isStudentNumber},
    {"mã số sinh viên",       isStudentNumber},
    {"mã",                    isCode},
    {"mã số",                 isCode},
    {"code",                  isCode},
    {"ms",                    isCodeOfPerson},
    {"sbd",                   isCodeOfPerson},
    {"số báo danh",           isCodeOfPerson},
    {"phách",                 isCodeOfPerson},
    {"số phách",              isCodeOfPerson},
    {"họ tên",                isNameOfPerson},
    {"họ và tên",             isNameOfPerson},
    {"họ",                    isNameOfPerson},
    {"họ đệm",                isNameOfPerson},
    {"họ và đệm",             isNameOfPerson},
    {"họ và tên đệm",         isNameOfPerson},
    {"họ lót",                isNameOfPerson},
    {"họ và chữ lót",         isNameOfPerson},
    {"stt",                   isRunningNumber},
    {"tt",                    isRunningNumber},
    {"số tt",                 isRunningNumber},
    {"số thứ tự",             isRunningNumber},
};
// clang-format on

class Captions {
 public:
  Captions(const QList<QStringList>& rows, const grid::Grid& destination)
      : rows_(rows), owners_(rowIndexes(destination)) {
    for (const int column : shownColumns(destination)) columns_ += destination.columnAt(column);
    const QSet<int> aside = linesAside(destination);
    for (int row = 1; row <= destination.rowCount(); ++row)
      listed_ += destination.isRowVisible(row) && !aside.contains(row);
  }

  /// The rows of captions among the first ones, also of unknown ones over numbers.
  std::pair<qsizetype, qsizetype> find() const;
  ColumnChoice choose(qsizetype first, qsizetype last) const;

 private:
  /// A column of the file, with the caption over its own and its neighbours' where it has one.
  struct Heading {
    QString caption, group;
    bool operator==(const Heading&) const = default;
  };
  QString cell(qsizetype row, qsizetype column) const { return captionForm(rows_[row].value(column)); }
  bool isCaption(const QString& text) const;
  bool isGroup(const QString& text) const;
  bool isOwnersCaption(const QString& text) const;
  qsizetype captionsIn(qsizetype row) const;
  bool holdsOnlyCaptions(qsizetype row) const;
  bool isData(const QString& text) const;
  QStringList textsBelow(qsizetype row, qsizetype column) const;
  bool isHeading(qsizetype row) const;
  bool goesOn(qsizetype heading, qsizetype row) const;
  qsizetype lastHeading() const;
  Heading headingOf(qsizetype column, qsizetype first, qsizetype last) const;
  QString keyFor(const Heading& heading, const QList<Heading>& all, qsizetype place) const;
  QString keyByOtherName(const QString& caption, const ColumnChoice& taken) const;

  const QList<QStringList>& rows_;
  const QList<RowIndex> owners_;
  QList<grid::Column> columns_;
  qsizetype listed_ = 0;  ///< records that the list shows
};

bool Captions::isCaption(const QString& text) const {
  return text == kGivenName ||
         std::ranges::any_of(columns_,
                             [&](const auto& column) { return nameForm(column.caption) == text; }) ||
         !keyByOtherName(text, {}).isEmpty();
}

bool Captions::isGroup(const QString& text) const {
  return !text.isEmpty() &&
         std::ranges::any_of(columns_, [&](const auto& column) { return nameForm(column.group) == text; });
}

/// Which no row has in a cell.
bool Captions::isOwnersCaption(const QString& text) const {
  return std::ranges::any_of(
             columns_,
             [&](const auto& column) { return tellsOwner(column) && nameForm(column.caption) == text; }) ||
         !keyByOtherName(text, {}).isEmpty();
}

qsizetype Captions::captionsIn(qsizetype row) const {
  qsizetype found = 0;
  for (qsizetype column = 0; column < rows_[row].size(); ++column)
    if (const QString text = cell(row, column); !text.isEmpty()) found += isCaption(text);
  return found;
}

bool Captions::holdsOnlyCaptions(qsizetype row) const {
  bool any = false;
  for (qsizetype column = 0; column < rows_[row].size(); ++column)
    if (const QString text = cell(row, column); !text.isEmpty()) {
      if (!isCaption(text) && !isGroup(text)) return false;
      any = true;
    }
  return any;
}

/// A number, a date, or whose the row is.
bool Captions::isData(const QString& text) const {
  static const QRegularExpression date("^\\d+[-/.]\\d+([-/.]\\d+)?$");
  return sys::parseNumber(text) || date.match(text).hasMatch() ||
         std::ranges::any_of(owners_, [&](const RowIndex& index) { return !index.rows(text).isEmpty(); });
}

/// As far as the next blank line, under which sums and signatures stand.
QStringList Captions::textsBelow(qsizetype row, qsizetype column) const {
  QStringList texts;
  for (const QStringList& other : rows_.mid(row + 1, kTitleRows)) {
    const bool isBlank = std::ranges::all_of(other, [](auto& text) { return text.trimmed().isEmpty(); });
    if (isBlank && !texts.isEmpty()) break;
    if (!isBlank) texts += other.value(column);
  }
  return texts;
}

/// Words over numbers, or one caption where nothing is that could be a row's. One unknown text may be the
/// first row's own, unless each row of the list has a line below it.
bool Captions::isHeading(qsizetype row) const {
  QList<qsizetype> filled;
  for (qsizetype column = 0; column < rows_[row].size(); ++column)
    if (const QString text = rows_[row][column].simplified(); !text.isEmpty()) {
      if (isData(text)) return false;
      filled += column;
    }
  if (filled.isEmpty()) return false;
  if (filled.size() == 1 && isCaption(cell(row, filled[0]))) return true;
  if (filled.size() == 1 && !owners_.isEmpty() && rows_.size() != row + 1 + listed_) return false;
  return std::ranges::any_of(filled, [&](qsizetype column) {
    return isOwnersCaption(cell(row, column)) ||
           grid::headsNumbers(rows_[row][column], textsBelow(row, column));
  });
}

/// A second line of headings numbers the columns, "(1)", or parts a few of them. Who fills most is a record.
bool Captions::goesOn(qsizetype heading, qsizetype row) const {
  if (holdsOnlyCaptions(row)) return true;
  qsizetype headed = 0, filled = 0;
  for (qsizetype column = 0; column < rows_[heading].size(); ++column) {
    if (cell(heading, column).isEmpty()) continue;
    ++headed;
    filled += !cell(row, column).isEmpty() && !cell(row, column).startsWith('(');
  }
  return 2 * filled <= headed && isHeading(row);
}

/// Where no captions are known. Titles stand above it.
qsizetype Captions::lastHeading() const {
  qsizetype last = -1;
  for (qsizetype row = 0; row < std::min(rows_.size(), kTitleRows); ++row) {
    if (isHeading(row)) {
      last = row;
      continue;
    }
    const auto filled =
        std::ranges::count_if(rows_[row], [](auto& text) { return !text.trimmed().isEmpty(); });
    if (filled > 1 || std::ranges::any_of(rows_[row], [&](auto& text) { return isData(text.simplified()); }))
      break;
  }
  return last;
}

std::pair<qsizetype, qsizetype> Captions::find() const {
  qsizetype best = -1, most = kEnough - 1;
  for (qsizetype row = 0; row < std::min(rows_.size(), kTitleRows); ++row)
    if (const qsizetype found = captionsIn(row); found > most) {
      best = row;
      most = found;
    }
  if (best < 0) best = lastHeading();
  if (best < 0) return {0, -1};
  qsizetype first = best, last = best;
  while (first > 0 && holdsOnlyCaptions(first - 1)) --first;
  while (last + 1 < rows_.size() && goesOn(best, last + 1)) ++last;
  return {first, last};
}

/// The lowest caption counts. One over several columns stands in the first of them.
Captions::Heading Captions::headingOf(qsizetype column, qsizetype first, qsizetype last) const {
  qsizetype row = last;
  while (row > first && cell(row, column).isEmpty()) --row;
  Heading heading{cell(row, column), {}};
  for (qsizetype left = column; row > first && left >= 0; --left)
    if (const QString above = cell(row - 1, left); !above.isEmpty()) {
      if (isGroup(above)) heading.group = above;
      break;
    }
  return heading;
}

/// Of several columns with the same caption the group tells which one it is, or their order does.
QString Captions::keyFor(const Heading& heading, const QList<Heading>& all, qsizetype place) const {
  QStringList keys, inGroup;
  for (const grid::Column& column : columns_) {
    if (heading.caption.isEmpty() || nameForm(column.caption) != heading.caption) continue;
    keys += column.key;
    if (!heading.group.isEmpty() && nameForm(column.group) == heading.group) inGroup += column.key;
  }
  const auto isSame = [&](const Heading& other) { return other.caption == heading.caption; };
  const auto before = std::count_if(all.begin(), all.begin() + place, isSame);
  if (inGroup.size() == 1 && all.count(heading) == 1) return inGroup[0];
  return std::ranges::count_if(all, isSame) == keys.size() ? keys.value(before) : QString();
}

QString Captions::keyByOtherName(const QString& caption, const ColumnChoice& taken) const {
  if (caption.isEmpty()) return {};
  const QString plain = withoutWhose(caption);
  for (const auto& [name, means] : kOtherNames)
    if (plain == name || caption == name ||
        (means == isCodeOfPerson && caption == nameForm(options().tenGoiMaSV)))
      for (const grid::Column& column : columns_)
        if (means(column) && !taken.contains(column.key)) return column.key;
  return {};
}

ColumnChoice Captions::choose(qsizetype first, qsizetype last) const {
  qsizetype width = 0;
  for (qsizetype row = first; row <= last; ++row) width = std::max(width, rows_[row].size());
  QList<Heading> headings;
  for (qsizetype column = 0; column < width; ++column) headings += headingOf(column, first, last);
  ColumnChoice choice;
  for (qsizetype column = 0; column < width; ++column) choice += keyFor(headings[column], headings, column);
  for (qsizetype column = 0; column < width; ++column)
    if (choice[column].isEmpty()) choice[column] = keyByOtherName(headings[column].caption, choice);
  // A caption over both halves of a name stands in the first column.
  const auto name = std::ranges::find_if(columns_, isNameOfPerson);
  const qsizetype given = name == columns_.end() ? 0 : choice.indexOf(name->key) + 1;
  if (given > 0 && given < width && choice[given].isEmpty())
    if (const QString caption = headings[given].caption; caption.isEmpty() || caption == kGivenName)
      choice[given] = name->key;
  return choice;
}

}  // namespace

ColumnChoice takeCaptions(QList<QStringList>& rows, const grid::Grid& destination, QStringList* headings) {
  const Captions captions(rows, destination);
  const auto [first, last] = captions.find();
  if (last < first) return {};
  const ColumnChoice choice = captions.choose(first, last);
  const QList<QStringList> heads = rows.mid(first, last - first + 1);
  for (qsizetype column = 0; headings && column < choice.size(); ++column) {
    QStringList words;
    for (const QStringList& head : heads) words += head.value(column).simplified();
    words.removeAll(QString());
    headings->append(words.join('\n'));
  }
  rows.remove(0, last + 1);
  rows.removeIf([&](const QStringList& row) { return heads.contains(row); });  // on each printed page
  return choice;
}

}  // namespace lists
