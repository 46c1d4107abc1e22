#include <sqlite3.h>

#include "engines.h"
#include "sql/tsql.h"

using sql::Connection;
using sql::Params;

namespace {

constexpr const char* kSchool[] = {
    "create table [dbo].[lop] ([ID] [int] identity(1,1) not null, [malop] [nvarchar] (10) not null, "
    "tenlop nvarchar(50), siso int, ketthuc bit, ngay smalldatetime, constraint [PK_lop] primary key "
    "clustered ([malop] asc) with (pad_index = off) on [PRIMARY]) on [PRIMARY]",
    "create table sv (ID int identity(1,1) primary key nonclustered, mahs nvarchar(12), hoten nvarchar(50), "
    "gt nvarchar(1), ngaysinh datetime, diem float, trongso real, lan smallint, nhom char(6), ghichu ntext)",
    "create clustered index idclu on sv (mahs, lan)",
    "insert into lop values ('1010121301', N'Điện A', 30, 0, '3/5/24'), ('1010121302', N'Điện B ', 25, null, "
    "'20240306'), ('1020121301', N'Cơ khí', null, 1, null)",
    "insert into sv (mahs, hoten, gt, ngaysinh, diem, trongso, lan, nhom, ghichu) values "
    "('101012130101', N'Nguyễn Văn An', '1', '2003-4-9', 7.5, 0.1, 1, 'n1', N'ghi chú'), "
    "('101012130102', N'Trần Thị Ánh', '0', '04/10/03', 8, 0.2, 2, 'n1', null), "
    "('101012130201', N'Lê Ân', '1', '2003-12-31 23:30', null, 2, 1, null, null), "
    "('102012130101', N'đỗ văn An', '', null, 4.25, null, null, 'n2xxxx', null)",
};

/// Rows as "a|b; c|d".
QString written(const sql::Recordset& rows) {
  QStringList lines;
  for (const sql::Row row : rows) {
    QStringList cells;
    for (int i = 0; i < rows.columnCount(); ++i) cells << (row.isNull(i) ? "null" : row.text(i));
    lines << cells.join('|');
  }
  return lines.join("; ");
}

struct Case {
  const char* sql;
  const char* answer;
  Params params = {};
};

const Case kAnswers[] = {
    // Texts: letter case and trailing blanks don't count, accents do.
    {"select malop from lop where tenlop = N'ĐIỆN b'", "1010121302"},
    {"select malop from lop where tenlop = ?", "1010121302", {"điện B   "}},
    {"select count(*) from lop where tenlop = N'Dien B'", "0"},
    {"select hoten from sv where hoten like N'%văn%an' order by hoten", "đỗ văn An; Nguyễn Văn An"},
    {"select hoten from sv where hoten like N'[k-n]%' or hoten like N'tr_n %'",
     "Nguyễn Văn An; Trần Thị Ánh; Lê Ân"},
    {"select mahs from sv where mahs like ? and not mahs like ?", "101012130201", {"1010121302%", "%02"}},
    {"select malop from lop where 'x' + malop + 'y' like '%' + malop + '%' and malop like '102%'",
     "1020121301"},
    // Each step of a computation can be the column of one row.
    {"select (select one from (select left(one, 1) as one, two from (select tenlop as one, siso as two) a) b "
     "where two > 25) from lop order by ID",
     "Đ; null; null"},
    {"select replace('aBcb', 'b', 'x'), charindex('C', 'abc'), charindex(N'ê', N'tên', 3)", "axcx|3|0"},

    // "+" joins texts and adds numbers; Null makes the whole Null.
    {"select malop + tenlop, siso + 1, malop + null, siso + null from lop where siso = '30'",
     "1010121301Điện A|31|null|null"},
    {"select gt + 1 from sv where lan = '2'", "1"},
    {"select mahs + convert(nvarchar, lan) from sv where lan = 2", "1010121301022"},
    {"select hoten from sv where mahs + ? = ?", "Lê Ân", {"x", "101012130201X"}},

    // What is compared decides how: an empty text is 0 beside a number.
    {"select malop from lop where ketthuc = ''", "1010121301"},
    {"select mahs from sv where lan='2' and gt =0", "101012130102"},
    {"select mahs from sv where lan = ? and diem > ?", "101012130102", {"2", "7.9"}},
    {"select count(*) from sv where trongso = 0.1 or trongso = ?", "2", {0.2}},
    {"select count(*) from sv where trongso = cast(0.1 as float)", "0"},
    {"select count(*) from lop where siso in ('30', 25) and malop in ('1010121301', '1010121302')", "2"},

    // Dates in every form
    {"select mahs from sv where ngaysinh = '4/9/2003'", "101012130101"},
    {"select mahs from sv where ngaysinh >= '04/10/03' and ngaysinh < '20040101' order by ngaysinh desc",
     "101012130201; 101012130102"},
    {"select mahs from sv where ngaysinh between ? and ?",
     "101012130102",
     {QDate(2003, 4, 10), "4/11/2003 8:00"}},
    {"select convert(char(10), ngaysinh, 103), convert(nvarchar, ngaysinh, 108), "
     "convert(nvarchar(10), ngaysinh, 102) from sv where mahs = '101012130201'",
     "31/12/2003|23:30:00|2003.12.31"},
    {"select convert(datetime, '25/12/2003', 103), convert(datetime, '2003-5-1', 102)",
     "2003-12-25|2003-05-01"},
    {"select year(ngaysinh), month(ngaysinh), day(ngaysinh), datediff(day, ngaysinh, '1/1/2004'), "
     "datediff(year, ngaysinh, '1/1/2004') from sv where mahs = '101012130201'",
     "2003|12|31|1|1"},
    {"select dateadd(month, 1, '1/31/2024'), dateadd(hour, -1, '2024-03-01')",
     "2024-02-29|2024-02-29 23:00:00"},
    {"select max(ngaysinh) from sv", "2003-12-31 23:30:00"},
    {"select count(*) from lop where ngay < getdate()", "2"},

    // Numbers
    {"select 7/2, -7/2, 7/2.0, siso/4, siso/4.0 from lop where siso = 25", "3|-3|3.5|6|6.25"},
    {"select round(2.345, 2), round(2.5, 0), abs(-3), 7 % 4, 6 & 3", "2.35|3|3|3|2"},
    {"select avg(siso), sum(siso), count(siso), count(*) from lop", "27|55|2|3"},
    {"select cast('' as int), cast(3.9 as int), convert(nvarchar, diem), cast(8 as nvarchar(5)) from sv "
     "where lan = 2",
     "0|3|8|8"},

    // Functions on texts
    {"select left('abc', 0), left('abc', 9), right('abc', 2), substring('abc', 2, 5), len('ab  '), "
     "upper(N'đỗ'), lower(N'ĐỖ'), ltrim(rtrim('  a '))",
     "|abc|bc|bc|2|ĐỖ|đỗ|a"},
    {"select isnull(lan, 0), coalesce(null, nhom, 'x'), case when diem >= 5 then N'đạt' else N'hỏng' end "
     "from sv where mahs = '102012130101'",
     "0|n2xxxx|hỏng"},
    {"select nhom + '.' from sv where nhom = 'n1' and lan = 1", "n1    ."},

    // How much, in what order, under which name
    {"select top 1 tenlop from lop order by tenlop collate Vietnamese_CI_AS desc", "Điện B "},
    {"select top 1 hoten from sv order by hoten collate Latin1_General_BIN desc", "đỗ văn An"},
    {"select top 1 malop from lop order by malop desc", "1020121301"},
    {"select top(2) mahs from sv order by diem desc", "101012130102; 101012130101"},
    {"select DISTINCT TOP 100 PERCENT left(malop, 3) as Nam from dbo.lop order by Nam", "101; 102"},
    {"select NAM=left(malop, 5), count(*) sl from lop group by left(malop, 5) having (count(*) > 1)",
     "10101|2"},
    {"select malop from lop where (siso=25Or siso=30)And Not malop like '%2' order by right(malop, 2)",
     "1010121301"},
    {"select lop.*, sv.malop from lop, (select left(mahs, 10) as malop from sv where lan = 2) sv where "
     "sv.malop = lop.malop",
     "1|1010121301|Điện A|30|0|2024-03-05|1010121301"},

    // Several tables
    {"select LOP.malop, COUNT(sv.id) AS sl FROM dbo.lop INNER JOIN sv ON LEFT(sv.MaHS, 10) = lop.Malop "
     "GROUP BY lop.malop ORDER BY lop.malop",
     "1010121301|2; 1010121302|1; 1020121301|1"},
    {"select l.malop, s.lan from lop l left outer join sv s on left(s.mahs, 10) = l.malop and s.lan = 2 "
     "order "
     "by 1",
     "1010121301|2; 1010121302|null; 1020121301|null"},
    {"select s.mahs from lop l right join sv s on l.malop = left(s.mahs, 10) and l.siso > 25 where l.ID is "
     "null order by s.mahs",
     "101012130201; 102012130101"},
    {"select malop from lop where malop in (select left(mahs, 10) from sv where diem > 5)", "1010121301"},
    {"select malop from lop l where not exists (select * from sv where left(mahs, 10) = l.malop and lan = 1)",
     "1020121301"},
    {"select malop from lop where siso is null union select mahs from sv where lan = 2 order by malop desc",
     "1020121301; 101012130102"},
    {"select mahs, row_number() over (partition by left(mahs, 3) order by diem desc) so from sv where diem "
     "is "
     "not null order by mahs",
     "101012130101|2; 101012130102|1; 102012130101|1"},
    {"with dat(malop, cao) as (select left(mahs, 10), max(diem) from sv group by left(mahs, 10)) "
     "select lop.tenlop, cao from lop inner join dat on dat.malop = lop.malop where cao > 5",
     "Điện A|8"},
    {"select (select mahs from sv where lan = 2 and left(mahs, 10) = malop) from lop group by malop order by "
     "malop",
     "101012130102; null; null"},
    {"select (select gt + '' from sv where lan = 1 for xml path(''), type).value('.', 'nvarchar(max)')",
     "11"},
    {"select count(*) from sysobjects where xtype = 'U' and left(name, 2) = 'SV'", "1"},
    {"select column_name, data_type, character_maximum_length from information_schema.columns where "
     "table_name = 'lop' and ordinal_position < 4 order by ordinal_position",
     "ID|int|null; malop|nvarchar|10; tenlop|nvarchar|50"},
};

/// Statements one after the other, and what is found after them.
struct Change {
  QStringList statements;
  const char* query;
  const char* answer;
};

const Change kChanges[] = {
    {{"update lop set siso = (select count(*) from sv where left(mahs, 10) = lop.malop), tenlop = tenlop + "
      "'.' "
      "where ketthuc is null or ketthuc = 0",
      "update lop set ngay = '', ketthuc = 'true' where malop = '1020121301'"},
     "select tenlop, siso, ketthuc, ngay from lop order by malop",
     "Điện A.|2|0|2024-03-05; Điện B .|1|null|2024-03-06; Cơ khí|null|1|1900-01-01"},
    {{"update s set diem = s.diem + l.siso from sv s inner join lop l on left(s.mahs, 10) = l.malop where "
      "l.siso = 30",
      "delete top(1) from lop where siso > 0",
      "delete s from sv s left join lop l on left(s.mahs, 10) = l.malop where l.malop is null"},
     "select count(*), sum(diem), (select count(*) from lop) from sv",
     "2|4.25|2"},
    {{"insert into lop (malop, siso) select top 1 left(mahs, 9) + 'x', diem from sv order by mahs",
      "insert into lop values ('moi', default, '7', '1', '12/31/2024 23:59:40')"},
     "select ID, malop, tenlop, siso, ketthuc, ngay from lop where ID > 3",
     "4|101012130x|null|7|null|null; 5|moi|null|7|1|2025-01-01"},
    {{"set identity_insert [dbo].[lop] on", "insert [dbo].[lop] ([ID], [malop]) values (50, 'so')",
      "set identity_insert [dbo].[lop] off", "insert into lop (malop) values ('sau')"},
     "select ID, malop from lop where ID > 3",
     "50|so; 51|sau"},
    {{"select malop, siso, ngay into lop2 from lop where siso > 0", "update lop2 set ngay = '3/7/24'"},
     "select * from lop2 order by malop",
     "1010121301|30|2024-03-07; 1010121302|25|2024-03-07"},

    // Tables
    {{"create table phong (ID int identity(1,1) constraint PK_phong primary key, ma nvarchar(5) not null "
      "constraint DF_ma default ('p'), lucnao datetime default getdate(), cho int not null)",
      "insert into phong (cho) values (1)",
      "alter table phong add tang int null, [Sua] [bit] null, ghichu nvarchar(max)",
      "alter table phong add loai int not null constraint DF_loai default (3)",
      "alter table phong drop constraint DF_ma", "alter table phong alter column ma nvarchar(20) null",
      "exec sp_rename 'phong.tang', 'lau', 'COLUMN'", "insert into phong (lau, cho, Sua) values (2, 1, 1)",
      "alter table phong drop column cho, Sua"},
     "select ID, ma, lau, ghichu, loai from phong where lucnao <= getdate()",
     "1|p|null|null|3; 2|null|2|null|3"},
    {{"create table khoa (ma nvarchar(5) not null constraint PK_khoa primary key, so nvarchar(3), ngay int)",
      "create index so on khoa (so)", "alter table khoa alter column ma nvarchar(9) not null",
      "alter table khoa alter column so nvarchar(9) null", "insert into khoa values ('123456789', '9', 1)"},
     "select c.name from sysindexkeys k inner join sysobjects o on o.id = k.id inner join syscolumns c on "
     "c.id = k.id and c.colid = k.colid where o.name = 'khoa' order by c.name",
     "ma; so"},
    {{"create nonclustered index [idclu] on [dbo].[lop] ([siso] asc, [malop] desc) with (online = off)",
      "drop index [idclu] on [dbo].[lop] with ( ONLINE = OFF )",
      "alter table lop drop constraint PK_lop with (online = on)",
      "insert into lop (malop) values ('1010121301')"},
     "select count(*) from lop where malop = '1010121301'",
     "2"},
    {{"if exists (select * from lop where malop = 'x') delete from sv else update sv set lan = 9",
      "if not exists (select * from sysobjects where name = 'lop2') create table lop2 (a int)",
      "if object_id('lop2') is not null insert into lop2 values (7)",
      "if exists (select * from sysobjects where name = 'khongco') begin drop function khongco; delete from "
      "khongco end"},
     "select (select a from lop2), min(lan) from sv",
     "7|9"},

    // Views and functions
    {{"create view v_sv as select left(mahs, 10) as malop, hoten, ngaysinh, diem * 2 as doi from sv",
      "create view v_lop as select malop, max(ngaysinh) as tre, count(*) as sl from v_sv group by malop",
      "alter view v_sv as select left(mahs, 10) as malop, ngaysinh from sv where lan = 1"},
     "select * from v_lop where malop = '1010121302' and tre > '2003-12-1'",
     "1010121302|2003-12-31 23:30:00|1"},
    {{"create function TenSV(@malop nvarchar(10), @lan int) returns nvarchar(30) as\nbegin\n"
      "  return (select hoten + '; ' from sv where left(mahs, 10) = @malop and lan <= @lan order by mahs "
      "desc\n"
      "          for xml path(''), type).value('.', 'nvarchar(100)')\nend"},
     "select malop, dbo.TenSV(malop, 2.9) from lop where 1 = (select count(*) from sysobjects where xtype = "
     "'FN' and name = 'tensv') order by malop",
     "1010121301|Trần Thị Ánh; Nguyễn Văn An; ; 1010121302|Lê Ân; ; 1020121301|null"},
    {{"create procedure DatLan @lan int as update sv set lan = @lan", "exec DatLan 5"},
     "select sum(lan) from sv",
     "20"},
};

struct Refused {
  QString sql;
  sql::Error::Kind kind;
  const char* words;  ///< in the message of the embedded file
  Params params = {};
};

constexpr auto kFailed = sql::Error::Kind::Failed;
const Refused kRefused[] = {
    {"update lop set tenlop = replicate('a', 51)", kFailed, "tenlop"},
    {"insert into lop (malop) values ('1010121301')", sql::Error::Kind::Duplicate, ""},
    {"insert into lop (malop) values ('1010121301 ')", sql::Error::Kind::Duplicate, ""},
    {"insert into lop (ID, malop) values (9, 'a')", kFailed, "IDENTITY_INSERT"},
    {"insert into lop (tenlop) values ('a')", kFailed, "malop"},
    {"select * from sv where lan = 'x'", kFailed, "\"x\""},
    {"select * from sv where ngaysinh > '31/12/2003'", kFailed, "31/12/2003"},
    {"select siso / 0 from lop", kFailed, "0"},
    {"select hoten, count(*) from sv", kFailed, "hoten"},
    {"select malop from lop, (select malop from lop) l2", kFailed, "malop"},
    {"select *\nfrom lop\nwhere tenlp = 'a'", kFailed, "dòng 3"},
    {"select * from lopp", kFailed, "lopp"},
    {"select ngaysinH from sv", kFailed, "ngaysinH"},  // "nh" is a letter of its own on a Vietnamese server
    {"select mahs from sv order by ngaysinH", kFailed, "ngaysinH"},
    {"select s.mahs from sv s inner join lop l on l.ngay = s.ngaysinH", kFailed, "ngaysinH"},
    {"insert into sv (ngaysinH) values (null)", kFailed, "ngaysinH"},
    {"update sv set ngaysinH = null", kFailed, "ngaysinH"},
    {"alter table lop alter column malop nvarchar(99)", kFailed, "malop"},
    {"alter table sv alter column mahs nvarchar(max)", kFailed, "mahs"},
    {"alter table sv alter column lan smallint not null", kFailed, "lan"},
    {"update lop set ngay = '1752-12-31'", kFailed, "1752"},
    {"alter table lop add siso int, moi int", kFailed, "siso"},
    {"select (select mahs from sv where lan = 1)", kFailed, "nhiều hơn một"},
    {"select distinct tenlop from lop order by malop", kFailed, "DISTINCT"},
    {"select max(ketthuc) from lop", kFailed, "bit"},
    {"select siso * 100000000 from lop", kFailed, "quá lớn"},
    {"select sum(siso * 50000000) from lop", kFailed, "quá lớn"},
    {"select * from sv where mahs = 5", kFailed, "quá lớn"},
    {"select * from sv where mahs = ?", kFailed, "mahs", {5}},
    {"select * from sv where lan = ?", kFailed, "quá lớn", {"101012130101"}},
    {"select * from sv where lan in (" + QString("?, ").repeated(2100) + "?)", kFailed, "2098",
     Params(2101, 1)},
    {"select top ? * from sv", kFailed, "TOP", {1}},
    {"select malop as key from lop", kFailed, "[key]"},
    {"select * from lop plan", kFailed, "[plan]"},
    {"select * from lop where malop in (select mahs from sv order by mahs)", kFailed, "ORDER BY"},
    {"create view v_sv as select mahs from sv order by mahs", kFailed, "ORDER BY"},
    {"select * from (select malop from lop)", kFailed, "phải có tên"},
    {"select * from (select count(*) from lop) t", kFailed, "tên riêng"},
    {"select * from (select lop.ID, sv.ID from lop, sv) t", kFailed, "tên riêng"},
    {"select sum((select 1 from sv where lan = 2)) from lop", kFailed, "hàm tổng hợp"},
    {"select (select count(*) from sv where lan = siso) from lop group by malop", kFailed, "siso"},
    {"update lop set siso = 1, SiSo = 2", kFailed, "hai lần"},
    {"insert into lop (malop, malop) values ('a', 'b')", kFailed, "hai lần"},
    {"select * from sv where ghichu = ''", kFailed, "ntext"},
    {"select * from sv order by ghichu", kFailed, "ntext"},
    {"select count(*) from sv group by ghichu", kFailed, "ntext"},
    {"select ghichu + 'x' from sv", kFailed, "ntext"},
};

}  // namespace

