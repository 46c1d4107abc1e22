#include "rules/graduation/recognition.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/requireright.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/common/texts/celltexts.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/entry/markentry.h"
#include "rules/graduation/diplomas.h"
#include "system/clock.h"
#include "system/numberformat.h"
#include "widgets/progress.h"

namespace graduation {
namespace {

using namespace grades;
using transcripts::Figures;
using transcripts::figuresOf;

/// The classes whose graduation marks the user may not see. Only the professional-secondary views ask.
QSet<QString> lockedClasses(const QStringList& students) {
  QSet<QString> classes;
  for (const QString& student : students) classes += student.left(kClassCode);
  classes.removeIf([](const QString& code) {
    const std::optional<View> view = regulationOf(code).graduation;
    return (view != View::Secondary && view != View::Secondary22) || CoQuyenNhapDiemTN(gMaHs, code);
  });
  return classes;
}

/// "05/30(16.7%) :: 0101001-Toán(4); " goes into two cells.
void splitSummary(Standing& standing, const QString& summary) {
  standing.retakes = summary.section("::", 0, 0).trimmed();
  standing.retakenUnits = summary.section("::", 1).trimmed();
}

// --- What the views reckon beside the transcript's figures

void college(Standing& standing, const StudentMarks& student, const Figures&) {
  standing.owed = TinhDiemTBToanKhoa(student, Period::all(), true).failedCredits;
}

void vocational(Standing& standing, const StudentMarks& student, const Figures&) {
  const GraduationAverage all = TinhDiemTBToanKhoaTN(student);
  if (const int count = student.regulation().isNew ? all.listed : all.failed; count > 0)
    standing.retakes = QString::number(count);
  standing.retakenUnits = all.list;
}

void workStudy(Standing& standing, const StudentMarks& student, const Figures&) {
  splitSummary(standing,
               TinhDiemTBToanKhoa(student, Period::all(), false, MarkKind::FirstAverage).summary.text());
}

void secondary(Standing& standing, const StudentMarks& student, const Figures&) {
  const GraduationClassification found = XepLoaiTotNghiep(student, 0, standing.owed);
  splitSummary(standing, found.failures);
  if (found.disciplined) standing.retakes += standing.retakes.isEmpty() ? "Kỷ luật" : " (KL)";
}

void secondary22(Standing& standing, const StudentMarks&, const Figures& figures) {
  const TongHop22& sums = figures.sums;
  standing.retakenUnits = sums.DSThiLai;
  if (sums.ThiLai > 0)
    standing.retakes =
        QString("%1/%2  (%3%)")
            .arg(sys::formatNumber(sums.ThiLai, {}).rightJustified(4), sys::formatNumber(sums.SoTC, {}),
                 sys::formatNumber(100 * sums.retakeRatio(), "0.0"));
}

/// In the order of `View`.
constexpr void (*kReckonings[])(Standing&, const StudentMarks&, const Figures&) = {
    college, vocational, workStudy, secondary, secondary22};

Standing standingOf(const StudentMarks& student, View view) {
  const Figures figures = figuresOf(student, {.goal = transcripts::Goal::Graduation});
  const Standing::Outcome outcome{*figures.graduation, CoThiLaiTN(student)};
  if (view == View::Secondary22 && figures.sums.SoTC <= 0) return {.counted = false, .outcome = outcome};
  Standing standing{.average = figures.average,
                    .rank = figures.rank.name,
                    .conduct = figures.conduct,
                    .conductRank = figures.conductRank.trimmed(),
                    .owed = figures.owed,
                    .outcome = outcome};
  kReckonings[int(view)](standing, student, figures);
  return standing;
}

QString englishRank(const QList<Category>& ranks, const QString& name) {
  for (const Category& item : ranks)
    if (item.name.compare(name, Qt::CaseInsensitive) == 0) return item.nameE;
  return "";
}

QString resultText(std::optional<double> mark, const QString& rank) {
  return (numberText(mark) + ' ' + rank).trimmed();
}

/// Whether the student is recognised after he had failed.
bool isRecognisedAnew(const Diploma& line, const Recognised& now) {
  return !isRecognised(line.xeploai) && !now.rank.isEmpty() && isRecognised(now.rank);
}

/// Whether the school has decided another result than the marks give: it recognised the student with another
/// mark or class, or refused him. Whoever had failed by his marks, though, has passed since. Where older
/// versions didn't say which it was, the same mark speaks for a refusal.
bool hasOther(const Diploma& line, const Recognised& now) {
  if (isRecognisedAnew(line, now)) return line.refusedByOffice.value_or(line.DiemTN == now.mark);
  return !line.xeploai.isEmpty() && isRecognised(line.xeploai) &&
         ((line.DiemTN && line.DiemTN != now.mark) ||
          line.xeploai.compare(now.rank, Qt::CaseInsensitive) != 0);
}

/// Those whom the office refuses though their marks suffice, or did when it refused them before.
QSet<QString> refusedByOffice(const QList<Recognised>& graduates, const QHash<QString, Diploma>& stored) {
  QStringList refused;
  for (const Recognised& one : graduates)
    if (!isRecognised(one.rank)) refused += one.student;
  QSet<QString> byOffice;
  for (const StudentMarks& student : loadMarks(refused, {.anew = true}))
    if (stored.value(student.code).refusedByOffice.value_or(false) || hasGraduated(student))
      byOffice += student.code;
  return byOffice;
}

/// Whoever was refused may have the number of an earlier diploma, and is asked about twice.
constexpr QChar kHisDiploma = u'#';

/// "số hiệu B001, vào sổ 12, quyết định 45/QĐ"; empty without a number.
QString numbersOf(const Diploma& line) {
  if (line.sohieu.isEmpty() && line.SoVaoSo.isEmpty()) return {};
  QStringList numbers;
  for (const auto& [caption, number] :
       {std::pair("số hiệu ", line.sohieu), {"vào sổ ", line.SoVaoSo}, {"quyết định ", line.SoQD}})
    if (!number.isEmpty()) numbers += caption + number;
  return numbers.join(", ");
}

void requireMayRecognise(const QStringList& students) {
  requireRight(kRecognition, Right::Edit);
  for (const QString& student : students) requireScope(student);
  if (const QSet<QString> locked = lockedClasses(students); !locked.isEmpty())
    throw Refusal("Điểm tốt nghiệp đã khóa: lớp " + GetLopHPInfo(*locked.begin()));
}

void requireOver(const QStringList& students) {
  if (const OpenClasses open = waitingStudents(students).classes; !open.isEmpty())
    throw Refusal(openText(open));
}

bool hasAnyMark(const StudentMarks& student) {
  for (const auto& [unit, rows] : student.units.asKeyValueRange())
    if (unit.size() == kCourseUnitCode &&
        std::ranges::any_of(rows, [](const MarkRow& row) { return row.value.has_value(); }))
      return true;
  return false;
}

/// What becomes of the graduates' lines in the register.
class NewLines {
 public:
  NewLines(const QList<Recognised>& graduates, const QHash<QString, Diploma>& stored, QDate day,
           const Replacing& replacing)
      : replacing_(replacing) {
    const QSet<QString> refused = refusedByOffice(graduates, stored);
    const QList<Category> ranks = categories("HA");
    const QString year = QString::number(day.year());
    for (const Recognised& graduate : graduates) {
      const auto& [student, mark, rank, decided] = graduate;
      const Diploma line = stored.value(student);
      if (keepsOther(line, graduate)) continue;
      notRecognised += rank.isEmpty() || !isRecognised(rank);
      if (isRecognised(line.xeploai) && !isRecognised(rank)) failed += student;
      const bool begins = beginsLine(line, graduate);
      if (begins && line.id > 0) withdrawn_ += sql::Params{student};
      // Nobody graduates after he has left, but what has a number stays in its year's book.
      const bool isLater = line.namTN > year && numbersOf(line).isEmpty();
      const sql::Params values{mark,
                               rank,
                               englishRank(ranks, rank),
                               refused.contains(student) ? "xeploai" : "",
                               begins || isLater ? year : line.namTN,
                               student};
      (begins ? added_ : renewed_) += values;
    }
  }

