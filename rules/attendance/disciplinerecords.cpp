#include "rules/attendance/disciplinerecords.h"

#include <set>

#include "rules/attendance/conductmarks.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/texts/dates.h"
#include "rules/grades/entry/markstore.h"
#include "rules/records/access.h"
#include "rules/records/fieldedits.h"

namespace attendance {
namespace {

bool isDiscipline(const QString& table) { return isField(table, {kDisciplineTable}); }

/// `line` is where the user sees the record, from 1.
void checkDiscipline(const sql::Row& record, qsizetype line) {
  const QString form = record.text("MaHinhThuc").trimmed();
  if (record.integer("HocKy") <= 0) throw Refusal(QString("Phải nhập học kỳ. Dòng: %1").arg(line));
  if (form.isEmpty()) throw Refusal(QString("Phải nhập hình thức kỷ luật. Dòng: %1").arg(line));
  if (GetTrongSoTieuThuc(form).toDouble() == 0)
    throw Refusal(
        "Chưa cập nhật Trọng số cho Hình thức kỷ luật trong Dữ liệu hệ thống.\n"
        "1. Cảnh cáo.\n2. Ngừng tiến độ học tập.\n3. Thôi học.");
}

/// Whoever reads "1" as this year's first term would lower the conduct of an earlier one.
void checkTerm(const QString& student, const sql::Row& record, qsizetype line) {
  const int term = record.integer("HocKy"), year = record.integer("Nam");
  const int began = GetNamHocTuHocKy(term, student).year.toInt();
  if (year == began) return;
  // An autumn's term lasts until January, and a spring is this year's until the next begins: whether that is
  // meant, and what is without a year, the day tells.
  const QDate typed = DateFromText(record.text("NgayKL")).date(),
              day = typed.isValid() ? typed : sys::today();
  const bool isSpring = term % 2 == 0 && year == began + 1;
  if (isSpring && day < dayAfterTerm(term + 1, student)) return;
  if ((year == 0 || year == began + 1) && schoolYearOf(day) == began) return;
  const int autumn = GetHocKyLop(QString::number(runningYear()) + '1', student);
  throw Refusal(QString("Học kỳ đếm từ khi lớp vào học, năm học này là học kỳ %5 và %6: "
                        "học kỳ %1 thuộc năm học %2-%3. Nếu đúng là học kỳ ấy, hãy nhập Năm %2. Dòng: %4")
                    .arg(term)
                    .arg(began)
                    .arg(began + 1)
                    .arg(line)
                    .arg(autumn)
                    .arg(autumn + 1));
}

/// Adds the terms of those records that the other reading lacks or has differently; their order doesn't
/// count.
void addDifferingTerms(const sql::Recordset& records, const sql::Recordset& others, std::set<int>& terms) {
  QStringList columns = records.columnNames();
  columns.removeIf([](const QString& column) { return column.compare("stt", Qt::CaseInsensitive) == 0; });
  for (const sql::Row record : records) {
    const int other = others.find("ID", record["ID"]);
    if (other < 0 || std::ranges::any_of(columns, [&](const QString& column) {
          return record[column] != others.row(other)[column];
        }))
      terms.insert(record.integer("HocKy"));
  }
}

/// In which discipline lowers the conduct.
std::set<int> countedTerms(const sql::Recordset& discipline) {
  std::set<int> terms;
  for (const sql::Row record : discipline)
    if (record.flag("xet")) terms.insert(record.integer("HocKy"));
  return terms;
}

void store(const QString& command, RecordList& list) {
  holdStudents({list.student});
  const QString classCode = list.student.left(kClassCode);
  const sql::Recordset before = loadRecordList(list.table, list.student).records;
  for (const int record : std::as_const(list.lines))
    if (record >= 0 && list.records.isAdded(record)) list.records.set(record, "mahs", list.student);
  numberLines(list.records, list.lines);
  list.records.update();
  for (const sql::InList& some : sql::inLists(sql::Params(list.removed.begin(), list.removed.end())))
    db().exec("delete from " + db().table(list.table) + " where mahs = ? and ID in " + some.sql,
              sql::Params{list.student} + some.values);

  const sql::Recordset after = loadRecordList(list.table, list.student).records;
  std::set<int> terms;
  addDifferingTerms(before, after, terms);
  addDifferingTerms(after, before, terms);
  if (!terms.empty()) requireOpenRecords({list.student});
  terms.insert(0);  // which nobody locks: the right alone
  for (const int term : terms) {
    if (const QString reason = grades::conductRefusal(command, classCode, term); !reason.isEmpty())
      throw Refusal(reason);
    if (term <= 0 || !isDiscipline(list.table)) continue;
    // Where none is left, the reason that was typed beside the points goes with it.
    const bool isTakenBack = countedTerms(before).contains(term) && !countedTerms(after).contains(term);
    storeConduct(command, classCode, term,
                 {{.student = list.student,
                   .of = isTakenBack ? ConductEdit::Of::DisciplineReason : ConductEdit::Of::Nothing}});
  }
}

}  // namespace

RecordList loadRecordList(const QString& table, const QString& student) {
  return {.table = table,
          .student = student,
          .records = db().query("select * from " + db().table(table) + " where mahs = ? order by stt, ID",
                                {student})};
}

bool isRecordList(const QString& table) { return isField(table, {kRewardTable, kDisciplineTable}); }

void saveRecordLists(const QString& command, QList<RecordList> lists) {
  sql::Transaction transaction(db());
  for (RecordList& list : lists) {
    if (command == records::kStudentList) records::requireRecord(list.student);
    const records::Edits edits{list.table, list.seen, list.records, list.lines};
    records::checkFields(edits);
    if (isDiscipline(list.table))
      for (const int record : edits.changedRecords()) {
        const qsizetype line = list.lines.indexOf(record) + 1;
        checkDiscipline(list.records.row(record), line);
        const bool namesYear = edits.changed(record, "Nam") && list.records.row(record).integer("Nam") != 0;
        if (edits.changed(record, "HocKy") || namesYear)
          checkTerm(list.student, list.records.row(record), line);
      }
    store(command, list);
  }
  transaction.commit();
}

}  // namespace attendance
