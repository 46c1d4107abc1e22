#include "rules/graduation/blanktexts.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/standing/classification.h"
#include "rules/graduation/blankfields.h"

namespace graduation {

namespace {

QString day(QDate date) { return date.toString("dd"); }
/// Only January and February take a zero, so that nobody makes October of them.
QString month(QDate date) {
  return !date.isValid() ? QString() : date.toString(date.month() < 3 ? "MM" : "M");
}
QString year(QDate date) { return date.toString("yyyy"); }

QString englishName(const QString& category) {
  const Category* item = findCategory(category);
  return item ? item->nameE : QString();
}

/// What is the same on every page.
struct School {
  QString name = schoolName(), nameE = JoinLines(GetConfig("tengoitruongE"));
  QString dateFormat = GetConfig("NgayAnh", "dd mmmm yyyy");
  // Until the school names its place, the line holds only the date.
  QString place = gCuoiBC.contains(',') ? gCuoiBC.section(',', 0, 0) : QString();

  QString placeE() const {
    const QString plain = StripAccents(place).remove(' '), upper = plain.toUpper();
    if (upper == "TPHCM" || upper == "TP.HCM" || upper.endsWith("HOCHIMINH")) return "Ho Chi Minh City";
    return plain.left(1) + plain.mid(1).toLower();
  }
};

void addPerson(BlankTexts& texts, const sql::Row& row, const School& school) {
  const QString name = row.text("Hoten"), birth = row.text("ngaySinh"), origin = row.text("NoiSinh");
  const QString nation = row.text("QuocTich");
  const bool isMan = row.flag("GioiTinh");
  texts[7] = name;
  texts[8] = ParseDateText(birth);
  texts[9] = GetTenDiaPhuong(origin);
  texts[17] = isMan ? "Nam" : "Nữ";
  texts[18] = GetTieuThuc(row.text("DanToc"));
  texts[21] = nation.isEmpty() ? QString("Việt Nam") : GetTieuThuc(nation);
  texts[24] = StripAccents(name);
  texts[25] = DateToWords(birth, school.dateFormat);
  texts[26] = StripAccents(texts[9]);
  texts[27] = isMan ? "Mr" : "Ms";
  texts[28] = englishName(row.text("DanToc"));
  texts[29] = nation.isEmpty() ? QString("Vietnamese") : englishName(nation);
}

void addDiploma(BlankTexts& texts, const sql::Row& row, const School& school) {
  const QString code = row.text("mahs");
  const QDate issued = row.date("NgayCap"), entered = row.date("ngayVaoSo");
  const SchoolClass studies = GetThongTinLop(code);
  texts[5] = row.text("xeploai");
  texts[6] = texts[30] = row.text("namTN");
  texts[12] = row.text("sohieu");
  texts[13] = texts[35] = row.text("SoVaoSo");
  texts[14] = row.text("NguoiKy2");
  texts[15] = row.text("NguoiKy1");
  texts[19] = GetTieuThuc(row.text("DanhHieu"));
  texts[20] = row.integer("lanCap") > 1 ? "Bản sao" : "";
  texts[22] = school.nameE;
  texts[23] = GetTenNganhE(code);
  texts[31] = GetTenHeDTE(code);
  texts[32] = row.text("SoQD");
  texts[33] = row.text("XeploaiE").isEmpty() ? grades::TenXepLoaiEN(texts[5]) : row.text("XeploaiE");
  texts[34] = "HIỆU TRƯỞNG";
  texts[36] = row.text("CvNguoiKy");
  texts[47] = GetTieuThuc(row.text("ChuyenNganhChinh"));
  texts[48] = englishName(row.text("ChuyenNganhChinh"));
  if (issued.isValid()) {
    texts[11] = school.place;
    texts[37] = DateToWords(issued.toString("dd/MM/yyyy"), school.dateFormat);
    texts[49] = school.placeE();
  }
  const auto addDate = [&](int first, QDate date) {
    texts[first] = day(date);
    texts[first + 1] = month(date);
    texts[first + 2] = year(date);
  };
  texts[0] = year(issued);
  texts[10] = day(issued);
  texts[16] = month(issued);
  addDate(38, studies.begins);
  addDate(41, studies.ends);
  addDate(44, entered);
}

}  // namespace

QHash<QString, BlankTexts> blankTexts(const QStringList& students) {
  const School school;
  QHash<QString, BlankTexts> all;
  for (const sql::Row row : StudentRows(
           students,
           "select s.mahs, s.Hoten, s.ngaySinh, s.NoiSinh, s.GioiTinh, s.DanToc, s.QuocTich, "
           "s.ChuyenNganhChinh, d.ID as diploma, d.namTN, d.xeploai, d.XeploaiE, d.DanhHieu, d.SoQD, "
           "d.sohieu, d.SoVaoSo, d.ngayVaoSo, d.NgayCap, d.lanCap, d.NguoiKy1, d.NguoiKy2, d.CvNguoiKy from "
           "udehososv s left join udeVanBang d on d.mahs = s.mahs where s.mahs %1")) {
    const QString code = row.text("mahs");
    BlankTexts texts(kBlankFields);
    texts[1] = GetTenCapDT(code);
    texts[2] = school.name;
    texts[3] = GetTenHeDT(code);
    texts[4] = GetTenNganh(code);
    addPerson(texts, row, school);
    if (!row.isNull("diploma")) addDiploma(texts, row, school);
    all[code] = texts;
  }
  return all;
}

}  // namespace graduation
