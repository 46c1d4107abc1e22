#include "data/school/sample.h"
#include "rules/common/texts/names.h"

namespace school {
namespace {

const QStringList kStreets =
    QString(
        "Nguyễn Trãi,Lê Lợi,Trần Hưng Đạo,Hai Bà Trưng,Lý Thường Kiệt,Phan Đình Phùng,Nguyễn Huệ,Quang Trung")
        .split(',');
const QStringList kOccupations =
    QString("Nông dân,Công nhân,Buôn bán,Giáo viên,Viên chức,Tài xế,Nội trợ,Thợ may").split(',');

}  // namespace

const char kPersonalColumns[] =
    "Hoten, tenviet, GioiTinh, ngaySinh, NoiSinh, QueQuan, diaChi, DiaChiMa, Mobile, CMND, DanToc, TonGiao, "
    "QuocTich, Doituong, tenba, namsinhba, NNBa, tenme, namsinhMe, NNMe, TNPTTH, namTN";

sql::Params personalData(Sample& sample, const Person& person, int birthYear) {
  const Place& home = sample.oneOf(sample.places);
  const QString family = person.name.section(' ', 0, 0);
  Person father = sample.person(), mother = sample.person();
  while (!father.male) father = sample.person();
  while (mother.male) mother = sample.person();
  const QString address = QString("%1 %2, %3, %4, %5")
                              .arg(1 + sample.number(400))
                              .arg(sample.oneOf(kStreets), home.commune, home.district, home.province);
  return {person.name,
          NameSortKey(person.name),
          person.male,
          sample.date(birthYear, 1),
          home.provinceCode(),
          sample.chance(80) ? home.provinceCode() : sample.oneOf(sample.places).provinceCode(),
          address,
          home.districtCode,
          QString("09%1").arg(sample.number(100000000), 8, 10, QChar('0')),
          QString("0%1%2").arg(home.provinceCode()).arg(sample.number(1000000000), 9, 10, QChar('0')),
          sample.chance(92) ? "DT01" : QString("DT%1").arg(2 + sample.number(12), 2, 10, QChar('0')),
          sample.chance(75)   ? "TG01"
          : sample.chance(60) ? "TG02"
                              : "TG03",
          "QT01",
          sample.chance(90) ? "DO01" : QString("DO%1").arg(2 + sample.number(4), 2, 10, QChar('0')),
          family + ' ' + father.name.section(' ', 1),
          QString::number(birthYear - 24 - sample.number(14)),
          sample.oneOf(kOccupations),
          mother.name,
          QString::number(birthYear - 21 - sample.number(14)),
          sample.oneOf(kOccupations),
          sample.oneOf(sample.highSchools),
          QString::number(birthYear + 18)};
}

}  // namespace school
