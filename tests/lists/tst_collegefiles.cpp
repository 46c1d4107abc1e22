#include <QLabel>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>

#include "office/workbook.h"
#include "rules/common/messages.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/lists/files/importpreview.h"

using grid::Cell, grid::Locked, grid::Names, grid::RowName;

namespace {

constexpr char kOwnClass[] = "Điện 1 K23";

class Dice {
 public:
  explicit Dice(quint32 seed) : generator_(seed) {}
  int below(qsizetype count) { return int(generator_.bounded(int(count))); }
  bool chance(int percent) { return below(100) < percent; }
  QString pick(const char* words) {
    const QStringList all = QString(words).split('|');
    return all[below(all.size())];
  }
  template <class T>
  void shuffle(QList<T>& list) {
    std::shuffle(list.begin(), list.end(), generator_);
  }

 private:
  QRandomGenerator generator_;
};

/// A person or a course unit, by the columns of the list.
using Record = QHash<QString, QString>;

enum class Kind { People, Marks, Units };

// clang-format off
const std::vector<grid::Column> kLists[] = {
    {{"~tt",      "TT",           32,  Cell::RowNumber},
     {"mahs",     "Mã HS",        105, Cell::Text, Names(RowName::Given)},
     {"masv",     "Mã sinh viên", 105},
     {"hoten",    "Họ và tên",    160, Cell::Text, Names(RowName::Title)},
     {"lop",      "Lớp",          100, Cell::Text, Locked, grid::Tag(kOwnClass)},
     {"ngaysinh", "Ngày sinh",    90},
     {"gioitinh", "Nam",          60,  Cell::Check, grid::Words("Nam/Nữ")},
     {"noisinh",  "Nơi sinh",     100},
     {"mobile",   "Di động",      100},
     {"cmnd",     "Số CMND/CCCD", 100},
     {"email",    "Email",        100},
     {"tenba",    "Họ tên cha",   100},
     {"ghichu",   "Ghi chú",      100}},
    {{"~stt",     "TT",           36,  Cell::RowNumber},
     {"mahs",     "Mã HS",        105, Cell::Text, Locked, Names(RowName::Code)},
     {"hoten",    "Họ và Tên",    160, Cell::Text, Locked, Names(RowName::Title)},
     {"ngaysinh", "Ngày sinh",    80,  Cell::Text, Locked},
     {"tx1",      "TX 1",         42,  Cell::Number},
     {"tx2",      "TX 2",         42,  Cell::Number},
     {"dk1",      "ĐK 1",         42,  Cell::Number},
     {"thi1",     "Thi lần 1",    42,  Cell::Number},
     {"ghichu",   "Ghi chú",      110}},
    {{"~tt",      "TT",           30,  Cell::RowNumber},
     {"mahp",     "Mã HP",        65,  Cell::Text, Names(RowName::Typed)},
     {"tenhp",    "Tên học phần", 220, Cell::Text, Names(RowName::Title)},
     {"heso",     "Số ĐVHT",      45,  Cell::Number},
     {"sogio",    "Số tiết",      40,  Cell::Number},
     {"lythuyet", "Lý thuyết",    45,  Cell::Number},
     {"thuchanh", "Thực hành",    45,  Cell::Number},
     {"ghichu",   "Ghi chú",      180}},
};
// clang-format on

bool isNumber(Kind kind, const QString& key) {
  const auto isMeant = [&](const grid::Column& column) {
    return column.key == key && column.kind == Cell::Number;
  };
  return std::ranges::any_of(kLists[int(kind)], isMeant);
}

struct Line {
  enum Means { Words, Known, New, Stranger } means = Words;
  QStringList cells;
  Record values = {};         ///< that it has for the list
  int row = 0;                ///< of who is known
  bool mayBeAnother = false;  ///< a namesake, and nothing in the file tells them apart
  bool mayBeAside = false;    ///< without any number, at an end of the table
};

/// What a spreadsheet takes typed dates for. A text it remains where there is no such month.
enum class Dates { Texts, DayFirst, MonthFirst };

struct File {
  QStringList keys;  ///< of the list's columns, by the file's; "" for what the list doesn't have
  QList<Line> lines;
  Dates dates = Dates::Texts;
  bool mayBeRefused = false;  ///< lines are told by their places, and below them stand others
};

const QHash<QString, QString> kOwnTexts{{"Lớp", kOwnClass},
                                        {"Dân tộc", "Kinh"},
                                        {"ĐTB", "6.5"},
                                        {"Bằng chữ", "Sáu phẩy năm"},
                                        {"Xếp loại", "TB khá"}};

/// Somebody at the college, who keeps tables as he likes.
class Author {
 public:
  Author(Dice& dice, Kind kind) : dice_(dice), kind_(kind) {
    const int count = kind == Kind::People && dice.chance(25) ? 0 : 3 + dice.below(30);
    while (school_.size() < count) school_ += known();
  }
  const QList<Record>& school() const { return school_; }
  File write();

 private:
  struct Column {
    QString key, heading, group = {};
    enum Part { Whole, Family, First, Middle, Given, Sorting, Number, Own, Father, Birth, Tel } part = Whole;
  };

