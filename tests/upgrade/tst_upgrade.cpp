#include <QLockFile>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QTest>
#include <QThread>

#include "data/school/school.h"
#include "rules/common/database.h"
#include "rules/common/session.h"
#include "rules/upgrade/marktables.h"
#include "rules/upgrade/schema.h"
#include "rules/upgrade/upgrade.h"

/// Old databases are made from today's schema: taken back to before a batch of steps, with a few rows in the
/// tables that the batch touches.
class TestUpgrade : public QObject {
  Q_OBJECT
 private slots:
  void init();
  void newSchoolNeedsNothing();
  void batch_data();
  void batch();
  void oldestDatabaseGetsTodaysShape();
  void failureLeavesTheStepForNextTime();
  void refusedConversionIsAskedAgain();
  void resultsBeforeTheExamGoWhenTheUserAgrees();
  void onlyTheAdministratorIsAsked();
  void markTablesKeepTheirRows();
  void oneLoginAtATime();
  void killedProgramsHoldNobodyUp();

 private:
  void exec(const QStringList& statements) {
    for (const QString& statement : statements) db().exec(statement);
  }
  upgrade::Result upgradeNow(bool mayConvert = true) {
    return upgrade::run(db(), [=] { return mayConvert; });
  }
  QTemporaryDir folder_;
  QString file_;
};

namespace {

/// The columns of every table, in a form that can be compared.
QStringList shape(sql::Connection& connection) {
  QStringList all;
  for (const QString& table : connection.tables())
    for (const sql::ColumnInfo& column : connection.columns(table))
      all += QString("%1.%2 %3(%4)").arg(table, column.name, column.type).arg(column.length).toLower();
  all.sort();
  return all;
}

void forget(sql::Connection& connection, const QStringList& markers) {
  for (const QString& marker : markers) connection.exec("delete from udeConfig where VarName = ?", {marker});
}

}  // namespace

void TestUpgrade::init() {
  closeConnections();
  static int serial = 0;
  file_ = folder_.filePath(QString("school%1.db").arg(++serial));
  sql::Connection::createFile(file_);
  gSqlLogin = {.server = sql::kEmbeddedServer, .database = file_};
  school::createEmpty(db());
  exec(
      {"insert into udeNganh (manganh, tennganh, sohk) values ('10101', N'Tin học', 4)",
       "insert into udeHocPhan (mahp, TenHP, sogio, macongthuc) values ('1010001', N'Lập trình', 60, 'KC01')",
       "insert into udeLop (Malop, tenLop) values ('1010118A33', 'K18')",
       "insert into udeHoSoSV (mahs, Hoten, masv, luu) values ('1010118A3301', N'Lê An', N'Đ18', 0), "
       "('1010118A3302', N'Võ Bình', '', 0)"});
  upgrade::TaoBangdiem(db());
  gIsAdmin = true;
}

void TestUpgrade::newSchoolNeedsNothing() {
  upgradeNow();
  const qint64 before = db().statementCount();
  const upgrade::Result result = upgradeNow();
  QVERIFY(result.done.isEmpty() && result.failures.isEmpty());
  QVERIFY(db().statementCount() - before <= 2);
}

