#pragma once
#include <QDialog>
#include <QMap>
#include <QVariant>

#include "rules/exams/printoptions.h"

class QCheckBox;
class QLineEdit;
class QRadioButton;
class QSpinBox;
namespace ui {
class ComboList;
}

/// "Tùy chọn báo cáo": how the papers of exams are printed, and how anonymisation codes are given.
class udeInThiTN : public QDialog {
  Q_OBJECT
 public:
  /// Graduation exams have options of their own. The line about the term can be set where the exam's is known
  /// (`exams::termOf`).
  explicit udeInThiTN(bool isTotnghiep = false, const QString& term = {});
  static void ask(bool isTotnghiep = false, const QString& term = {});

  void luuIn();

 private:
  QWidget* makeTexts();
  QWidget* makeSwitches();
  QWidget* makeCodes();
  void loadIn();
  void turnTo(exams::Paper paper);
  void showPaper(const exams::PrintOptions& options);
  /// Those of a paper, with what the boxes say of all papers.
  exams::PrintOptions withCommon(exams::PrintOptions options) const;
  exams::PrintOptions shown() const;
  QVariantList ofAllPapers() const;
  bool isChanged() const;

  const bool graduation_, forSchool_;
  const QString examTerm_;
  exams::Paper paper_ = exams::Paper::List;
  QMap<exams::Paper, exams::PrintOptions> seen_;    ///< as they were read
  QMap<exams::Paper, exams::PrintOptions> edited_;  ///< on tabs that were left, until they are saved
  bool paperEdited_ = false;
  QVariantList stored_;

  ui::ComboList* title_;
  QLineEdit* term_;
  QSpinBox *blankRows_, *rowHeight_, *block_;
  QList<QLineEdit*> texts_;
  QList<QCheckBox*> switches_;
  QRadioButton *random_, *ascending_;
};
