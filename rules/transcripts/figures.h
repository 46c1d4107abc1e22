#pragma once
#include "rules/grades/book/periods.h"
#include "rules/grades/results/storedresults.h"
#include "rules/grades/results/transcriptrow.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/graduation.h"
#include "rules/grades/standing/regulation22.h"

// Student and period in, all figures out: what transcripts, yearly results and overviews show beside the
// marks. The windows only place them in columns.

namespace transcripts {

using grades::Period;

/// The re-study sheet reads a few things differently; figures.cpp tells where.
enum class Sheet : quint8 { Transcript, Restudy, Yearly, Overview };

/// What the whole course is looked at for.
enum class Goal : quint8 {
  Averages,    ///< no result: the user may not see the graduation marks
  Admission,   ///< to the graduation exam
  Graduation,  ///< with the graduation marks
};

/// The regulation whose columns a sheet has for a class.
Regulation sheetRegulation(const QString& classCode, Sheet sheet = Sheet::Transcript);
/// Before 2017 the vocational rules decided nothing between the terms and the end of the course.
bool decidesYears(const Regulation& regulation);

/// What a sheet asks about each of its students.
struct Review {
  Sheet sheet = Sheet::Transcript;
  Regulation regulation = {};     ///< chooses the columns; each student is judged by his own
  Period period = Period::all();  ///< a term, a school year or the whole course
  Goal goal = Goal::Averages;

  bool by22() const { return regulation.by22(); }
  bool graduates() const { return period.isWholeCourse() && goal == Goal::Graduation; }
  bool admits() const { return period.isWholeCourse() && goal == Goal::Admission; }
};

/// What a result means, whatever words the school has for it.
enum class Outcome : quint8 {
  None,
  Continues,
  Paused,
  Adjusted,
  Dismissed,
  Admitted,
  NotAdmitted,
  Passed,
  Failed,
};
/// Of a result as the rules word it, or as somebody typed it.
Outcome outcomeOf(const QString& result, const grades::GradeOptions& options);

/// Words on a period that the office has decided otherwise than marks and record give them.
struct Decided {
  std::optional<QString> result, reward, note;
  std::optional<QString> reviewedReward, reviewedDiscipline;  ///< of the whole course, for its transcript
};
/// By what was saved from the transcript of the review's period. Where a graduation is settled, the diploma
/// register tells it.
Decided decidedIn(const grades::StoredResult& stored, const Review& review,
                  const grades::StudentMarks* student = nullptr);
/// Nothing while the period isn't over.
Decided decidedOf(const grades::StudentMarks& student, const Review& review);

struct NamedRank {
  grades::Rank code = grades::Rank::None;
  QString name;
  QString item;  ///< of category HA
};

/// Names; empty for none.
struct Honours {
  QString emulation, reward, scholarship;
  QString scholarshipByMarks;  ///< whatever the conduct
};

struct ComponentMark {
  bool exempt = false;
  grades::GraduationMark mark;
};

/// Nothing before it is known.
struct Graduation {
  QList<ComponentMark> components;  ///< in the major's order
  std::optional<double> exam;       ///< their mean
  std::optional<double> mark;       ///< of course and exam together
  QString pattern;                  ///< of the mark
  int retakes = 0;                  ///< under the rules of 2017: units that were not passed at once
  NamedRank rank;
};

/// Of the older regulations only.
struct OlderFigures {
  grades::Average first, final;
  double afterRetake = 0;  ///< the average on the re-study sheet and the overview
  // As in grades::TranscriptRow.
  QString failed, failedFirstAverage, failedFirstSitting, restudied;
  bool retaken = false;
  int restudiedUnits = 0;
};

struct Figures {
  /// The period isn't over: there are no averages, ranks, titles or results.
  bool open = false;
  QString pattern = "0.0";  ///< of averages; all are rounded to it
  QString titlePrefix;      ///< "SV " or "HS "

  // Where no unit of the period counts for the student, there are no averages, ranks, titles or results.
  std::optional<double> firstAverage;
  std::optional<double> average;  ///< on the re-study sheet the best of the attempts
  NamedRank firstRank, rank;
  std::optional<double> cumulative;  ///< from the first term on; under regulation 22 of the passed units
  double owed = 0;                   ///< credits that are not passed so far

  int conduct = 0;
  QString conductRank;
  grades::DisciplineSummary discipline;  ///< the records that count for results
  Honours honours;
  bool awaitsConduct = false;      ///< without which the year has no honours yet, but for those of the office
  bool awaitsScholarship = false;  ///< the marks earn one, and the period's conduct score is missing

  std::optional<Graduation> graduation;
  QString result;   ///< of a school year and, by its goal, of the course
  Decided decided;  ///< stands in `result` and, without the prefix of titles, in `honours`

  OlderFigures older;
  grades::TongHop22 sums;  ///< of regulation 22 only
};

/// As marks and record give them. `row` is the student's line of marks, from which the older regulations
/// count failures; without one it is made from the student's own plan.
Figures computedFigures(const grades::StudentMarks& student, const Review& review,
                        const grades::TranscriptRow* row = nullptr);
/// The same with the words of the office, where it has decided otherwise.
Figures figuresOf(const grades::StudentMarks& student, const Review& review);
/// The title as it is told: "SV Giỏi".
QString rewardText(const Figures& figures);

/// A saved result whose words stand above today's marks:
/// - where these can't tell the period: it is studied once more, or the class has no plan of it any more;
/// - of an older version, which didn't say what the office had decided, until it is saved anew.
const grades::StoredResult* standingWords(const grades::StudentMarks& student, Period period);

struct Told {
  std::optional<double> average;
  QString rank;    ///< its name
  QString result;  ///< of a school year, or what the office says of a term
};
/// What lists and statistics tell of a term, a school year or the course: the same as transcripts, and what
/// was saved where marks can't tell it.
Told toldOf(const grades::StudentMarks& student, Period period);

}  // namespace transcripts