void TestUpgrade::batch_data() {
  QTest::addColumn<QStringList>("markers");
  QTest::addColumn<QStringList>("old");
  QTest::addColumn<QString>("query");
  QTest::addColumn<QString>("answer");
  const QString list2018 = "UPDATE_27.9.2019", chain = "UPDATE_20.2.18";

  QTest::newRow("name keys")
      << QStringList{"UPDATE_11.1.3_tenviet"}
      << QStringList{"insert into udeHoSoSV (mahs, Hoten, tenviet) values ('999999999901', N'An Văn Yên', 'a'), "
                     "('999999999902', N'Vũ Ân', 'v'), ('999999999903', N'Lê Ðạt', N'Ðạ')"}
      << "select Hoten from udeHoSoSV where mahs like '999%' order by tenviet"
      << "Vũ Ân;Lê Ðạt;An Văn Yên";
  QTest::newRow("a school's own view stays")
      << QStringList{"UPDATE_11.1.2_view"}
      << QStringList{"drop view v_nhaponline",
                     "create view v_nhaponline as select Malop, N'của trường' as mahp, '' as NgayNhapDiem "
                     "from udeLop"}
      << "select mahp from v_nhaponline"
      << "của trường";
  QTest::newRow("web passwords where they are missing")
      << QStringList{"UPDATE_11.1.2_matkhauweb"}
      << QStringList{"delete from udeConfig where VarName = 'matkhauwebSV'",
                     "update udeConfig set VarValue = '1' where VarName = 'matkhauwebmacdinh'"}
      << "select VarValue from udeConfig where VarName like 'matkhauweb%' order by VarName"
      << "1;462";
  // The first and the second have one code, and the third has kept a look-alike. Another unit has a plain D.
  QTest::newRow("letters of study groups")
      << QStringList{"UPDATE_11.1.3_manhom"}
      << QStringList{"drop index ix_malopHP on udeLopHocPhan",
                     "alter table udeLopHocPhan alter column malopHP char(13) not null",
                     "insert into udeHocPhan (mahp) values ('101MD77'), (N'101MĐ77')",
                     "insert into udeLopHocPhan (malopHP) values ('101M?772501'), ('101M?772501'), "
                     "(N'101MÐ772502'), ('10100012501')",
                     "insert into udeLopHocPhanCT (malopHP, mahs) values ('101M?772501', '1010118A3301')",
                     "insert into udeMienThi (mahp, mahs) values (N'101MÐ772502', '1010118A3302')",
                     "insert into udediem10101 (mahs, mahp) values ('101M?772501', N'101MĐ77')"}
      << "select rtrim(g.malopHP) + isnull(' ' + m.mahs, '') + isnull(' ' + r.mahs, '') + isnull(' ' + "
         "t.mahp, '') from udeLopHocPhan g left join udeLopHocPhanCT m on m.malopHP = g.malopHP left join "
         "udeMienThi r on r.mahp = g.malopHP left join udediem10101 t on t.mahs = g.malopHP order by g.ID"
      << "101MĐ772501 1010118A3301 101MĐ77;101MĐ772503;101MĐ772502 1010118A3302;10100012501";
  // The first student has got the third code; what is only under his old one stays. So does what the second
  // one had before he graduated and went on.
  QTest::newRow("reductions of who changed his major")
      << QStringList{"UPDATE_11.1.3_miengiam"}
      << QStringList{"update udeHoSoSV set luu = 1 where mahs = '1010118A3301'",
                     "insert into udeHoSoSV (mahs, Hoten) values ('1010218A3301', N'Lê An')",
                     "insert into udeMaCu (Ma, IDHoSo) select '1010118A3301', max(ID) from udeHoSoSV",
                     "insert into udemiengiam (mahs, HocKy, Doituong) values ('1010118A3301', 1, 'DO02'), "
                     "('1010118A3301', 2, 'DO02'), ('1010118A3302', 1, 'DO02'), ('1010218A3301', 1, 'DO02')",
                     "update udeHoSoSV set luu = 1, lydoluu = 'LD01' where mahs = '1010118A3302'",
                     "insert into udeHoSoSV (mahs, Hoten) values ('1010218A3302', N'Võ Bình')",
                     "insert into udeMaCu (Ma, IDHoSo) select '1010118A3302', max(ID) from udeHoSoSV",
                     "insert into udemiengiam (mahs, HocKy, Doituong) values ('1010218A3302', 1, 'DO02')"}
      << "select mahs + ' ' + convert(nvarchar(2), HocKy) from udemiengiam order by mahs, HocKy"
      << "1010118A3301 2;1010118A3302 1;1010218A3301 1;1010218A3302 1";
  // The second one does so with a class, and was in the group before.
  QTest::newRow("who studies again in a group")
      << QStringList{"UPDATE_11.1.3_hoclai"}
      << QStringList{"insert into udeLopHocPhanCT (malopHP, mahs) values ('10100011801', '1010118A3301'), "
                     "('10100011801', '1010118A3302')",
                     "insert into udeMienThi (mahs, mahp, Loai) values ('1010118A3301', '1010001', 3), "
                     "('1010118A3302', '1010001', 3)",
                     "insert into udeHocLai (mahs, mahp, Malop) values ('1010118A3302', '1010001', "
                     "'1010119A33')"}
      << "select mahs from udeLopHocPhanCT where hoclai = 1"
      << "1010118A3301";
  // The upgrade had marked him before.
  QTest::newRow("who failed in the group of his class")
      << QStringList{"UPDATE_11.1.3_hoclan1"}
      << QStringList{"insert into udeLopHocPhanCT (malopHP, mahs, hoclai) values ('10100011801', "
                     "'1010118A3301', 1), ('10100011801', '1010118A3302', null)",
                     "insert into udeMienThi (mahs, mahp, Loai) values ('1010118A3301', '1010001', 3)"}
      << "select count(*) from udeLopHocPhanCT where hoclai = 1"
      << "0";
  QTest::newRow("what was missed in the first study")
      << QStringList{"UPDATE_11.1.3_vanglan1"}
      << QStringList{"insert into udeMienThi (mahs, mahp, Loai, vangLT, vangTHK) values "
                     "('1010118A3301', '1010001', null, 5, 2), ('1010118A3301', '1010001', 3, 0, null), "
                     "('1010118A3302', '1010001', 3, 4, 0)"}
      << "select convert(nvarchar(2), vangLT) + ' ' + convert(nvarchar(2), vangTHK) from udeMienThi where "
         "Loai = 3 order by mahs"
      << "5 2;4 0";
  QTest::newRow("seats that counted no marks")
      << QStringList{"UPDATE_11.1.3_chothi"}
      << QStringList{"insert into udeKhoaThi (ten, mahp, TotNghiep, thiTuyen) values ('rooms', null, null, 0), "
                     "('units', null, 0, 0), ('entrance', null, null, 1), ('class', '1010001', null, null)",
                     "insert into udeKhoaThiCT (maKT, SoDiem) select ID, 0 from udeKhoaThi"}
      << "select e.ten from udeKhoaThiCT c join udeKhoaThi e on e.ID = c.maKT where c.SoDiem is null"
      << "rooms";
  // The second one has new marks.
  QTest::newRow("marks aside without a registration")
      << QStringList{"UPDATE_11.1.3_diemcat"}
      << QStringList{"insert into udediem10101 (mahs, mahp, maheso, lan, diem) values "
                     "('1010118A3301', 'LAN1', 'KD01 1010001', 1, 2), ('1010118A3301', 'LAN1', 'KD10 1010001', "
                     "100, 2), ('1010118A3302', 'LAN1', 'KD01 1010001', 1, 2), ('1010118A3302', '1010001', "
                     "'KD01', 1, 5)"}
      << "select mahs + mahp from udeMienThi where Loai = 3"
      << "1010118A33011010001";
  QTest::newRow("reviewed titles and discipline")
      << QStringList{"UPDATE_11.1.3_xetnhaptay"}
      << QStringList{"insert into udeKetQua (khenthuongxet, kyLuatxet, nhaptay) values ('A', 'B', 'ketqua'), "
                     "('', 'B', ''), ('A', null, null)"}
      << "select isnull(nhaptay, '-') from udeKetQua order by ID"
      << "ketqua khenthuongxet kyLuatxet; kyLuatxet;-";
  const QString clerks =
                    "insert into udeConfig (VarName, VarValue) values ('1010001pathanh', 'S:/anh'), "
                    "('1010002pathanh', 'D:/anh'), ('1010003pathanh', 'S:/anh')",
                folder = "select VarValue from udeConfig where VarName = 'pathanh'";
  QTest::newRow("the photo folder of most")
      << QStringList{"UPDATE_11.1.3_thumucanh"} << QStringList{clerks} << folder << "S:/anh";
  QTest::newRow("ADMIN's photo folder")
      << QStringList{"UPDATE_11.1.3_thumucanh"}
      << QStringList{clerks, "insert into udeHosoGV (mahs, account) values ('1010002', 'ADMIN')"} << folder
      << "D:/anh";
  QTest::newRow("a clerk's own name under papers")
      << QStringList{"UPDATE_11.1.3_nguoilap"}
      << QStringList{"insert into udeConfig (VarName, VarValue) values ('1010001/NguoiLap1', N'Lê Một')"}
      << "select VarName from udeConfig where VarValue = N'Lê Một'"
      << "NguoiLap11010001";
  // Of the first student the formula made them; the second one's final mark was brought along.
  QTest::newRow("results before the exam")
      << QStringList{"UPDATE_11.1.2_chuathi"}
      << QStringList{"insert into udediem10101 (mahs, mahp, maheso, lan, diem) values "
                     "('1010118A3301', '1010001', 'KD98', 98, 8), ('1010118A3301', '1010001', 'KD99', 99, 3.2), "
                     "('1010118A3301', '1010001', 'KD10', 100, 3.2), "
                     "('1010118A3301', 'LAN1', 'KD98 1010001', 98, 5), "
                     "('1010118A3301', 'LAN1', 'KD10 1010001', 100, 2), "
                     "('1010118A3302', '1010001', 'KD98', 98, 8), ('1010118A3302', '1010001', 'KD10', 100, 7)"}
      << "select right(mahs, 1) + ' ' + maheso from udediem10101 order by mahs, maheso"
      << "1 KD98;1 KD98 1010001;2 KD10;2 KD98";
  const QStringList testsAlone = {
      "update udeCongThuc set CongThuc = '[KD98]' where mact = 'KC01' and MaDiem in ('KD99', 'KD10')",
      "insert into udediem10101 (mahs, mahp, maheso, lan, diem) values "
      "('1010118A3301', '1010001', 'KD98', 98, 8), ('1010118A3302', '1010001', 'KD98', 98, 4), "
      "('1010118A3302', '1010001', 'KD10', 100, 7)"};
  const QString results =
      "select right(mahs, 1) + ' ' + maheso + ' ' + convert(nvarchar(5), diem) from udediem10101 "
      "where lan = 100 order by mahs";
  QTest::newRow("results of tests alone stay")
      << QStringList{"UPDATE_11.1.2_chuathi"} << testsAlone << results << "2 KD10 7";
  QTest::newRow("results of tests alone, where they went")
      << QStringList{"UPDATE_11.1.2_kiemtra"} << testsAlone << results << "1 KD10 8;2 KD10 7";
  QTest::newRow("indexes that this release added")
      << QStringList{"UPDATE_11.1.2_index5"}
      << QStringList{"drop index ix_Nguoidung on udeGiamSat", "drop index ix_masv on udeHoSoSV"}
      << "select name from sysindexes where name in ('ix_Nguoidung', 'ix_masv') order by name"
      << "ix_masv;ix_Nguoidung";
  QTest::newRow("an indexed text grows in its own type")
      << QStringList{"UPDATE_11.1.2"}
      << QStringList{"drop index idclu on udeMienThi", "drop index ix_mahp on udeMienThi",
                     "alter table udeMienThi alter column mahp varchar(7)",
                     "create clustered index idclu on udeMienThi (mahs, mahp, Loai)"}
      << "select data_type + convert(nvarchar(5), character_maximum_length) from information_schema.columns "
         "where table_name = 'udeMienThi' and column_name = 'mahp'"
      << "varchar14";
  QTest::newRow("groups made by hand have no term")
      << QStringList{"UPDATE_11.1.3_kynhom"}
      << QStringList{"insert into udeLopHocPhan (malopHP, idcode) values ('10100012501', '20252'), "
                     "('10100012502', '2025211')"}
      << "select isnull(idcode, 'none') from udeLopHocPhan order by malopHP"
      << "none;2025211";
  QTest::newRow("room for everybody's right on a field")
      << QStringList{"UPDATE_11.1.3_listacc"}
      << QStringList{"alter table udeSysFields alter column listacc nvarchar(500)"}
      << "select character_maximum_length from information_schema.columns where table_name = 'udeSysFields' "
         "and column_name = 'listacc'"
      << "-1";
  QTest::newRow("room for common exams of more classes")
      << QStringList{"UPDATE_11.1.3_thichung"}
      << QStringList{"alter table udeHocBong alter column Thichung nvarchar(200)"}
      << "select character_maximum_length from information_schema.columns where table_name = 'udeHocBong' "
         "and column_name = 'Thichung'"
      << "1000";
  const QString together = "'1010118A33,1010118B33,1010118C33'";
  QTest::newRow("a common exam with classes that have lost its list")
      << QStringList{"UPDATE_11.1.3_thichung"}
      << QStringList{"insert into udeLop (Malop) values ('1010118B33'), ('1010118C33')",
                     "insert into udeHocBong (Malop, mahp, lanhb, Thichung) values "
                     "('1010118A33', '1010001', 1, " +
                         together + "), ('1010118B33', '1010001', 2, '')"}
      << "select right(Malop, 3) + isnull(str(lanhb, 2), '') from udeHocBong where Thichung = " + together +
             " order by Malop"
      << "A33 1;B33 2;C33";
  QTest::newRow("a mark on the bound of a band")
      << QStringList{} << QStringList{"update udeTieuthuc set trongso = 3.2 where ma = 'HA03'"}
      << "select dbo.GetXepLoai(3.2)"
      << "HA03";
  QTest::newRow("2019: locks learn their plan")
      << QStringList{"UPDATE_2019_04.11.2019"}
      << QStringList{"drop index idclu on udeDiemLock",
                     "alter table udeDiemLock drop column idcode",
                     "drop table udeXulyOnline",
                     "delete from udeTieuthuc where ma like 'N7%'",
                     "insert into udeTKB (idcode, mahp, Malop) values ('2018111', '1010001', '1010118A33')",
                     "insert into udeDiemLock (Malop, mahp, MaDiem) values ('1010118A33', '1010001', "
                     "'HS1KDZZ0')"}
      << "select idcode + MaDiem + (select ten from udeTieuthuc where ma = 'N703') from udeDiemLock"
      << "2018111KDZZ0Đã xử lý xong";
  QTest::newRow("2018: conduct scores by criterion")
      << QStringList{list2018, "UPDATE_22.4.2019"}
      << QStringList{"insert into udediem10101 (mahs, mahp, maheso, lan, diem) values "
                     "('1010118A3301', 'RLHK', 'D1', 1, 20), ('1010118A3301', 'RLHK', 'D2', 1, 15), "
                     "('1010118A3301', 'RLHK', 'D11', 1, 3)"}
      << "select convert(nvarchar(10), a.diem) + ' ' + convert(nvarchar(10), b.diem) + ' ' + convert(nvarchar(10), c.diem) "
         "from udediem10101 a, udediem10101 b, udediem10101 c where a.maheso = 'D21' and b.mahp = 'RLLO' and c.mahp = 'RLSV'"
      << "15 35 35";
  QTest::newRow("2018: norms, accounts, shifts")
      << QStringList{list2018, "UPDATE_4.7.20181", "UPDATE_3.10.17gg"}
      << QStringList{"alter table udeChiTietHP drop column DinhMuc",
                     "insert into udeMucHP (manganh, mahedt, Nam, mahocky, Loai, sotien) values "
                     "('10101', '3', 2018, 1, '0', 4000000)",
                     "insert into udeChiTietHP (mahs, HocKy, Khoan) values ('1010118A3301', 1, '0')",
                     "insert into udeTKBCT (Tiet1, Tiet2) values (7, 10)",
                     "update udeConfig set VarValue = '1' where VarName = 'ma58'"}
      << "select convert(nvarchar(20), cast(DinhMuc as int)) + ' ' + s.account + ' ' + convert(nvarchar(1), "
         "l.Ca) + ' ' + s.Pass "
         "from udeChiTietHP, udeHoSoSV s, udeTKBCT l where s.mahs = '1010118A3301'"
      << "4000000 D18 2 740859";
  QTest::newRow("2016: exam dates become dates")
      << QStringList{list2018, chain, "UPDATE_5.10.16"}
      << QStringList{"alter table udeKhoaThi drop column ngaythi",
                     "alter table udeKhoaThi drop column Ngaythi1",
                     "alter table udeKhoaThi add Ngaythi nvarchar(50)",
                     "insert into udeKhoaThi (ten, mahp, Ngaythi) values ('a', '1010001', '25/03/2015'), "
                     "('b', '1010001', N'tuần sau'), ('c', '9999999', '25/03/2015')"}
      << "select ten + ' ' + isnull(convert(nvarchar(10), ngaythi, 103), Ngaythi1) from udeKhoaThi order by "
         "ten"
      << "a 25/03/2015;b tuần sau";
  QTest::newRow("2015: timetable tables under their former names")
      << QStringList{list2018, chain, "UPDATE_28.01.158", "UPDATE_24.12.155"}
      << QStringList{"drop table udePhongHoc",
                     "create table udePhong (ID int identity(1,1) not null, Phong nvarchar(20), SoGhe int)",
                     "insert into udePhong (Phong, SoGhe) values ('A1', 40)"}
      << "select maPhong + ' ' + convert(nvarchar(5), sochohoc) from udePhongHoc"
      << "A1 40";
  QTest::newRow("2015: levels of discipline beside a reprimand")
      << QStringList{list2018, chain, "UPDATE_16.09.15", "UPDATE_11.1.3_khientrach"}
      << QStringList{"delete from udeTieuthuc where ma like 'KL9%'",
                     "update udeTieuthuc set trongso = null where ma = 'KL01'",
                     "insert into udeTieuthuc (ma, ten, trongso) values ('KL02', N'Khiển trách', 1), "
                     "('KL03', N'KHIỂN TRÁCH toàn trường', null)"}
      << "select ma + ' ' + convert(nvarchar(5), trongso) from udeTieuthuc where ma like 'KL_%' order by ma"
      << "KL01 0.5;KL02 1;KL03 0.5;KL91 3;KL92 2";
  QTest::newRow("2015: first classifications move once")
      << QStringList{list2018, chain, "UPDATE_8.09.151"}
      << QStringList{"insert into udeKetQua (mahs, HocKy, xeploai) values ('1010118A3301', 1, 'HA03')"}
      << "select xeploai1 + '-' + xeploai from udeKetQua"
      << "HA03-";
  QTest::newRow("2013: classification bands")
      << QStringList{list2018, chain, "22.04.131", "04.03.14"}
      << QStringList{"delete from udeTieuthuc where ma like 'HA%'",
                     "insert into udeNganh_HocPhan (manganh, mahp) values ('10101', '1010001')",
                     "insert into udeMienThi (mahs, mahp, Loai) values ('1010118A3301', '1010001', 0), "
                     "('1010118A3301', '1010009', 0), ('1010118A3301', 'TN1', null)"}
      << "select dbo.GetXepLoai(7.9) + ' ' + mahp from udeMienThi order by mahp"
      << "HA03 1010001;HA03 TN1";
  QTest::newRow("2012: teachers' shares")
      << QStringList{list2018, chain, "04.07.4", "28.4.7", "20.4.1"}
      << QStringList{"drop table udeTKB_GV",
                     "insert into udeTKB (idcode, mahp, Malop, MaGV) values ('2018111', '1010001', "
                     "'1010118A33', '1010001')",
                     "insert into udediem10101 (mahs, mahp, maheso, lan, diem) values "
                     "('1010118A3301', '1010001', 'KD98', 4, 7), ('1010118A3301', '1010001', '', 100, 7)"}
      << "select convert(nvarchar(5), soSV) + ' ' + convert(nvarchar(5), sogio) + ' ' + Cotdiem + ' ' + "
         "(select convert(nvarchar(5), lan) from udediem10101) from udeTKB_GV"
      << "2 60 KD98,KD01,KD99,KD02,KD97,KD10 98";
}

