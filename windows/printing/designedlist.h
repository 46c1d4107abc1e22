#pragma once
#include <QDialog>
#include <QStringList>
#include <array>

class QLineEdit;
class QSpinBox;
namespace ui {
class ComboList;
}

/// Whom a list is printed for, and what its window knows about the exam.
struct ListPrint {
  QString vKey;                    ///< name of the calling window, which keeps its own last choices
  QStringList VlistMaHs;           ///< student codes, a row each
  QStringList VstrSBD, VstrPhach;  ///< candidate numbers and anonymisation codes in the same order
  QString vmaHP;                   ///< course unit, or graduation component of the major
  QString Malop;          ///< class or study group with which all of them take the unit, if there is one
  QString VThoiGianThi;   ///< start, date, room, duration and batch of an exam with "|" between them
  QString VThongTinThem;  ///< a line in place of these
};

/// "In danh sách": prints students in one of the lists that the school designed. Shown beside the calling
/// window, and deleted when it closes:
///
///     (new InChung({.vKey = "udeDiemDanh", .VlistMaHs = codes}, this))->show();
class InChung : public QDialog {
  Q_OBJECT
 public:
  explicit InChung(ListPrint list, QWidget* owner = nullptr);
  void print(bool preview);

 private:
  QString typedToday() const;
  QString typedExam() const;
  void keepChoices() const;

  const ListPrint list_;
  ui::ComboList* templates_;
  QSpinBox *first_, *last_;
  std::array<QLineEdit*, 5> exam_;
};
