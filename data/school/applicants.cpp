#include <QDateTime>

#include "data/school/sample.h"
#include "system/clock.h"

namespace school {

/// The next intake: one applicant group for each major, a tenth as many applicants as there are students.
void addApplicants(Sample& sample) {
  constexpr int kGroupSize = 90;
  const int intake = schoolYear() + 1;
  const int wanted = std::max(1, sample.studentsWanted / 10 / int(sample.majors.size()));

  Bulk groups(sample.db, "udeLop", "Malop, ketthuc, tenLop, khoa, Namhoc, NgayBD, NhomSoGB");
  Bulk records(sample.db, "udeHoSoSV",
               QString("mahs, sohs, stt, manganh, khoa, NopHS, ngaynopHS, hsxt_PDK, hsxt_GKS, hsxt_HOCBA, "
                       "hsxt_CMND, hsxt_ANH, Diem1, Diem2, Diem3, DiemTong, TrungTuyen, NhapHoc, NguonTin, "
                       "NguyenVong1, NGUOITAO, Ngaytao, ") +
                   kPersonalColumns);
  int fileNumber = 0;
  for (const Major& major : sample.majors) {
    const QString majorCode = "2" + major.code.mid(1);
    QString group;
    for (int i = 0; i < wanted; ++i) {
      if (i % kGroupSize == 0) {
        const QChar letter('A' + i / kGroupSize);
        group = majorCode + QString::number(intake % 100) + letter + QString::number(major.level) +
                QString::number(major.mode);
        groups.add({group, false, QString("TS %1 %2%3").arg(major.shortName).arg(intake).arg(letter),
                    "Tuyển sinh " + QString::number(intake), QString::number(intake),
                    QDate(schoolYear(), 11, 3), "N901"});
      }
      const int number = i % kGroupSize + 1;
      const QDateTime handedIn(QDate(schoolYear(), 11, 3).addDays(sample.number(60)),
                               QTime(8 + sample.number(9), 0));
      const bool complete = sample.chance(80);
      double marks[3];
      for (double& mark : marks) mark = std::clamp(std::round(sample.around(6.5, 1.2) * 2) / 2, 2.0, 10.0);
      const double total = marks[0] + marks[1] + marks[2];
      const bool admitted = complete && total >= 15;
      records.add(sql::Params{group + QString::number(number).rightJustified(2, '0'),
                              ++fileNumber,
                              number,
                              majorCode,
                              "Tuyển sinh " + QString::number(intake),
                              complete,
                              handedIn,
                              true,
                              complete,
                              complete,
                              true,
                              sample.chance(70),
                              marks[0],
                              marks[1],
                              marks[2],
                              total,
                              admitted,
                              admitted && sample.chance(50),
                              QString("NT0%1").arg(1 + sample.number(4)),
                              major.name,
                              "1140001",
                              handedIn} +
                  personalData(sample, sample.person(), intake - 18));
    }
  }
  groups.finish();
  records.finish();
}

/// Those of the last three weeks, which nobody has taken over yet.
void addApplications(Sample& sample, sql::Connection& site) {
  const sql::Recordset majors =
      sample.db.query("select MaNganhDT, tennganh from udeNganh where manganh like '2%' order by manganh");
  Bulk applications(
      site, "rozedor_Registration",
      "firstname, LastName, BirthDate, Sex, Phone, Address, GraduatedYear, MajorCode, Major, Method, "
      "Score_1, Score_2, Score_3, Score_Average, CreatedDate");
  for (int i = 0; i < 24; ++i) {
    const Person person = sample.person();
    const sql::Row major = majors.row(i % majors.rowCount());
    const double marks[] = {5 + sample.number(9) / 2.0, 5 + sample.number(9) / 2.0,
                            5 + sample.number(9) / 2.0};
    applications.add({person.name.section(' ', 0, -2), person.name.section(' ', -1),
                      QDate(schoolYear() - 17, 1, 1).addDays(sample.number(365)), int(person.male),
                      QString("090%1").arg(5550000 + sample.number(9999)),
                      QString("%1 Đường số %2, Thành phố Thủ Đức").arg(1 + sample.number(200)).arg(1 + i),
                      schoolYear() + 1, major.text(0), major.text(1), "Xét học bạ", marks[0], marks[1],
                      marks[2], marks[0] + marks[1] + marks[2], sys::now().addDays(-sample.number(21))});
  }
  applications.finish();
}

}  // namespace school
