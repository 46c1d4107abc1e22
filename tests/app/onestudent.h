#pragma once
#include "tests/support/pages.h"
#include "tests/support/reopenedclass.h"
#include "windows/records/recordwindow.h"

// What a student reaches, made and read back wherever it is told.

/// 8.4 in every unit and in every subject of the graduation exam, at the first attempt and without
/// discipline.
inline void makeUsual(const QString& student) {
  const QString marks = "udediem" + student.left(5);
  for (const char* table : {"udeKyLuat", "udeMienThi"})
    db().exec(QString("delete from %1 where mahs = ?").arg(table), {student});
  db().exec("delete from " + marks +
                " where mahs = ? and (lan in (2, 3, 97) and mahp not like 'RL%' or mahp in ('LAN1', 'TN'))",
            {student});
  db().exec("update " + marks + " set diem = 8.4, ketqua = null where mahs = ? and mahp not like 'RL%'",
            {student});
  db().exec("insert into " + marks +
                " (mahs, mahp, maheso, diem) select ?, 'TN', 'TN' + MaDiem, 8.4 from udeNganhdiem where "
                "manganh = ?",
            {student, student.left(5)});
  db().exec("insert into " + marks + " (mahs, mahp, maheso, lan, diem) values (?, 'TN', '', 100, 8.4)",
            {student});
}

inline void makeDisciplined(const QString& student) {
  db().exec("insert into udeKyLuat (mahs, HocKy, mahinhthuc, xet) values (?, 1, 'KL93', 1)", {student});
}

/// Failed at first, and 8.4 after the second sitting.
inline void makeRetaken(const QString& student, const QString& unit) {
  const QString marks = "udediem" + student.left(5);
  db().exec("update " + marks + " set diem = 4 where mahs = ? and mahp = ? and lan in (1, 99)",
            {student, unit});
  db().exec("insert into " + marks + " (mahs, mahp, maheso, lan, diem) values (?, ?, 'KD02', 2, 8.4)",
            {student, unit});
}

/// The final marks in the list of his record, by their captions.
inline QHash<QString, QString> toldByRecord(const QString& student) {
  udeHoso record({"sv", student});
  record.openPage("diem");
  const grid::Grid& list = record.grid();
  QHash<QString, QString> told;
  for (int row = 1; row <= list.rowCount(); ++row) told[list.text(row, "TenHP")] = list.text(row, "KD10");
  return told;
}

/// What a paper tells behind the first of the captions that it has: in the same text, or right of it.
inline QStringList toldByPaper(const report::Document& paper, const QStringList& captions) {
  static const QRegularExpression kBullet("^[-*\\d.\\s]+");
  for (const QString& caption : captions) {
    bool has = false;
    for (int i = 0; i < paper.pageCount(); ++i) {
      const report::Document::Page& page = paper.page(i);
      const report::Box* found = nullptr;
      QStringList beside;
      for (const report::Box* box : page.cells(true)) {
        const QString text = page.textOf(*box).trimmed(), bare = QString(text).remove(kBullet);
        if (found && box->top == found->top && box->left > found->left && text != ":")
          beside << (bare.isEmpty() ? text : bare);
        if (found || bare.section(u':', 0, 0).trimmed().compare(caption, Qt::CaseInsensitive) != 0) continue;
        if (const QString value = bare.section(u':', 1).trimmed(); !value.isEmpty()) return {value};
        found = box;
        has = true;
      }
      if (!beside.isEmpty()) return beside;
    }
    if (has) return {};
  }
  return {};
}
