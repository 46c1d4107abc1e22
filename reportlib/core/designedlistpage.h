#pragma once
#include "reportlib/core/listtemplate.h"
#include "reportlib/core/schoolreport.h"
#include "reportlib/core/students.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/texts/infoblock.h"

/// Who is on a list that the school designed, and what it is for.
struct ListSubject {
  QStringList students;
  QString unit;  ///< course unit, graduation component of the major, or field of an entrance exam's mark
  /// Start, date, room, duration and batch of an exam with "|" between them; a text without "|" stands as it
  /// is.
  QString exam;
  QStringList candidateNumbers, anonymisationCodes;  ///< in the order of the students
  QString owner;  ///< class or study group with which all of them take the unit, if there is one
};

/// A list of students in the columns of a template: for an exam room, to sign, to fill marks in. What it is
/// about stands under its title as labels and values in columns, or as free lines, whichever the school has
/// chosen.
class rptDSTaoMau : public SchoolReport {
 public:
  rptDSTaoMau(const ListSubject& subject, const ListTemplate& list, bool inColumns);
  QStringList remarks() const { return remarks_; }

 private:
  struct Column {
    QString field;  ///< of the records
    QString code;   ///< in capitals
    QString caption;
    int left, width;
    bool isMark;  ///< under the common caption
  };
  struct Exam {
    QString start, date, room, duration, batch;
  };
  struct Fees;

  void chooseColumns();
  void addHead();
  QString subjectName() const;
  QList<InfoPair> infoPairs() const;
  QString infoLines() const;
  void addHeadings();
  void addCells();
  void addFoot();
  Remarks absentees() const;
  void readRows();
  QVariant valueOf(const Column& column, const sql::Row& student, int place) const;

  const StudentRecords records_;
  QStringList remarks_;
  const ListSubject subject_;  ///< with those whose records the user may see
  const ListTemplate list_;
  const bool inColumns_;
  const Everybody whom_;
  Exam exam_;
  std::vector<Column> columns_;
};