void TestUpgrade::batch() {
  QFETCH(QStringList, markers);
  QFETCH(QStringList, old);
  QFETCH(QString, query);
  QFETCH(QString, answer);
  // Views that read a column keep it from being taken away.
  exec({"drop view View_lich_chitiet", "drop view v_KhoaThi"});
  exec(old);
  forget(db(), markers);
  const auto answerNow = [&] {
    QStringList rows;
    for (const sql::Row row : db().query(query)) rows += row.text(0);
    return rows.join(';');
  };

  const upgrade::Result first = upgradeNow();
  QCOMPARE(first.failures, QStringList());
  QCOMPARE(answerNow(), answer);

  const upgrade::Result second = upgradeNow();
  QVERIFY(second.done.isEmpty());
  QCOMPARE(answerNow(), answer);
}

void TestUpgrade::oldestDatabaseGetsTodaysShape() {
  const QStringList today = shape(db());
  for (const schema::Object& view : schema::views()) db().exec("drop view " + view.name);
  for (const char* table :
       {"udeVanBang", "udemauIn", "UdeChitietIn", "udeHocPhi", "udeKetQua", "udeTieuChi", "udeDiemLock",
        "udeLopHocPhan", "udeLopHocPhanCT", "udeThucTap", "UdeDoiTac", "TKB_TKB", "udeKhoaLich"})
    db().exec(QString("drop table ") + table);
  exec({"drop function GetXepLoai", "alter table udeHoSoSV drop column NguonTin",
        "alter table udeLop drop column KhoaTN", "alter table udediem10101 drop column viewWeb",
        // Typed exam dates, a longer text than today's, and a criterion of the school's own.
        "alter table udeKhoaThi drop column ngaythi", "alter table udeKhoaThi drop column Ngaythi1",
        "alter table udeKhoaThi add Ngaythi nvarchar(50)",
        "insert into udeKhoaThi (ten, mahp, Ngaythi) values ('a', '1010001', '05/03/2015')",
        "alter table udeHocBong drop column Thichung", "alter table udeHocBong add Thichung varchar(1900)",
        "create table udeTieuChi (ID int identity(1,1) not null, maloai nvarchar(6), MaTieuChi nvarchar(10), "
        "Tieuchi nvarchar(1000), diem float, stt int)",
        "insert into udeTieuChi (maloai, MaTieuChi) values ('R109', 'TC1')"});
  forget(db(), upgrade::markers());

  const upgrade::Result result = upgradeNow();
  QCOMPARE(result.failures, QStringList());
  QCOMPARE(result.done.size(), upgrade::markers().size());
  const QStringList upgraded = shape(db());
  for (const QString& column : today)
    QVERIFY2(upgraded.contains(column) || column.startsWith("udehocbong.thichung "), qPrintable(column));
  QVERIFY(upgraded.contains("udehocbong.thichung nvarchar(1900)"));
  QCOMPARE(db().value("select ngaythi from udeKhoaThi").date(), QDate(2015, 3, 5));
  QCOMPARE(db().value("select count(*) from udeTieuChi").integer(), 10);
}