  /// Throws where something would be replaced about which the user hasn't decided.
  void askFirst() const {
    if (!settled_.isEmpty())
      throw WouldReplace("Danh sách cấp bằng có kết quả cũ. Nếu không thay, kết quả cũ vẫn được in:",
                         settled_);
    // Asked apart: who says that corrected marks count doesn't say that these graduate.
    if (!refusals_.isEmpty()) throw WouldReplace("Nhà trường đã không công nhận tốt nghiệp:", refusals_);
    if (!numbered_.isEmpty())
      throw WouldReplace(
          "Được công nhận lại, nhưng còn văn bằng của quyết định trước. Thay là xóa số, ngày và người ký cũ:",
          numbered_, [](const QString& his) { return GetHoSoSV(his.chopped(1)).name; });
  }

  void store() const {
    db().execMany(
        "update udeVanBang set DiemTN = ?, xeploai = ?, XeploaiE = ?, nhaptay = ?, namTN = ? where mahs = ?",
        renewed_);
    db().execMany("update udeVanBang set DiemTN = ? where mahs = ?", filled_);
    db().execMany("delete from udeVanBang where mahs = ?", withdrawn_);
    db().execMany(
        "insert into udeVanBang (DiemTN, xeploai, XeploaiE, nhaptay, namTN, mahs, SoQD) values (?, ?, ?, ?, "
        "?, ?, '')",
        added_);
  }

  qsizetype count() const { return added_.size() + renewed_.size() + filled_.size(); }
  int notRecognised = 0;
  QStringList failed;  ///< though they were recognised before

 private:
  bool keepsOther(const Diploma& line, const Recognised& now) {
    if (!hasOther(line, now) || now.decided || replacing_.allowed.contains(now.student)) return false;
    if (!replacing_.kept.contains(now.student)) {
      (isRecognisedAnew(line, now) ? refusals_ : settled_)[now.student] =
          resultText(line.DiemTN, line.xeploai) + " → " + resultText(now.mark, now.rank);
    } else if (!line.DiemTN) {
      filled_ += sql::Params{now.mark, now.student};
      notRecognised += !isRecognised(line.xeploai);
    }
    return true;
  }