/// The same statements give the same answers on every engine.
class TestTsql : public QObject {
  Q_OBJECT

  std::map<QString, std::pair<std::unique_ptr<engines::Database>, std::unique_ptr<Connection>>> schools_;

  /// A school as `kSchool` makes it; what the test changes is put right by the next one.
  Connection& newSchool(const QString& server) {
    auto& [database, connection] = schools_[server];
    connection.reset();
    database = std::make_unique<engines::Database>(server);
    connection = database->connect();
    if (!server.isEmpty())
      for (const char* left : {"view v_lop", "view v_sv", "table sv", "table lop", "table lop2",
                               "table phong", "function TenSV", "procedure DatLan"})
        connection->exec(
            QString("if object_id('%1') is not null drop %2").arg(QString(left).section(' ', 1), left));
    for (const char* statement : kSchool) connection->exec(statement);
    return *connection;
  }

  static void addCases(size_t count, const std::function<QString(size_t)>& name) {
    QTest::addColumn<QString>("server");
    QTest::addColumn<int>("number");
    for (const QString& server : engines::all())
      for (size_t i = 0; i < count; ++i)
        QTest::newRow(qPrintable((server.isEmpty() ? "embedded: " : "server: ") + name(i)))
            << server << int(i);
  }

 private slots:
  void answers_data() {
    addCases(std::size(kAnswers), [](size_t i) { return QString(kAnswers[i].sql); });
  }
  void answers() {
    QFETCH(QString, server);
    QFETCH(int, number);
    Connection& school = number == 0 ? newSchool(server) : *schools_[server].second;
    try {
      QCOMPARE(written(school.query(kAnswers[number].sql, kAnswers[number].params)), kAnswers[number].answer);
    } catch (const sql::Error& error) {
      QFAIL(error.what());
    }
  }