  Record somebody() {
    const bool woman = dice_.chance(45);
    QString name;
    do {
      name = dice_.pick("Nguyễn|Nguyễn|Trần|Lê|Phạm|Huỳnh|Võ|Đặng|Bùi|Đỗ|Hồ|Ngô|Dương|Lý|Phan|Trương") + ' ' +
             (woman ? dice_.pick("Thị|Thị Kim|Thị Thu|Ngọc|Thị Ngọc|Thanh")
                    : dice_.pick("Văn|Văn|Hữu|Đức|Minh|Quốc|Công|Thanh|Hoàng Anh|")) +
             ' ' +
             (woman ? dice_.pick("Ánh|Hương|Lan|Mai|Thi|Nga|Hà|Tâm|Vân|Yến|Linh|Trang|Thảo|Anh")
                    : dice_.pick("Nam|Nam|Khoa|An|Bình|Hùng|Sơn|Tuấn|Việt|Dũng|Thành|Long|Anh|Phúc"));
      name = name.simplified();
    } while (names_.contains(name) && (file_.keys.size() > 0 || !dice_.chance(20)));
    names_ += name;
    return {{"hoten", name},
            {"masv", QString("260101%1").arg(++numbers_, 4, 10, QChar('0'))},
            {"ngaysinh", QDate(2004, 1, 1).addDays(dice_.below(1200)).toString("dd/MM/yyyy")},
            {"gioitinh", woman ? "0" : "1"},
            {"noisinh", dice_.pick("Đà Nẵng|Quảng Nam|Huế|Quảng Ngãi|Hà Nam|Gia Lai")},
            {"mobile", "09" + QString::number(10000000 + dice_.below(89999999))},
            {"cmnd", "0482" + QString::number(10000000 + dice_.below(89999999))},
            {"email", QString("sv%1@truong.edu.vn").arg(names_.size())},
            {"tenba", dice_.pick("Nguyễn|Trần|Lê") + " Văn " + dice_.pick("Nam|Hai|Tư|Khoa")}};
  }
  Record unit() {
    QString name;
    do {
      name = dice_.pick("Kỹ thuật|Thực tập|An toàn|Lý thuyết|Vẽ|Đo lường|Sửa chữa|Nhập môn|Bảo dưỡng") + ' ' +
             dice_.pick("điện|điện tử|máy điện|cơ khí|ô tô|lạnh|hàn|nguội|lập trình|mạng|thủy lực") +
             dice_.pick("||| 1| 2| cơ bản| nâng cao");
    } while (names_.contains(name));
    names_ += name;
    const int theory = 15 * (1 + dice_.below(3)), practice = 15 * dice_.below(6);
    return {{"tenhp", name},
            {"heso", QString::number(2 + dice_.below(5))},
            {"sogio", QString::number(theory + practice)},
            {"lythuyet", QString::number(theory)},
            {"thuchanh", practice == 0 ? QString() : QString::number(practice)}};
  }
  Record made() {
    Record record = kind_ == Kind::Units ? unit() : somebody();
    if (kind_ == Kind::Units)
      record["mahp"] =
          QString(lettered_ ? "101MH%1" : "1010%1").arg(++codes_, lettered_ ? 2 : 3, 10, QChar('0'));
    return record;
  }
  Record known() {
    Record record = made();
    if (kind_ == Kind::People) record["lop"] = kOwnClass;
    if (kind_ != Kind::Units) record["mahs"] = "1010123A21" + QString("%1").arg(++codes_, 2, 10, QChar('0'));
    if (dice_.chance(10)) record["ghichu"] = "cũ";
    if (kind_ == Kind::Marks && dice_.chance(30)) record["tx1"] = "5";
    return record;
  }

  void chooseColumns();
  void addPersonColumns();
  void addNameInParts();
  void addParents();
  void correct(Record& person, bool hasNumber);
  void add(const char* key, const char* headings, int chance, const char* group = "") {
    if (dice_.chance(chance)) columns_.append({key, dice_.pick(headings), group});
  }
  /// The list doesn't have it.
  void addOwn(const char* heading, int chance) {
    if (dice_.chance(chance)) columns_.append({"", heading, {}, Column::Own});
  }
  int nameColumn() const {
    if (byPlace_) return 0;
    return int(std::ranges::find(columns_, kind_ == Kind::Units ? "tenhp" : "hoten", &Column::key) -
               columns_.begin());
  }
  bool has(const QString& key) const { return std::ranges::count(columns_, key, &Column::key) > 0; }
  QString cellOf(const Record& record, const Column& column, int number);

  void words(const QStringList& cells) { file_.lines.append({Line::Words, cells}); }
  /// Under the column, or at the left.
  void wordsAt(int column, const QString& text) { words(QStringList(column).fill("", column) << text); }
  void blanks(int most) {
    for (int count = dice_.below(most + 1); count > 0; --count) words({});
  }
  void titles();
  void headings();
  void table(const QList<Line>& people);
  void sums();
  void signatures();
  QList<Line> records();

