#include "rules/graduation/blanks.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/rights.h"
#include "rules/common/settings.h"
#include "sql/lock.h"
#include "system/machine.h"
#include "system/numberformat.h"

namespace graduation {
namespace {

constexpr int kLongestName = 250;

/// By their keys, which begin with the blank's id.
QMap<QString, QString> settingsOf(const Blank& blank) {
  const QString id = QString::number(blank.id);
  return {{id + "InNgang", blank.landscape ? "1" : "0"},
          {id + "TotNghiepInGian", blank.spread ? "1" : "0"},
          {id + "Inbangtrai", QString::number(blank.margin.x())},
          {id + "Inbangtren", QString::number(blank.margin.y())},
          {id + "Inbangleft", QString::number(blank.shift.x())},
          {id + "Inbangtop", QString::number(blank.shift.y())},
          {id + "HinhBangTN", blank.ownPicture}};
}

void readSettings(Blank& blank) {
  const StoredSettings stored(settingsOf(blank).keys());
  const auto text = [&](const char* name) { return stored.value(QString::number(blank.id) + name); };
  const auto number = [&](const char* name) { return sys::parseNumber(text(name)).value_or(0); };
  blank.landscape = text("InNgang") == "1";
  blank.spread = text("TotNghiepInGian") == "1";
  blank.margin = {number("Inbangtrai"), number("Inbangtren")};
  blank.shift = QPointF(number("Inbangleft"), number("Inbangtop")).toPoint();
  blank.ownPicture = text("HinhBangTN");
}

BlankField fieldOf(const sql::Row& row) {
  const int align = row.integer("Canhle");
  BlankField field{.place = {row.number("Trai"), row.number("Tren"), row.number("Rong"), row.number("cao")},
                   .bold = row.flag("fBold"),
                   .italic = row.flag("fItalic"),
                   .capitals = row.flag("InHoa"),
                   .printed = !row.flag("KoIn"),
                   .align = align == 1   ? Qt::AlignRight
                            : align == 2 ? Qt::AlignHCenter
                                         : Qt::AlignLeft};
  if (!row.text("fname").isEmpty()) field.font = row.text("fname");
  if (row.number("fSize") > 0) field.size = row.number("fSize");
  return field;
}

/// Lists, notices and invoices lie in the same table, and are none of the designer's business.
class Change : public sql::Transaction {
 public:
  Change(int id, int right) : sql::Transaction(db()) {
    requireRight(kBlankDesigner, right);
    const sql::Lock lock(db(), "blanks");
    if (db().query("select ID from udemauIn where ID = ? and isnull(Loai, 0) = 0", {id}).isEmpty())
      throw Refusal("Mẫu in này đã bị xóa.");
  }
};

/// What colleagues have stored since stays, unless the user changed it.
void join(Edited<Blank>& blank, const Blank& stored) {
  Joining joining;
  joining.lay(blank, stored, stored.name, Part{"Kích thước", &Blank::sheet}, Part{"Lề", &Blank::margin},
              Part{"Tịnh tiến", &Blank::shift}, Part{"In ngang", &Blank::landscape},
              Part{"Giãn chữ", &Blank::spread}, Part{"Hình nền", &Blank::ownPicture});
  for (const int index : blank.now.fields.keys())
    if (stored.fields.contains(index))
      joining.lay(blank.seen.fields[index], blank.now.fields[index], stored.fields[index],
                  designerText(index));
  joining.finish();
}

}  // namespace

Blank loadBlank(int id) {
  const sql::Recordset fields = db().query(
      "select f.*, m.tenThe, m.Rong as sheetWidth, m.dai, m.AnhNen from udemauIn m left join UdeChitietIn f "
      "on f.mathe = m.ID and f.Indexs >= 0 and f.Indexs < ? where m.ID = ?",
      {kBlankFields, id});
  if (fields.isEmpty()) throw Refusal("Không có mẫu in này.");
  const sql::Row about = fields.first();
  Blank blank{
      .id = id, .name = about.text("tenThe"), .sheet = {about.number("sheetWidth"), about.number("dai")}};
  if (!about.text("AnhNen").isEmpty())
    blank.sheetPicture = sys::appFolder() + about.text("AnhNen").replace(u'\\', u'/');
  readSettings(blank);
  for (const sql::Row row : fields)
    if (!row["Indexs"].isNull()) blank.fields[row.integer("Indexs")] = fieldOf(row);
  return blank;
}

int addBlank(const QString& name) {
  requireRight(kBlankDesigner, Right::Edit);
  if (name.size() > kLongestName)
    throw Refusal(QString("Tên Mẫu in chỉ được dài tối đa %1 ký tự.").arg(kLongestName));
  return int(db().insert("insert into udemauIn (tenThe) values (?)", {name}));
}

void SaveMauIn(Edited<Blank>& edit) {
  const Blank& blank = edit.now;
  Change change(blank.id, Right::Edit);
  const Blank stored = loadBlank(blank.id);
  join(edit, stored);
  if (blank.sheet != stored.sheet)
    db().exec("update udemauIn set Rong = ?, dai = ? where ID = ?",
              {blank.sheet.width(), blank.sheet.height(), blank.id});
  const QMap<QString, QString> settings = settingsOf(blank), before = settingsOf(stored);
  for (const auto [key, value] : settings.asKeyValueRange())
    if (value != before[key]) SetConfig(key, value);

  QList<sql::Params> added, moved;
  for (const auto [index, field] : blank.fields.asKeyValueRange()) {
    const bool known = stored.fields.contains(index);
    if (known && field == stored.fields[index]) continue;
    const QRectF& place = field.place;
    (known ? moved : added) +=
        sql::Params{place.x(),  place.y(),    place.width(),  place.height(), field.font, field.size,
                    field.bold, field.italic, field.capitals, !field.printed, blank.id,   index};
  }
  db().execMany(
      "update UdeChitietIn set Trai = ?, Tren = ?, Rong = ?, cao = ?, fname = ?, fSize = ?, fBold = ?, "
      "fItalic = ?, InHoa = ?, KoIn = ? where mathe = ? and Indexs = ?",
      moved);
  db().execMany(
      "insert into UdeChitietIn (Trai, Tren, Rong, cao, fname, fSize, fBold, fItalic, InHoa, KoIn, mathe, "
      "Indexs) values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
      added);
  change.commit();
}

void deleteBlank(int id) {
  Change change(id, Right::Delete);
  db().exec("delete from UdeChitietIn where mathe = ?", {id});
  db().exec("delete from udemauIn where ID = ?", {id});
  change.commit();
}

}  // namespace graduation