  void changes_data() {
    addCases(std::size(kChanges), [](size_t i) { return kChanges[i].statements.front(); });
  }
  void changes() {
    QFETCH(QString, server);
    QFETCH(int, number);
    Connection& school = newSchool(server);
    try {
      for (const QString& statement : kChanges[number].statements) school.exec(statement);
      QCOMPARE(written(school.query(kChanges[number].query)), kChanges[number].answer);
    } catch (const sql::Error& error) {
      QFAIL(error.what());
    }
  }

  void refused_data() {
    addCases(std::size(kRefused), [](size_t i) { return kRefused[i].sql.left(100); });
  }
  void refused() {
    QFETCH(QString, server);
    QFETCH(int, number);
    const Refused& expected = kRefused[number];
    Connection& school = number == 0 ? newSchool(server) : *schools_[server].second;
    try {
      school.query(expected.sql, expected.params);
      QFAIL("must be refused");
    } catch (const sql::Error& error) {
      QCOMPARE(error.kind(), expected.kind);
      if (server.isEmpty()) QVERIFY2(error.message().contains(expected.words), error.what());
    }
  }

  /// What the embedded file can't do is an error that shows the spot.
  void untranslatable() {
    Connection& school = newSchool({});
    for (const char* statement : {"select malop\nfrom lop\npivot (x)", "merge into lop using sv on 1 = 1",
                                  "select * from other.dbo.lop", "select soundex(tenlop) from lop"}) {
      try {
        school.query(statement);
        QFAIL(statement);
      } catch (const sql::Error& error) {
        QCOMPARE(error.kind(), sql::Error::Kind::Untranslatable);
        QVERIFY2(error.message().contains("dòng"), error.what());
      }
    }
  }

