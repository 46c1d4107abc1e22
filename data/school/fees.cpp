#include <QDate>

#include "data/school/sample.h"
#include "system/clock.h"

namespace school {
namespace {

constexpr char kTuition[] = "0";
constexpr char kCollector[] = "1130001";

/// The share of the tuition that a reduction group is spared, in per cent.
constexpr std::pair<const char*, int> kReductions[] = {{"DO02", 100}, {"DO03", 70}, {"DO04", 50}};

double tuition(const Class& one) {
  return 9'000'000 - 1'000'000 * int(one.major->level) - 200'000 * (schoolYear() - one.cohort);
}

QDate dueDay(const Class& one, int term) {
  const int year = one.cohort + (term - 1) / 2;
  return term % 2 ? QDate(year, 9, 1) : QDate(year + 1, 1, 15);
}

void addLevels(Sample& sample) {
  Bulk levels(sample.db, "udeMucHP", "manganh, mahedt, Nam, mahocky, Loai, sotien, Ngaythu");
  QSet<QString> done;
  for (const Class& one : sample.classes) {
    const QString mode = one.code.right(1);
    if (done.contains(one.code.left(7) + mode)) continue;
    done += one.code.left(7) + mode;
    for (int term = 1; term <= int(one.major->terms.size()); ++term) {
      levels.add({one.major->code, mode, one.cohort, term, kTuition, tuition(one), dueDay(one, term)});
      for (const auto& [group, share] : kReductions)
        levels.add(
            {one.major->code, mode, one.cohort, term, group, tuition(one) * share / 100, dueDay(one, term)});
    }
  }
  levels.finish();
}

}  // namespace

/// Earlier terms are paid; for the running one some have paid half, and a few nothing.
void addFees(Sample& sample) {
  addLevels(sample);
  Bulk receipts(sample.db, "udeHocPhi",
                "mahs, soCT, ngayct, HocKy, Thu, quyen, So, dot, Nam, HinhThuc, NhanVien");
  Bulk lines(sample.db, "udeChiTietHP",
             "mahs, soCT, ngayct, HocKy, Thu, quyen, So, dot, Nam, HinhThuc, NhanVien, Khoan, sotien, "
             "miengiam, DinhMuc");
  QHash<QString, int> spared;
  for (const auto& [group, share] : kReductions)
    for (const sql::Row student : sample.db.query("select mahs from udemiengiam where Doituong = ?", {group}))
      spared[student.text(0)] = share;
  QMap<int, int> usedInYear;
  const QDate today = sys::today();
  for (const Class& one : sample.classes) {
    const int begun = one.termsBegun();
    const double fee = tuition(one);
    for (int term = 1; term <= std::min<int>(begun, one.major->terms.size()); ++term)
      for (int i = 0; i < one.studentCount; ++i) {
        const int luck = term == begun ? sample.number(100) : 100;
        if (luck < 6) continue;
        const QDate day = std::min(dueDay(one, term).addDays(sample.number(30)), today);
        const int number = ++usedInYear[day.year()];
        const QString book = "HP" + QString::number(day.year());
        const sql::Params head{sample.students[one.firstStudent + i].code,
                               QString("%1/%2").arg(book).arg(number),
                               day,
                               term,
                               true,
                               book,
                               number,
                               1,
                               day.year(),
                               sample.chance(60) ? "H101" : "H102",
                               kCollector};
        receipts.add(head);
        const double reduction = fee * spared.value(head[0].text()) / 100;
        lines.add(head + sql::Params{kTuition, (fee - reduction) / (luck < 12 ? 2 : 1), reduction, fee});
      }
  }
  receipts.finish();
  lines.finish();

  // Every second retake and re-study is paid for: the item is the course unit and 1 or 2.
  const QString head = "mahs, soCT, ngayct, HocKy, Thu, HinhThuc, NhanVien";
  const QString values = "mahs, 'TL/' + cast(ID as nvarchar(10)), NgayBDNop, 0, 1, 'H101', ?";
  const QString paid = " from udeMienThi where Loai in (3, 4) and LePhi > 0 and ID % 2 = 0";
  sample.db.exec("insert into udeHocPhi (" + head + ") select " + values + paid, {kCollector});
  sample.db.exec("insert into udeChiTietHP (" + head + ", Khoan, sotien) select " + values +
                     ", mahp + case when Loai = 4 then '1' else '2' end, LePhi" + paid,
                 {kCollector});
  sample.db.exec(
      "update udeChiTietHP set IDPhieu = (select max(p.ID) from udeHocPhi p "
      "where p.mahs = udeChiTietHP.mahs and p.soCT = udeChiTietHP.soCT) where IDPhieu is null");

  Bulk books(sample.db, "udeQuyenThu", "ma, ten, Nam, sobatdau, Sophieu, IsDay");
  for (const auto [year, used] : usedInYear.asKeyValueRange())
    books.add(
        {QString("HP%1").arg(year), QString("Học phí năm %1").arg(year), year, 1, used, year < today.year()});
  books.finish();
}

}  // namespace school
