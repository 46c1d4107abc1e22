#include "reportlib/transcripts/transcript.h"

#include <map>

#include "reportlib/core/papertitle.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/settings.h"
#include "rules/grades/results/storedresults.h"
#include "rules/graduation/diplomas.h"
#include "rules/transcripts/figures.h"
#include "system/machine.h"

using report::Align;

namespace results {
namespace {

/// "Thành tích học tập xuất sắc (Kỳ:1); ..."
QHash<QString, QString> rewardsOnRecord(const QStringList& students) {
  QHash<QString, QStringList> rewards;
  for (const sql::Row row :
       StudentRows(students,
                   "select mahs, NoiDungKT, MaLydo, HocKy from udeKhenthuong where mahs %1 "
                   "order by HocKy, stt, ID")) {
    QString reward = row.text(1).trimmed();
    if (reward.isEmpty()) reward = GetTieuThuc(row.text(2).trimmed());
    if (reward.isEmpty()) reward = "Khen thưởng";
    if (const int term = row.integer(3); term > 0) reward += QString(" (Kỳ:%1)").arg(term);
    rewards[row.text(0).trimmed()] << reward;
  }
  QHash<QString, QString> texts;
  for (const auto& [student, each] : rewards.asKeyValueRange()) texts[student] = each.join("; ");
  return texts;
}

QHash<QString, Notes> readNotes(const QStringList& students, const QString& usualDecision) {
  QHash<QString, Notes> notes;
  const grades::StoredResults stored(students);
  const QHash<QString, graduation::Diploma> diplomas = graduation::diplomasOf(students);
  const QHash<QString, QString> rewards = rewardsOnRecord(students);
  for (const QString& student : students) {
    const grades::StoredResult* course = stored.find(student, grades::ResultKind::Course);
    const transcripts::Decided decided =
        course ? transcripts::decidedIn(*course, {}) : transcripts::Decided();
    notes[student] = {.decision = graduation::decisionOf(diplomas.value(student), usualDecision),
                      .reward = decided.reviewedReward.value_or(decided.reward.value_or(QString())),
                      .discipline = decided.reviewedDiscipline.value_or(QString()),
                      .isReviewed = course != nullptr,
                      .rewardsOnRecord = rewards.value(student)};
  }
  for (const sql::Row row : StudentRows(students,
                                        "select mahs, mahp, GhiChuIn from udeMienThi where len(GhiChuIn) > 0 "
                                        "and mahs %1 order by ID desc"))
    notes[row.text(0).trimmed()].ofUnit.insert(row.text(1).trimmed(), row.text(2));
  return notes;
}

kit::Signers signersOf(Signed source) {
  kit::Signers signers;
  if (source == Signed::BySetting) {
    signers.signerPicture = report::loadPicture(GetSettingDbIni("chuky", "diem", {}, Scope::User));
  } else if (source != Signed::ByHand) {
    const QString stem = sys::appFolder() + (source == Signed::SchoolFiles ? "M1TC" : "M1CD");
    signers.preparerPicture = report::loadPicture(stem + "1.gif");
    signers.signerPicture = report::loadPicture(stem + "2.gif");
  }
  return signers;
}

/// Places what a model says.
class TranscriptPaper : public StudiesPaper {
 public:
  TranscriptPaper(const Model& model, const QString& HocKy, bool InRL)
      : model_(model), request_(HocKy, InRL, model.suffix), signers_(signersOf(model.signatures)) {
    page = {.left = model.left,
            .top = kit::printLength(QString("dsToanKhoa") + model.suffix, 300) + model.lowered,
            .right = model.right,
            .bottom = model.bottom};
    title = request_.title.section(u'|', 0, 0);
    if (isTinted()) stationery_.colourHead();
    if (model.shape == Shape::Years) dateAtFoot_ = std::exchange(stationery_.letterhead.placeAndDate, {});
  }

  void read(const QStringList& students) override { notes_ = readNotes(students, request_.SoQD); }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    const Transcript says = model_.InKetQua1SV({request_, student, *notes_.constFind(student.code)});
    if (hasBackground()) {
      const QRect& place = model_.background;
      sheet.page().add({.kind = report::Kind::Picture,
                        .left = place.left(),
                        .top = place.top(),
                        .width = place.width(),
                        .height = place.height(),
                        .picture = stationery_.background,
                        .stretch = false});
    }
    sheet.add(head(says));
    kit::Block end = closing(says);
    const kit::Table ruled = table(says);
    switch (model_.shape) {
      case Shape::Halves:
        kit::addHalves(sheet, ruled, says.units, says.last, end.height);
        break;
      case Shape::OneColumn:
        kit::addTable(sheet, ruled, says.units + says.last, end.height);
        break;
      case Shape::Years:
        kit::addSideBySide(sheet, ruled, says.years[0], says.years[1], end.height);
        break;
    }
    sheet.add(std::move(end));
    sheet.numberPages("Mã: " + student.number + ": " + student.name, model_.width);
  }

 private:
  bool isTinted() const { return model_.tinted && stationery_.hasBackground; }
  bool hasBackground() const { return !model_.background.isEmpty() && stationery_.hasBackground; }

