#include <QRegularExpression>

#include "grid/listing.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/settings.h"
#include "windows/lists/files/importclues.h"
#include "windows/lists/files/tablenumbers.h"

namespace lists {

namespace {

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

QString captionForm(const QString& text) {
  const QString form = nameForm(text);
  const auto misspelt = std::ranges::find_if(kMisspelt, [&](const auto& one) { return form == one.first; });
  return misspelt == std::end(kMisspelt) ? form : misspelt->second;
}

constexpr char kBirthYear[] = "năm sinh", kWholeName[] = "họ tên";

/// What other programs, and lists that were written before, call a column, without the signs between words.
struct OtherName {
  const char* caption;
  bool (*means)(const grid::Column& column);
};

/// "Mã số sinh viên" is "mã số". "Tên học sinh" is the whole name, and so are "học sinh" alone, and "họ và
/// chữ lót" beside "tên".
QString withoutWhose(const QString& caption) {
  static const QRegularExpression whose(
      "^(mã|mã số|ms|họ tên|họ và tên|tên) ?"
      "(?:học sinh|sinh viên|học viên|thí sinh|khai sinh|hs-?sv|hs|sv|hv|ts)$"),
      name("^(tên|họ( và)?( tên| chữ)?( đệm| lót)?|(học|thí) sinh|(sinh|học) viên)$");
  const QRegularExpressionMatch match = whose.match(caption);
  const QString plain = match.hasMatch() ? match.captured(1) : caption;
  return name.match(plain).hasMatch() && caption != kGivenName ? QString(kWholeName) : plain;
}

bool isCodeOfUnit(const grid::Column& column) { return isCode(column) && isField(column.key, {"MaHP"}); }
bool isNameOfUnit(const grid::Column& column) { return isField(column.key, {"TenHP"}); }
bool isCodeOfPerson(const grid::Column& column) { return isCode(column) && isField(column.key, {"mahs"}); }
bool isSex(const grid::Column& column) { return isField(column.key, {"GioiTinh"}); }
bool isFileNumber(const grid::Column& column) { return isField(column.key, {"soHS"}); }
bool isMobile(const grid::Column& column) { return isField(column.key, {"Mobile"}); }
bool isEmail(const grid::Column& column) { return isField(column.key, {"Email"}); }
bool isFigure(const grid::Column& column) { return column.kind == grid::Cell::Number; }
/// What relatives have, too.
bool isOfAnyPerson(const grid::Column& column) {
  return isNameOfPerson(column) || isBirthDate(column) || isMobile(column) || isEmail(column) ||
         isIdentityCard(column);
}

// clang-format off
const OtherName kOtherNames[] = {
    {"ngày tháng năm sinh",   isBirthDate},
    {"sinh ngày",             isBirthDate},
    {kBirthYear,              isBirthDate},
    {"điện thoại",            isMobile},
    {"số điện thoại",         isMobile},
    {"sđt",                   isMobile},
    {"mail",                  isEmail},
    {"e-mail",                isEmail},
    {"giới tính",             isSex},
    {"phái",                  isSex},
    {"giới",                  isSex},
    {"gt",                    isSex},
    {"nam nữ",                isSex},
    {"số hồ sơ",              isFileNumber},
    {"cccd",                  isIdentityCard},
    {"số cccd",               isIdentityCard},
    {"cmnd",                  isIdentityCard},
    {"số cmnd",               isIdentityCard},
    {"mã học phần",           isCodeOfUnit},
    {"mã mh",                 isCodeOfUnit},
    {"mã mh mđ",              isCodeOfUnit},
    {"mã môn học",            isCodeOfUnit},
    {"lớp",                   isClass},
    {"tên lớp",               isClass},
    {"lớp học",               isClass},
    {"mssv",                  isStudentNumber},
    {"mã sv",                 isStudentNumber},
    {"mã số sv",              isStudentNumber},
    {"mã số sinh viên",       isStudentNumber},
    {"mã hssv",               isStudentNumber},
    {"mã số hssv",            isStudentNumber},
    {"học phần",              isNameOfUnit},
    {"môn học",               isNameOfUnit},
    {"tên môn học",           isNameOfUnit},
    {"tên môn học mô đun",    isNameOfUnit},
    {"mã",                    isCode},
    {"mã số",                 isCode},
    {"code",                  isCode},
    {"ms",                    isCodeOfPerson},
    {"sbd",                   isCodeOfPerson},
    {"số báo danh",           isCodeOfPerson},
    {"phách",                 isCodeOfPerson},
    {"số phách",              isCodeOfPerson},
    {kWholeName,              isNameOfPerson},
    {"stt",                   isRunningNumber},
    {"tt",                    isRunningNumber},
    {"số tt",                 isRunningNumber},
    {"số thứ tự",             isRunningNumber},
};
// clang-format on

bool isClassCaption(const QString& text) {
  return std::ranges::any_of(kOtherNames, [form = captionForm(text)](const OtherName& one) {
    return one.means == isClass && form == one.caption;
  });
}

/// "Nữ", also under "Giới tính" or with a remark: a tick there makes a woman.
bool ticksWomen(const QString& caption) {
  static const QRegularExpression form("^(?!.*nam)((giới|phái|gt)\\b.*nữ.*|nữ( ?[(:].*)?)$");
  return form.match(caption).hasMatch();
}

bool isMiddleName(const QString& caption) {
  static const QRegularExpression form("^(tên |chữ )?(đệm|lót)$");
  return form.match(caption).hasMatch();
}

// Headings over several columns: "Thông tin sinh viên", "Người nuôi dưỡng (cha/mẹ)", "Báo tin cho".
constexpr char kStudents[] =
    "học sinh|sinh viên|học viên|thí sinh|người học|ứng viên|hssv|hs|sv|"
    "danh sách( lớp)?|lý lịch|cá nhân|nhân thân|bản thân|cơ bản|chung";
constexpr char kRelatives[] =
    "phụ huynh|phhs|ph|cha|bố|ba|mẹ|má|ông|bà|gia đình|thân|chủ hộ|giám hộ|đại diện|nuôi dưỡng|vợ|chồng|"
    "bảo lãnh|đỡ đầu|(?<=người |tên )(liên hệ|báo tin)|khi cần";
constexpr char kBesideThem[] = "thông tin|họ( và)? tên|tên|địa chỉ|về|của|hoặc|người|liên hệ|báo tin|cho";

QRegularExpression anyOf(const char* words) {
  return QRegularExpression(QString("(?<!\\p{L})(%1)(?!\\p{L})").arg(words));
}

/// Whom a heading names, and whether it has no other words, as titles have.
struct About {
  bool student, relative, onlyPeople;
};

About aboutWhom(QString heading) {
  static const QRegularExpression students = anyOf(kStudents), relatives = anyOf(kRelatives),
                                  beside = anyOf(kBesideThem), sign("[\\p{L}\\d]");
  const auto take = [&](const QRegularExpression& words) {
    const qsizetype size = heading.size();
    return heading.remove(words).size() < size;
  };
  const bool student = take(students), relative = take(relatives);
  return {student && !relative, relative, !heading.remove(beside).contains(sign)};
}

class Captions {
 public:
  Captions(const QList<QStringList>& rows, const grid::Grid& destination) : rows_(rows), numbers_(rows) {
    for (const QStringList& row : rows) width_ = std::max(width_, row.size());
    const QList<int> shown = shownColumns(destination);
    for (int column = 1; column <= destination.columnCount(); ++column)
      if (const grid::Column& about = destination.columnAt(column); shown.contains(column) || isClass(about))
        columns_ += about;
    for (const grid::Column& column : std::as_const(columns_)) {
      const QString caption = nameForm(column.caption);
      groups_ += nameForm(column.group);
      // "Nam" is a heading, but also somebody's name and sex.
      if (!nameForm(column.words).split('/').contains(caption)) captions_ += caption;
    }
  }
  Headings find() const;

