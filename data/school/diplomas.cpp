#include "data/school/sample.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/graduation/blankfields.h"
#include "system/clock.h"

namespace school {
namespace {

constexpr char kWaitingMajor[] = "10202";
constexpr char kRector[] = "Nguyễn Minh Khang";

/// The cohort of one major that ended last has all its marks, but nobody has recognised it yet.
void leaveCohortWaiting(Sample& sample) {
  QString cohort;
  for (const Class& one : sample.classes)
    if (one.major->code == kWaitingMajor && one.hasEnded()) cohort = std::max(cohort, one.code.left(7));
  sample.db.exec("update udeLop set ketthuc = 0 where left(Malop, 7) = ?", {cohort});
  sample.db.exec(
      "update udeHoSoSV set luu = 0, lydoluu = '', ngayluu = null, namLB = null "
      "where left(mahs, 7) = ? and lydoluu = 'LD01'",
      {cohort});
}

/// All who finished stand in the register; those who passed have their diplomas.
void fillRegister(Sample& sample) {
  Bulk passed(sample.db, "udeVanBang",
              "mahs, namTN, xeploai, XeploaiE, DiemTN, DanhHieu, SoQD, sohieu, SoVaoSo, ngayVaoSo, NgayCap, "
              "lanCap, NguoiKy1, NguoiKy2, CvNguoiKy, KyNhan");
  Bulk failed(sample.db, "udeVanBang", "mahs, namTN, xeploai, XeploaiE, DiemTN, SoQD");
  QHash<int, int> entered;  // by year
  int serial = 104200;
  for (const sql::Row student : sample.db.query(
           "select s.mahs, s.ngayluu, r.xepLoaiso, r.xeploai, r.DiemTB from udeHoSoSV s join udeKetQua r on "
           "r.mahs = s.mahs and r.Loai = 'TK' where s.lydoluu = 'LD01' order by s.ngayluu, s.mahs")) {
    const QString code = student.text("mahs");
    const QDate issued = std::min(student.date("ngayluu").addDays(30), sys::today());
    const QString year = QString::number(issued.year());
    const auto rank = grades::Rank(student.integer("xepLoaiso"));
    const Level level = levelOf(code);
    if (!grades::isPassing(rank)) {
      failed.add({code, year, student["xeploai"], "", student["DiemTB"], ""});
      continue;
    }
    const char* title = level != Level::College ? "" : code.startsWith("101") ? "DH01" : "DH02";
    passed.add({code, year, student["xeploai"], grades::GetXepLoaiEnglish(rank), student["DiemTB"], title,
                QString("%1/QĐ-CĐSX-%2").arg(210 + int(level)).arg(year), QString("B%1").arg(++serial),
                QString("%1/%2").arg(++entered[issued.year()], 4, 10, QChar('0')).arg(year), issued, issued,
                sample.chance(3) ? 2 : 1, kRector, StripAccents(kRector), "HIỆU TRƯỞNG", sample.chance(85)});
  }
  passed.finish();
  failed.finish();
}

void addBlank(Sample& sample) {
  const qint64 blank = sample.db.insert(
      "insert into udemauIn (tenThe, Rong, dai) values (?, ?, ?)",
      {"Bằng tốt nghiệp cao đẳng", graduation::kStandardSheet.width(), graduation::kStandardSheet.height()});
  Bulk fields(sample.db, "UdeChitietIn",
              "mathe, Indexs, Trai, Tren, Rong, cao, fname, fSize, fBold, fItalic, InHoa, KoIn");
  constexpr int kSchool = 2, kSchoolE = 22, kRectorsOffice = 34;
  for (int index = 0; const graduation::BlankField& field : graduation::standardFields()) {
    const QRectF& place = field.place;
    fields.add({blank, index, place.x(), place.y(), place.width(), place.height(), field.font, field.size,
                int(field.bold), 0, int(index == kSchool || index == kSchoolE),
                !field.printed || index == kRectorsOffice});
    ++index;
  }
  fields.finish();
  sample.db.exec("insert into udeConfig (VarName, VarValue) values (?, '1')",
                 {QString("%1InNgang").arg(blank)});
}

}  // namespace

void addDiplomas(Sample& sample) {
  leaveCohortWaiting(sample);
  fillRegister(sample);
  addBlank(sample);
}

}  // namespace school
