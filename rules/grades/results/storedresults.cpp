#include "rules/grades/results/storedresults.h"

#include "rules/common/database.h"
#include "rules/common/persons/studentrows.h"
#include "sql/optionalvalue.h"

namespace grades {
namespace {

std::optional<ResultKind> kindOfCode(const QString& code) {
  for (const ResultKind kind : {ResultKind::Term, ResultKind::Year, ResultKind::Course})
    if (code.startsWith(QLatin1String(kindCode(kind)), Qt::CaseInsensitive)) return kind;
  return {};
}

}  // namespace

const char* kindCode(ResultKind kind) {
  return kind == ResultKind::Term ? "HK" : kind == ResultKind::Year ? "NH" : "TK";
}

StoredResults::StoredResults(const QStringList& students) {
  for (const sql::Row row : StudentRows(students, "select * from udeKetQua where mahs %1 order by ID desc")) {
    const std::optional<ResultKind> kind = kindOfCode(row.text("Loai"));
    if (!kind) continue;
    results_[row.text("mahs").trimmed()].append(
        {.kind = *kind,
         .number = kind == ResultKind::Course ? 0 : row.integer("HocKy"),
         .average = sql::numberIn(row["DiemTB"]),
         .classification = row.text("xeploai"),
         .classificationCode = row.integer("xepLoaiso"),
         .firstClassification = row.text("xeploai1").trimmed(),
         .status = row.text("ketqua"),
         .title = row.text("khenthuong"),
         .reviewedReward = row.text("khenthuongxet"),
         .reviewedDiscipline = row.text("kyLuatxet"),
         .note = row.text("Ghichu"),
         .decided = row["nhaptay"].isNull() ? std::nullopt : std::optional(row.text("nhaptay").split(u' '))});
  }
}

const StoredResult* StoredResults::find(const QString& student, ResultKind kind, int number) const {
  const auto results = results_.constFind(student);
  if (results == results_.constEnd()) return nullptr;
  for (const StoredResult& result : *results)
    if (result.kind == kind && (kind == ResultKind::Course || result.number == number)) return &result;
  return nullptr;
}

StoredResult StoredResults::value(const QString& student, ResultKind kind, int number) const {
  const StoredResult* result = find(student, kind, number);
  return result ? *result : StoredResult{.kind = kind, .number = number};
}

}  // namespace grades
