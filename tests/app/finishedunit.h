#pragma once
#include "rules/common/mainwindow.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/session.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/register/studyregister.h"
#include "rules/marksheet/restudies.h"
#include "tests/marksheet/taught.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/pressing.h"
#include "widgets/combolist.h"
#include "windows/catalog/commands.h"
#include "windows/catalog/groupmembers.h"
#include "windows/exams/register/registereditor.h"
#include "windows/exams/register/retakewindow.h"
#include "windows/marksheet/restudypanel.h"

// How clerks bring somebody to study a unit again, and take that back.

/// A unit whose exam the class has sat. The first student has passed in the second sitting.
struct Finished : Taught {
  QString student = students[0], host;  ///< another class
  QString lastYears = unit + "2499", group = unit + "2599";

  Finished() {
    QList<grades::MarkEdit> marks{{student, "KD02", 8}};
    for (const QString& one : students) marks += {{one, "KD98", 4}, {one, "KD01", 2}};
    grades::storeMarks(sheetOf(classCode), marks);
    host =
        one("select max(Malop) from udeLop where left(Malop, 5) = '10101' and Malop <> ? and "
            "isnull(ketthuc, 0) = 0",
            {classCode});
    for (const QString& one : {lastYears, group})
      db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, ?)", {one, one});
  }

  /// In which classes and groups take the unit.
  QHash<QString, int> years() const {
    QHash<QString, int> found{{lastYears, 2024}, {group, 2025}};
    for (const QString& code : {classCode, host}) {
      const int term =
          one("select max(lanhb) from udeHocBong where Malop = ? and mahp = ?", {code, unit}).toInt();
      found[code] = 2000 + code.mid(5, 2).toInt() + (term - 1) / 2;
    }
    return found;
  }
  /// The class of the next cohort, which has all exams before it.
  QString nextCohort() const {
    const QString next =
        classCode.left(5) + QString::number(classCode.mid(5, 2).toInt() + 1) + classCode.mid(7);
    if (count("udeLop where Malop = ?", {next}) > 0) return next;
    db().exec("insert into udeLop (Malop, tenlop, ketthuc) values (?, 'N', 0)", {next});
    db().exec(
        "insert into udeHocBong (Malop, mahp, lanhb) select ?, mahp, lanhb from udeHocBong where Malop = ?",
        {next, classCode});
    for (const char* number : {"01", "02", "03"})
      db().exec("insert into udeHoSoSV (mahs, Hoten, stt) values (?, 'N', 1)", {next + number});
    return next;
  }
  grades::RegisterEntry entry() const { return grades::StudyRegister({student}, unit).entry(student, unit); }

  grades::MarkEntry sheetOf(const QString& owner) const { return {grades::kMarkSheetCommand, unit, owner}; }
  void enterNewMarks(const QString& owner) const {
    grades::storeMarks(sheetOf(owner), {{student, "KD98", 5}, {student, "KD01", 3}});
  }
  /// Where he is on the sheet beside his own class.
  QStringList places() const {
    QStringList owners;
    if (codesOf(marksheet::LoadDanhSachHocLai(host, unit)).contains(student)) owners += host;
    for (const QString& one : {lastYears, group})
      if (codesOf(listStudents(one)).contains(student)) owners += one;
    return owners;
  }
};

inline void useOnGroup(const QString& command, const QString& group) {
  CommandRegistry commands;
  catalog::addCommands(commands);
  commands.find(command)->action({.kind = "nh", .code = group, .name = "N"});
}

/// `again` answers the questions whether he studies it again.
inline void addToGroup(const Finished& taught, const QString& group, Answers& answers,
                       const QVariantList& again) {
  gClipSV = {taught.student};
  for (const QVariant& answer : QVariantList{true} + again) answers.give(answer);
  useOnGroup("nh_add", group);
}

inline void cancelInGroup(const Finished& taught, const QString& group, bool cancelled) {
  Nhom_QuaTrinh window({.kind = "nh", .code = group});
  window.grid().editCell(window.grid().findRow(taught.student), "huy", cancelled ? "1" : "0");
}

inline void moveToGroup(const Finished& taught, const QString& from, const QString& to, Answers& answers,
                        const QVariantList& again) {
  Nhom_QuaTrinh window({.kind = "nh", .code = from});
  window.grid().setCurrentCell(window.grid().findRow(taught.student), "quatrinh");
  answers.giveDialog([&](QDialog& dialog) { return dialog.findChild<ui::ComboList*>()->selectKey(to); });
  for (const QVariant& answer : QVariantList{true} + again) answers.give(answer);
  window.DoToolBar("chuyen");
}

inline void usePanel(const Finished& taught, const char* button) {
  gClipSV = {taught.student};
  RestudyPanel panel;
  panel.load(taught.sheetOf(taught.host));
  if (auto* list = panel.findChild<grid::Grid*>("gridHL"); list->rowCount() > 0) list->setCurrentCell(1, 1);
  press(panel, button);
}

inline void tickInRegister(const Finished& taught, bool again) {
  udeCamThi window({.kind = "lo", .code = taught.classCode});
  chooseIn(window, "cboHocPhan", taught.unit);
  window.grid().editCell(window.grid().findRow(taught.student), "hl", again ? "1" : "0");
  window.DoToolBar("save");
}

inline void takeOffList(const Finished& taught, Answers& answers) {
  udeDiem_ThiLai window({.kind = "lo", .code = taught.classCode});
  window.DoToolBar("refresh1");
  chooseIn(window, "cboHocPhan", taught.unit);
  window.grid().setCurrentCell(window.grid().findRow(taught.student), "hoten");
  answers.give(true);
  window.DoToolBar("xoa");
}