 private:
  /// A column of the file, with what stands over it and its neighbours.
  struct Heading {
    QString caption, over;
    bool operator==(const Heading&) const = default;
  };
  struct Block {
    qsizetype first, last, captions;
  };
  /// What stands over a column and its neighbours, in the first of them.
  struct Over {
    QString text;
    qsizetype row = -1, column = -1;
    bool operator==(const Over&) const = default;
  };
  QString cell(qsizetype row, qsizetype column) const { return captionForm(rows_[row].value(column)); }
  /// A caption may go on in the next line.
  QString wordsIn(qsizetype column, qsizetype first, qsizetype last) const {
    QStringList words;
    for (qsizetype row = first; row <= last; ++row) words += cell(row, column);
    return captionForm(words.join(' '));
  }
  bool isCaption(const QString& text) const {
    const QString plain = withoutRemark(text);
    return plain == kGivenName || isMiddleName(plain) || captions_.contains(plain) ||
           !keyByOtherName(plain, {}).isEmpty();
  }
  QString withoutRemark(const QString& text) const;
  bool heads(const QString& text, bool (*which)(const grid::Column&)) const;
  bool isGroup(const QString& text) const { return groups_.contains(text); }
  qsizetype captionsIn(qsizetype row) const;
  bool goesOn(qsizetype first, qsizetype row) const;
  bool numbersColumns(qsizetype row) const;
  qsizetype lowestIn(qsizetype column, qsizetype first, qsizetype last) const;
  Over overOf(qsizetype column, qsizetype row) const;
  QList<Heading> headingsOf(qsizetype first, qsizetype last) const;
  QList<bool> ofOthers(const QStringList& captions, const QList<Over>& overs, qsizetype first,
                       qsizetype last) const;
  QString keyFor(const Heading& heading, const QList<Heading>& all, qsizetype place) const;
  QString keyByOtherName(const QString& caption, const ColumnChoice& taken) const;
  ColumnChoice choose(qsizetype first, qsizetype last) const;
  void chooseWomen(const Block& block, Headings& headings) const;
  void chooseParts(const QString& name, const QList<Heading>& headings, qsizetype last,
                   ColumnChoice& choice) const;
  bool hasNames(qsizetype column, qsizetype captions, bool whole) const;
  QStringList wordsOver(qsizetype first, qsizetype last) const;

