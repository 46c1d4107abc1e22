#include "rules/transcripts/decisions.h"

#include <algorithm>
#include <map>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/requireright.h"
#include "rules/common/settings.h"
#include "rules/common/texts/classtexts.h"
#include "rules/records/archive.h"
#include "sql/lock.h"
#include "system/numberformat.h"

namespace transcripts {
namespace {

constexpr std::pair<const char*, bool ReviewOptions::*> kSwitches[] = {
    {"dvhthoclai", &ReviewOptions::dvhthoclai},
    {"xetduthi5", &ReviewOptions::xetduthi5},
    {"cTBHS3", &ReviewOptions::cTBHS3},
    {"isThaythehoctiep", &ReviewOptions::isThaythehoctiep},
};
constexpr char kWording[] = "Thaythehoctiep";

QString lastSchoolYear(const QString& student, Period period) {
  const int term = period.isWholeCourse() ? GetSoHocKyNganh(student) : lastTerm(period);
  return GetNamHocFromMaLop(student, std::max(term, 1));
}

/// A year by which somebody is dismissed goes on telling why, though he may have sat none of its last exams.
void saveWhatDecided(const grades::MarkBook& book, const QStringList& students, Period year) {
  QList<grades::TranscriptResult> results;
  for (const QString& code : students) {
    const grades::StudentMarks* student = book.find(code);
    if (!student || student->results->find(code, grades::ResultKind::Year, year.number())) continue;
    const Figures figures = computedFigures(*student, {.period = year});
    if (figures.average)
      results.append({.student = code,
                      .xeploai1 = figures.firstRank.item,
                      .xepLoaiso = int(figures.rank.code),
                      .xepLoai = figures.rank.name,
                      .DiemTB = sys::formatNumber(*figures.average, figures.pattern),
                      .ketqua = figures.result,
                      .computed = {{"ketqua", figures.result}}});
  }
  grades::FillXepLoaiColumns(results, grades::ResultKind::Year, year.number(),
                             grades::StoredResults(students));
}

}  // namespace

grades::Waiting saveResults(QList<grades::TranscriptResult>& results, const Review& review,
                            const grades::StoredResults& seen, const QString& command) {
  if (results.isEmpty()) return {};
  sql::Transaction transaction(db());
  requireRight(command, Right::Edit);
  if (review.period.isWholeCourse() && !review.graduates())
    throw Refusal("Bảng điểm này không có điểm tốt nghiệp, nên không lưu được kết quả toàn khóa.");
  QStringList students;
  for (const grades::TranscriptResult& result : std::as_const(results)) {
    requireScope(result.student);
    students += result.student;
  }
  holdStudents(students);
  const grades::MarkBook book = grades::loadMarks(students);
  const grades::Waiting waiting = grades::waitingAmong(book, review.period);
  results.removeIf([&](const auto& result) { return waiting.students.contains(result.student); });
  if (results.isEmpty()) throw Refusal(grades::openText(waiting.classes));
  // Whoever's period wasn't over when the marks were read has no results in the list. Who has left before its
  // end is left out below.
  const auto isOverByNow = [&](const grades::TranscriptResult& result) {
    const grades::StudentMarks* student = book.find(result.student);
    return result.computed.isEmpty() && !(student && grades::isOpen(*student, review.period));
  };
  if (std::ranges::any_of(results, isOverByNow))
    throw Refusal("Điểm vừa được nhập đủ ở máy khác. Hãy đọc lại bảng điểm rồi lưu.");
  grades::FillXepLoaiColumns(results, resultKindOf(review.period), review.period.number(), seen);
  transaction.commit();
  return waiting;
}

int archiveByDecision(const QStringList& students, const Decision& decision, const QString& command) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "decisions");
  requireRight(command, Right::Edit);
  holdStudents(students);
  QStringList coming;
  for (const sql::Row row :
       StudentRows(students, "select mahs from udeHoSoSV where isnull(luu, 0) = 0 and mahs %1"))
    coming += row.text(0).trimmed();
  Remarks staying = records::notForArchiving(coming, decision.reason);
  const grades::MarkBook book = grades::loadMarks(coming);
  for (const grades::StudentMarks& student : book)
    if (grades::isOpen(student, decision.period)) staying.insert(student.code, "chưa có điểm thi");
  storeWithout(staying, coming);
  if (decision.period.isYear()) saveWhatDecided(book, coming, decision.period);
  std::map<QString, QStringList> bySchoolYear;
  for (const QString& student : std::as_const(coming))
    bySchoolYear[lastSchoolYear(student, decision.period)] << student;
  int moved = 0;
  for (const auto& [schoolYear, ofYear] : bySchoolYear) {
    records::archiveStudents(ofYear, {.command = command,
                                      .reason = decision.reason,
                                      .day = decision.day,
                                      .note = decision.note,
                                      .schoolYear = schoolYear,
                                      .history = decision.history});
    moved += int(ofYear.size());
  }
  transaction.commit();
  return moved;
}

ReviewOptions loadReviewOptions() {
  QStringList keys{kWording};
  for (const auto& [key, field] : kSwitches) keys << key;
  const StoredSettings stored(keys);
  ReviewOptions options{.Thaythehoctiep = stored.value(kWording)};
  for (const auto& [key, field] : kSwitches) options.*field = stored.value(key) == "1";
  return options;
}

void saveReviewOptions(const ReviewOptions& options, const QString& command) {
  sql::Transaction transaction(db());
  requireRight(command, Right::Edit);
  for (const auto& [key, field] : kSwitches) SetConfig(key, options.*field ? "1" : "0");
  SetConfig(kWording, options.Thaythehoctiep);
  transaction.commit();
}

}  // namespace transcripts
