#pragma once
#include <QSet>

#include "rules/common/joining.h"
#include "rules/plans/markcolumns.h"

// One plan row split among its teachers: their hours, and the mark columns that are closed to each.

namespace plans {

struct TeacherShare : Share {
  QSet<QString> locked;  ///< keys of mark columns
};

struct Split {
  PlanRow row;
  QList<MarkColumn> columns;
  QList<TeacherShare> shares;  ///< the main teacher's first
  QSet<QString> lockedForAll;  ///< what a new teacher finds closed
};
Split loadSplit(qint64 planRow);

/// Stores the shares and, for the first study, the locks of the class and unit. The first teacher becomes the
/// main one. A share that got another teacher stays the same share; of two with one teacher the later counts,
/// as the last lock that changed does where the school doesn't lock teacher by teacher.
void saveSplit(Edited<Split>& split);
/// Where it was the main teacher's, the next teacher follows; who joined last gets his lessons to come.
/// Refuses one that has gone to another teacher since it was read.
void deleteShare(const PlanRow& row, const Share& share);

/// Columns as a share keeps them; added ones by their keys alone where their captions find no room.
QString columnList(const QList<MarkColumn>& columns);

}  // namespace plans