  Dice& dice_;
  Kind kind_;
  QList<Record> school_;
  QSet<QString> names_;
  int codes_ = 0, numbers_ = 0;
  bool lettered_ = dice_.chance(40);
  QList<Column> columns_;
  QString dateForm_;
  bool inCapitals_ = dice_.chance(12), headingsInHalves_ = dice_.chance(8),
       numbersInParts_ = dice_.chance(20);
  const bool headed_ = dice_.chance(85);
  bool byPlace_ = false;  ///< a mark for each of the list, without his name
  File file_;
};

void Author::addPersonColumns() {
  const bool marks = kind_ == Kind::Marks;
  add("mahs", "Mã HS|Mã HSSV|Mã số", marks ? 40 : school_.isEmpty() ? 0 : 15);
  if (!marks && dice_.chance(35)) {
    columns_.append({"masv", dice_.pick("Mã SV|MSSV|Mã sinh viên|Mã số sinh viên")});
    if (headed_ && dice_.chance(15)) columns_.last().key = "", columns_.last().part = Column::Number;
  }
  if (dice_.chance(40)) {
    addNameInParts();
  } else {
    add("hoten",
        "Họ và tên|Họ tên|HỌ VÀ TÊN|Họ và tên sinh viên|Họ tên HSSV|Học sinh|Họ và tên khai sinh|"
        "Họ và tên (chữ in hoa)|Danh sách lớp",
        100);
    if (dice_.chance(15))
      columns_.insert(columns_.size() - dice_.chance(20), {"", "Tên", {}, Column::Sorting});
  }
  add("ngaysinh", "Ngày sinh|Năm sinh|Ngày, tháng, năm sinh|Sinh ngày|NS|Ngày sinh (dd/mm/yyyy)",
      marks ? 40 : 80);
  if (marks)
    addOwn("Lớp", 15);
  else
    add("lop", "Lớp|Tên lớp", 20);
}

void Author::addNameInParts() {
  if (headed_ && dice_.chance(20)) {
    columns_.append({"hoten", "Họ", {}, Column::First});
    columns_.append({"hoten", dice_.pick("Đệm|Tên đệm|Chữ lót"), {}, Column::Middle});
    return columns_.append({"hoten", "Tên", {}, Column::Given});
  }
  const bool together = dice_.chance(50);
  columns_.append(
      {"hoten", together ? "Họ và tên" : dice_.pick("Họ|Họ đệm|Họ và tên đệm"), {}, Column::Family});
  columns_.append({"hoten", together ? dice_.pick("||Họ và tên") : "Tên", {}, Column::Given});
  if (!together && headed_ && dice_.chance(20))
    columns_.swapItemsAt(columns_.size() - 2, columns_.size() - 1);
}

/// Whose names and births nobody here has.
void Author::addParents() {
  const bool grouped = dice_.chance(60);
  const QString who = grouped ? dice_.pick(
                                    "Phụ huynh|Cha/Mẹ|THÔNG TIN VỀ CHA|Liên hệ khi cần|Chủ hộ|PHHS|"
                                    "Báo tin cho|Người nuôi dưỡng")
                              : "";
  for (int count = 1 + dice_.below(2); count > 0; --count) {
    columns_.append({"",
                     dice_.pick(grouped ? "Họ và tên|Họ tên" : "Họ tên mẹ|Tên phụ huynh|Mẹ|Họ và tên (cha)"),
                     who, Column::Father});
    if (dice_.chance(70))
      columns_.append({"", dice_.pick(grouped ? "Năm sinh|Ngày sinh" : "Năm sinh"), who, Column::Birth});
    if (grouped && dice_.chance(50)) columns_.append({"", dice_.pick("Điện thoại|SĐT"), who, Column::Tel});
  }
}

void Author::chooseColumns() {
  if (dice_.chance(80)) columns_.append({"", dice_.pick("TT|STT|Stt|Số TT|#"), {}, Column::Number});
  if (kind_ == Kind::Units) {
    add("mahp", "Mã MH|Mã môn học|Mã HP|Mã MH/MĐ|Mã MH, MĐ", 80);
    add("tenhp", "Tên môn học|Tên môn học, mô đun|Học phần|Tên học phần", 100);
    add("heso", "Số tín chỉ|Số TC|ĐVHT", 80);
    const char* const hours = dice_.chance(50) ? "Thời gian học tập (giờ)" : "";
    add("sogio", "Tổng số|Số tiết|Tổng số giờ", 80, hours);
    add("lythuyet", "Lý thuyết|LT", 60, hours);
    add("thuchanh", "Thực hành|TH|Thực hành, thực tập", 60, hours);
    return add("ghichu", "Ghi chú|Ghi chú|GC", 30);
  }
  const bool marks = kind_ == Kind::Marks;
  byPlace_ = marks && dice_.chance(8);
  const bool parents = headed_ && !byPlace_ && dice_.chance(20), areFirst = dice_.chance(25);
  if (parents && areFirst) addParents();
  if (!byPlace_) addPersonColumns();
  if (marks) {
    const char* const group = dice_.chance(40) ? "Điểm" : "";
    add("tx1", "TX 1|TX1|Thường xuyên 1|KT 15'", 50, group);
    add("tx2", "TX 2|TX2|Thường xuyên 2", 40, group);
    add("dk1", "ĐK 1|ĐK1|Định kỳ|KT 1 tiết", 40, group);
    add("thi1", "Thi lần 1|Điểm thi|Thi|Điểm", 50, group);
    if (!has("tx1") && !has("tx2") && !has("dk1")) add("thi1", "Điểm|Điểm thi", has("thi1") ? 0 : 100);
    for (const char* own : {"ĐTB", "Bằng chữ", "Xếp loại"}) addOwn(own, 8);
  } else {
    add("gioitinh", headed_ ? "Giới tính|Phái|GT|Nữ|Nam/Nữ|Giới tính (Nam/Nữ)" : "Giới tính", 45);
    add("noisinh", "Nơi sinh|Quê quán", 45);
    add("mobile", "Điện thoại|Di động|SĐT|Số điện thoại", 60);
    add("cmnd", "CCCD|Số CCCD|CMND/CCCD", 40);
    add("email", "Email|E-mail|Mail", 10);
    add("tenba", "Họ tên cha|Cha", 15);
    addOwn("Dân tộc", 10);
  }
  if (parents && !areFirst) addParents();
  add("ghichu", "Ghi chú|Ghi chú|GC", 40);
  addOwn("Ký tên", 10);
}

QString Author::cellOf(const Record& record, const Column& column, int number) {
  QString text = record.value(column.key);
  if (column.key == "hoten" && inCapitals_) text = text.toUpper();
  switch (column.part) {
    case Column::Number:
      return QString::number(number);
    case Column::Sorting:
      return record["hoten"].section(' ', -1);
    case Column::Own:
      return kOwnTexts.value(column.heading);
    case Column::Father:
      return record["tenba"];
    case Column::Birth:
      return "19" + QString::number(60 + record["cmnd"].right(1).toInt());
    case Column::Tel:
      return "03" + record["cmnd"].right(8);
    case Column::Family:
      return text.section(' ', 0, -2);
    case Column::First:
      return text.section(' ', 0, 0);
    case Column::Middle:
      return text.section(' ', 1, -2);
    case Column::Given:
      return text.section(' ', -1);
    case Column::Whole:
      break;
  }
  if (column.key == "ngaysinh") return QDate::fromString(text, "dd/MM/yyyy").toString(dateForm_);
  if (column.key == "masv" && numbersInParts_ && !text.isEmpty())
    return text.left(2) + '.' + text.mid(2, 4) + '.' + text.mid(6);
  if (column.heading == "Nữ") return text == "1" ? "" : "x";
  if (column.key == "gioitinh") return text == "1" ? "Nam" : "Nữ";
  return text;
}

/// The office has found another name, or another day of birth. Who has both may be a brother, unless he has a
/// number of his own.
void Author::correct(Record& person, bool hasNumber) {
  const bool isRenamed = dice_.chance(12);
  if (isRenamed)
    person["hoten"] = dice_.chance(50) ? somebody()["hoten"] : person["hoten"].section(' ', 0, -2) + " Quý";
  if (dice_.chance(12) && dateForm_ != "yyyy" && (hasNumber || !isRenamed))
    person["ngaysinh"] = somebody()["ngaysinh"];
}

/// Those of the school whom the file has, in its order, and others.
QList<Line> Author::records() {
  QList<Line> lines;
  const bool all = byPlace_ || dice_.chance(50),
             ofCohort = !school_.isEmpty() && has("lop") && dice_.chance(30);
  for (int row = 0; row < school_.size(); ++row)
    if (all || dice_.chance(70)) lines.append({Line::Known, {}, school_[row], row + 1});
  if (!byPlace_ && dice_.chance(25)) dice_.shuffle(lines);
  int others = byPlace_               ? 0
               : kind_ == Kind::Marks ? (dice_.chance(15) ? 1 + dice_.below(2) : 0)
               : school_.isEmpty()    ? 2 + dice_.below(40)
               : dice_.chance(50)     ? 1 + dice_.below(6)
                                      : 0;
  if (lines.isEmpty()) others += 2;
  const bool hasNumbers = std::ranges::any_of(
      columns_, [](const Column& column) { return column.key == "masv" && column.part == Column::Whole; });
  const bool hasBrothers = !hasNumbers && !school_.isEmpty() && has("ngaysinh") && dateForm_ != "yyyy";
  for (; others > 0; --others) {
    Line line{kind_ == Kind::Marks || ofCohort ? Line::Stranger : Line::New, {}, made()};
    line.values["lop"] = ofCohort ? "Ô tô 2 K23" : kOwnClass;
    lines.insert(ofCohort || dice_.chance(60) ? lines.size() : dice_.below(lines.size() + 1), line);
  }
  for (Line& line : lines) {
    line.values["ghichu"] =
        dice_.chance(12) ? dice_.pick("nộp muộn|HL|Miễn|đã chuyển lớp|nợ học phí|x") : QString();
    if (line.means != Line::Known && kind_ == Kind::People && dice_.chance(7)) line.values["mobile"].clear();
    if (line.means == Line::Known && (hasNumbers || (has("cmnd") && has("ngaysinh"))))
      correct(line.values, hasNumbers);
    if (line.means == Line::New && kind_ == Kind::People && dice_.chance(3)) line.values["ngaysinh"].clear();
    if (line.means == Line::New && hasBrothers && dice_.chance(50))  // with their mother's card
      line.values["cmnd"] = school_[dice_.below(school_.size())]["cmnd"];
    if (kind_ == Kind::Units && has("heso") && line.means == Line::Known && dice_.chance(5)) {
      line.values["heso"] = "9";
      if (!has("mahp")) line.means = Line::New;  // another major's
    }
    if (kind_ != Kind::Marks) continue;
    for (const char* mark : {"tx1", "tx2", "dk1", "thi1"})
      line.values[mark] = dice_.chance(5) ? dice_.pick(byPlace_ ? "vắng|v" : "vắng|v|")
                          : dice_.chance(40)
                              ? QString::number(3 + dice_.below(8))
                              : QString("%1,%2").arg(3 + dice_.below(7)).arg(1 + dice_.below(9));
  }
  return lines;
}

void Author::titles() {
  const int middle = int(columns_.size() / 2);
  if (dice_.chance(50)) {
    QStringList top = QStringList(middle + 1).fill("", middle + 1), below = top;
    top[0] = dice_.pick("TRƯỜNG CAO ĐẲNG NGHỀ|SỞ LAO ĐỘNG|TRƯỜNG CĐ KỸ THUẬT");
    below[0] = dice_.pick("KHOA ĐIỆN|PHÒNG ĐÀO TẠO|KHOA CƠ KHÍ");
    top[middle] += " CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM";
    below[middle] += " Độc lập - Tự do - Hạnh phúc";
    words(top), words(below), blanks(1);
  }
  const int at = dice_.chance(50) ? 0 : dice_.below(middle + 1);
  wordsAt(at, kind_ == Kind::Units   ? dice_.pick("CHƯƠNG TRÌNH ĐÀO TẠO|DANH MỤC MÔN HỌC")
              : kind_ == Kind::Marks ? dice_.pick("BẢNG ĐIỂM|BẢNG ĐIỂM MÔN HỌC|KẾT QUẢ THI")
                                     : dice_.pick("DANH SÁCH SINH VIÊN|DANH SÁCH LỚP|DANH SÁCH TRÚNG TUYỂN"));
  if (dice_.chance(50)) wordsAt(at, dice_.pick("Lớp: Điện 1 K23|Nghề: Điện công nghiệp|Lớp Điện 1"));
  if (dice_.chance(30)) wordsAt(at, dice_.pick("Năm học 2025 - 2026|Học kỳ I, năm học 2025-2026|Khóa 2023"));
  if (dice_.chance(15)) wordsAt(at, "(Kèm theo Quyết định số 215/QĐ-CĐ ngày 05/09/2025)");
  if (dice_.chance(20)) words({"Giáo viên: " + somebody()["hoten"], "", "Số giờ: 45"});
  blanks(1);
  if (dice_.chance(20))
    wordsAt(dice_.chance(50) ? 0 : nameColumn(),
            dice_.pick("Người lập: Lê Thị Hoa|Ba Tri, ngày 05 tháng 9 năm 2025|Liên hệ: 0236 3842308|"
                       "Người lập biểu|Ba Tri"));
}

void Author::headings() {
  QStringList upper, lower, numbers;
  const char* const number = dice_.chance(50) ? "(%1)" : "%1";
  const bool areLow = dice_.chance(30);          // all captions in one line, below the groups
  const int letters = dice_.chance(30) ? 2 : 0;  // "A", "B", "1", "2" in official forms
  for (const Column& column : columns_) {
    const bool first = column.group.isEmpty() || !upper.contains(column.group);
    const qsizetype half = headingsInHalves_ ? column.heading.indexOf(' ') : -1;
    upper += column.group.isEmpty() ? column.heading.left(half) : first ? column.group : "";
    lower += !column.group.isEmpty() ? column.heading : half < 0 ? "" : column.heading.mid(half + 1);
    numbers += numbers.size() < letters ? QString(QChar('A' + int(numbers.size())))
                                        : QString(number).arg(numbers.size() + 1 - letters);
  }
  if (lower.join("").isEmpty()) return words(upper);
  if (areLow && !headingsInHalves_)
    for (int i = 0; i < upper.size(); ++i)
      if (columns_[i].group.isEmpty()) std::swap(upper[i], lower[i]);
  words(upper), words(lower);
  if (dice_.chance(15)) words(numbers);
}

void Author::table(const QList<Line>& people) {
  const int at = nameColumn();
  const bool isNumbered = columns_[0].part == Column::Number;
  const bool groups = !byPlace_ && dice_.chance(isNumbered ? 12 : 3), gaps = dice_.chance(8);
  int number = 0;
  QString above;  // merged cells have their text in the first
  const bool merged = dice_.chance(40), latecomers = !byPlace_ && dice_.chance(8);
  for (Line line : people) {
    if (number > 0 && gaps && dice_.chance(10)) words({});
    if (groups && dice_.chance(number == 0 ? 100 : 10))
      wordsAt(dice_.chance(50) ? 0 : at,
              kind_ == Kind::Units ? dice_.pick("Các môn học chung|Học kỳ 1|II. Môn cơ sở")
                                   : dice_.pick("Tổ 1|Nhóm 2|Bổ sung|Học lại|Nam|Nữ|Lớp: Điện 1 K23"));
    ++number;
    Record values;
    for (const Column& column : columns_) {
      QString cell = cellOf(line.values, column, number);
      if (column.part == Column::Number && latecomers && number == people.size()) cell.clear();
      const bool isMerged = merged && column.key == "lop" && cell == above;
      if (column.key == "lop") above = cell;
      line.cells += isMerged ? QString() : cell;
      if (!column.key.isEmpty()) values[column.key] = line.values.value(column.key);
    }
    const auto isNamesake = [&](const Record& one) { return one["hoten"] == line.values["hoten"]; };
    const bool isDated = has("ngaysinh") && dateForm_ != "yyyy";
    line.mayBeAnother = kind_ != Kind::Units && !isDated && values.value("mahs").isEmpty() &&
                        values.value("masv").isEmpty() && std::ranges::count_if(school_, isNamesake) > 1;
    line.values = values;
    file_.lines += line;
  }
}

void Author::sums() {
  if (!dice_.chance(35)) return;
  const int at = nameColumn();
  if (kind_ == Kind::People) {
    const int place = dice_.chance(50) ? 0 : at;
    if (dice_.chance(60))
      return wordsAt(place, dice_.pick("Tổng số: 34 sinh viên|Danh sách có 34 người|Tổng cộng: 34|Nữ: 12"));
    for (const char* count : {"Nam|5", "Nữ|3", "Tỷ lệ nữ|78 %"}) {
      QStringList cells(place);
      words(cells << QString(count).split('|'));
    }
    return;
  }
  QStringList cells;
  for (const Column& column : columns_)
    cells +=
        isNumber(kind_, column.key) ? QString::number(kind_ == Kind::Units ? 60 + dice_.below(900) : 6) : "";
  cells[dice_.chance(50) ? 0 : at] =
      kind_ == Kind::Units ? dice_.pick("Tổng cộng|Cộng|Tổng") : dice_.pick("Trung bình|Điểm TB|TB lớp");
  words(cells);
}

void Author::signatures() {
  if (dice_.chance(15))
    wordsAt(0, dice_.pick("Ghi chú: HL = học lại, V = vắng|* Nộp về phòng Đào tạo trước 15/01|Trang 1/2"));
  if (!dice_.chance(55)) return;
  blanks(1);
  const int right = int(columns_.size() / 2 + dice_.below(columns_.size() / 2 + 1)),
            left = dice_.below(std::max(1, right));
  const auto pair = [&](const QString& one, const QString& other) {
    QStringList cells(columns_.size() + 1);
    cells[left] = one;
    if (right > left) cells[right] = other;
    words(cells);
  };
  if (dice_.chance(40)) pair("", "Đà Nẵng, ngày 12 tháng 01 năm 2026");
  pair(dice_.pick("Người lập bảng|Người lập|NGƯỜI LẬP BIỂU|Giáo viên bộ môn|GVCN"),
       dice_.pick("Trưởng khoa|TRƯỞNG PHÒNG ĐÀO TẠO|Hiệu trưởng|"));
  if (dice_.chance(40)) pair("(Ký, ghi rõ họ tên)", "");
  blanks(3);
  const auto signer = [&] {
    return kind_ != Kind::Units && !school_.isEmpty() && dice_.chance(25)
               ? school_[dice_.below(school_.size())]["hoten"]
               : somebody()["hoten"];
  };
  if (dice_.chance(80)) pair(signer(), dice_.chance(50) ? signer() : "");
}

File Author::write() {
  chooseColumns();
  dateForm_ = dice_.pick(
      "dd/MM/yyyy|dd/MM/yyyy|dd/MM/yyyy|d/M/yyyy|dd-MM-yyyy|dd.MM.yyyy|yyyy-MM-dd|d/M/yy|yyyy|MM/dd/"
      "yyyy|yyyy-MM-dd 00:00:00");
  for (const Column& column : columns_) file_.keys += column.key;
  if (dateForm_.startsWith('d') && dice_.chance(30))
    file_.dates = dice_.chance(50) ? Dates::DayFirst : Dates::MonthFirst;
  QList<Line> all = records();
  const qsizetype split =
      all.size() > 5 && !byPlace_ && dice_.chance(12) ? 1 + dice_.below(all.size() - 2) : all.size();
  for (const QList<Line>& part : {all.mid(0, split), all.mid(split)}) {
    if (part.isEmpty()) continue;
    if (headed_) {
      if (dice_.chance(60)) titles();
      headings();
    }
    table(part);
    sums();
    if (part.size() < all.size()) blanks(2);
  }
  signatures();
  const bool ragged = headed_ && dice_.chance(30);  // without the blank cells at their ends
  file_.mayBeRefused = byPlace_ && file_.lines.last().means == Line::Words;
  for (qsizetype i = 0; i < file_.lines.size(); ++i) {
    Line& line = file_.lines[i];
    static const QRegularExpression digit("[0-9]");
    const auto isEnd = [&](qsizetype other) {
      return other < 0 || other >= file_.lines.size() || file_.lines[other].means == Line::Words;
    };
    line.mayBeAside = line.cells.filter(digit).isEmpty() && (isEnd(i - 1) || isEnd(i + 1));
    if (!ragged) line.cells.resize(std::max(line.cells.size(), columns_.size()));
    while (ragged && !line.cells.isEmpty() && line.cells.last().isEmpty()) line.cells.removeLast();
  }
  return file_;
}

/// Says yes to every question, as somebody in a hurry does.
class Hurried : public Answers {
 public:
  bool question(const QString&, const QString& text) override {
    shown += text;
    return true;
  }
};

void fill(grid::Grid& list, Kind kind, const QList<Record>& school) {
  list.setColumns(kLists[int(kind)]);
  for (const Record& record : school) {
    const int row = list.addRow(record.value(kind == Kind::Units ? "mahp" : "mahs"));
    for (const auto& [key, text] : record.asKeyValueRange()) list.setText(row, key, text);
  }
  list.numberRows();
}

/// The columns that the file's author means, where the window hasn't found them itself. "Họ và tên" over
/// given names looks right to him, and so does what it has found for columns that the list doesn't have.
void chooseColumns(tmClipImport& window, const QStringList& keys) {
  const auto chosen = [&](qsizetype i) { return window.cells().code(1, int(i) + 2).toLower(); };
  for (qsizetype i = 0; i < keys.size(); ++i)
    if (!keys[i].isEmpty() && !chosen(i).startsWith('~') && chosen(i) != "hoten" && chosen(i) != keys[i])
      window.choose(int(i) + 1, "");
  for (qsizetype i = 0; i < keys.size(); ++i)
    if (!keys[i].isEmpty() && chosen(i) != keys[i]) window.choose(int(i) + 1, keys[i]);
}

QStringList plainCells(QStringList cells) {
  static const QRegularExpression date("^[0-9]+[-/.][0-9]+[-/.][0-9]+( 00:00:00)?$");
  for (QString& cell : cells) cell = cell.contains(date) ? "date" : cell.simplified();
  while (!cells.isEmpty() && cells.last().isEmpty()) cells.removeLast();
  return cells;
}

/// What the window says beside each line of the file; nothing for those that it doesn't show.
QList<std::optional<QString>> ownersShown(const File& file, const grid::Grid& cells) {
  QList<std::optional<QString>> owners(file.lines.size());
  int row = cells.rowCount();
  for (qsizetype i = file.lines.size() - 1; i >= 0 && row > 1; --i) {
    QStringList shown;
    for (int column = 2; column <= cells.columnCount(); ++column) shown += cells.text(row, column);
    if (plainCells(shown) == plainCells(file.lines[i].cells)) owners[i] = cells.text(row--, "~owner");
  }
  return owners;
}

bool isSame(const grid::Column& column, const QString& stored, const QString& meant) {
  if (column.key == "ngaysinh") {
    for (const char* form : {"dd/MM/yyyy", "d/M/yyyy", "dd-MM-yyyy", "dd.MM.yyyy", "yyyy-MM-dd", "d/M/yy"})
      if (const QDate date = QDate::fromString(stored, form); date.isValid())
        return date.addYears(date.year() < 1950 ? 100 : 0).toString("dd/MM/yyyy") == meant;
    return meant.endsWith(stored);
  }
  if (column.key == "masv") return QString(stored).remove('.') == meant;
  if (column.kind == Cell::Check) return (stored == "1") == (meant == "1");
  if (column.key == "hoten") return stored.compare(meant, Qt::CaseInsensitive) == 0;
  if (column.kind != Cell::Number) return stored == meant;
  return stored == meant ||
         QString(stored).replace(',', '.').toDouble() == QString(meant).replace(',', '.').toDouble();
}

/// As they come out of a workbook in which the author has typed them.
QList<QStringList> savedAndRead(const QList<QStringList>& typed, Dates dates) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("typed.xlsx");
  office::Workbook book;
  office::Sheet& sheet = book.addSheet("Sheet1");
  for (int row = 0; row < typed.size(); ++row)
    for (int column = 0; column < typed[row].size(); ++column) {
      const QString& text = typed[row][column];
      QDate date = office::shownDay(QString(text).replace('-', '/').replace('.', '/'));
      if (dates == Dates::MonthFirst) date = QDate(date.year(), date.day(), date.month());
      date.isValid() ? sheet.write(row, column, date) : sheet.write(row, column, text);
    }
  book.save(path);
  return lists::readTableFile(path);
}

