#pragma once
#include <QHash>
#include <QStringList>
#include <optional>

// Who sits an exam, where, and under which number and code (`udeKhoaThiCT`). All readers keep to the user's
// scope.
namespace exams {

/// Of whom a list has only the places (`Among::withPlaces`).
inline constexpr char kOnlyPlaces[] = "Dòng xám là thí sinh ngoài phạm vi quản lý của bạn";

struct Candidate {
  qint64 id = 0;
  QString student;
  QString number;  ///< "số báo danh"
  QString room;
  int code = 0;      ///< anonymisation code, "phách"; 0 is none
  int envelope = 0;  ///< "túi"; 0 is none
  QString note;
  QString teacher;  ///< who enters the mark
  // From the student's record.
  QString name, birthDate, birthplace, address, fileNumber;  ///< the place of birth by its name
  bool closed = false;                                       ///< he has left (closedrecords.h)

  QString codeText() const { return code > 0 ? QString::number(code) : QString(); }
};

/// Narrows the candidates of an exam and subject; as it stands it takes all, by candidate number.
struct Among {
  enum class Order : quint8 { Number, Code, Envelope };  ///< by code, who has none yet stands last
  std::optional<QString> room;
  int envelope = 0;
  Order order = Order::Number;
  bool beyondScope = false;  ///< for counts, and papers, which name those whom they leave out
  bool withPlaces = false;   ///< of all others, too, with their numbers and codes alone
};
/// `subject` is a course unit (also in the exam of a study group), a graduation component or a score field.
QList<Candidate> candidatesOf(qint64 exam, const QString& subject, const Among& among = {});

struct ExamRoom {
  QString name;
  QString teacher;  ///< a room has one entry for each teacher who enters its marks
  int candidates = 0;
};
/// Of each exam those in which the user may see somebody, with everybody counted, in the order of their
/// names.
QHash<qint64, QList<ExamRoom>> roomsOfExams(const QList<qint64>& exams);
QStringList roomsOf(qint64 exam, const QString& subject);

struct Envelope {
  int number = 0;
  int papers = 0;
};
QList<Envelope> envelopesOf(qint64 exam, const QString& subject);

/// "Ngày thi: 15/12/2025; Giờ: 7h30; Phòng: A101" of a student's latest class exam in a course unit and mark
/// column; empty when there is none. Nothing in the program calls it: papers have an exam's time from
/// `Exam::timeText`.
QString GetPhongThiSV(const QString& student, const QString& unit, const QString& column);

}  // namespace exams