void TestUpgrade::failureLeavesTheStepForNextTime() {
  forget(db(), {"UPDATE_27.9.2019", "UPDATE_5.10.2018", "UPDATE_19.5.18"});
  exec({"alter table udeHocBong drop column Thichung",
        "exec sp_rename 'udeHoSoSV.DanToc', 'DanTocCu', 'COLUMN'"});
  const upgrade::Result failed = upgradeNow();
  QCOMPARE(failed.done, QStringList{"UPDATE_19.5.18"});
  QCOMPARE(failed.failures.size(), 1);
  upgradeNow();
  QCOMPARE(db().value("select count(*) from udeGiamSat where NoiDung like N'%UPDATE_5.10.2018%'").integer(),
           1);

  db().exec("exec sp_rename 'udeHoSoSV.DanTocCu', 'DanToc', 'COLUMN'");
  QCOMPARE(upgradeNow().done, (QStringList{"UPDATE_5.10.2018", "UPDATE_27.9.2019"}));
}

void TestUpgrade::refusedConversionIsAskedAgain() {
  forget(db(), {"UPDATE_27.9.2019", "UPDATE_20.2.18", "28.4.7", "18.11"});
  db().exec("drop table udeVanBang");
  QCOMPARE(upgradeNow(false).done, QStringList{"18.11"});
  QVERIFY(db().tableExists("udeVanBang"));
  QCOMPARE(upgradeNow(true).done, (QStringList{"28.4.7", "UPDATE_20.2.18", "UPDATE_27.9.2019"}));
}