/// Whatever differs between what the author meant, what the window said, and what is stored.
QStringList faultsOf(Kind kind, const QList<Record>& school, const File& file) {
  grid::Grid list;
  fill(list, kind, school);
  tmClipImport window(list);
  Hurried answers;
  QList<QStringList> cells;
  for (const Line& line : file.lines) cells += line.cells;
  window.load(file.dates == Dates::Texts ? cells : savedAndRead(cells, file.dates));
  chooseColumns(window, file.keys);
  const auto owners = ownersShown(file, window.cells());
  QStringList faults;
  QList<Record> expected = school;
  for (qsizetype i = 0; i < file.lines.size(); ++i) {
    const Line& line = file.lines[i];
    const QString owner = owners[i].value_or("");
    const auto fault = [&](const char* what) {
      faults += QString("%1: %2 [%3]").arg(what, line.cells.join('|'), owner);
    };
    const bool goes = owner.startsWith("→"), isNew = owner.startsWith("mới");
    const bool aside = owner.isEmpty() || owner == "tên cột" || owner == "không phải dữ liệu";
    if (line.means == Line::Words) {
      if (goes || isNew)
        fault("no record");
      else if (!owners[i] && !line.cells.join("").isEmpty())
        fault("words out of sight");
      continue;
    }
    if (line.mayBeAnother && !goes && !aside) continue;
    if (line.mayBeAside && aside && owners[i]) continue;
    if (!owners[i])
      fault("out of sight");
    else if (aside)
      fault("taken for words");
    else if (line.means == Line::Known && !goes)
      fault("known");
    else if (line.means == Line::New && !isNew)
      fault("new");
    else if (line.means == Line::Stranger && (goes || isNew))
      fault("stranger");
    if (line.means == Line::New) expected += Record();
    if (line.means == Line::Stranger) continue;
    Record& record = line.means == Line::New ? expected.last() : expected[line.row - 1];
    for (const auto& [key, text] : line.values.asKeyValueRange())
      if (const grid::Column& column = list.columnAt(key); !column.locked)
        if (column.kind != Cell::Number || text.isEmpty() || text[0].isDigit()) record[key] = text;
  }
  grab(window, "collegefile");
  try {
    window.update();
  } catch (const Refusal& refusal) {
    return file.mayBeRefused ? QStringList() : faults << QString("refused: ") + refusal.what();
  }
  if (list.rowCount() != expected.size())
    faults += QString("%1 rows in place of %2").arg(list.rowCount()).arg(expected.size());
  for (int row = 1; row <= std::min(list.rowCount(), int(expected.size())); ++row)
    for (int column = 2; column <= list.columnCount(); ++column)
      if (const grid::Column& about = list.columnAt(column);
          !isSame(about, list.text(row, column), expected[row - 1].value(about.key)))
        faults += QString("stored in %1 %2: \"%3\" in place of \"%4\"")
                      .arg(row)
                      .arg(about.key, list.text(row, column), expected[row - 1].value(about.key));
  return faults;
}

}  // namespace