  const QList<QStringList>& rows_;
  const TableNumbers numbers_;
  QList<grid::Column> columns_;
  QSet<QString> captions_, groups_;
  qsizetype width_ = 0;
};

/// "Tên" stands over given names and over whole ones.
bool Captions::heads(const QString& text, bool (*which)(const grid::Column&)) const {
  const QString key = keyByOtherName(text == kGivenName ? QString(kWholeName) : text, {});
  return std::ranges::any_of(columns_, [&](const grid::Column& column) {
    return which(column) && (nameForm(column.caption) == text || column.key == key);
  });
}

/// Who has numbers is a record, whatever he is called.
qsizetype Captions::captionsIn(qsizetype row) const {
  if (numbers_.areIn(rows_[row])) return 0;
  qsizetype found = 0;
  for (qsizetype column = 0; column < rows_[row].size(); ++column)
    if (const QString text = cell(row, column); !text.isEmpty()) found += isCaption(text) || isGroup(text);
  return found;
}

/// A further line of headings has captions, too, or the rest of their words, or parts the columns right of
/// those that tell whose the lines are.
bool Captions::goesOn(qsizetype first, qsizetype row) const {
  if (captionsIn(row) > 0) return true;
  if (numbers_.areIn(rows_[row])) return false;
  for (qsizetype column = 0; column < rows_[row].size(); ++column)
    if (!cell(row, column).isEmpty() && isCaption(wordsIn(column, first, row))) return true;
  qsizetype owners = -1;
  for (qsizetype above = first; above < row; ++above)
    for (qsizetype column = 0; column < rows_[above].size(); ++column)
      if (heads(cell(above, column), tellsOwner)) owners = std::max(owners, column);
  bool any = false;
  for (qsizetype column = 0; column < rows_[row].size(); ++column) {
    const QString text = cell(row, column);
    if (text.isEmpty()) continue;
    if (column <= owners && !ticksWomen(wordsIn(column, first, row))) return false;
    any = true;
  }
  return any && owners >= 0;
}

/// "(1)", "(2)" and so on, also behind "A" and "B", or plain numbers under words. Those may also be the first
/// student's running number and marks; then the second one follows.
bool Captions::numbersColumns(qsizetype row) const {
  int count = 0, letters = 0;
  bool arePlain = false;
  for (const QString& text : rows_[row]) {
    const QString cell = text.trimmed();
    if (cell.isEmpty()) continue;
    if (count == 0 && cell == QChar('A' + letters)) {
      ++letters;
      continue;
    }
    const QString number = QString::number(++count);
    arePlain = arePlain || cell == number;
    if (cell != number && cell != '(' + number + ')') return false;
  }
  if (letters > 0) return row > 0 && letters + count > 2;
  if (!arePlain) return count > 1;
  return count > 2 && row > 0 && !numbers_.areIn(rows_[row - 1]) &&
         rows_.value(row + 1).value(0).trimmed() != "2";
}

/// One caption may be a title's word, unless there are no others.
Headings Captions::find() const {
  QList<Block> blocks;
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    Block block{row, row, captionsIn(row)};
    if (block.captions == 0) continue;
    while (block.last + 1 < rows_.size() && goesOn(block.first, block.last + 1))
      block.captions += captionsIn(++block.last);
    blocks += block;
    row = block.last;
  }
  Headings headings;
  for (qsizetype row = 0; row < rows_.size(); ++row)
    if (numbersColumns(row)) headings.lines += row;
  if (blocks.isEmpty()) return headings;
  const auto isSure = [](const Block& block) { return block.captions > 1; };
  if (std::ranges::any_of(blocks, isSure)) blocks.removeIf(std::not_fn(isSure));
  const auto [first, last, captions] = blocks[0];
  headings.columns = choose(first, last);
  headings.words = wordsOver(first, last);
  chooseWomen(blocks[0], headings);
  for (qsizetype column = 0; column < headings.words.size(); ++column)
    if (isClassCaption(headings.words[column])) headings.classes = column;
  for (const Block& block : std::as_const(blocks)) {
    for (qsizetype row = block.first; row <= block.last; ++row) headings.lines += row;
    const bool isNextPage = wordsOver(block.first, block.last) == headings.words;
    const ColumnChoice columns = isNextPage ? headings.columns : choose(block.first, block.last);
    for (qsizetype i = 0; i < columns.size() && headings.otherTable < 0; ++i)
      if (const QString above = headings.columns.value(i);
          columns[i] != above && !columns[i].isEmpty() && !above.isEmpty())
        headings.otherTable = block.first;
  }
  return headings;
}

/// A remark in brackets counts over figures, since "Điểm (hệ 4)" is another mark than "Điểm", and where it
/// says whose the column is. "*" marks what has to be filled in. A number alone is the column's, in a line of
/// its own.
QString Captions::withoutRemark(const QString& text) const {
  static const QRegularExpression remark("(?<=[^ *])( ?\\((?!\\d+\\))[^()]*\\)| ?\\*)+$");
  const QString plain = QString(text).remove(remark);
  const bool counts =
      plain == text || captions_.contains(text) || aboutWhom(text).relative != aboutWhom(plain).relative;
  return counts || heads(plain, isFigure) ? text : plain;
}

/// Of a column's captions the lowest counts.
qsizetype Captions::lowestIn(qsizetype column, qsizetype first, qsizetype last) const {
  while (last > first && cell(last, column).isEmpty()) --last;
  return last;
}

Captions::Over Captions::overOf(qsizetype column, qsizetype row) const {
  for (qsizetype left = column; row > 0 && left >= 0; --left)
    if (const QString text = cell(row - 1, left); !text.isEmpty()) return {text, row - 1, left};
  return {};
}

/// Which columns aren't the student's. A heading over several says whose they are, up to the next one in its
/// line; where nobody knows it, a name under it is another person's. Of two names that may be his none is
/// chosen, nor what stands beside them.
QList<bool> Captions::ofOthers(const QStringList& captions, const QList<Over>& overs, qsizetype first,
                               qsizetype last) const {
  QList<qsizetype> names;
  for (qsizetype column = 0; column < captions.size(); ++column) {
    const About about = aboutWhom(captions[column]);  // "Danh sách lớp"
    if ((heads(captions[column], isNameOfPerson) || (about.student && about.onlyPeople)) &&
        hasNames(column, last, true))
      names += column;
  }
  QList<bool> others;
  for (const Over& over : overs) {
    const About about = aboutWhom(over.text);
    const bool isHeading = !over.text.isEmpty() && (over.row >= first || about.onlyPeople),
               isKnown = about.student || isCaption(over.text) || isGroup(over.text);
    const auto isUnder = [&](qsizetype name) { return overs[name] == over; };
    others += isHeading && (about.relative || (!isKnown && std::ranges::any_of(names, isUnder)));
  }
  const auto mayBeHis = [&](qsizetype name) { return !others[name]; };
  if (std::ranges::count_if(names, mayBeHis) > 1) others.fill(true);
  return others;
}

QList<Captions::Heading> Captions::headingsOf(qsizetype first, qsizetype last) const {
  QList<Heading> headings;
  QStringList plain;
  QList<Over> overs;
  for (qsizetype column = 0; column < width_; ++column) {
    const QString words = wordsIn(column, first, last);
    const qsizetype row = lowestIn(column, first, last);
    overs += overOf(column, row);
    headings += {isCaption(words) ? words : cell(row, column), overs.last().text};
    plain += withoutRemark(headings.last().caption);
  }
  // In a list without people nobody has relatives.
  const bool hasPeople = std::ranges::any_of(columns_, isNameOfPerson);
  const QList<bool> others = hasPeople ? ofOthers(plain, overs, first, last) : QList<bool>(width_, false);
  const auto isBirth = [&](const QString& caption) { return heads(caption, isBirthDate); };
  const bool hasOneBirth = std::ranges::count_if(plain, isBirth) == 1;
  for (qsizetype column = 0; column < width_; ++column) {
    QString& caption = headings[column].caption;
    // Right of "Họ tên mẹ" stands her year of birth; a date may be the student's.
    const bool isRelatives = column > 0 && isBirth(plain[column]) && aboutWhom(plain[column - 1]).relative &&
                             (!hasOneBirth || caption == kBirthYear);
    if (isRelatives || (others[column] && heads(plain[column], isOfAnyPerson)))
      caption.prepend('?');  // as no column of the list is called
    else if (plain.count(plain[column]) == 1 || heads(plain[column], tellsOwner))
      caption = plain[column];
  }
  return headings;
}

/// Of several columns with the same caption the group tells which one it is, or their order does.
QString Captions::keyFor(const Heading& heading, const QList<Heading>& all, qsizetype place) const {
  QStringList keys, inGroup;
  for (const grid::Column& column : columns_) {
    if (heading.caption.isEmpty() || nameForm(column.caption) != heading.caption) continue;
    keys += column.key;
    if (!heading.over.isEmpty() && nameForm(column.group) == heading.over) inGroup += column.key;
  }
  const auto isSame = [&](const Heading& other) { return other.caption == heading.caption; };
  const auto before = std::count_if(all.begin(), all.begin() + place, isSame);
  if (inGroup.size() == 1 && all.count(heading) == 1) return inGroup[0];
  return std::ranges::count_if(all, isSame) == keys.size() ? keys.value(before) : QString();
}

QString Captions::keyByOtherName(const QString& caption, const ColumnChoice& taken) const {
  if (caption.isEmpty()) return {};
  static const QRegularExpression signs("[ ,/]+");
  const QString words = QString(caption).replace(signs, " "), plain = withoutWhose(words);
  for (const auto& [name, means] : kOtherNames)
    if (plain == name || words == name ||
        (means == isCodeOfPerson && caption == nameForm(options().tenGoiMaSV)))
      for (const grid::Column& column : columns_)
        if (means(column) && !taken.contains(column.key)) return column.key;
  return {};
}

ColumnChoice Captions::choose(qsizetype first, qsizetype last) const {
  const QList<Heading> headings = headingsOf(first, last);
  ColumnChoice choice;
  for (qsizetype column = 0; column < width_; ++column) choice += keyFor(headings[column], headings, column);
  for (qsizetype column = 0; column < width_; ++column)
    if (choice[column].isEmpty()) choice[column] = keyByOtherName(headings[column].caption, choice);
  if (const auto name = std::ranges::find_if(columns_, isNameOfPerson); name != columns_.end())
    chooseParts(name->key, headings, last, choice);
  return choice;
}

/// Most class lists tick the women alone. Beside "Nam" that column tells nothing more, and in a list of
/// classes it counts them.
void Captions::chooseWomen(const Block& block, Headings& headings) const {
  const auto sex = std::ranges::find_if(
      columns_, [](const grid::Column& column) { return isSex(column) && !column.locked; });
  const auto isMen = [](const QString& words) { return nameForm(words) == "nam"; };
  if (sex == columns_.end() || std::ranges::any_of(headings.words, isMen)) return;
  const QList<QStringList> people = recordsIn(rows_.mid(block.last + 1));  // below them stand other counts
  const auto counts = [&](qsizetype column) {
    const QStringList texts = textsOf(people, {column, 0});
    int number = 0;
    const auto isCount = [&](const QString& text) {
      const int next = std::exchange(number, text.toInt()) + 1;  // as where the women are numbered
      return number > 1 && number != next;
    };
    const auto numbers = std::ranges::count_if(texts, isCount);
    return 2 * numbers > texts.size() - texts.count("0") + 1;  // one may be the column's own
  };
  for (qsizetype column = width_ - 1; column >= 0; --column)
    if (ticksWomen(wordsIn(column, block.first, block.last)) && !counts(column)) headings.women = column;
  if (headings.women >= 0 && !headings.columns.contains(sex->key))
    headings.columns[headings.women] = sex->key;
}

/// A caption over all parts of a name stands in the first column, or in each.
void Captions::chooseParts(const QString& name, const QList<Heading>& headings, qsizetype last,
                           ColumnChoice& choice) const {
  const qsizetype first = choice.indexOf(name);
  if (first < 0) return;
  const auto captionOf = [&](qsizetype column) { return headings.value(column).caption; };
  const auto isPart = [&](qsizetype column) {
    if (column < 0 || column >= choice.size() || !choice[column].isEmpty()) return false;
    const QString caption = captionOf(column);
    return caption == kGivenName || (column > first && (caption.isEmpty() || caption == captionOf(first)) &&
                                     hasNames(column, last, false));
  };
  qsizetype next = first + 1;
  if (isMiddleName(captionOf(next))) choice[next++] = name;
  for (const qsizetype other : {next, first - 1})
    if (isPart(other)) {
      choice[other] = name;
      break;
    }
}

/// Given names are single words, whole ones have several. They aren't always the same few, as remarks are.
bool Captions::hasNames(qsizetype column, qsizetype captions, bool whole) const {
  static const QRegularExpression word("^[^\\d\\s]+$"), several("^[^\\d\\s]+( [^\\d\\s]+)+$");
  constexpr qsizetype kMostRemarks = 4;
  qsizetype filled = 0;
  QStringList words;
  for (qsizetype row = captions + 1; row < rows_.size(); ++row) {
    const QString text = cell(row, column);
    if (!numbers_.isEmpty() && !numbers_.areIn(rows_[row])) continue;  // a sum or a signature
    filled += !text.isEmpty();
    if ((whole ? several : word).match(text).hasMatch()) words += text;
  }
  return 2 * words.size() > filled &&
         QSet(words.begin(), words.end()).size() > std::min(words.size() / 3, kMostRemarks);
}

/// As they stand there. Where several are the same, what stands above tells them apart.
QStringList Captions::wordsOver(qsizetype first, qsizetype last) const {
  const auto textAt = [&](qsizetype row, qsizetype column) { return rows_[row].value(column).simplified(); };
  QStringList words, above;
  for (qsizetype column = 0; column < width_; ++column) {
    const qsizetype row = lowestIn(column, first, last);
    const Over over = overOf(column, row);
    words += textAt(row, column);
    above += over.row < 0 ? QString() : textAt(over.row, over.column);
  }
  QStringList shown = words;
  for (qsizetype column = 0; column < width_; ++column)
    if (words.count(words[column]) > 1 && !words[column].isEmpty() && !above[column].isEmpty())
      shown[column] = above[column] + " / " + words[column];
  return shown;
}

}  // namespace

Headings findHeadings(const QList<QStringList>& rows, const grid::Grid& destination) {
  return Captions(rows, destination).find();
}

}  // namespace lists
