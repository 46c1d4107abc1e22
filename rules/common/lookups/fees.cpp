#include "rules/common/lookups/fees.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/settings.h"

namespace {

constexpr auto kTuition = "0";

/// An amount for a term of a cohort and study mode: the tuition, that of a classification, or a reduction.
struct FeeLevel {
  int mode = 0, year = 0, term = 0;
  QString kind;
  double amount = 0;
};

/// By the class or major that they hold for.
QList<FeeLevel> levelsOf(const QString& code) {
  static CachedTable<QList<FeeLevel>> table(
      "udeMucHP", "manganh", "select manganh, mahedt, Nam, mahocky, Loai, sotien from udeMucHP order by ID",
      [](QList<FeeLevel>& levels, const sql::Row& row) {
        levels.append({row.integer("mahedt"), row.integer("Nam"), row.integer("mahocky"),
                       row.text("Loai").trimmed(), row.number("sotien")});
      });
  return table[code];
}

struct Line {
  int term = 0;
  QString item;
  double amount = 0, reduction = 0;
  double norm = 0;  ///< fee level when the line was paid
  bool received = false;

  bool isTuition() const { return item.isEmpty() || item == kTuition; }
  bool isIn(int asked) const { return asked == 0 || asked == term; }
};

QList<Line> linesOf(const QString& student) {
  static CachedStudents<QList<Line>> table(
      "udeChiTietHP",
      "select mahs, HocKy, Khoan, sotien, miengiam, DinhMuc, Thu from udeChiTietHP "
      "where mahs like ? order by ID",
      [](QList<Line>& lines, const sql::Row& row) {
        lines.append({row.integer("HocKy"), row.text("Khoan").trimmed(), row.number("sotien"),
                      row.number("miengiam"), row.number("DinhMuc"), row.flag("Thu")});
      });
  return table[student];
}

double sumOf(const QString& student, const auto& counts) {
  double sum = 0;
  for (const Line& line : linesOf(student))
    if (counts(line)) sum += line.amount;
  return sum;
}

/// The levels that a student's code leads to: its cohort's and study mode's, of the class before those of the
/// major.
class StudentLevels {
 public:
  explicit StudentLevels(const QString& student)
      : mode_(int(studyModeOf(student))),
        year_(cohortYear(student)),
        ofClass_(levelsOf(student.left(kClassCode))),
        ofMajor_(levelsOf(student.left(kMajorCode))) {}

  double ownOfClass(int term, const QString& kind) const { return find(ofClass_, term, kind); }
  double amount(int term, const QString& kind) const {
    const double own = ownOfClass(term, kind);
    return own != 0 ? own : find(ofMajor_, term, kind);
  }
  /// The terms for which tuition is asked.
  QSet<int> terms() const {
    QSet<int> terms;
    for (const FeeLevel& level : ofClass_ + ofMajor_)
      if (fits(level) && level.kind == kTuition) terms.insert(level.term);
    return terms;
  }

 private:
  bool fits(const FeeLevel& level) const { return level.mode == mode_ && level.year == year_; }
  double find(const QList<FeeLevel>& levels, int term, const QString& kind) const {
    for (const FeeLevel& level : levels)
      if (fits(level) && level.term == term && level.kind == kind) return level.amount;
    return 0;
  }

  int mode_, year_;
  QList<FeeLevel> ofClass_, ofMajor_;
};

/// Classification of the first attempts in a term, category "HA".
QString classificationOf(const QString& student, int term) {
  using ByTerm = QHash<int, QString>;
  static CachedStudents<ByTerm> table(
      "udeKetQua", "select mahs, HocKy, xeploai1 from udeKetQua where Loai = 'HK' and mahs like ?",
      [](ByTerm& terms, const sql::Row& row) {
        terms[row.integer("HocKy")] = row.text("xeploai1").trimmed();
      });
  return table[student].value(term);
}

bool isStudent(const QString& code) { return code.size() == kStudentCode; }

}  // namespace

double GetHocPhi(const QString& code, int term, QString* note) {
  if (code.size() == kClassCode) {
    for (const FeeLevel& level : levelsOf(code))
      if (level.term == 1 && level.kind == kTuition) return level.amount;
    return 0;
  }
  if (note) note->clear();
  if (!isStudent(code)) return 0;

  const StudentLevels levels(code);
  QHash<int, double> norms;  // the last one counts for a term that was paid in parts
  for (const Line& line : linesOf(code))
    if (line.isTuition() && line.norm > 0) norms[line.term] = line.norm;
  const auto due = [&](int one) {
    const bool hasNorm = norms.contains(one) && levels.ownOfClass(one, kTuition) != 0;
    return hasNorm ? norms[one] : levels.amount(one, kTuition);
  };
  if (term == 0) {
    double sum = 0;
    for (const int one : levels.terms()) sum += due(one);
    return sum;
  }
  if (options().ThuHocPhiTheoKy != 0) return due(term);

  const QString classification = classificationOf(code, term - 1);
  if (note)
    *note = QString("Xếp loại học kỳ %1: ").arg(term - 1) +
            (classification.isEmpty() ? "Không xác định" : GetTieuThuc(classification));
  const double price = classification.isEmpty() ? 0 : levels.amount(term, classification);
  return price > 0 ? price : due(term);
}

