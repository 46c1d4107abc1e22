#include "reportlib/core/kit/studentpaper.h"

#include "reportlib/core/leftout.h"
#include "reportlib/core/students.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/session.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/codelist.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/entry/markentry.h"
#include "widgets/progress.h"

namespace kit {
namespace {

/// Classes whose graduation marks the user may not see.
QSet<QString> hiddenGraduations() {
  QSet<QString> locked;
  for (const sql::Row row : db().query("select malop from udeLop where KhoaTN = 1"))
    locked.insert(row.text(0).trimmed());
  // The right holds for all locked classes or for none.
  if (!locked.isEmpty() && grades::CoQuyenNhapDiemTN(gMaHs, *locked.begin())) return {};
  return locked;
}

/// Students who follow each other in a list and get the same paper. Each record is a page.
class Run : public report::Report {
 public:
  using Write = std::function<void(Sheet&, const QString& code)>;

  Run(const report::PageSetup& setup, const QString& name, QStringList codes, Write write)
      : codes_(std::move(codes)), write_(std::move(write)) {
    page = setup;
    title = name;
    detail().height = page.printableHeight();
  }

 protected:
  bool fetch() override {
    const bool begins = pages_.empty();
    if (begins) {
      drawing_.reset();
      if (codes_.isEmpty()) return false;
      Sheet sheet(page.printableHeight());
      write_(sheet, codes_.takeFirst());
      pages_ = sheet.takePages();
      drawing_.emplace(pages_.size());
    }
    drawing_->step();
    detail().clear();
    for (const auto& control : pages_.front().controls()) detail().add(std::move(*control));
    detail().newPage = begins ? report::NewPage::Before : pages_.front().newPage;
    detail().ownSheet = begins || pages_.front().ownSheet;
    pages_.pop_front();
    return true;
  }

 private:
  QStringList codes_;
  const Write write_;
  std::deque<Block> pages_;
  std::optional<ui::Progress> drawing_;
};

}  // namespace

Student::Student(const sql::Row& row, const grades::StudentMarks& itsMarks, bool mayShowGraduation,
                 bool mayShowResult)
    : record(row),
      marks(itsMarks),
      showsGraduation(mayShowGraduation),
      showsResult(mayShowResult),
      code(marks.code),
      number(GetMaSVFromRs(row).trimmed()),
      name(row.text("Hoten").trimmed()),
      born(row.text("ngaySinh")),
      birthplace(GetTenDiaPhuong(row.text("NoiSinh").trimmed())),
      sex(row.flag("GioiTinh") ? "Nam" : "Nữ"),
      major(GetTenNganh(code)),
      speciality(GetTieuThuc(row.text("ChuyenNganhChinh"))),
      className(GetThongTinLop(code).name),
      years(GetNamHocLop(code)),
      level(GetTenCapDT(code)),
      mode(GetTenHeDT(code)) {
  if (number.isEmpty()) number = code;
}

QString Student::schoolYear(int year) const { return GetNamHocFromMaLop(code, 2 * year); }

Printout printStudents(const QString& VstrCode, const std::function<StudentPaper&(const QString&)>& paperOf) {
  const QStringList asked = codesOf(VstrCode);
  ui::Progress progress(asked.size() + 2, "Lập trang in");
  const StudentRecords records(asked);
  progress.step();
  QStringList codes;  // as the records spell them
  for (const QString& code : asked)
    if (const auto record = records.find(code)) codes << record->text("mahs").trimmed();
  const grades::MarkBook book = grades::loadMarks(codes);
  const QSet<QString> hidden = hiddenGraduations();
  progress.step();

  Remarks notMeant;
  for (const QString& code : codes)
    if (const grades::StudentMarks* marks = book.find(code))
      if (const QString why = paperOf(code).whyLeftOut(*marks); !why.isEmpty()) notMeant.insert(code, why);
  Printout printout{{}, records.missing(asked) + leaveOffPaper(codes, notMeant)};
  QList<std::pair<StudentPaper*, QStringList>> runs;
  QHash<StudentPaper*, QStringList> readers;
  for (const QString& code : std::as_const(codes)) {
    StudentPaper* paper = &paperOf(code);
    if (runs.isEmpty() || runs.last().first != paper) runs.emplaceBack(paper, QStringList());
    runs.last().second << code;
    readers[paper] << code;
  }
  for (const auto [paper, students] : readers.asKeyValueRange()) paper->read(students);

  for (const auto& run : runs) {
    const StudentPaper& paper = *run.first;
    const report::Document pages =
        Run(paper.page, paper.title, run.second, [&](Sheet& sheet, const QString& code) {
          const grades::StudentMarks* marks = book.find(code);
          if (!marks) throw std::runtime_error(("Không đọc được điểm của " + code).toStdString());
          const bool shown = !hidden.contains(code.left(kClassCode));
          const bool recognised = marks->settled && isRecognised(marks->settled->rank);
          paper.InKetQua1SV(sheet, Student(*records.find(code), *marks, shown,
                                           shown || (recognised && paper.tellsRecognised())));
          progress.step();
        }).run();
    if (printout.document.pageCount() == 0)
      printout.document = pages;
    else
      printout.document.append(pages);
  }
  return printout;
}

Printout printStudents(const QString& VstrCode, StudentPaper&& paper) {
  return printStudents(VstrCode, [&](const QString&) -> StudentPaper& { return paper; });
}

Printout printSheet(const report::PageSetup& page, const QString& title,
                    const std::function<void(Sheet&)>& write) {
  ui::Progress progress(2, "Lập trang in");  // it is written, then its pages are drawn
  return {Run(page, title, {QString()}, [&](Sheet& sheet, const QString&) {
            write(sheet);
            progress.step();
          }).run()};
}

}  // namespace kit