  /// Whoever opens such a search gets an answer, and the program goes on.
  void whatNestsWithoutEndIsRefused() {
    Connection& school = newSchool({});
    const auto many = [](const char* text) { return QString(text).repeated(100'000); };
    for (const QString& value : {many("(") + '1' + many(")"), many("- ") + '1', many("1 + ") + '1',
                                 many("1 * ") + '1', many("abs(") + '1' + many(")")})
      EXPECT_ERROR(school.query("select " + value), Failed);
    for (const QString& rest : {"lop where " + many("not ") + "1 = 1", many("(") + "lop" + many(")")})
      EXPECT_ERROR(school.query("select malop from " + rest), Failed);
    QCOMPARE(
        school.value("select " + QString("(").repeated(150) + '1' + QString(")").repeated(150)).integer(), 1);
  }

  /// A server would store "Ði?n" without a word.
  void accentsNeedN() { EXPECT_ERROR(newSchool({}).exec("update lop set tenlop = 'Điện'"), Failed); }

  void backup() {
    Connection& school = newSchool({});
    const QString copy = schools_[{}].first->path() + ".bak";
    school.exec("backup database [school] to disk = ? with init", {copy});
    QCOMPARE(Connection::memoryCopyOf(copy)->value("select count(*) from sv").integer(), 4);
  }

  /// Order of the Vietnamese alphabet, on which indexes in files rely.
  void order() {
    QString query;
    const QStringList letters = QString("9 a à ả ã á ạ ă ằ ặ â ấ ậ b d đ E ê ệ o ô ộ ơ ợ u ư z").split(' ');
    for (qsizetype i = letters.size(); i > 0; --i)
      query += QString("select N'%1' as chu %2 ").arg(letters[i - 1], i > 1 ? "union all" : "order by chu");
    QCOMPARE(written(newSchool({}).query(query)), letters.join("; "));
  }

  /// A file that was written under another order has its indexes in that.
  void indexesFollowTheOrder() {
    const engines::Database old{QString()};
    const QStringList provinces{"Hà Nội", "Hậu Giang", "Hưng Yên"};
    const auto make = old.connect();
    make->exec("create table tinh (ten nvarchar(50) primary key)");
    for (const QString& province : provinces) make->exec("insert into tinh values (?)", {province});
    sqlite3* file = nullptr;
    QCOMPARE(sqlite3_open(old.path().toUtf8(), &file), SQLITE_OK);
    sqlite3_create_collation(file, "vietnamese", SQLITE_UTF8, nullptr,
                             [](void*, int sizeA, const void* a, int sizeB, const void* b) {
                               return QByteArrayView(static_cast<const char*>(a), sizeA)
                                   .compare(QByteArrayView(static_cast<const char*>(b), sizeB));
                             });
    QCOMPARE(sqlite3_exec(file, "reindex; pragma user_version = 0", nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(file);
    const auto now = old.connect();
    for (const QString& province : provinces)
      QCOMPARE(now->value("select ten from tinh where ten = ?", {province}).text(), province);
    QCOMPARE(written(now->query("select ten from tinh order by ten")), provinces.join("; "));
  }

  void indexesAreUsed() {
    newSchool({});
    sqlite3* file = nullptr;
    QCOMPARE(sqlite3_open(schools_[{}].first->path().toUtf8(), &file), SQLITE_OK);
    const auto close = qScopeGuard([&] { sqlite3_close(file); });
    sql::prepareEmbedded(file);
    for (const char* query :
         {"select * from sv where mahs = ?", "select * from sv where left(mahs, 10) = ? and diem > 5",
          "select * from sv where mahs like '1010%'", "select * from sv where mahs like ?",
          "select sv.* from lop, sv where left(sv.mahs, 10) = lop.malop and lop.malop = 'x'"}) {
      const QByteArray plan = "explain query plan " + sql::translate(query, file).statements.front().text;
      QStringList steps;
      sqlite3_exec(
          file, plan,
          [](void* steps, int, char** values, char**) {
            *static_cast<QStringList*>(steps) << values[3];
            return 0;
          },
          &steps, nullptr);
      QVERIFY2(!steps.isEmpty() && steps.filter("SCAN").isEmpty(), qPrintable(query + steps.join("; ")));
    }
  }
};

QTEST_GUILESS_MAIN(TestTsql)
#include "tst_tsql.moc"
