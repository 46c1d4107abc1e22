#include "rules/upgrade/conversions.h"

#include <QDate>

#include "rules/common/codes.h"
#include "rules/common/persons/addedtests.h"
#include "rules/common/texts/names.h"
#include "rules/common/texts/texts.h"
#include "rules/upgrade/marktables.h"
#include "rules/upgrade/schema.h"
#include "rules/upgrade/shape.h"
#include "widgets/progress.h"

namespace upgrade {
namespace {

sql::Value codeOfMean(Run& run) {
  return run.db.value("select top 1 ma from udeTieuthuc where ma like 'KD%' and trongso = 98");
}

/// Lets a new table have the primary key's name: on a server it is unique in the whole database.
void releaseKeyName(sql::Connection& connection, const QString& table) {
  if (connection.isEmbedded()) return;
  const sql::Value key = connection.value(
      "select name from sysobjects where xtype = 'PK' and parent_obj = object_id(?)", {table});
  if (!key.isNull()) connection.exec("exec sp_rename ?, ?", {key, key.text() + "_CU"});
}

/// Criteria of one set, with the numbers that they carry in every school that has not given them away.
void addCriteria(Run& run, const QString& set, int firstId) {
  ensureColumns(run.db, "udeTieuChi", {"TieuchiCT"});
  if (!run.db.value("select top 1 ID from udeTieuChi where maloai = ?", {set}).isNull()) return;
  const schema::Rows seed = schema::seed("udeTieuChi");
  QList<sql::Params> rows;
  for (const QStringList& row : seed.rows)
    if (row[0] == set)
      rows += {firstId + int(rows.size()), row[0], row[1], row[2], row[3].toDouble(), row[4].toInt()};
  const bool taken = !run.db
                          .value("select top 1 ID from udeTieuChi where ID between ? and ?",
                                 {firstId, firstId + int(rows.size()) - 1})
                          .isNull();
  if (taken) {
    for (sql::Params& row : rows) row.removeFirst();
    run.db.execMany("insert into udeTieuChi (maloai, MaTieuChi, Tieuchi, diem, stt) values (?, ?, ?, ?, ?)",
                    rows);
    return;
  }
  run.db.exec("set identity_insert udeTieuChi on");
  run.db.execMany(
      "insert into udeTieuChi (ID, maloai, MaTieuChi, Tieuchi, diem, stt) values (?, ?, ?, ?, ?, ?)", rows);
  run.db.exec("set identity_insert udeTieuChi off");
}

/// Writes one total per student and term: the sum of the scores whose component has `length` characters.
void sumScores(sql::Connection& connection, const QString& table, const char* total, int length) {
  const QString sum =
      QString(
          "select sum(s.diem) from %1 s where s.mahs = %1.mahs and s.lan = %1.lan and s.mahp = 'RLHK' "
          "and left(s.maheso, 1) = 'D' and len(s.maheso) = %2")
          .arg(table)
          .arg(length);
  connection.exec(
      QString("update %1 set diem = (%2) where mahp = '%3' and maheso = 'TC' and exists "
              "(select 1 from %1 s where s.mahs = %1.mahs and s.lan = %1.lan and s.mahp = 'RLHK' and "
              "left(s.maheso, 1) = 'D' and len(s.maheso) = %4)")
          .arg(table, sum, total)
          .arg(length));
  connection.exec(
      QString(
          "insert into %1 (mahs, mahp, maheso, lan, diem) select mahs, '%2', 'TC', lan, sum(diem) from %1 "
          "where mahp = 'RLHK' and left(maheso, 1) = 'D' and len(maheso) = %3 and not exists "
          "(select 1 from %1 t where t.mahs = %1.mahs and t.lan = %1.lan and t.mahp = '%2' and "
          "t.maheso = 'TC') group by mahs, lan")
          .arg(table, total)
          .arg(length));
}

}  // namespace

void addWebPasswords(Run& run) {
  for (const QStringList& row : schema::seed("udeConfig").rows)
    if (row[0].startsWith("matkhauweb") && config(run.db, row[0]).isNull())
      run.db.exec("insert into udeConfig (VarName, VarValue, VarCapTion) values (?, ?, ?)",
                  {row[0], row[1], row[2]});
}

void UpdateCSDL_ThuongXuyen(Run& run) {
  ensureColumns(run.db, "udeHoSoSV", {"Pass"});
  ensureColumns(run.db, "udeTKBCT", {"Ca"});
  addWebPasswords(run);
  run.db.exec("update udeHoSoSV set Pass = ? where Pass = '' or Pass is null",
              {config(run.db, "matkhauwebmacdinh")});

  const int periods = config(run.db, "Sotiet1Buoi", "6").toInt();
  run.db.exec("update udeTKBCT set Ca = 1 where Tiet1 <= ? and Ca is null", {periods});
  run.db.exec("update udeTKBCT set Ca = 2 where Tiet1 > ? and Tiet2 <= ? and Ca is null",
              {periods, 2 * periods});
  run.db.exec("update udeTKBCT set Ca = 3 where Tiet1 > ? and Ca is null", {2 * periods});
}

void CreateDoiTacSchema(sql::Connection& connection) {
  if (connection.tableExists("UdeDoiTac")) return;
  sql::Transaction transaction(connection);
  ensureTable(connection, "UdeDoiTac");
  completeTable(connection, "udeThucTap");
  if (!connection.tableExists("View_NhomThucTap"))
    for (const schema::Object& view : schema::views())
      if (view.name == "View_NhomThucTap") connection.exec(view.create);
  connection.exec("delete from udeThucTap where mahs not in (select mahs from udeHoSoSV)");
  transaction.commit();
}

void CopyDiemRenLuyen(sql::Connection& connection, const QString& markTable, const QString& student) {
  const QString table = connection.table(markTable);
  const QString whose = student.isEmpty() ? QString() : " and mahs = ?";
  const sql::Params values = student.isEmpty() ? sql::Params() : sql::Params{student};
  connection.exec(
      QString(
          "update %1 set diem = (select top 1 s.diem from %1 s where s.mahs = %1.mahs and s.mahp = 'RLHK' "
          "and s.lan = %1.lan and s.maheso = left(%1.maheso, 2)) "
          "where mahp = 'RLHK' and left(maheso, 1) = 'D' and len(maheso) = 3 and right(maheso, 1) = '1' "
          "and exists (select 1 from %1 s where s.mahs = %1.mahs and s.mahp = 'RLHK' and s.lan = %1.lan "
          "and s.maheso = left(%1.maheso, 2))%2")
          .arg(table, whose),
      values);
  connection.exec(
      QString(
          "insert into %1 (mahs, mahp, maheso, lan, diem) select mahs, mahp, maheso + '1', lan, diem from %1 "
          "where mahp = 'RLHK' and left(maheso, 1) = 'D' and len(maheso) = 2 and not exists "
          "(select 1 from %1 own where own.mahs = %1.mahs and own.mahp = 'RLHK' and own.lan = %1.lan and "
          "own.maheso = %1.maheso + '1')%2")
          .arg(table, whose),
      values);
}

void convertConductMarks(Run& run) {
  const QStringList tables = markTables(run.db);
  ui::Progress progress(tables.size(), "Nâng cấp điểm rèn luyện");
  for (const QString& table : tables) {
    progress.step();
    if (!table.startsWith("udediem1")) continue;
    CopyDiemRenLuyen(run.db, table);
    sumScores(run.db, run.db.table(table), "RLLO", 2);
    sumScores(run.db, run.db.table(table), "RLSV", 3);
  }
}

void fillFeeNorms(Run& run) {
  for (const char* source : {"udeMucHP", "udeKetQua"}) completeTable(run.db, source);
  // The level of the class counts before that of the major; a level of 0 is none.
  const QString level =
      "(select max(m.sotien) from udeMucHP m where m.mahedt = substring(udeChiTietHP.mahs, 10, 1) and "
      "convert(nvarchar(4), m.Nam) = '20' + substring(udeChiTietHP.mahs, 6, 2) and m.mahocky = "
      "udeChiTietHP.HocKy and "
      "m.Loai = %1 and m.manganh = left(udeChiTietHP.mahs, %2) and m.sotien <> 0)";
  run.db.exec("update udeChiTietHP set DinhMuc = coalesce(" + level.arg("'0'", "10") + ", " +
              level.arg("'0'", "5") + ", 0) where Khoan = '0' and len(mahs) = 12");
  if (config(run.db, "ThuHocPhiTheoKy", "1") != "0") return;
  // Tuition by the classification of the term before.
  const QString classification =
      "(select max(k.xeploai1) from udeKetQua k where k.mahs = udeChiTietHP.mahs and k.HocKy = "
      "udeChiTietHP.HocKy - 1)";
  run.db.exec("update udeChiTietHP set DinhMuc = coalesce(" + level.arg(classification, "10") + ", " +
              level.arg(classification, "5") +
              ", DinhMuc) where Khoan = '0' and len(mahs) = 12 and HocKy > 0");
}

void fillWebAccounts(Run& run) {
  if (config(run.db, "ma58", "0") != "1") return;
  QList<sql::Params> accounts;
  for (const sql::Row student : run.db.query("select ID, masv from udeHoSoSV where len(masv) > 0"))
    accounts += {StripAccents(student.text(1)), student[0]};
  run.db.execMany("update udeHoSoSV set account = ? where ID = ?", accounts);
}

void renewNameKeys(Run& run) {
  constexpr int kLongestKey = 250;
  for (const QString table : {"udeHoSoSV", "udeHosoGV"}) {
    QList<sql::Params> renewed;
    for (const sql::Row person : run.db.query("select mahs, Hoten, tenviet from " + table))
      if (const QString key = NameSortKey(person.text(1)).left(kLongestKey); key != person.text(2))
        renewed += {key, person[0]};
    run.db.execMany("update " + table + " set tenviet = ? where mahs = ?", renewed);
  }
}

void addConductCriteria2017(Run& run) {
  const schema::Rows seed = schema::seed("udeTieuthuc");
  if (run.db
          .value("select top 1 ID from udeTieuthuc where ma = 'R102' "
                 "or (trongso = 172017 and left(ma, 2) = 'R1')")
          .isNull())
    for (const QStringList& row : seed.rows)
      if (row[seed.column("ma")] == "R102")
        run.db.exec("insert into udeTieuthuc (ma, ten, trongso) values (?, ?, ?)",
                    {row[0], row[seed.column("ten")], row[seed.column("trongso")].toDouble()});
  // A school with a set of its own for that regulation keeps to it.
  if (!run.db.value("select top 1 ID from udeTieuthuc where ma = 'R102'").isNull())
    addCriteria(run, "R102", 6);
}

void addConductCriteria2015(Run& run) { addCriteria(run, "R101", 1); }

/// A reprimand is left out: schools have one already, though without a weight.
void addDisciplineKinds(Run& run) {
  const schema::Rows seed = schema::seed("udeTieuthuc");
  for (const QStringList& row : seed.rows) {
    const double level = row[seed.column("trongso")].toDouble();
    if (row[0].startsWith("KL") && level >= 1 &&
        run.db.value("select top 1 ID from udeTieuthuc where ma like 'KL%' and trongso = ?", {level})
            .isNull())
      run.db.exec("insert into udeTieuthuc (ma, ten, trongso) values (?, ?, ?)",
                  {row[0], row[seed.column("ten")], level});
  }
}

void convertExamDates(Run& run) {
  run.db.exec(
      "delete from udeKhoaThi where len(mahp) = 7 and not exists (select 1 from udeHocPhan u where u.mahp = "
      "udeKhoaThi.mahp)");
  run.db.exec(
      "delete from udeKhoaThiCT where len(mahs) = 12 and not exists (select 1 from udeHoSoSV s "
      "where s.mahs = udeKhoaThiCT.mahs)");
  for (const sql::ColumnInfo& column : run.db.columns("udeKhoaThi"))
    if (column.name.compare("ngaythi", Qt::CaseInsensitive) == 0 && column.type.contains("char")) {
      // An earlier step may have made the column for the typed texts already.
      ensureColumns(run.db, "udeKhoaThi", {"Ngaythi1"});
      run.db.exec("update udeKhoaThi set Ngaythi1 = ngaythi where len(ngaythi) > 0");
      dropColumns(run.db, "udeKhoaThi", {"ngaythi"});
    }
  ensureColumns(run.db, "udeKhoaThi", {"Ngaythi1", "ngaythi", "view"});

  QList<sql::Params> dates;
  for (const sql::Row exam :
       run.db.query("select ID, Ngaythi1 from udeKhoaThi where len(Ngaythi1) > 0 and ngaythi is null")) {
    // The column held what users typed: day first.
    QString text = exam.text(1).trimmed();
    text.replace('-', '/').replace('.', '/');
    QDate date = QDate::fromString(text, "d/M/yyyy");
    if (!date.isValid()) date = QDate::fromString(text, "d/M/yy").addYears(100);
    if (date.isValid()) dates += {date, exam[0]};
  }
  run.db.execMany("update udeKhoaThi set ngaythi = ? where ID = ?", dates);
}

void copyFirstClassifications(Run& run) {
  run.db.exec("update udeKetQua set xeploai1 = left(xeploai, 6) where xeploai <> ''");
  run.db.exec("update udeKetQua set xeploai = ''");
}

void dropEmptyLeftovers(Run& run) {
  for (const char* table : {"udeGiangday", "udeListSV", "udeTips"})
    if (run.db.tableExists(table) && run.db.value(QString("select count(*) from ") + table).integer() == 0)
      run.db.exec(QString("drop table ") + table);
}

void setTimetableScratchAside(Run& run) {
  for (const QString table : {"TKB_HP_GV", "TKB_LopGhep", "TKB_NgayNghi", "TKB_RBuoc_GV"}) {
    if (run.db.tableExists(table) && !run.db.tableExists(table + "_CU") &&
        run.db.value("select count(*) from " + table).integer() > 0) {
      run.db.exec("exec sp_rename '" + table + "', '" + table + "_CU'");
      releaseKeyName(run.db, table + "_CU");
    }
    completeTable(run.db, table);
  }
}

void makeCurriculumSubstitutesText(Run& run) {
  for (const sql::ColumnInfo& column : run.db.columns("udeNganh_HocPhan"))
    if (column.name.compare("tuChon", Qt::CaseInsensitive) == 0 && !column.type.contains("char"))
      dropColumns(run.db, "udeNganh_HocPhan", {"tuChon"});
  ensureColumns(run.db, "udeNganh_HocPhan", {"tuChon"});
}

Action keepOneField(const char* field) {
  return [=](Run& run) {
    run.db.exec(
        "delete from udeSysFields where tab = 'udeHoSoSV' and TenField = ? and ID > "
        "(select min(ID) from udeSysFields where tab = 'udeHoSoSV' and TenField = ?)",
        {field, field});
  };
}

void fillTeacherShares(Run& run) {
  ensureColumns(run.db, "udeTKB_GV", {"sogio", "soSV", "Cotdiem", "Ghichu", "Them"});
  const sql::Recordset plans = run.db.query(
      "select w.ID, w.MaGV, w.Malop, w.mahp, isnull(u.sogio, 0) as sogio, u.macongthuc from udeTKB w "
      "left join udeHocPhan u on u.mahp = w.mahp "
      "where len(w.MaGV) > 0 and not exists (select 1 from udeTKB_GV s where s.makh = w.ID)");
  if (plans.isEmpty()) return;

  QHash<QString, int> students;
  for (const sql::Row row : run.db.query("select left(mahs, 10), count(*) from udeHoSoSV where luu = 0 or "
                                         "luu is null group by left(mahs, 10)"))
    students[row.text(0)] = row.integer(1);
  QHash<QString, QStringList> components;
  for (const sql::Row row : run.db.query("select mact, MaDiem from udeCongThuc order by mact, stt"))
    components[row.text(0)] += row.text(1);
  QHash<QString, QStringList> tests;  // by class and course unit
  for (const QString& table : markTables(run.db))
    for (const sql::Row row :
         run.db.query("select distinct mahs, mahp, maheso from " + run.db.table(table) +
                      " t where len(mahs) = 10 and " + definesTest("t") + " order by maheso"))
      tests[row.text(0) + row.text(1)] += row.text(2);

  QList<sql::Params> shares;
  for (const sql::Row plan : plans) {
    const QString group = plan.text("Malop"), formula = plan.text("macongthuc");
    const QStringList columns = formula.isEmpty()
                                    ? QStringList()
                                    : components.value(formula) + tests.value(group + plan.text("mahp"));
    shares += {plan[0], plan[1], students.value(group), plan["sogio"], columns.join(',').left(250), true};
  }
  run.db.execMany("insert into udeTKB_GV (makh, MaGV, soSV, sogio, Cotdiem, Them) values (?, ?, ?, ?, ?, ?)",
                  shares);
}

void agreeToConvertMeans(Run& run) {
  if (codeOfMean(run).isNull()) throw NotNow{.askAgain = false};
  if (!run.mayConvertMarks()) throw NotNow{.askAgain = true};
}

void markContinuousAssessmentMeans(Run& run) {
  const sql::Value code = codeOfMean(run);
  for (const QString& table : markTables(run.db))
    run.db.exec("update " + run.db.table(table) + " set lan = 98 where maheso = ?", {code});
}

}  // namespace upgrade
