#pragma once
#include <QGroupBox>

#include "rules/transcripts/decisions.h"

class QLineEdit;
namespace ui {
class ComboList;
class DateBox;
}  // namespace ui

namespace transcripts {

/// "Thông tin lưu trữ": which group of results a transcript shows, and why and when its students go to the
/// archive.
class DecisionPanel : public QGroupBox {
  Q_OBJECT
 public:
  DecisionPanel();

  /// Offers the results that such a review can have, with "all" chosen.
  void offerGroups(const Review& review);
  Outcome group() const;  ///< `None` for all
  QString groupName() const;
  /// Without period and history. Throws a `Refusal` unless a group, a reason and a day are chosen.
  Decision decision() const;

 signals:
  void groupChosen();
  void applied();

 private:
  ui::ComboList *CboXet_, *cboLydo_;
  ui::DateBox* day_;
  QLineEdit* txtGhiChu_;
};

}  // namespace transcripts