  /// Nothing that an earlier decision gave him belongs to this one. But the decision that he had failed may
  /// have been the mistake: then his diploma holds.
  bool beginsLine(const Diploma& line, const Recognised& now) {
    if (line.id != 0 && !isRecognisedAnew(line, now)) return false;
    const QString numbers = numbersOf(line), his = now.student + kHisDiploma;
    if (numbers.isEmpty() || replacing_.allowed.contains(his)) return true;
    if (!replacing_.kept.contains(his)) numbered_[his] = numbers;
    return false;
  }

  const Replacing& replacing_;
  QList<sql::Params> added_, renewed_, filled_, withdrawn_;
  QMap<QString, QString> settled_, refusals_, numbered_;  ///< to be asked about
};

/// Out of the list of those who go to the archive, with the reasons why they don't. Whoever is there for this
/// reason already keeps his day.
Remarks takeStaying(QStringList& leaving, const QString& reason) {
  Remarks staying = records::notForArchiving(leaving, reason);
  if (isGraduation(reason))
    for (const QHash<QString, Diploma> lines = diplomasOf(leaving); const QString& student : leaving)
      if (lines.value(student).xeploai.isEmpty() && !staying.contains(student))
        staying.insert(student, "chưa được công nhận tốt nghiệp");
  QSet<QString> archived;
  for (const sql::Row row :
       StudentRows(leaving,
                   "select mahs from udeHoSoSV where luu = 1 and lydoluu = ? and ngayluu is not null "
                   "and mahs %1",
                   {reason}))
    archived += row.text(0).trimmed();
  leaving.removeIf(
      [&](const QString& student) { return staying.contains(student) || archived.contains(student); });
  return staying;
}

}  // namespace

Regulation Cohort::regulation() const {
  const QString anyClass = major.leftJustified(kMajorCode, u'0') + QString("000%1%2").arg(level).arg(mode);
  return regulationOf(anyClass);
}

QList<ListedStudent> candidatesOf(const Cohort& cohort, const QString& onlyClass) {
  const QString classes =
      QString("%1%2_%3%4").arg(cohort.major, cohort.year).arg(cohort.level).arg(cohort.mode);
  return listStudentsOfClasses(
      {onlyClass.isEmpty() ? cohort.major : onlyClass},
      {"left(udeHoSoSV.mahs, 10) in (select Malop from udeLop where isnull(ketthuc, 0) = 0 and Malop like ?)",
       {classes}});
}

QSet<QString> menAmong(const QStringList& students) {
  QSet<QString> men;
  for (const sql::Row row :
       StudentRows(students, "select mahs from udeHoSoSV where GioiTinh = 1 and mahs %1"))
    men += row.text(0).trimmed();
  return men;
}

QHash<QString, Standing> standingsOf(const QStringList& students, View view) {
  const QSet<QString> locked = lockedClasses(students);
  QHash<QString, Standing> standings;
  ui::Progress progress(students.size(), "Tính kết quả tốt nghiệp");
  for (const StudentMarks& student : loadMarks(students, {.anew = true})) {
    Standing& standing = standings[student.code] = standingOf(student, view);
    if (locked.contains(student.code.left(kClassCode))) standing.outcome.reset();
    progress.step();
  }
  return standings;
}

Waiting waitingStudents(const QStringList& students) {
  std::vector<StudentMarks> examined;
  for (const StudentMarks& student : loadMarks(students))
    if (hasAnyMark(student)) examined.push_back(student);
  return waitingAmong(MarkBook(std::move(examined)), Period::all());
}

Recorded ChuyenVanBang(QList<Recognised> graduates, QStringList leaving, records::Archiving archiving,
                       const Replacing& replacing) {
  RegisterChange change;
  QStringList students;
  for (const Recognised& graduate : std::as_const(graduates)) students += graduate.student;
  requireMayRecognise(students);
  holdStudents(students);
  requireOver(students + leaving);
  Remarks leftOut = notMeantFor(Purpose::Results, students);
  graduates.removeIf([&](const Recognised& one) { return leftOut.contains(one.student); });
  const QDate day = archiving.day.isValid() ? archiving.day : sys::today();
  const NewLines lines(graduates, diplomasOf(students), day, replacing);
  lines.askFirst();
  lines.store();
  leftOut.insert(takeStaying(leaving, archiving.reason));
  if (graduates.isEmpty() && leaving.isEmpty() && !leftOut.isEmpty()) throw Refusal(leftOutText(leftOut));
  nameWhenStored(leftOut);
  nameStillArchived(lines.failed);
  archiving.command = kRecognition;
  if (!leaving.isEmpty()) records::archiveStudents(leaving, archiving);
  change.commit();
  return {lines.count(), lines.notRecognised, leaving};
}

}  // namespace graduation
