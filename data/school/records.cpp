#include "data/school/sample.h"
#include "rules/common/codes.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/texts.h"
#include "system/clock.h"

namespace school {
namespace {

// clang-format off
constexpr struct {
  const char *name, *address;
  bool foundByStudent;
} kPartners[] = {
    {"Công ty TNHH Cơ khí Hưng Thịnh",    "Lô B4, Khu công nghiệp Sông Xanh", false},
    {"Công ty CP Phần mềm Sao Mai",       "25 Nguyễn Huệ",                    false},
    {"Công ty CP Điện lạnh Đông Phong",   "Lô C2, Khu công nghiệp Sông Xanh", false},
    {"Khách sạn Bến Ngọc",                "102 Trần Hưng Đạo",                false},
    {"Công ty TNHH Dịch vụ Kế toán An Tín", "8 Lý Thường Kiệt",               false},
    {"Ga ra ô tô Tám Lộc",                "311 Quang Trung",                  true},
    {"Cửa hàng Tin học Phúc Khang",       "47 Lê Lợi",                        true},
};
// clang-format on

QString partnerCode(int index) { return QString("DT%1").arg(index + 1, 2, 10, QChar('0')); }
QString phone(Sample& sample) { return QString("09%1").arg(sample.number(100000000), 8, 10, QChar('0')); }

/// The clerks who keep records may edit the fields of the lists; the others are open to all with the right.
void giveFieldRights(Sample& sample) {
  QString editors = ",";
  for (const sql::Row clerk : sample.db.query(
           "select mahs from udeRights where menukey = 'ql_sv' and quyen in (10, 14) order by mahs"))
    editors += clerk.text(0) + ',' + clerk.text(0) + "TS,";
  sample.db.exec("update udeSysFields set listacc = ?", {editors});
  sample.db.exec("update udeSysFields set trich = 1 where ViewList = 0 and hidden = 0");
  sample.db.exec("delete from udeConfig where VarName = 'UPDATE_18.07.16'");
  sample.db.exec("insert into udeConfig (VarName, VarValue) values ('UPDATE_18.07.16', '1')");
}

/// Those who stopped lie in the archive of the school year that ended after they went.
void completeArchive(Sample& sample) {
  QList<sql::Params> years;
  Bulk history(sample.db, "udeQTHT", "mahs, stt, ThoiGian, NoiHocTap, noidunghoc, Ghichu");
  for (const sql::Row student : sample.db.query("select s.mahs, s.ngayluu, l.tenLop, t.ten from udeHoSoSV s "
                                                "join udeLop l on l.Malop = left(s.mahs, 10) "
                                                "join udeTieuthuc t on t.ma = s.lydoluu where s.luu = 1 and "
                                                "s.lydoluu <> 'LD01' order by s.mahs")) {
    const QDate day = student.date("ngayluu");
    const int first = day.addMonths(-8).year();
    years += {QString("%1-%2").arg(first).arg(first + 1), "Có đơn của sinh viên", student.text("mahs")};
    history.add({student.text("mahs"), 2, day.toString("dd/MM/yyyy"), student.text("tenLop"),
                 "Chuyển hồ sơ vào nhóm: " + student.text("ten"), "Có đơn của sinh viên"});
  }
  sample.db.execMany("update udeHoSoSV set namLB = ?, GhiChuluu = ? where mahs = ?", years);
  history.finish();
}

void addStudentPages(Sample& sample) {
  Bulk history(sample.db, "udeQTHT", "mahs, stt, ThoiGian, NoiHocTap, noidunghoc");
  Bulk family(sample.db, "udeGiaDinh", "mahs, stt, Hoten, QuanHe, ngaySinh, GioiTinh, MaNNghiep, xet");
  Bulk languages(sample.db, "udeNgoaiNgu", "mahs, stt, NgoaiNgu, TrinhDo, NoiCap, NgayCap");
  Bulk loans(sample.db, "udeVayVon", "mahs, stt, NganHang, SoTien, NgayVay, HocKy");
  Bulk english(sample.db, "udeHoSoSVe", "mahs, HoTenE, ngaySinhE, NoiSinhE, DiaChiE, ThoiGianE");
  for (const sql::Row student : sample.db.query(
           "select s.mahs, s.stt, s.Hoten, s.ngaySinh, s.diaChi, s.NgayVaoTruong, s.Doituong, s.tenba, "
           "s.namsinhba, "
           "s.NNBa, s.tenme, s.namsinhMe, s.NNMe, l.tenLop, p.TenDP, n.sohk from udeHoSoSV s "
           "join udeLop l on l.Malop = left(s.mahs, 10) join udeNganh n on n.manganh = left(s.mahs, 5) "
           "left join udeDiaPhuong p on p.madp = s.NoiSinh order by s.mahs")) {
    const QString code = student.text("mahs"), entered = student.text("NgayVaoTruong");
    history.add({code, 1, entered, student.text("tenLop"), "Xếp lớp"});
    family.add({code, 1, student["tenba"], "GD03", student["namsinhba"], true, student["NNBa"], true});
    family.add({code, 2, student["tenme"], "GD04", student["namsinhMe"], false, student["NNMe"], true});
    if (student.integer("stt") == 1 || sample.chance(15))
      languages.add(
          {code, 1, "Tiếng Anh", sample.chance(70) ? "A2" : "B1", "Trung tâm Ngoại ngữ - Tin học", entered});
    if (student.integer("stt") == 1 || student.text("Doituong") != "DO01")
      loans.add({code, 1, "Ngân hàng Chính sách xã hội", 8000000, entered, 1});
    english.add({code, StripAccents(student.text("Hoten")),
                 DateToWords(student.text("ngaySinh"), "dd mmm yyyy"), StripAccents(student.text("TenDP")),
                 StripAccents(student.text("diaChi")), QString("%1 Month").arg(6 * student.integer("sohk"))});
  }
  for (Bulk* rows : {&history, &family, &languages, &loans, &english}) rows->finish();
  sample.db.exec("update udeHoSoSV set quanhechuho = 'GD02'");
}

void addStaffPages(Sample& sample) {
  Bulk studies(sample.db, "udeQTHT_GV", "mahs, stt, TuNgay, DenNgay, NoiHocTap, ChuyenNganh, VanBang");
  Bulk languages(sample.db, "udeNgoaiNgu_GV", "mahs, stt, NgoaiNgu, TrinhDo, NoiCap, NgayCap");
  Bulk career(sample.db, "udeQTCT_GV", "mahs, stt, TuNgay, DonVi, ChucVu");
  Bulk rewards(sample.db, "udeKhenthuong_GV", "mahs, stt, Nam, MaLydo, NgayKt, NoiDungKT");
  Bulk discipline(sample.db, "udeKyluat_GV", "mahs, stt, Nam, MaHinhThuc, NgayKL, noidungkl");
  Bulk family(sample.db, "udeGiadinh_GV", "mahs, stt, Hoten, QuanHe, ngaySinh, NgheNghiep");
  const int lastYear = schoolYear() - 1;
  for (const Teacher& teacher : sample.teachers) {
    const int graduated = 1998 + sample.number(18);
    studies.add({teacher.code, 1, QString("09/%1").arg(graduated - 4), QString("06/%1").arg(graduated),
                 "Trường Đại học Sư phạm Kỹ thuật", "Sư phạm dạy nghề",
                 sample.chance(40) ? "Thạc sĩ" : "Kỹ sư"});
    languages.add(
        {teacher.code, 1, "Tiếng Anh", "B1", "Trung tâm Ngoại ngữ - Tin học", sample.date(graduated, 3)});
    career.add({teacher.code, 1, QString("09/%1").arg(graduated + 1), "Nhà trường", "Giảng viên"});
    family.add({teacher.code, 1, sample.person().name, "GD05", sample.date(1968, 25), "Viên chức"});
    if (sample.chance(30))
      rewards.add(
          {teacher.code, 1, lastYear, "KK01", sample.date(lastYear, 1), "Giáo viên dạy giỏi cấp trường"});
  }
  discipline.add(
      {sample.teachers.back().code, 1, lastYear, "KL01", sample.date(lastYear, 1), "Nộp điểm trễ hạn"});
  for (Bulk* rows : {&studies, &languages, &career, &rewards, &discipline, &family}) rows->finish();
}

/// Who belongs to a group that has a fee level gets its reduction in every term so far.
void addReductions(Sample& sample) {
  QHash<QString, int> termsOf;
  for (const Class& one : sample.classes)
    termsOf[one.code] = std::min<int>(one.termsBegun(), one.major->terms.size());
  Bulk reductions(sample.db, "udemiengiam", "mahs, HocKy, Doituong, Ghichu");
  for (const sql::Row student : sample.db.query(
           "select mahs, Doituong from udeHoSoSV where Doituong in ('DO02', 'DO03', 'DO04') order by mahs"))
    for (int term = 1; term <= termsOf.value(student.text(0).left(kClassCode)); ++term)
      reductions.add({student[0], term, student[1], "Có giấy xác nhận"});
  reductions.finish();
}

/// Classes in their last year are placed, but for a few; those that have ended were.
void addInternships(Sample& sample) {
  Bulk partners(sample.db, "UdeDoiTac", "MaDT, TenDT, diaChi, DienThoai, DaiDien, Mobile, TuTuc");
  for (int index = 0; const auto& partner : kPartners)
    partners.add({partnerCode(index++), partner.name, partner.address, phone(sample), sample.person().name,
                  phone(sample), partner.foundByStudent});
  partners.finish();

  Bulk internships(sample.db, "udeThucTap", "mahs, lan, Congty, Nhom, NgayBD, NgayKt, NgayDK, NoiDung, lock");
  for (const Class& one : sample.classes) {
    const int terms = int(one.major->terms.size());
    if (one.termsBegun() < terms - 1) continue;
    const QDate begins(one.cohort + (terms + 1) / 2, 3, 1);
    for (int i = 0; i < one.studentCount; ++i) {
      const QString& student = sample.students[one.firstStudent + i].code;
      if (!one.hasEnded() && i % 5 == 4) {
        internships.add({student, 1, "", "", QDate(), QDate(), sys::today(), "", false});
        continue;
      }
      const int attempts = i % 12 == 3 ? 2 : 1;
      for (int attempt = 1; attempt <= attempts; ++attempt) {
        const QDate from = begins.addMonths(2 * (attempt - 1));
        internships.add({student, attempt, partnerCode(sample.number(std::size(kPartners))),
                         QString("Nhóm %1").arg(1 + i % 2), from, from.addDays(55),
                         std::min(sys::today(), begins.addMonths(-3)), "Thực tập tốt nghiệp",
                         one.hasEnded()});
      }
    }
  }
  internships.finish();
}

}  // namespace

void addRecords(Sample& sample) {
  giveFieldRights(sample);
  addStudentPages(sample);
  completeArchive(sample);
  addStaffPages(sample);
  addReductions(sample);
  addInternships(sample);
}

}  // namespace school
