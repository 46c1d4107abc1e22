#pragma once
#include "rules/common/editedlist.h"

// A student's rewards and discipline, which the assessment sheet and the student's record keep.

namespace attendance {

inline constexpr char kRewardTable[] = "udeKhenthuong", kDisciplineTable[] = "udeKyLuat";

struct RecordList {
  QString table;  ///< one of the two
  QString student;
  sql::Recordset records;
  sql::Recordset seen;    ///< the same as they were read
  Lines lines;            ///< as the user left them
  QList<qint64> removed;  ///< IDs of the records whose lines were emptied
};
RecordList loadRecordList(const QString& table, const QString& student);

bool isRecordList(const QString& table);
/// Stores the lists, all or nothing, and ranks the terms anew whose discipline changed. Refuses
/// - incomplete discipline;
/// - a term that doesn't fall into its year, or into this school year where none is given;
/// - every change in a term for which the user's right in `command` doesn't let him enter conduct.
void saveRecordLists(const QString& command, QList<RecordList> lists);

}  // namespace attendance
