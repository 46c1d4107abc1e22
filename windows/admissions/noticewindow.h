#pragma once
#include "rules/admissions/noticelayout.h"
#include "windows/base/childwindow.h"

class NoticePagePanel;
class QLineEdit;

/// "Tuỳ biến in thông báo": the wording of the notice templates or, for `choice.print` "giaybao", of the
/// admission letter. The preview is of the choice's students; without a kind of print, of the clipboard's.
class udeGiaybao : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeGiaybao(const TreeChoice& choice);
  void choose(const TreeChoice& choice) override;

 private:
  static const ToolOf<udeGiaybao> kTools[];
  void addBoxes();

  void offerTemplates(int chosen);
  void followTemplate();
  void read();
  void readAgain();
  void showLines(std::span<const admissions::NoticeLine> lines);
  int rowOf(int line) const;
  int chosenLine() const;
  void showLine(int number, const admissions::NoticeLine& line);
  void dressText(int row);
  admissions::NoticeLine lineAt(int number) const;
  admissions::NoticeLayout editedNotice() const;

  bool save() override;
  void saveAll() { save(); }
  void showTemplate(const admissions::NoticeTemplate& notice);
  /// What `layout` has in place of the notice as it was read; `show` takes over what stands then.
  void saveParts(const admissions::NoticeLayout& layout,
                 const std::function<void(const Edited<admissions::NoticeLayout>&)>& show);
  void addTemplate();
  void addNotice(const admissions::NoticeLayout& notice);
  void saveTemplate();
  void deleteTemplate();
  void beginAnew();

  int blockEnd(int line) const;
  void insertLine();
  void deleteLine();
  void moveLine(int step);
  void moveUp() { moveLine(-1); }
  void moveDown() { moveLine(1); }
  void pasteCells() { grid_->paste(); }

  void togglePanel();
  void toggleSize();
  void preview();
  void finish() { close(); }

  grid::Grid* grid_;
  NoticePagePanel* panel_;
  QWidget *content_, *boxes_ = nullptr;
  ui::ComboList *templates_, *papers_, *models_;
  QLineEdit* name_;

  QStringList vmaCanIn_;
  bool isLetter_ = false;
  admissions::NoticeLayout notice_;  ///< as it is stored
  admissions::LetterLayout letter_;
  int fullHeight_ = 0;
};
