#pragma once
#include <QDate>
#include <QHash>
#include <QMap>
#include <QStringList>
#include <memory>
#include <optional>
#include <vector>

#include "rules/common/condition.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/regulation.h"
#include "rules/grades/book/formulaset.h"
#include "sql/value.h"

// The mark book: everything that averages, classifications, transcripts and diplomas are computed from, read
// once for the students at hand and then looked up in memory. The rules beside this file are functions over
// `StudentMarks`.

namespace grades {

/// What a row of a mark table holds (`lan`): the mark of a sitting, or an average after it. Conduct and
/// results have the number of the term or year there.
namespace Lan {
inline constexpr int None = -1;
inline constexpr int First = 1;  ///< exam sittings
inline constexpr int Second = 2;
inline constexpr int Third = 3;
inline constexpr int AfterRetake = 97;   ///< average after the second sitting
inline constexpr int Assessment = 98;    ///< mean of the tests: continuous assessment
inline constexpr int FirstAverage = 99;  ///< average after the first sitting
inline constexpr int Final = 100;        ///< the course unit's mark
}  // namespace Lan

/// What is stored with the final mark of who is exempt.
inline const QString kExemptResult = "Miễn";

struct MarkRow {
  qint64 id = 0;
  QString component;  ///< `maheso`; of a set-aside row without the course unit behind it
  int lan = Lan::None;
  std::optional<double> value;
  QString result;         ///< `ketqua`
  bool computed = false;  ///< a formula fills this component
  bool alone = false;     ///< a final mark before any exam: it was typed or brought along, and stands for it
};
/// The rows of one student in one course unit, or under a special code such as "TN".
using UnitMarks = std::vector<MarkRow>;

struct Course {
  QString code;
  QString name;
  QString shortName;
  QString formulaSet;
  double credits = 0;
  bool generalCulture = false;            ///< belongs to the supplementary general-education programme
  bool generalCultureGraduation = false;  ///< and is one of its graduation units
  bool conditional = false;               ///< must be passed, but counts in no average
  bool testOnly = false;                  ///< has a test in place of an exam

  const QString& label() const { return shortName.isEmpty() ? name : shortName; }
};

struct PlannedUnit {
  int term = 0;  ///< counted from the class's first term
  Course course;
};

/// A part of the graduation exam.
struct GraduationComponent {
  QString code;
  QString name;
  double weight = 0;   ///< 0: stays out of the means but must be passed
  bool topic = false;  ///< a graduation topic, which stands for the ordinary components
  QString shortName = {};
  QString formulaSet = {};  ///< of the subject's own mark sheet, if it has one
};

/// The items of a category group, the heaviest first: names for stretches of a scale.
using Scale = QList<Category>;
/// The name that a point on a scale has: the first item not above it, or nothing.
const Category* itemAt(const Scale& scale, double point);
Scale loadScale(const QString& group);

/// What the school has settled in its options. A window that shows the other way loads its book with its own.
struct GradeOptions {
  bool btvh = false;             ///< general-education units count only for students who take that programme
  bool dvhthoclai = false;       ///< first attempts of re-studied units take part
  bool habacrenluyen = true;     ///< discipline lowers the conduct rank
  bool cTBHS3 = false;           ///< regulation 22 leaves the pass marks of exam and assessment aside
  bool xetduthi5 = false;        ///< failures don't keep a student from the graduation exam
  QString hocTiep = "Học tiếp";  ///< how "goes on studying" is worded
};

/// What all students of a major share.
struct MajorRules {
  QString major;
  GradeOptions options;
  Scale academic;                           ///< names of classifications: category group HA
  Scale conduct;                            ///< conduct ranks: group RL
  Scale conductNew;                         ///< the same under the new regulation: group R3
  Scale disciplineForms;                    ///< reprimand, warning ...: group KL
  double firstTermWeight = 1;               ///< in the conduct of a year: category item R401
  double secondTermWeight = 1;              ///< R402
  QHash<int, double> yearWeights;           ///< in the conduct of the course, by school year
  QHash<QString, Course> courses;           ///< by code: planned ones and their substitutes
  QHash<QString, FormulaSet> formulas;      ///< by formula code
  QHash<QString, QStringList> substitutes;  ///< course units that may stand for one, with that one itself
  QList<GraduationComponent> components;    ///< ordered by code