  kit::Block head(const Transcript& says) const {
    const int width = model_.width;
    kit::Block block;
    if (model_.subtitled) {
      const QString subtitle = request_.title.section(u'|', 1, 1);
      kit::addHeading(block, stationery_, title, width, model_.titleTop, subtitle.isEmpty() ? 18 : 14);
      kit::addText(block, subtitle, {.width = width, .align = Align::Centre});
    } else {
      kit::addHeading(block, stationery_, request_.title, width, model_.titleTop);
    }
    kit::addText(block, says.decision,
                 {.width = width,
                  .font = {.size = says.decision.contains(u'\n') ? 10 : 11.5},
                  .align = Align::Centre});
    block.height = std::max(block.height + 90, model_.particularsTop);
    kit::addParticulars(block, says.particulars, model_.particulars, model_.colon, width);
    const int left = model_.particulars[0].caption;
    kit::addText(block, says.sentence, {.left = left, .width = width - left, .font = {.size = 11.5}});
    block.height += 75;
    // Sections that are counted in figures begin at the margin.
    const bool counted = !says.sectionTitle.isEmpty() && says.sectionTitle[0].isDigit();
    kit::addText(block, says.sectionTitle,
                 {.left = left,
                  .width = width - 2 * left,
                  .font = {.size = 12, .bold = true},
                  .align = counted ? Align::Left : Align::Centre,
                  .colour = isTinted() ? kit::kHeadColour : QColor(Qt::black)},
                 105);
    return block;
  }

  kit::Table table(const Transcript& says) const {
    return {.columns = says.columns,
            .left = model_.tableLeft,
            .secondLeft = model_.secondLeft,
            .headingHeight = model_.headingHeight,
            .rowHeight = request_.rowHeight,
            .size = model_.sizesAllCells ? request_.nameSize : 10,
            .shaded = !stationery_.onWhite,
            .headingColour = hasBackground() ? kit::kHeadColour : QColor(Qt::black)};
  }

  kit::Block closing(const Transcript& says) const {
    constexpr int kGap = 120;
    const int width = model_.width;
    const bool framed = model_.shape == Shape::Years && !says.summary.isEmpty();
    kit::Block block;
    block.height = framed ? 2 * kGap : kGap;
    kit::addSummary(block, says.summary, model_.firstFigure, model_.secondFigure,
                    framed ? width - kGap : width);
    if (framed)
      block.add({.kind = report::Kind::Rectangle,
                 .left = model_.tableLeft,
                 .top = kGap,
                 .width = width - model_.tableLeft,
                 .height = block.height - kGap});
    block.height += kGap;
    kit::addText(block, dateAtFoot_,
                 {.left = width / 2, .width = width / 2, .font = {.italic = true}, .align = Align::Centre},
                 30);
    kit::addSignatures(block, signers_, width, model_.namesAt);
    return block;
  }

  const Model& model_;
  const Request request_;
  const kit::Signers signers_;
  kit::Stationery stationery_;
  QString dateAtFoot_;
  QHash<QString, Notes> notes_;
};

/// A setting that is no number within its limits must not spoil every page.
double within(const QString& text, double least, double most, double preset) {
  const double number = text.toDouble();
  return number >= least && number <= most ? number : preset;
}

}  // namespace

Request::Request(const QString& HocKy, bool withConduct, const QString& suffix)
    : period(grades::periodFromText(HocKy)),
      InRL(withConduct),
      rowHeight(int(within(kit::printOption("CaoDongDiem", "250"), 120, 2000, 250))),
      printsRewards(kit::printOption("InKT") == "0"),
      KoHeSo(kit::printOption("KoHeSo") != "0"),
      koinTongTN(kit::printOption("koinTongTN") == "1"),
      thaykhoahinhthuc(kit::printOption("thaykhoahinhthuc") != "0"),
      Incaclanthitn(kit::printOption("Incaclanthitn", {}) == "1") {
  const QString sizeKey = "fontdsToanKhoa" + suffix;
  const StoredSettings stored({sizeKey, "SoQD", "noidungkhenky", "tengoitruong", "inDKmondieukien"});
  title = paperTitle("TenBCdsToanKhoa" + suffix, "BẢNG ĐIỂM");
  nameSize = within(stored.value(sizeKey), 4, 36, 10);
  SoQD = stored.value("SoQD");
  noidungkhenky = stored.value("noidungkhenky", kNothingNoted, Scope::User);
  tengoitruong = stored.value("tengoitruong");
  inDKmondieukien = stored.value("inDKmondieukien") == "1";
}

Printout printTranscripts(const QString& VstrCode, const QString& HocKy, bool InRL,
                          const std::function<const Model&(const QString&)>& modelOf) {
  std::map<const Model*, TranscriptPaper> papers;
  return kit::printStudents(VstrCode, [&](const QString& code) -> kit::StudentPaper& {
    const Model& model = modelOf(code);
    return papers.try_emplace(&model, model, HocKy, InRL).first->second;
  });
}

}  // namespace results
