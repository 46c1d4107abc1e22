#pragma once
#include <QRandomGenerator>
#include <vector>

#include "data/school/school.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/levels.h"
#include "rules/upgrade/schema.h"

/// The sample school: what its subjects know of each other. Each subject fills its tables in a file of its
/// own and leaves here what later ones need; a new subject gets a file, a function below and a line in
/// `kSubjects`. Meanwhile `db()` is the sample's connection, so the program's rules can be used.
namespace school {

/// The sample stands around today: this term, 1 or 2, of the school year that began in this year is running.
int schoolYear();
int termOfYear();

struct CourseUnit {
  QString code;
  double credits = 0;
  int formula = 0;  ///< last digit of its formula set: 1 theory, 2 practice, 3 elementary level
};

struct Major {
  QString code;
  QString name;
  QString shortName;
  Level level = Level::None;
  StudyMode mode = StudyMode::None;
  std::vector<std::vector<CourseUnit>> terms;

  QString faculty() const { return code.left(kUnitCode); }
  /// "CĐ CNTT", as class names begin.
  QString classPrefix() const {
    return (level == Level::College ? "CĐ " : level == Level::Intermediate ? "TC " : "SC ") + shortName;
  }
  /// As its classes' codes end.
  QString levelAndMode() const { return QString::number(int(level)) + QString::number(int(mode)); }
};

struct Class {
  QString code;  ///< ends with its level and mode, which in a few small classes aren't the major's
  QString name;
  const Major* major = nullptr;
  int cohort = 0;        ///< four digits
  int number = 0;        ///< among the classes of its major and cohort
  int firstStudent = 0;  ///< its students stand together in `Sample::students`
  int studentCount = 0;

  /// Terms begun, the running one included; above the major's number of terms when the class has ended.
  int termsBegun() const { return termOfYear() + 2 * (schoolYear() - cohort); }
  bool hasEnded() const { return termsBegun() > int(major->terms.size()); }
};

struct Student {
  QString code;
  double talent = 0;  ///< the mean of the student's marks
};

/// A course unit that a student of a running class has to study again.
struct Failure {
  QString unit;
  QString student;
};

struct Teacher {
  QString code;
  QString name;
  QString faculty;
  QString account;
};

/// A commune and what it lies in.
struct Place {
  QString commune, district, province;
  QString districtCode;

  QString provinceCode() const { return districtCode.left(2); }
};

struct Person {
  QString name;
  bool male = false;
};

class Sample {
 public:
  Sample(sql::Connection& connection, int students, quint32 seed)
      : db(connection), studentsWanted(students), seed_(seed) {}

  /// Every subject draws its own numbers, so that a new one doesn't change the others.
  void begin(QByteArrayView subject);

  /// Large enough to be measured: nothing is left out of what its years would have left behind.
  bool isFull() const { return studentsWanted >= 5000; }

  sql::Connection& db;
  const int studentsWanted;
  std::vector<Teacher> teachers;
  std::vector<Major> majors;
  std::vector<Class> classes;
  std::vector<Student> students;
  std::vector<Failure> failures;
  std::vector<Place> places;
  std::vector<QString> highSchools;  ///< place codes

  int number(int below) { return int(random_.bounded(below)); }
  bool chance(int percent) { return number(100) < percent; }
  /// About `middle`, rarely more than 2 * `spread` away.
  double around(double middle, double spread) {
    return middle +
           spread * (random_.generateDouble() + random_.generateDouble() + random_.generateDouble() - 1.5) *
               2;
  }
  template <class List>
  const auto& oneOf(const List& list) {
    return list[number(int(list.size()))];
  }
  Person person();
  /// "dd/MM/yyyy" in one of the years.
  QString date(int firstYear, int years);

 private:
  quint32 seed_;
  QRandomGenerator random_;
};

/// Rows on their way into one table, sent in large portions.
class Bulk {
 public:
  Bulk(sql::Connection& connection, const QString& table, const QString& columns);
  void add(sql::Params row);
  void finish();  ///< sends what waits

 private:
  sql::Connection& connection_;
  QString statement_;
  QList<sql::Params> rows_;
};

/// The personal columns that students and applicants share, and values for them.
extern const char kPersonalColumns[];
sql::Params personalData(Sample& sample, const Person& person, int birthYear);

/// The lines of a file in data/sample.
schema::Rows sampleRows(const QString& file, const QString& table);

void addOrganisation(Sample& sample);     ///< units, places, rooms, settings
QList<Account> addStaff(Sample& sample);  ///< teachers and clerks, their scopes and rights
void addCurricula(Sample& sample);        ///< course units, formulas, majors, fees
void addClasses(Sample& sample);          ///< classes, their students and study plans
void addPlans(Sample& sample);            ///< training plans with the teachers of every course unit
void addLessons(Sample& sample);          ///< planned lessons of the majors and of the running term
void addMarks(Sample& sample);            ///< marks that agree with the formulas, graduation marks
void addConduct(Sample& sample);          ///< conduct marks, discipline, rewards
void addStudyGroups(Sample& sample);      ///< re-study groups of those who failed
void addApplicants(Sample& sample);
void addPrintTemplates(Sample& sample);  ///< the list for signing in at an exam
void addTimetable(Sample& sample);       ///< weeks, the weekly timetable and the lessons that were held
void addMarkEntry(Sample& sample);       ///< locks, substitutes and marks that were set aside
void addRegister(Sample& sample);        ///< exemptions, deferrals, bans and retakes
void addUnitResults(Sample& sample);     ///< what marks and absences come to, stored with the final marks
void addAttendance(Sample& sample);      ///< absences and the parts of conduct marks
void addRecords(Sample& sample);         ///< the pages of personal records, internships, the archive
void addFees(Sample& sample);            ///< fee levels and receipts
void addExams(Sample& sample);           ///< rounds, candidates and rooms
void addResults(Sample& sample);         ///< stored results of terms, years and courses
void addDiplomas(Sample& sample);        ///< the diploma register and a designed blank
void addStatistics(Sample& sample);      ///< promotion states, and certificates that come from outside
void addStoredReports(Sample& sample);   ///< stored letters, lists and searches
void addAuditTrail(Sample& sample);      ///< what people did in a full school

// What lies beside the school's database; see `addSurroundings`.
void addApplications(Sample& sample, sql::Connection& site);  ///< of the outside admissions site
void addUserReports(const QString& folder);

}  // namespace school