  /// Also of a graduation subject's own sheet.
  const FormulaSet* formulasOf(const QString& unit) const;
  /// A planned course unit with those that may take its place.
  QStringList unitsFor(const QString& planned) const { return substitutes.value(planned, {planned}); }
};

/// What the students of a class share.
struct ClassRules {
  QString code;
  Regulation regulation;
  QList<PlannedUnit> plan;
  std::shared_ptr<const MajorRules> major;
  QSet<QString> open = {};  ///< planned units whose exam lies before most of the class; see openunits.h
  int graduates = 0;        ///< in the archive; known when `open` is
  /// The subjects of the graduation exam that the class has; known once it has ended or somebody's graduation
  /// is settled (see graduates.h). The major's others came later and are none of this class's.
  std::optional<QSet<QString>> examined = {};
};

/// What happens to a student in a course unit outside the normal course (`udeMienThi`).
enum class Process : quint8 { Exempt = 0, Deferred = 1, Banned = 2, Restudied = 3, Normal = 100 };

struct ProcessEntry {
  Process state = Process::Normal;  ///< but for the re-study
  /// A row without a kind: exempts from a graduation component; for a course unit it only holds absences.
  bool withoutKind = false;
  bool restudied = false;  ///< has the final mark of another study
  /// Studies the unit again. Until the new final mark is there, the study before counts as if he didn't.
  bool studiesAgain = false;
  QString note;
  int testsOfMost = 0;  ///< with which a deferral ends in a unit without an exam
};

struct DisciplineRecord {
  int term = 0;
  QString form;          ///< item of `disciplineForms`
  bool counted = false;  ///< `xet`: counts for results
  bool leaves = false;   ///< `buocth`: the student must leave
};

/// What the diploma register says of somebody.
struct Settled {
  QString rank;  ///< the class's name
  std::optional<double> mark;
};

class StoredResults;

struct StudentMarks {
  QString code;
  bool takesGeneralCulture = false;
  bool archived = false;  ///< has left, or graduated
  QDate archivedOn;       ///< where the record tells it
  /// Has left without graduating, or stands in the diploma register without a diploma.
  bool unfinished = false;
  QSet<QString> unitsBefore;   ///< that he has studied, with their exams, with an earlier intake
  QSet<QString> unitsBrought;  ///< that he had finished elsewhere when he came, and doesn't repeat
  std::shared_ptr<const ClassRules> rules;
  QHash<QString, UnitMarks> units;  ///< by course unit, also "TN", "RLHK" ...
  /// Of units studied again, by course unit: the first study, or the new one while that has no final mark.
  QHash<QString, UnitMarks> setAside;
  /// Of units studied further, those between, in their order. While the new one has no final mark, the last
  /// one that was finished counts.
  QHash<QString, QMap<QString, UnitMarks>> studiesBetween;
  QHash<QString, ProcessEntry> process;
  QList<DisciplineRecord> discipline;  ///< by term
  /// Of whom the school has recognised, or refused though his marks sufficed.
  std::optional<Settled> settled;
  /// What the office has saved from transcripts; `transcripts::decidedOf` tells what it decided.
  std::shared_ptr<const StoredResults> results;

  const MajorRules& major() const { return *rules->major; }
  const GradeOptions& options() const { return rules->major->options; }
  const Regulation& regulation() const { return rules->regulation; }
  const UnitMarks& marks(const QString& unit, bool aside = false) const;
  /// A general-education unit counts only for those who take that programme.
  bool takes(const Course& course) const;
  /// The parts of the graduation exam that the student's class has.
  QList<GraduationComponent> subjects() const;
};

/// Students in the order asked for.
class MarkBook {
 public:
  MarkBook() = default;
  explicit MarkBook(std::vector<StudentMarks> students);

  const std::vector<StudentMarks>& students() const { return students_; }
  auto begin() const { return students_.begin(); }
  auto end() const { return students_.end(); }
  /// Nothing when the student is not in the book.
  const StudentMarks* find(const QString& student) const;

 private:
  std::vector<StudentMarks> students_;
  QHash<QString, int> index_;
};

struct LoadChoices {
  std::optional<GradeOptions> options;  ///< in place of the school's
  /// Only the marks of these course units and those that may take their place, and no stored results. What
  /// belongs to conduct and graduation is read with their marks. Which units are open is known without it
  /// alone: it takes the marks of whole classes to tell.
  QStringList units;
  /// Whoever is settled, too, is looked at by his marks alone.
  bool anew = false;
};
/// Reads the book of some students with a fixed number of statements for each major among them. Students
/// without a record are left out.
MarkBook loadMarks(const QStringList& students, const LoadChoices& choices = {});
GradeOptions loadGradeOptions();
QHash<QString, FormulaSet> loadFormulas();
/// The course units of a major that others may stand for, each with itself and those others.
QHash<QString, QStringList> LoadHocPhanTuChon(const QString& major);
/// The rules of the major that a code begins with, for windows that only rank, name or describe.
std::shared_ptr<const MajorRules> loadMajorRules(const QString& code);

/// Codes of the students within the user's scope whose code begins with `prefix` (a class, a cohort, a
/// major), in order. `narrowed` is a condition on `udeHosoSV`.
QStringList studentsOf(const QString& prefix, const Condition& narrowed = {});

}  // namespace grades