void TestUpgrade::resultsBeforeTheExamGoWhenTheUserAgrees() {
  const QStringList marker{"UPDATE_11.1.2_chuathi"};
  forget(db(), marker);
  exec(
      {"insert into udediem10101 (mahs, mahp, maheso, lan, diem) values "
       "('1010118A3301', '1010001', 'KD98', 98, 8), ('1010118A3301', '1010001', 'KD10', 100, 3.2)"});
  QCOMPARE(upgradeNow(false).done, QStringList());
  QCOMPARE(db().value("select count(*) from udediem10101").integer(), 2);
  QCOMPARE(upgradeNow(true).done, marker);
  QCOMPARE(db().value("select count(*) from udediem10101").integer(), 1);
}

void TestUpgrade::onlyTheAdministratorIsAsked() {
  const QStringList marker{"UPDATE_11.1.2_ketqua"};
  forget(db(), marker);
  db().exec(
      "insert into udediem10101 (mahs, mahp, maheso, lan, diem) values ('1010118A3301', 'KQHK', N'Kém', 1, "
      "2)");
  int asked = 0;
  const auto upgradeAs = [&](bool administrator) {
    const QScopedValueRollback user(gIsAdmin, administrator);
    return upgrade::run(db(),
                        [&] {
                          // Others can log in while he reads.
                          return ++asked > 0 && QLockFile(file_ + ".upgrade").tryLock(0);
                        })
        .done;
  };
  QCOMPARE(upgradeAs(false), QStringList());
  QCOMPARE(asked, 0);
  QCOMPARE(upgradeAs(true), marker);
  QCOMPARE(asked, 1);
}

