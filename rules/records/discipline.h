#pragma once
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "sql/recordset.h"

namespace records {

/// Refuses a record of discipline without its term, or without a form that has a weight. `line` is where the
/// user sees it, from 1.
inline void checkDiscipline(const sql::Row& record, qsizetype line) {
  const QString form = record.text("MaHinhThuc").trimmed();
  if (record.integer("HocKy") <= 0) throw Refusal(QString("Phải nhập học kỳ. Dòng: %1").arg(line));
  if (form.isEmpty()) throw Refusal(QString("Phải nhập hình thức kỷ luật. Dòng: %1").arg(line));
  if (GetTrongSoTieuThuc(form).toDouble() == 0)
    throw Refusal(
        "Chưa cập nhật Trọng số cho Hình thức kỷ luật trong Dữ liệu hệ thống.\n"
        "1. Cảnh cáo.\n2. Ngừng tiến độ học tập.\n3. Thôi học.");
}

}  // namespace records
