#include "reportlib/cards/commonparts.h"
#include "reportlib/cards/pictures.h"
#include "reportlib/cards/studentmodels.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/leftout.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/texts/faculty.h"
#include "rules/common/texts/texts.h"

namespace cards {
namespace {

QHash<QString, QString> textsOf(const sql::Row& student) {
  const QString code = student.text("mahs");
  const SchoolClass itsClass = GetThongTinLop(code);
  return {{"name", student.text("Hoten").toUpper()},
          {"born", student.text("ngaySinh")},
          {"code", GetMaSVFromRs(student)},
          {"address", student.text("DiaChi")},
          {"workplace", student.text("DVCT")},
          {"class", itsClass.name},
          {"cohort", itsClass.cohort},
          {"years", itsClass.years},
          {"lastMonth", itsClass.ends.toString("MM/yyyy")},
          {"majorCaption", learnsTrade(code) ? "Nghề: " : "Ngành: "},
          {"major", GetTenNganh(code)},
          {"faculty", afterFacultyCaption(GetTieuThuc(majorOf(code).faculty))}};
}

Printout studentCards(QString VstrCode, int model, bool Matsau) {
  if (model < 1 || model > kStudentModels) throw Refusal(QString("Không có mẫu thẻ số %1.").arg(model));
  const bool hasBack = model == 10 || model == 11, back = hasBack && Matsau;
  const QString backgroundKey = "NenTheSVthesv" + gMaHs, badgeKey = QString("inmaunenmau%1").arg(model);
  const StoredSettings settings(
      {"tenThe", "GhiChuThe", "ThesvHieuTruong", "ThesvHieuTruongCV", backgroundKey, badgeKey});

  Content common = schoolTexts();
  common.texts.insert({{"title", settings.value("tenThe", "THẺ SINH VIÊN")},
                       {"note", settings.value("GhiChuThe")},
                       {"majorCaption", "Ngành: "}});
  common.pictures = {{"logo", cardLogo()},
                     {"emblem", emblem(model == 12 ? QColor(0, 64, 0) : QColor(0, 0, 192))}};
  if (hasBack) common.pictures["background"] = cardBackground(settings.value(backgroundKey));
  // Nobody signs a back that names no student.
  const QHash<QString, QString> signature{{"signedAt", gCuoiBC},
                                          {"signerTitle", SplitLines(settings.value("ThesvHieuTruongCV"))},
                                          {"signer", settings.value("ThesvHieuTruong")}};

  const QStringList codes = SetupCodes(VstrCode);
  const StudentRecords students(codes);
  const Photos photos;
  const auto fill = [&](const QString& code, QSize dots) -> Content {
    const std::optional<sql::Row> student = students.find(code);
    if (!student) return {};
    Content own{textsOf(*student),
                {{"photo", photos.LoadAnhTheImage(student->text("mahs"), (*student)["anh"].blob(), dots)}}};
    own.texts.insert(signature);
    return own;
  };
  const ModelChoice choice{model, !common.pictures["logo"].isNull(), settings.value(badgeKey) == "1"};
  return CardSheet(QString("In thẻ sinh viên (Mẫu %1)").arg(back ? "10 Sau" : QString::number(model)),
                   back ? studentBack() : studentDesign(choice), common, codes, fill)
      .print(emptyCards(students, codes));
}

const bool built = gReport().InTheSV.isMadeBy([](QString VstrCode, int model, bool Matsau) {
  return printFor(Purpose::Enrolment, VstrCode,
                  [=](const QString& codes) { return studentCards(codes, model, Matsau); });
});

}  // namespace
}  // namespace cards
