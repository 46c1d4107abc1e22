#include "windows/exams/allocation/candidatelist.h"

#include <QCheckBox>

#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/exams/printoptions.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/lists/menu/gridactions.h"

namespace exams {

CandidateList::CandidateList(grid::Grid* grid, const ExamChoice& chosen)
    : QObject(grid),
      byEnvelope(new QCheckBox("Theo túi")),
      envelopes(new ui::ComboList),
      grid_(grid),
      chosen_(chosen) {
  byEnvelope->setObjectName("chkTui");
  envelopes->setObjectName("cboTui");
  envelopes->setEnabled(false);
  connect(byEnvelope, &QCheckBox::toggled, envelopes, &QWidget::setEnabled);
  connect(grid_, &grid::Grid::changed, this, &CandidateList::noteEdit);
  connect(grid_, &grid::Grid::changesFinished, this, &CandidateList::storeEdits);
  tellStoredAtOnce(*grid_);
}

void CandidateList::showRoom(const QString& room) {
  byEnvelope->setChecked(false);
  viewed_.reset();
  if (!chosen_.subject().isEmpty() && !room.isEmpty()) viewed_ = {.room = room};
  LoadDSPhong();
}

void CandidateList::showEnvelope() {
  chosen_.needSubject();
  viewed_ = {.envelope = envelopes->currentNumber(), .order = Among::Order::Envelope};
  LoadDSPhong();
}

void CandidateList::read() {
  LoadTui();
  LoadDSPhong();
}

void CandidateList::LoadTui() {
  const int chosen = envelopes->currentNumber();
  ui::ComboItems items{allItem()};
  for (const auto& [number, papers] : envelopesOf(chosen_.round.id, chosen_.subject()))
    items.append({.text = QString("%1 (%2)").arg(number).arg(papers), .number = number});
  envelopes->setItems(items);
  if (!envelopes->selectNumber(chosen)) envelopes->setCurrentIndex(0);
  if (viewed_ && !viewed_->room) viewed_->envelope = envelopes->currentNumber();
}

void CandidateList::LoadDSPhong() {
  if (!viewed_) {
    grid_->clear();
    return grid_->setTitle("Chọn môn cần xem, rồi chọn phòng thi");
  }
  grid_->setTitle(viewed_->room ? "Danh sách phòng thi: " + *viewed_->room
                                : "Danh sách túi: " + envelopes->current().text);
  const QList<Candidate> candidates = candidatesOf(chosen_.round.id, chosen_.subject(), *viewed_);
  listed_.clear();
  for (const Candidate& one : candidates) listed_.insert(one.id, one);
  showCandidates(*grid_, candidates, !viewed_->room);
}

void CandidateList::giveCodes() {
  const QString subject = chosen_.needSubject();
  const CodeOptions options = loadCodeOptions();
  QList<qint64> candidates;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!options.random || grid_->isRowVisible(row)) candidates += grid_->rowId(row);
  if (!options.random && (!viewed_ || viewed_->room || viewed_->envelope != 0))
    throw Refusal("Chọn tất cả các túi để phát sinh số phách");
  Remarks leftOut;
  const auto give = [&](OldCodes old) {
    const qint64 round = chosen_.round.id;
    return options.random ? PhatSinhPhachNgauNhien(round, subject, candidates, options.block, old, &leftOut)
                          : PhatSinhPhachTuanTu(round, subject, candidates, old, &leftOut);
  };
  const int given = give(OldCodes::Keep);
  tellOf(leftOut);
  if (given == 0 && !candidates.isEmpty() && askForNewCodes()) give(OldCodes::Replace);
  grid::Grid::keepPlaces([this] { LoadDSPhong(); });  // a filter says who gets codes the next time, too
}

void CandidateList::clearCodes() {
  const QString subject = chosen_.needSubject();
  if (!AskLoss(QString("Xóa số phách hiện tại của khóa thi: %1\nHọc phần: %2\nBạn chắc chắn xóa???")
                   .arg(chosen_.round.name, chosen_.subjects.current().text)))
    return;
  exams::clearCodes(chosen_.round.id, subject);
  grid::Grid::keepPlaces([this] { LoadDSPhong(); });
  ShowInfoMsg("Đọc lại danh sách phòng thi để kiểm tra số phách đã xóa");
}

void CandidateList::setEnvelope(const QList<int>& rows, int envelope) {
  lists::Edits edits;
  for (const int row : rows) edits.append({row, "tui", QString::number(envelope)});
  edits = lists::decideEdits(*grid_, edits);
  QList<PaperChange> changes;
  for (const grid::Grid::Edit& edit : std::as_const(edits))
    changes += PaperChange{.candidate = grid_->rowId(edit.row), .line = edit.row, .envelope = envelope};
  SavePhachTui(chosen_.round.id, chosen_.needSubject(), changes);
  for (const grid::Grid::Edit& edit : std::as_const(edits)) {
    grid_->setNumber(edit.row, "tui", envelope);
    listed_[grid_->rowId(edit.row)].envelope = envelope;
  }
  LoadTui();
}

void CandidateList::noteEdit(int row, int column) {
  PaperChange change{.candidate = grid_->rowId(row), .line = row};
  change.seen = listed_.value(change.candidate);
  const int number = std::max(grid_->text(row, column).toInt(), 0);
  if (column == grid_->column("SoPhach")) change.code = number;
  if (column == grid_->column("tui")) change.envelope = number;
  if (column == grid_->column("GhiChu")) change.note = grid_->text(row, column);
  edits_ += change;
}

/// What was refused doesn't stay on the screen.
void CandidateList::storeEdits() {
  const QList<PaperChange> edits = std::exchange(edits_, {});
  if (edits.isEmpty()) return;
  const auto lost = std::ranges::count_if(
      edits, [](const PaperChange& edit) { return edit.code == 0 && edit.seen->code > 0; });
  const bool agreed = lost < 2 || lists::isCopying() ||
                      AskLoss(QString("Xóa số phách của %1 thí sinh?\n"
                                      "Bài thi đã ghi số phách sẽ không còn đúng người.")
                                  .arg(lost));
  if (!agreed) grid::Grid::refuse({});
  const bool stored = agreed && guarded("QL_udePhongThi", [&] {
                        SavePhachTui(chosen_.round.id, chosen_.needSubject(), edits);
                      });
  for (const PaperChange& edit : edits) {
    Candidate& one = listed_[edit.candidate];
    one.code = edit.code.value_or(one.code);
    one.envelope = edit.envelope.value_or(one.envelope);
    one.note = edit.note.value_or(one.note);
  }
  guarded("QL_udePhongThi", [&] {
    LoadTui();
    if (!stored || edits.size() > 1) LoadDSPhong();  // of several somebody may have been left out
  });
}

}  // namespace exams
