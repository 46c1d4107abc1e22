#pragma once
#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/exams/candidates.h"
#include "rules/exams/roundchanges.h"
#include "tests/support/smallschool.h"
#include "widgets/combolist.h"

// What the tests of exams start from.

inline const QString kFirstYear = "1010125A21", kOtherFaculty = "1020225A23";

inline QStringList studentsIn(const QString& classCode) {
  QStringList codes;
  for (const sql::Row row :
       db().query("select mahs from udeHoSoSV where mahs like ? and isnull(luu, 0) = 0 order by stt",
                  {classCode + '%'}))
    codes += row.text(0);
  return codes;
}

/// One that the class studies now.
inline QString firstUnit() {
  return db()
      .value("select top 1 mahp from udeHocBong where Malop = ? and lanhb = 1 order by stt", {kFirstYear})
      .text();
}

inline qint64 addRound(const QStringList& classes = {kFirstYear}) {
  Edited<exams::Exam> round{
      .now = {.name = "Thi thử", .majors = {classes.first().left(5)}, .classes = classes}};
  return exams::saveRound(round);
}

inline void hold(qint64 exam) { db().exec("update udeKhoaThi set tcThi = 1 where ID = ?", {exam}); }

/// The message; empty when the action went through.
inline QString refusalOf(const std::function<void()>& action) {
  try {
    action();
    return {};
  } catch (const Refusal& refusal) {
    return refusal.what();
  }
}

/// As the user does, by the beginning of an item's text or by its key.
inline void pick(QWidget& window, const char* list, const QString& item) {
  auto* box = window.findChild<ui::ComboList*>(list);
  QVERIFY2(box->selectKey(item) || box->selectText(item, false), qPrintable(item));
  emit box->chosen(box->current());
}
