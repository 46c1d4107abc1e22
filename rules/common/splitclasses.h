#pragma once
#include "rules/common/condition.h"

/// Of some lessons `l` of the timetable, under their weekly rows `w`, those that a class or study group has:
/// one that is split stands in several rooms at one time, and a lesson that lies within another one doesn't
/// count. Their teachers have given all of them. Those without a day or periods are not at one time.
inline Condition withoutHalves(const Condition& lessons) {
  // Greatest is what ends last; of those what begins first; and of equal ones the first.
  const QString reach = "l.Tiet2 * 1e12 - l.Tiet1 * 1e10 - l.ID";
  return lessons &&
         Condition{"l.ID not in (select h.ID from (select l.ID, " + reach + " as reach, max(" + reach +
                       ") over (partition by w.Malop, w.mahp, l.NgayHoc order by l.Tiet1) as furthest "
                       "from udeTKBCT l join udeTKB w on w.ID = l.TkbID where l.NgayHoc is not null and " +
                       lessons.sql + ") h where h.reach < h.furthest)",
                   lessons.values};
}
