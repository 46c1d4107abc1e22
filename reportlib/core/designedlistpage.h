#pragma once
#include "reportlib/core/listtemplate.h"
#include "reportlib/core/schoolreport.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/texts/infoblock.h"
#include "sql/recordset.h"

/// Who is on a list that the school designed, and what it is for.
struct ListSubject {
  QStringList students;
  QString unit;  ///< course unit, or graduation component of the major
  /// Start, date, room, duration and batch of an exam with "|" between them; a text without "|" stands as it
  /// is.
  QString exam;
  QStringList candidateNumbers, anonymisationCodes;  ///< in the order of the students
  QString className;                                 ///< in place of the class that the students are in
};

/// A list of students in the columns of a template: for an exam room, to sign, to fill marks in. What it is
/// about stands under its title as labels and values in columns, or as free lines, whichever the school has
/// chosen.
class rptDSTaoMau : public SchoolReport {
 public:
  rptDSTaoMau(ListSubject subject, const ListTemplate& list, bool inColumns);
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
  QString termLine() const;
  QList<InfoPair> infoPairs() const;
  QString infoLines() const;
  void addHeadings();
  void addCells();
  void addFoot();
  Remarks absentees() const;
  void readRows();
  QVariant valueOf(const Column& column, const sql::Row& student, int place) const;

  const ListSubject subject_;
  const ListTemplate list_;
  const bool inColumns_;
  const QString first_;    ///< the first student's code
  QString class_, major_;  ///< codes; empty when the students are in several
  QString className_, majorName_;
  Exam exam_;
  std::vector<Column> columns_;
  QHash<QString, int> terms_;  ///< in which the classes study the unit
  QStringList remarks_;
};
