#include "reportlib/cards/commonparts.h"
#include "reportlib/cards/pictures.h"
#include "reportlib/core/clsreport.h"
#include "rules/common/cachedtable.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/visibility.h"
#include "rules/printcentre/staffcardoptions.h"
#include "rules/records/access.h"
#include "rules/records/staffrecords.h"

namespace cards {
namespace {

// clang-format off
/// Models M1 and M2.
Design staffDesign(bool isM1) {
  const QColor blue(0, 70, 140);
  const Look school = inLines(heading(9, Qt::white), 315), name = nameLook(15, {{16, 14}, {18, 13}, {20, 12}});
  const Look unit = isM1 ? Look{.size = 12, .style = Centred, .colour = blue, .steps = {{20, 11}, {25, 10}}}
                         : Look{10, Centred | OneLine | Top, blue};
  return twoSided({
      {Label,   "",             filled(blue),                     {{90, 90, 4815, 810}}},
      {Picture, "background",   {},                               {{90, 855, 4815, 2025}}},
      {Picture, "logo",         {.style = Unstretched},           {{96, 96, 852, 804}}},
      {Label,   "{parent}",     school,                           {{945, 180, 3960, 315}}},
      {Label,   "{commonName}", school,                           {{945, 495, 3960, 270}}},
      {Label,   "",             filled(QColor(205, 222, 240)),    {{90, 900, 1395, 1980}}},
      {Picture, "photo",        {},                               {{135, 945, 1305, 1890}}},
      {Label,   "{title}",      heading(12, QColor(192, 0, 0)),   {{1530, 945, 3375, 315},  {1530, 1170, 3375, 315}}},
      {Label,   "{name}",       name,                             {{1530, 1305, 3375, 315}, {1530, 1620, 3375, 315}}},
      {Label,   "{position}",   {11, Bold | Centred},             {{1530, 1710, 3375, 315}, {1530, 1935, 3375, 315}}},
      {Label,   "{unit}",       unit,                             {{1575, 2025, 3330, 315}, {1575, 2340, 3330, 315}}},
      {Label,   "MS: {number}", {10, Centred | OneLine | Bottom}, {{1575, 2520, 3285, 315}}},
  }, isM1 ? 0 : 1);
}
// clang-format on

QHash<QString, QByteArray> photosInRecords(const QStringList& staff) {
  QHash<QString, QByteArray> photos;
  for (const sql::InList& some : sql::inLists(staff))
    for (const sql::Row row : db().query(
             "select mahs, anh from udeHosoGV where anh is not null and mahs in " + some.sql, some.values))
      photos.insert(lookupKey(row.text(0)), row[1].blob());
  return photos;
}

Printout staffCards(QString VstrCode, QString mau, bool Matsau) {
  const bool isM1 = mau == "M1";
  const printcentre::StaffCardOptions options = printcentre::loadStaffCardOptions(isM1 ? "M1" : "M2");
  Content common = schoolTexts();
  common.pictures = {{"logo", cardLogo()}, {"background", cardBackground(options.background)}};

  const QStringList codes = SetupCodes(VstrCode);
  QStringList seen, outside, unknown, remarks;
  for (const QString& code : codes) (maySeeStaff(code) ? seen : outside) += code;
  const records::StaffRecords staff(seen);
  for (const QString& code : std::as_const(seen))
    if (!staff.find(code)) unknown += code;
  if (!unknown.isEmpty()) remarks << "Không in vì chưa có hồ sơ: " + unknown.join(", ");
  if (!outside.isEmpty()) remarks << "Không in vì ngoài phạm vi quản lý của bạn: " + outside.join(", ");
  const QHash<QString, QByteArray> inRecords = photosInRecords(seen);
  const Photos photos;
  const auto fill = [&](const QString& code, QSize dots) -> Content {
    const std::optional<sql::Row> one = staff.find(code);
    if (!one) return {};
    const QString position = GetTieuThuc(one->text("MaChucvu"));
    return {{{"title", options.title},
             {"name", one->text("Hoten").toUpper()},
             {"position", isM1 ? position.toUpper() : position},
             {"unit", GetTenDonViMa(code).toUpper()},
             {"number", one->text("Maso").toUpper()}},
            {{"photo", photos.LoadAnhTheImage(one->text("mahs"), inRecords[lookupKey(code)], dots)}}};
  };
  Design design = staffDesign(isM1);
  design.isBack = Matsau;
  return CardSheet(QString("In thẻ GV (%1)").arg(options.key), design, common, codes, fill).print(remarks);
}

const bool built = gReport().InTheGV.isMadeBy(staffCards);

}  // namespace
}  // namespace cards
