#include "windows/shared/students/clipmoves.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/session.h"
#include "rules/grades/register/studyregister.h"
#include "rules/records/students.h"
#include "rules/transcripts/repeatedterms.h"
#include "windows/base/commands.h"

namespace {

constexpr char kWarning[] =
    "Khi chuyển (các) sinh viên này sang lớp khác, \nhệ thống sẽ tự động chuyển toàn bộ dữ liệu liên quan "
    "theo "
    "mã mới được phát sinh tự động.\n";

bool moveClipboard(const QStringList& questions, const QString& target, const QString& command,
                   const QString& happened) {
  QStringList students = clippedStudents();
  LoadClip();
  if (students.isEmpty()) throw Refusal("Trong Clipboard không có mã sinh viên nào!");
  if (!std::ranges::all_of(questions, AskYesNo)) return false;
  const QSet<QString> anyway =
      askAbout(records::notMeantForClass(students, target),
               isApplicant(target) ? "Vẫn chuyển những người này vào nhóm tuyển sinh?"
                                   : "Vẫn chuyển những người này vào lớp?",
               students);
  if (students.isEmpty()) return false;
  const MoveResult result = records::moveStudents(students, target, command, happened, {}, anyway);
  gClipSV.clear();
  LoadClip();
  tellOfMove(result, QString("%1 hồ sơ được chuyển vào lớp mới").arg(result.moved));
  askWhoRepeats(result, command);
  return true;
}

}  // namespace

bool AddToClipboardList(const QString& classCode, const QString& command) {
  return moveClipboard(
      {QString("Cần kiểm tra Clipboard trước khi chuyển lớp (Cửa sổ tiện ích).\n\nCó <<%1>> sinh viên "
               "trong bộ nhớ tạm.\nChắc chắn chuyển vào lớp này?")
           .arg(clippedStudents().size()),
       kWarning + QString("Chắc chắn chưa?")},
      classCode, command, {});
}

bool ChangeMaHs(const QString& group, const QString& command, const QString& happened) {
  return moveClipboard({kWarning + ("Vào nhóm: " + GetLopHPInfo(group)) + "\nChắc chắn chưa?"}, group,
                       command, happened);
}

void askWhoRepeats(const MoveResult& move, const QString& command) {
  const QStringList students = transcripts::mayRepeat(move);
  if (!students.isEmpty() &&
      AskLoss("Những học viên này có học phần chưa đạt, quyết định, kỷ luật hoặc điểm rèn luyện cộng, trừ "
              "trong các học kỳ mà lớp mới chưa kết thúc:\n" +
              namesOf(students) +
              "\n\nHọ học lại các học kỳ đó?\n"
              "Có: quyết định và kỷ luật cũ không còn được tính, điểm của học phần chưa đạt được cất riêng, "
              "điểm rèn luyện được chấm lại từ đầu.\n"
              "Không: quyết định và kỷ luật cũ tính cho năm học này, cả điểm cộng, trừ; "
              "điểm mới ghi đè lên điểm chưa đạt."))
    transcripts::repeatOpenTerms(students, command);
}

QString namesOf(const QStringList& students) {
  QStringList names;
  for (const QString& student : students.mid(0, kNamesShown)) names += GetHoSoSV(student).name;
  return names.join('\n') + (students.size() > kNamesShown ? "\n..." : "");
}

void tellOfMove(const MoveResult& result, const QString& done) {
  const auto hasMoved = [&](const QString& code) { return result.newCodes.contains(code); };
  if (gClipSV.removeIf(hasMoved) > 0) LoadClip();  // else it would miss their old codes
  emit recordNews().studentsChanged(result.newCodes.keys() + result.newCodes.values());
  QStringList told(result.failed.isEmpty()
                       ? done
                       : QString("Đã chuyển %1 hồ sơ. Chưa chuyển được:\n").arg(result.moved) +
                             result.failed.join('\n'));
  told += result.split;
  if (const Remarks archived = archivedAmong(result.newCodes.values()); !archived.isEmpty())
    told += "Vẫn là hồ sơ lưu cho đến khi được chuyển vào nhóm \"Đang theo học\":\n" +
            linesOf(archived).join('\n');
  told.removeAll(QString());
  if (told.isEmpty()) return;
  result.failed.isEmpty() ? ShowInfoMsg(told.join("\n\n")) : ShowErrorMsg(told.join("\n\n"));
}

bool askWhoComesBack(const QString& question, const QStringList& students) {
  const QString archived = linesOf(archivedAmong(students)).join('\n');
  return AskLoss(archived.isEmpty() ? question : question + "\n\nTrong danh sách có:\n" + archived);
}

void askWhoMissedExams(const records::DaysOfLeaving& left, const QString& command) {
  constexpr int kLinesShown = 12;
  const grades::StudyRegister entries(left.keys());
  Remarks missed;
  for (const auto& [student, units] : records::missedExams(left).asKeyValueRange()) {
    QStringList names;
    for (const QString& unit : units)
      names +=
          GetHocPhanInfo(unit).name + (entries.entry(student, unit).restudy ? " (thay cho học lại)" : "");
    missed.insert(student, "- " + names.join(", "));
  }
  const QStringList lines = linesOf(missed);
  if (!lines.isEmpty() &&
      AskYesNo("Lớp đã thi các học phần này khi họ vắng mặt, nên họ bị tính 0 điểm:\n" +
               lines.mid(0, kLinesShown).join('\n') + (lines.size() > kLinesShown ? "\n..." : "") +
               "\n\nĐánh dấu \"Hoãn thi(C)\" để họ thi sau?"))
    records::deferMissedExams(left, command);
}
