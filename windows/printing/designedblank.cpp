#include "windows/printing/designedblank.h"

#include "report/report.h"
#include "reportlib/core/leftout.h"
#include "rules/common/messages.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/settings.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/graduation/blanks.h"
#include "rules/graduation/blanktexts.h"
#include "system/oldfonts.h"

using graduation::BlankTexts;

namespace {

constexpr int kSchoolName = 2, kNameE = 24, kTitleE = 27;
/// Class of graduation, number, and place in the register book; those in English.
constexpr int kRank = 5, kOfDiplomas[] = {kRank, 12, 13, 33, 35};
/// The diploma's number, its entry in the register book, and its day; those in English. The day of the entry
/// has a place on every new blank, and many schools never fill it in.
constexpr int kOfRegister[] = {12, 13, 35, 0, 10, 16, 37};
constexpr int kLongName = 40;  // of a school: its words are spread out, not its letters

report::Align alignOf(Qt::Alignment align) {
  return align == Qt::AlignRight     ? report::Align::Right
         : align == Qt::AlignHCenter ? report::Align::Centre
                                     : report::Align::Left;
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
  /// The sheet lies as the designer shows it, wide or tall.
  explicit BlankPages(graduation::Blank blank) : blank_(std::move(blank)) {
    if (blank_.sheet.isEmpty() || blank_.wholeSheet().isEmpty()) throw Refusal("Mẫu in chưa có khổ giấy.");
    title = blank_.name;
    page.paper = report::Paper::Custom;
    page.width = blank_.wholeSheet().width();
    page.height = blank_.wholeSheet().height();
    page.left = page.top = page.right = page.bottom = 0;
    detail().height = page.printableHeight();
    detail().ownSheet = true;
    blank_.fields.removeIf([](const auto& field) { return !field.value().printed; });
    for (const auto [index, field] : blank_.fields.asKeyValueRange()) addField(index, field);
  }

  /// Other blanks are cards and letters.
  bool isDiploma() const {
    return std::ranges::any_of(kOfDiplomas, [this](int index) { return blank_.fields.contains(index); });
  }

  /// Whether a diploma would leave a place empty that the register has still to fill.
  bool awaitsRegister(const BlankTexts& texts) const {
    return isDiploma() && std::ranges::any_of(kOfRegister, [&](int index) {
             return blank_.fields.contains(index) && texts[index].isEmpty();
           });
  }

  report::Document print(const QList<BlankTexts>& students) {
    const FontEncodings encodings;
    QList<Record> records;
    for (BlankTexts texts : students) {
      if (blank_.fields.contains(kTitleE))
        texts[kNameE] = std::exchange(texts[kTitleE], {}) + ' ' + texts[kNameE];
      Record record;
      for (const auto [index, field] : blank_.fields.asKeyValueRange()) {
        // Capitals come first: afterwards the letters of an 8-bit font are no letters any more.
        const QString text =
            encodings.encoded(field.capitals ? texts[index].toUpper() : texts[index], field.font);
        record[nameOf(index)] = blank_.spread ? spread(index, text) : text;
      }
      records << record;
    }
    setRecords(records);
    return run();
  }

 private:
  void addField(int index, const graduation::BlankField& field) {
    detail().add({.kind = report::Kind::Field,
                  .name = nameOf(index),
                  .left = blank_.shift.x() + report::millimetres(field.place.x()),
                  .top = blank_.shift.y() + report::millimetres(field.place.y()),
                  .width = report::millimetres(field.place.width()),
                  .height = report::millimetres(field.place.height()),
                  .field = nameOf(index),
                  .font = {.face = report::faceNamed(field.font),
                           .size = field.size,
                           .bold = field.bold,
                           .italic = field.italic},
                  .align = alignOf(field.align)});
  }

  graduation::Blank blank_;
};

}  // namespace

FontEncodings::FontEncodings() : abc_(GetConfig("abctext")) {
  const QString rest = GetConfig("vnitext", {}, Scope::School, &vni_);
  vni_ += rest;
}

QString FontEncodings::encoded(const QString& text, const QString& font) const {
  if (font.startsWith('.')) return sys::UnicodeToTcvn3(text, abc_);
  return font.startsWith("VNI-", Qt::CaseInsensitive) ? sys::UnicodeToVniWin(text, vni_) : text;
}

Printout printDesignedBlank(int blank, const QStringList& students) {
  BlankPages pages(graduation::loadBlank(blank));
  const QHash<QString, BlankTexts> known = graduation::blankTexts(students);
  // Whom the register has as recognised has graduated; one student alone gets his diploma in any case.
  QStringList doubtful;
  if (pages.isDiploma() && known.size() > 1)
    for (const auto& [student, texts] : known.asKeyValueRange())
      if (texts[kRank].isEmpty() || !isRecognised(texts[kRank])) doubtful += student;
  const grades::MarkBook book = grades::loadMarks(doubtful);
  QList<BlankTexts> found;
  QStringList unknown;
  Remarks failed, unregistered;
  for (const QString& student : students) {
    const auto texts = known.constFind(student);
    const grades::StudentMarks* marks = book.find(student);
    if (texts == known.cend()) {
      unknown << student;
    } else if (marks && !grades::hasCompleted(*marks)) {
      failed.insert(student, grades::kNotGraduated);
    } else {
      found << *texts;
      if (pages.awaitsRegister(*texts)) unregistered.insert(student, "hồ sơ cấp bằng chưa đủ số và ngày");
    }
  }
  QStringList remarks;
  if (!unknown.isEmpty()) remarks << "Không có hồ sơ của: " + unknown.join(", ");
  remarks << notPrinted(failed) << stillPrinted(unregistered);
  if (found.isEmpty()) throw Refusal((QStringList("Không có hồ sơ nào để in.") + remarks).join("\n"));
  return {pages.print(found), remarks};
}
