#pragma once
#include "rules/common/condition.h"

/// Of some lessons `l` of the timetable, under their weekly rows `w`, those that a class or study group has:
/// one that is split stands in several rooms at one time, and only the longest of these lessons counts. Their
/// teachers have given all of them. Those without a day or periods are not at one time.
inline Condition withoutHalves(const Condition& lessons) {
  return {
      "l.ID in (select h.ID from (select l.ID, l.NgayHoc, l.Tiet2, "
      "max(l.Tiet2) over (partition by w.Malop, w.mahp, l.NgayHoc order by l.Tiet1) as latest, "
      "row_number() over (partition by w.Malop, w.mahp, l.NgayHoc, l.Tiet2 order by l.Tiet1, l.ID) as place "
      "from udeTKBCT l join udeTKB w on w.ID = l.TkbID where " +
          lessons.sql +
          ") h where h.NgayHoc is null or h.Tiet2 is null or h.Tiet2 = h.latest and h.place = 1)",
      lessons.values};
}
