#pragma once
#include "windows/shared/fields/personlist.h"

class NumberPanel;

/// "Danh sách sinh viên": the records of a class to edit, or those of a study group to read.
class udeListHosoSV : public PersonList {
  Q_OBJECT
 public:
  explicit udeListHosoSV(const TreeChoice& choice);

 private:
  enum class Gender : quint8 { Female, Male, All };
  void addTools();
  bool isClass() const;
  QString listedClass() const override;
  void LoadHoSoList(Gender gender);
  template <Gender gender>
  void reload() {
    if (mayLeaveRows()) LoadHoSoList(gender);
  }
  sql::Recordset read() override;
  bool isListed(const RecordField& field) const override;
  void dress(int row, const sql::Row& student) override;
  void storeEdits(const records::Edits& edits) override;
  void checkTypedCodes();

  void addStudent();
  void PhatSinhMaHS();
  void showNumberPanel();
  void giveNumbers();
  void copyDown();
  bool mayReorder() const;
  void moveStudentUp();
  void moveStudentDown();
  void sortStudents();
  void importStudents();
  void deleteSelected();
  void leaveGroup(const QStringList& students, int rights);
  void removeClipboard();
  void chooseMonitor();
  void moveClipboardHere();
  void moveToRecordGroup();
  void editReductions();
  void editExemptions();
  void clipSelected();
  void clipAll();
  void givePasswords();
  void resetPasswords();
  void print();
  void printExamList();

  const QString BoPhanma_, BoPhanten_;
  const QStringList classes_;  ///< of the cohort that it was opened for
  Condition listed_;
  bool wholeList_ = false;  ///< no record kind is left out, so the rows' order is the class's
  QSet<QString> reduced_;
  records::GroupMarks group_;
  struct TypedCode {
    int row, column;
    QString before;
  };
  QList<TypedCode> typedCodes_;  ///< until the action ends
  QString codeBefore_;           ///< in the cell that is being changed
  NumberPanel* numbers_;
  QWidget* numbersLine_;
};
