#include <QDateTime>
#include <span>

#include "data/school/sample.h"
#include "system/clock.h"

namespace school {
namespace {

constexpr const char* kCreators[] = {"1110001", "0000000", "1140001", "1010001"};

/// Its files came in during the two months before `lastDay`. Tells how many there are.
int addIntake(Sample& sample, int intake, std::span<const Major> majors, QDate lastDay) {
  constexpr int kGroupSize = 90, kDays = 60;
  const int wanted = std::max(1, sample.studentsWanted / 10 / int(sample.majors.size()));

  Bulk groups(sample.db, "udeLop", "Malop, ketthuc, tenLop, khoa, Namhoc, NgayBD, NhomSoGB");
  Bulk records(sample.db, "udeHoSoSV",
               QString("mahs, sohs, stt, manganh, khoa, NopHS, ngaynopHS, hsxt_PDK, hsxt_GKS, hsxt_HOCBA, "
                       "hsxt_CMND, hsxt_ANH, Diem1, Diem2, Diem3, DiemTong, TrungTuyen, NhapHoc, NguonTin, "
                       "NguyenVong1, NGUOITAO, Ngaytao, ") +
                   kPersonalColumns);
  int fileNumber = 0;
  for (const Major& major : majors) {
    const QString majorCode = "2" + major.code.mid(1);
    QString group;
    for (int i = 0; i < wanted; ++i) {
      if (i % kGroupSize == 0) {
        const QChar letter('A' + i / kGroupSize);
        group = majorCode + QString::number(intake % 100) + letter + major.levelAndMode();
        groups.add({group, false, QString("TS %1 %2%3").arg(major.shortName).arg(intake).arg(letter),
                    "Tuyển sinh " + QString::number(intake), QString::number(intake), lastDay.addDays(-kDays),
                    intake > schoolYear() ? "N901" : "N902"});
      }
      const int number = i % kGroupSize + 1;
      const QDateTime handedIn(lastDay.addDays(-1 - sample.number(kDays)), QTime(8 + sample.number(9), 0));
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
                              kCreators[i % std::size(kCreators)],
                              handedIn} +
                  personalData(sample, sample.person(), intake - 18));
    }
  }
  groups.finish();
  records.finish();
  return fileNumber;
}

/// Three schools got a package each; the last one has files left.
void addPackages(Sample& sample, int intake, int files, QDate lastDay) {
  constexpr int kPackages = 3;
  const int size = (files / kPackages / 10 + 1) * 10;
  Bulk packages(sample.db, "udeGoiHS", "Nam, Tuso, Denso, Thongtin, truong, NgayBD, NgayKt");
  for (int i = 0; i < kPackages; ++i)
    packages.add({intake, i * size + 1, (i + 1) * size, QString("Tư vấn đợt %1").arg(i + 1),
                  sample.oneOf(sample.highSchools), lastDay.addDays(-90 + 30 * i),
                  lastDay.addDays(-61 + 30 * i)});
  packages.finish();
}

/// Most who handed their files in have paid for applying, and those who enrolled their first tuition.
void addPayments(Sample& sample) {
  const QString head = "mahs, soCT, ngayct, HocKy, Thu, HinhThuc, NhanVien";
  const QString values = "mahs, 'TS/' + cast(ID as nvarchar(10)), ngaynopHS, 1, 1, 'H101', '1130001'";
  const QString payers = " from udeHoSoSV where mahs like '2%' and NopHS = 1 and stt > 2";
  const QString line = "insert into udeChiTietHP (" + head + ", Khoan, sotien) select " + values;
  sample.db.exec("insert into udeHocPhi (" + head + ") select " + values + payers);
  sample.db.exec(line + ", 'T901', 30000" + payers);
  sample.db.exec(line + ", '0', 3000000" + payers + " and NhapHoc = 1");
  sample.db.exec(
      "update udeChiTietHP set IDPhieu = (select max(p.ID) from udeHocPhi p where p.mahs = "
      "udeChiTietHP.mahs) "
      "where mahs like '2%'");
}

}  // namespace

/// The next intake: one applicant group for each major, a tenth as many applicants as there are students. Of
/// the intake before, those are left who were never placed in a class; in the first major nobody.
void addApplicants(Sample& sample) {
  for (const int yearsAgo : {0, 1}) {
    const int intake = schoolYear() + 1 - yearsAgo;
    const QDate lastDay = sys::today().addYears(-yearsAgo);
    addPackages(sample, intake,
                addIntake(sample, intake, std::span(sample.majors).subspan(yearsAgo), lastDay), lastDay);
  }
  addPayments(sample);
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
