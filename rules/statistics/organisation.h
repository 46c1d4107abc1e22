#pragma once
#include "rules/statistics/table.h"

// Counts along the school's organisation: faculties, their running majors, and the classes of these.

namespace statistics {

/// The studying and archived students of every running class, under cohort names, in the whole faculty in
/// which the node lies.
Table ThongKeNganhLop(const QString& node);

enum class Grouping : quint8 { ByYear, ByCohortName };
/// The same for just the classes under the node. Without `detailed` the faculties are folded, and those
/// without students left out.
Table ThongKeSinhVien(const QString& node, Grouping grouping, bool detailed);
/// The staff of every unit, and of its majors.
Table ThongKeGiaoVien(bool detailed);

/// The form teachers, each with the classes under the node.
Table TKChuNhiem(const QString& node);

enum class CurriculumView : quint8 {
  Lessons,         ///< required periods beside the planned ones
  PublishedMarks,  ///< the components of each course unit, and which of them the web shows
};
/// The curriculum under every class; it is unfolded where the node is a class.
Table ThongKeBaiGiangLop(const QString& node, CurriculumView view);

}  // namespace statistics
