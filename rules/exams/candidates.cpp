#include "rules/exams/candidates.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/visibility.h"
#include "sql/columntexts.h"

namespace exams {
namespace {

Condition allIn(qint64 exam, const QString& subject) {
  return {"c.maKT = ? and c.mahp = ?", {exam, subject}};
}

Condition visibleIn(qint64 exam, const QString& subject) {
  return allIn(exam, subject) && visibleCodes("c.mahs");
}

}  // namespace

QList<Candidate> candidatesOf(qint64 exam, const QString& subject, const Among& among) {
  Condition where = among.beyondScope || among.withPlaces ? allIn(exam, subject) : visibleIn(exam, subject);
  if (among.room) where = where && Condition{"c.phong = ?", {*among.room}};
  if (among.envelope != 0) where = where && Condition{"c.tui = ?", {among.envelope}};
  const char* first = among.order == Among::Order::Code ? "case when c.Phach > 0 then 0 else 1 end, c.Phach, "
                      : among.order == Among::Order::Envelope ? "isnull(c.tui, 0), "
                                                              : "";
  QList<Candidate> candidates;
  for (const sql::Row row : db().query(
           "select c.ID, c.mahs, c.SBD, c.phong, c.Phach, c.tui, c.Ghichu, c.MaGV, s.Hoten, s.ngaySinh, "
           "s.NoiSinh, s.DiaChi, s.sohs, s.luu, s.lydoluu from udeKhoaThiCT c left join udeHoSoSV s on "
           "s.mahs = c.mahs "
           "where " +
               where.sql + " order by " + first + "c.SBD, c.mahs",
           where.values)) {
    candidates += Candidate{.id = row["ID"].integer(),
                            .student = row.text("mahs").trimmed(),
                            .number = row.text("SBD"),
                            .room = row.text("phong"),
                            .code = row.integer("Phach"),
                            .envelope = row.integer("tui"),
                            .note = row.text("Ghichu"),
                            .teacher = row.text("MaGV").trimmed(),
                            .name = row.text("Hoten"),
                            .birthDate = row.text("ngaySinh"),
                            .birthplace = GetTenDiaPhuong(row.text("NoiSinh")),
                            .address = row.text("DiaChi"),
                            .fileNumber = row.text("sohs"),
                            .closed = isClosedRecord(row.flag("luu"), row.text("lydoluu"))};
    if (Candidate& one = candidates.last(); among.withPlaces && !maySee(one.student))
      one = Candidate{.id = one.id, .number = one.number, .code = one.code};
  }
  return candidates;
}

QHash<qint64, QList<ExamRoom>> roomsOfExams(const QList<qint64>& exams) {
  const Condition visible = visibleCodes("own.mahs");
  QHash<qint64, QList<ExamRoom>> rooms;
  for (const sql::InList& some : sql::inLists(sql::Params(exams.begin(), exams.end())))
    for (const sql::Row row : db().query(
             "select maKT, phong, isnull(MaGV, ''), count(*) from udeKhoaThiCT c where maKT in " + some.sql +
                 " and exists (select 1 from udeKhoaThiCT own where own.maKT = c.maKT and "
                 "isnull(own.phong, '') = isnull(c.phong, '') and " +
                 visible.sql +
                 ") group by maKT, phong, isnull(MaGV, '') order by maKT, "
                 "phong collate Vietnamese_CI_AS, isnull(MaGV, '')",
             some.values + visible.values))
      rooms[row[0].integer()] += ExamRoom{row.text(1), row.text(2).trimmed(), row.integer(3)};
  return rooms;
}

QStringList roomsOf(qint64 exam, const QString& subject) {
  const Condition where = visibleIn(exam, subject);
  return sql::textsIn(db().query("select c.phong from udeKhoaThiCT c where c.phong <> '' and " + where.sql +
                                     " group by c.phong order by c.phong collate Vietnamese_CI_AS",
                                 where.values));
}

QList<Envelope> envelopesOf(qint64 exam, const QString& subject) {
  const Condition where = visibleIn(exam, subject);
  QList<Envelope> envelopes;
  for (const sql::Row row : db().query("select c.tui, count(c.SBD) from udeKhoaThiCT c where c.tui > 0 and " +
                                           where.sql + " group by c.tui order by c.tui",
                                       where.values))
    envelopes += Envelope{row.integer(0), row.integer(1)};
  return envelopes;
}

QString GetPhongThiSV(const QString& student, const QString& unit, const QString& column) {
  const sql::Recordset rows = db().query(
      "select top 1 e.ngaythi, e.GioThi, c.phong from udeKhoaThiCT c inner join udeKhoaThi e on e.ID = "
      "c.maKT "
      "where e.ma = ? and e.mahp = ? and c.mahs = ? order by e.ID desc",
      {column, unit, student});
  if (rows.isEmpty()) return {};
  const sql::Row exam = rows.first();
  const auto part = [](const char* label, const QString& text) {
    return text.isEmpty() ? text : label + text;
  };
  return part("Ngày thi: ", exam.date(0).toString("dd/MM/yyyy")) + part("; Giờ: ", exam.text(1)) +
         part("; Phòng: ", exam.text(2));
}

}  // namespace exams