void TestUpgrade::markTablesKeepTheirRows() {
  exec({"insert into udediem10101 (mahs, mahp, diem) values ('1010118A3301', '1010001', 8)",
        "alter table udediem10101 drop column ketqua", "insert into udeNganh (manganh) values ('10102')"});
  upgrade::TaoBangdiem(db());
  QCOMPARE(db().value("select diem from udediem10101 where ketqua is null").number(), 8.0);
  QVERIFY(db().tableExists("udediem10102"));
}

void TestUpgrade::oneLoginAtATime() {
  forget(db(), upgrade::markers());
  db().exec("insert into udeKetQua (mahs, HocKy, xeploai) values ('1010118A3301', 1, 'HA03')");
  std::atomic<int> steps = 0, failures = 0;
  std::vector<std::unique_ptr<QThread>> logins;
  for (int i = 0; i < 3; ++i)
    logins.emplace_back(QThread::create([&] {
      sql::Connection connection(gSqlLogin);
      const upgrade::Result result = upgrade::run(connection, [] { return true; });
      steps += int(result.done.size());
      failures += int(result.failures.size());
    }));
  for (const auto& login : logins) login->start();
  for (const auto& login : logins) login->wait();
  QCOMPARE(int(failures), 0);
  QCOMPARE(int(steps), int(upgrade::markers().size()));
  QCOMPARE(db().value("select xeploai1 from udeKetQua").text(), QString("HA03"));
}

void TestUpgrade::killedProgramsHoldNobodyUp() {
  const QStringList marker{"UPDATE_11.1.2_macu"};
  forget(db(), marker);
  QFile left(file_ + ".upgrade");
  QVERIFY(left.open(QFile::WriteOnly) &&
          left.setFileTime(QDateTime::currentDateTime().addSecs(-60), QFile::FileModificationTime));
  QCOMPARE(upgradeNow().done, marker);
}

QTEST_MAIN(TestUpgrade)
#include "tst_upgrade.moc"
