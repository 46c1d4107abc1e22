#include "program/grid/designedblank.h"

#include "program/common/database.h"
#include "program/common/settings.h"
#include "program/common/texts/encodings.h"
#include "program/grid/blanktexts.h"
#include "report/report.h"

using namespace gridservices;

namespace {

constexpr int kSchoolName = 2, kNameE = 24, kTitleE = 27;
constexpr int kLongName = 40;  // of a school: its words are spread out, not its letters

struct Field {
  int index;
  QString font;
  bool capitals;
};

/// The school's own tables for texts in 8-bit fonts, read once for all pages.
struct Encodings {
  QString abc = GetConfig("abctext"), vni;
  Encodings() {
    QString first;
    const QString second = GetConfig("vnitext", {}, Scope::School, &first);
    vni = first + second;
  }
  QString encoded(const QString& text, const QString& font) const {
    if (font.startsWith('.')) return UnicodeToTcvn3(text, abc);
    return font.startsWith("VNI-", Qt::CaseInsensitive) ? UnicodeToVniWin(text, vni) : text;
  }
};

/// As the blanks' fields keep it; without one a text begins at the left.
report::Align alignOf(int stored) {
  return stored == 1 ? report::Align::Right : stored == 2 ? report::Align::Centre : report::Align::Left;
}

QString nameOf(int index) { return QString("lbl%1").arg(index, 2, 10, QChar('0')); }

QString spread(int index, const QString& text) {
  if (index == kSchoolName && text.size() >= kLongName) return QString(text).replace(' ', "  ");
  QString wide;
  for (const QChar letter : text) wide += QString(letter) + ' ';
  return wide.trimmed();
}

class BlankPages : public report::Report {
 public:
  explicit BlankPages(int blank) : key_(QString::number(blank)), spread_(option("TotNghiepInGian") == "1") {
    const sql::Recordset found = db().query("select tenThe, Rong, dai from udemauIn where ID = ?", {blank});
    if (found.isEmpty()) throw std::runtime_error("Không có mẫu in này.");
    const sql::Row about = found.first();
    title = about.text("tenThe");
    page.paper = report::Paper::Custom;
    page.width = about.number("Rong");
    page.height = about.number("dai") + option("Inbangtren").toDouble();
    page.left = page.top = page.right = page.bottom = 0;
    if (page.width <= 0 || page.height <= 0) throw std::runtime_error("Mẫu in chưa có khổ giấy.");
    detail().height = page.printableHeight();
    addFields(blank);
  }

  report::Document print(const QList<BlankTexts>& students) {
    const Encodings encodings;
    QList<Record> records;
    for (BlankTexts texts : students) {
      const bool printsTitle =
          std::ranges::any_of(fields_, [](const Field& f) { return f.index == kTitleE; });
      if (printsTitle) texts[kNameE] = std::exchange(texts[kTitleE], {}) + ' ' + texts[kNameE];
      Record record;
      for (const Field& field : fields_) {
        // Capitals come first: afterwards the letters of an 8-bit font are no letters any more.
        QString text = texts.value(field.index);
        if (field.capitals) text = text.toUpper();
        text = encodings.encoded(text, field.font);
        record[nameOf(field.index)] = spread_ ? spread(field.index, text) : text;
      }
      records << record;
    }
    setRecords(records);
    return run();
  }

 private:
  QString option(const char* name) const { return GetConfig(key_ + name, "0"); }

  void addFields(int blank) {
    const int left = option("Inbangleft").toInt(), top = option("Inbangtop").toInt();
    for (const sql::Row row : db().query(
             "select * from UdeChitietIn where mathe = ? and isnull(KoIn, 0) = 0 order by Indexs", {blank})) {
      const int index = row.integer("Indexs");
      if (index < 0 || index >= kBlankFields) continue;
      const QString font = row.text("fname").isEmpty() ? QString("Times New Roman") : row.text("fname");
      fields_.append({index, font, row.flag("InHoa")});
      detail().add({.kind = report::Kind::Field,
                    .name = nameOf(index),
                    .left = left + report::millimetres(row.number("Trai")),
                    .top = top + report::millimetres(row.number("Tren")),
                    .width = report::millimetres(row.number("Rong")),
                    .height = report::millimetres(row.number("cao")),
                    .field = nameOf(index),
                    .font = {.face = report::faceNamed(font),
                             .size = row.isNull("fSize") ? 12 : row.number("fSize"),
                             .bold = row.flag("fBold"),
                             .italic = row.flag("fItalic")},
                    .align = alignOf(row.integer("Canhle"))});
    }
  }

  const QString key_;
  const bool spread_;
  QList<Field> fields_;
};

}  // namespace

Printout printDesignedBlank(int blank, const QStringList& students) {
  BlankPages pages(blank);
  const QHash<QString, BlankTexts> known = blankTexts(students);
  QList<BlankTexts> found;
  QStringList unknown;
  for (const QString& student : students) {
    const auto texts = known.constFind(student);
    texts == known.cend() ? void(unknown << student) : void(found << *texts);
  }
  if (found.isEmpty()) throw std::runtime_error("Không có hồ sơ nào để in.");
  Printout printout{pages.print(found), {}};
  if (!unknown.isEmpty()) printout.remarks << "Không có hồ sơ của: " + unknown.join(", ");
  return printout;
}