/// Tables that people at a college keep, made up at random. The author of each knows what he meant.
///
///     VELMORAN_FILES=8000 build/tests/lists-tst_collegefiles    # more of them
///     VELMORAN_FILES=1 VELMORAN_FIRST=433 ...                   # one, with its lines; also its picture
class CollegeFiles : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { useSmallSchool(); }

  void captionsTellWhoseColumnsAre_data() {
    QTest::addColumn<QString>("captions");
    QTest::addColumn<QString>("columns");  // "F", "B" and "T" are a father's name, birth and telephone, "N"
                                           // is the student's where only the user knows it
    const auto add = [](const char* captions, const char* columns) {
      QTest::newRow(qPrintable(QString(captions).replace('\n', " // "))) << captions << columns;
    };
    // Titles and places.
    add("Người lập: Lê Hoa|||Phụ trách: Võ Hân\nSTT|Họ và tên|Ngày sinh|Điện thoại",
        "# hoten ngaysinh mobile");
    add("||Ba Tri, ngày 05 tháng 9 năm 2025\nSTT|Họ và tên|Ngày sinh|Điện thoại", "# hoten ngaysinh mobile");
    add("Liên hệ phòng Đào tạo\nSTT|Họ và tên|Ngày sinh|Điện thoại", "# hoten ngaysinh mobile");
    add("Gia đình văn hóa\nSTT|Họ và tên|GT|Ngày sinh", "# hoten gioitinh ngaysinh");
    // Relatives behind.
    add("STT|Học sinh|Ngày sinh|Phụ huynh|\n|||Họ và tên|Điện thoại", "# hoten ngaysinh F T");
    add("|||Phụ huynh||\nSTT|Danh sách|Ngày sinh|Họ và tên|Điện thoại|Ghi chú", "# N ngaysinh F T ghichu");
    add("Danh sách|Hạng|Chủ hộ|\n||Họ và tên|Năm sinh", "N - F B");
    add("STT|Họ và tên|Người giám hộ||\n||Họ tên|Ngày sinh|Email", "# hoten F B -");
    add("STT|Họ và tên|Điện thoại (phụ huynh)|Điện thoại", "# hoten T mobile");
    add("STT|Họ và tên|Thông tin liên hệ|\n||Điện thoại|Email", "# hoten mobile email");
    add("STT|Họ và tên|Liên hệ|\n||Họ tên|Điện thoại", "# hoten F T");
    add("STT|Họ và tên|Gia đình|\n||Tên|Năm sinh", "# hoten F B");
    add("STT|Họ và tên|Liên hệ khi cần|\n||Tên|Ngày sinh", "# hoten F B");
    add("||Người bảo lãnh|\nSTT|Họ và tên|Họ tên|Điện thoại", "# hoten F T");
    add("STT|Họ và tên|Họ và tên (người báo tin)|Ngày sinh", "# hoten F ngaysinh");
    add("STT|MSSV|Nhà tài trợ|\n||Họ tên|Điện thoại", "# masv F T");
    // And first.
    add("STT|Phụ huynh||MSSV|Họ và tên|Ngày sinh\n|Họ và tên|Điện thoại|||", "# F T masv hoten ngaysinh");
    add("|Phụ huynh||||\nSTT|Họ và tên|Năm sinh|Họ và tên|Ngày sinh|Điện thoại", "# F B N B T");
    add("|Phụ huynh|||\nSTT|Họ và tên|Điện thoại|Danh sách|Ngày sinh", "# F T N B");
    add("|Phụ huynh||\nSTT|Họ và tên|Họ và tên|Ngày sinh", "# F N B");
    add("|Cha|Mẹ|||\nSTT|Họ và tên|Họ và tên|Năm sinh|Họ và tên|Ngày sinh", "# F F B N B");
    add("|Phụ huynh||Danh sách|Ngày sinh\nSTT|Họ và tên|Họ và tên||", "# F F N ngaysinh");
    add("STT|Báo tin cho||Họ và tên|Ngày sinh\n|Họ và tên|Điện thoại||", "# F T hoten ngaysinh");
    add("STT|Họ và tên|Năm sinh|Họ và tên|Ngày sinh", "# F B N B");
    add("STT|Họ tên mẹ|Ngày sinh|Họ và tên|Năm sinh", "# F B hoten ngaysinh");
    add("STT|Họ và tên|Họ tên liên hệ|Năm sinh|Ngày sinh", "# hoten F B ngaysinh");
    add("STT|Họ tên cha|Năm sinh|Họ và tên|Ngày sinh", "# tenba B hoten ngaysinh");
    // Himself.
    add("STT|Người học||\n|Mã SV|Họ và tên|Ngày sinh", "# masv hoten ngaysinh");
    add("STT|Họ và tên khai sinh|Ngày sinh (dd/mm/yyyy)|Giới tính (Nam/Nữ)|Mail",
        "# hoten ngaysinh gioitinh email");
    add("STT|Họ và tên (*)|Họ tên cha (nếu có)|Ngày sinh (dd/mm/yyyy) *|E-mail",
        "# hoten tenba ngaysinh email");
    add("STT|Họ và tên|Điện thoại (nhà)|Điện thoại (cơ quan)", "# hoten - -");
    add("STT|Ngày sinh|Họ và tên", "# ngaysinh family given");
    add("STT|Họ|Chữ|Tên\n||lót|", "# family middle given");
  }
  /// A new class, where nothing else tells.
  void captionsTellWhoseColumnsAre() {
    QFETCH(QString, captions);
    QFETCH(QString, columns);
    const QHash<QString, QStringList> texts{{"#", {"1", "2", "3"}},
                                            {"masv", {"2601010001", "2601010002", "2601010003"}},
                                            {"hoten", {"Lê Thị An", "Võ Hân", "Bùi Văn Tú"}},
                                            {"family", {"Lê", "Võ", "Bùi"}},
                                            {"middle", {"Thị", "", "Văn"}},
                                            {"given", {"An", "Hân", "Tú"}},
                                            {"ngaysinh", {"21/10/2006", "03/04/2006", "05/06/2006"}},
                                            {"gioitinh", {"Nữ", "Nữ", "Nam"}},
                                            {"mobile", {"0901000001", "0901000002", "0901000003"}},
                                            {"email", {"an@a.vn", "han@a.vn", "tu@a.vn"}},
                                            {"tenba", {"Lê Hai", "Võ Tư", "Bùi Nam"}},
                                            {"N", {"Lê Thị An", "Võ Hân", "Bùi Văn Tú"}},
                                            {"F", {"Lê Hai", "Võ Tư", "Bùi Nam"}},
                                            {"B", {"1970", "1971", "1972"}},
                                            {"T", {"0902000001", "0902000002", "0902000003"}}};
    const QStringList nameParts{"family", "middle", "given"}, ofFile = columns.split(' ');
    QList<QStringList> lines;
    for (const QString& line : captions.split('\n')) lines += line.split('|');
    for (int i = 0; i < 3; ++i) {
      lines.emplaceBack();
      for (const QString& column : ofFile) lines.last() += texts[column].value(i);
    }
    grid::Grid list;
    fill(list, Kind::People, {});
    tmClipImport window(list);
    window.load(lines);
    QStringList chosen, expected;
    for (int i = 0; i < ofFile.size(); ++i) {
      if (ofFile[i] == "#") continue;
      chosen += window.cells().code(1, i + 2);
      expected += nameParts.contains(ofFile[i]) ? "hoten" : ofFile[i].size() == 1 ? "" : ofFile[i];
    }
    QCOMPARE(chosen.join(' '), expected.join(' '));
    const auto asks = [](const QLabel* label) { return label->text().startsWith("Chưa chọn cột mã hay"); };
    QVERIFY(!columns.contains(" N ") || std::ranges::any_of(window.findChildren<QLabel*>(), asks));
  }

  /// Namesakes leave a few whom nobody could tell apart.
  void whatIsMeantIsShownAndStored() {
    const int files =
        qEnvironmentVariableIsSet("VELMORAN_FILES") ? qEnvironmentVariableIntValue("VELMORAN_FILES") : 400;
    const int first = qEnvironmentVariableIntValue("VELMORAN_FIRST");
    int wrong = 0;
    for (int number = first; number < first + files; ++number) {
      Dice dice(number);
      const auto kind = Kind(dice.below(3));
      Author author(dice, kind);
      const File file = author.write();
      for (const Line& line : file.lines)
        if (files == 1) qInfo("%s", qPrintable(line.cells.join('|')));
      const QStringList faults = faultsOf(kind, author.school(), file);
      if (faults.isEmpty()) continue;
      ++wrong;
      qInfo("File %d\n  %s", number, qPrintable(faults.mid(0, 4).join("\n  ")));
    }
    QVERIFY2(wrong * 100 <= files, qPrintable(QString("%1 of %2 files went wrong").arg(wrong).arg(files)));
  }
};

QTEST_MAIN(CollegeFiles)
#include "tst_collegefiles.moc"
