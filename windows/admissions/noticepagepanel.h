#pragma once
#include <QScrollArea>
#include <array>

#include "rules/admissions/noticelayout.h"

class QCheckBox;
class QSpinBox;

/// The page settings of a notice template, and the tags that its lines may hold.
class NoticePagePanel : public QScrollArea {
  Q_OBJECT
 public:
  explicit NoticePagePanel(bool editable);
  admissions::NoticePage page() const;
  void setPage(const admissions::NoticePage& page);

 signals:
  void edited();

 private:
  using Place = std::array<QSpinBox*, 4>;
  QSpinBox* measure();

  Place logo_, frame_;
  QSpinBox *lineSpacing_, *topMargin_;
  QCheckBox *withLogo_, *withFrame_, *withoutSchool_;
};
