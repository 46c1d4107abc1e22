#pragma once
#include "reportlib/core/clsreport.h"
#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "tests/support/smallschool.h"

// A class whose marks can be reckoned by hand, for the tests of papers. Only for tests that link the report
// library.

/// The names at the head of papers, as the login hands them over.
inline void nameSchool(const QString& parent, const QString& school, const QString& address) {
  gReport().DonViCapTren(parent);
  gReport().DonVi(school);
  gReport().diaChi(address);
}

/// The small school under the old regulation, with a letterhead and these course units:
///
///     term  unit     credits  the first student's marks
///     1     Toán     3        8
///     1     Lý       2        4, after a retake 6
///     2     Hóa      2        exempt
///     3     Sử       1        3, studied again 7
///     4     Thể dục  1        6.5; conditional
///
/// which make an average of 7.17.
inline void useTranscriptSchool() {
  useSmallSchool();
  LoadOptions();
  gReport().DonViCapTren("Ủy ban nhân dân tỉnh");
  gReport().DonVi("Trường Cao đẳng Kỹ thuật");
  gReport().CuoiBC("Hà Nội, ngày 20 tháng 11 năm 2025");
  db().exec("update udeDonVi set Quydinhmoi = 0");
  db().execMany("insert into udeHocPhan (mahp, TenHP, heso, sogio, hpdieukien) values (?, ?, ?, 45, ?)",
                {{"9990001", "Toán", 3, false},
                 {"9990002", "Lý", 2, false},
                 {"9990003", "Hóa", 2, false},
                 {"9990004", "Sử", 1, false},
                 {"9990005", "Thể dục", 1, true}});
}

/// Two students of a level and mode ("31"). The first has the marks above, conduct 80, 80, 90, 90, and has
/// sat the graduation exam: exempt from "Giáo dục chính trị" (weight 0), 4 and then 6 in "Lý thuyết tổng hợp"
/// (1), 9 in "Thực hành nghề" (2), with the result 8. The second has no mark at all, and is exempt from
/// "Hóa" too, so that no unit is open. Gives the class's code.
inline QString addTranscriptClass(const QString& levelAndMode) {
  const QString code = "1010150A" + levelAndMode, first = code + "01";
  db().exec("insert into udeLop (malop, tenLop, Namhoc) values (?, ?, '2050-2052')",
            {code, "Lớp " + levelAndMode});
  db().execMany("insert into udeHocBong (malop, mahp, lanhb, stt) values (?, ?, ?, ?)",
                {{code, "9990001", 1, 1},
                 {code, "9990002", 1, 2},
                 {code, "9990003", 2, 1},
                 {code, "9990004", 3, 1},
                 {code, "9990005", 4, 1}});
  db().execMany("insert into udeHoSoSV (mahs, Hoten, ngaySinh) values (?, ?, ?)",
                {{first, "Lê Văn An", "01/02/2032"}, {code + "02", "Trần Thị Bình", "03/04/2032"}});
  db().execMany("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)", {{first, "9990003", 0},
                                                                               {code + "02", "9990003", 0},
                                                                               {first, "9990004", 3},
                                                                               {first, "TN1", sql::Value()}});
  QList<sql::Params> marks;
  const auto add = [&](const char* unit, const char* component, double mark, sql::Value lan = {}) {
    marks.append({first, unit, component, mark, lan});
  };
  for (const auto& [unit, attempt, final] :
       {std::tuple("9990001", 8.0, 8.0), {"9990002", 4, 6}, {"9990004", 7, 7}, {"9990005", 6.5, 6.5}}) {
    add(unit, "KD98", final, 98);
    add(unit, "KD01", attempt, 1);
    add(unit, "KD99", attempt, 99);
    add(unit, "KD10", final, 100);
  }
  add("9990002", "KD02", 6, 2);
  add("LAN1", "KD99_9990004", 3, 99);
  add("LAN1", "KD10_9990004", 3, 100);
  for (int term = 1; term <= 4; ++term) add("RLHK", "TC", term <= 2 ? 80 : 90, term);
  add("TN", "TN2", 4);
  add("TN", "T22", 6);
  add("TN", "TN3", 9);
  add("TN", "", 8, 100);
  db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)", marks);
  return code;
}

/// Makes the class's course one of four years with 80 units, some with long names, and seven graduation
/// subjects, and gives its first student a long name.
inline void overfillTranscriptClass(const QString& code) {
  QList<sql::Params> units, plan, subjects;
  for (int i = 6; i <= 80; ++i) {
    const QString unit = QString::number(9990000 + i);
    units.append(
        {unit, QString("Chuyên đề %1").arg(i) + QString(" thiết kế và vận hành").repeated(i % 7 ? 0 : 4)});
    plan.append({code, unit, 1 + i % 8, i});
  }
  for (int i = 4; i <= 7; ++i) subjects.append({QString::number(i), QString("Văn hóa %1").arg(i), i});
  db().execMany("insert into udeHocPhan (mahp, TenHP, heso) values (?, ?, 2)", units);
  db().execMany("insert into udeHocBong (malop, mahp, lanhb, stt) values (?, ?, ?, ?)", plan);
  db().execMany("insert into udeNganhDiem (manganh, MaDiem, tendiem, heso, stt) values ('10101', ?, ?, 1, ?)",
                subjects);
  db().exec("update udeHoSoSV set Hoten = ? where mahs = ?",
            {"Công Tằng Tôn Nữ Nguyễn Thị Hoàng Phương Thảo", code + "01"});
}