double GetMienGiam(const QString& student, int term, QString* group) {
  using ByTerm = QList<std::pair<int, QString>>;
  static CachedStudents<ByTerm> reductions(
      "udemiengiam", "select mahs, HocKy, Doituong from udemiengiam where mahs like ? order by ID",
      [](ByTerm& terms, const sql::Row& row) {
        terms.append({row.integer("HocKy"), row.text("Doituong").trimmed()});
      });
  if (!isStudent(student)) return 0;
  const StudentLevels levels(student);
  double sum = 0;
  for (const auto& [one, kind] : reductions[student]) {
    if (term != 0 && term != one) continue;
    if (group) *group = kind;
    sum += levels.amount(one, kind);
  }
  return sum;
}

double GetHocPhiConLai(const QString& student, int term) {
  return GetHocPhi(student, term) - SumDaNopHocPhi(student, term) - GetMienGiam(student, term);
}

double SumDaNopHocPhi(const QString& student, int term) {
  return sumOf(student,
               [&](const Line& line) { return line.received && line.isTuition() && line.isIn(term); });
}

double SumDaNopKhoanKhac(const QString& student, int term) {
  return sumOf(student,
               [&](const Line& line) { return line.received && !line.isTuition() && line.isIn(term); });
}

double SumDaNopTheoKhoan(const QString& student, const QString& item) {
  return sumOf(student, [&](const Line& line) { return line.item == item; });
}

bool DaNopKhoan(const QString& student, const QString& item, int digit) {
  const QString whole = item + QString::number(digit);
  const QList<Line> lines = linesOf(student);
  return std::ranges::any_of(lines, [&](const Line& line) { return line.item == whole; });
}

Payment SumDaNopMienGiam(const QString& student, int term, const QString& item) {
  const bool isEnding = !item.isEmpty() && item.size() < 3 && item != kTuition;
  Payment sum;
  for (const Line& line : linesOf(student)) {
    const bool fits =
        isEnding ? line.item.size() == 8 && line.item.endsWith(item) : item.isEmpty() || line.item == item;
    if (!line.received || !line.isIn(term) || !fits) continue;
    sum.received += line.amount;
    sum.reduction += line.reduction;
  }
  return sum;
}

ReceiptBookUse SumQuyenThu(const QString& book, const ReceiptChoice& choice) {
  QString where = "quyen = ?";
  sql::Params values{book};
  const auto require = [&](bool asked, const char* condition, const sql::Value& value) {
    if (!asked) return;
    where += QLatin1String(" and ") + condition;
    values << value;
  };
  require(!choice.item.isEmpty(), "Khoan = ?", choice.item);
  require(choice.batch != 0, "dot = ?", choice.batch);
  require(choice.year != 0, "Nam = ?", choice.year);
  require(choice.from.isValid(), "ngayct >= ?", choice.from);
  require(choice.to.isValid(), "ngayct < ?", choice.to.addDays(1));
  const sql::Recordset receipts =
      db().query("select So, NhanVien, HinhThuc, sum(sotien) as sotien from udeChiTietHP where " + where +
                     " group by So, NhanVien, HinhThuc order by So",
                 values);

  ReceiptBookUse use;
  constexpr int kLastNumber = 10'000;  // a mistyped number must not list a million missing ones
  QStringList skipped;
  int expected = int(LookupValue("sobatdau", "udeQuyenThu", "ma = ?", {book}).toDouble());
  for (const sql::Row row : receipts) {
    const int number = row.integer("So");
    if (expected > 0)
      for (; expected < number && expected <= kLastNumber; ++expected) skipped << QString::number(expected);
    expected = number + 1;
    const bool chosen = (choice.collector.isEmpty() || row.text("NhanVien") == choice.collector) &&
                        (choice.method.isEmpty() || row.text("HinhThuc") == choice.method);
    if (!chosen) continue;
    if (use.count == 0) use.first = number;
    if (use.count == 0 || use.last != number) ++use.count;
    use.last = number;
    use.total += row.number("sotien");
  }
  use.skipped = skipped.join(',');
  return use;
}
