#include "rules/online/moodle/courses.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/online/moodle/installation.h"
#include "rules/online/moodle/rows.h"
#include "rules/online/sites.h"
#include "rules/upgrade/shape.h"
#include "sql/lock.h"

namespace moodle {
namespace {

const QString kSystemContext = "/1";
constexpr int kLastSection = 10;
constexpr int kDay = 86400;

// clang-format off
const Fields kEveryCourse = {
    {"format", "weeks"}, {"showgrades", 1}, {"marker", 0}, {"maxbytes", 8388608}, {"showreports", 0},
    {"visible", 1}, {"groupmode", 0}, {"groupmodeforce", 0}, {"defaultgroupingid", 0}, {"lang", "vi_utf8"},
    {"theme", ""}, {"requested", 0},
};
const Fields kOlderCourse = {
    {"sortorder", 100}, {"password", ""}, {"idnumber", ""}, {"modinfo", "a:0:{}"}, {"newsitems", 1},
    {"teacher", "Teacher"}, {"teachers", "Giáo viên"}, {"student", "Student"}, {"students", "Học viên"},
    {"guest", 0}, {"startdate", 0}, {"enrolperiod", 0}, {"numsections", 1}, {"hiddensections", 0},
    {"cost", ""}, {"currency", "USD"}, {"timecreated", 0}, {"timemodified", 0}, {"metacourse", 0},
    {"restrictmodules", 0}, {"expirynotify", 0}, {"expirythreshold", 864000}, {"notifystudents", 0},
    {"enrollable", 0}, {"enrolstartdate", 0}, {"enrolenddate", 0}, {"enrol", ""}, {"defaultrole", 0},
};
const Fields kEmptySection = {
    {"name", ""}, {"summary", ""}, {"summaryformat", 1}, {"sequence", ""}, {"visible", 1},
};
constexpr struct {
  const char* name;
  bool off, forStudents;
} kEnrolMethods[] = {{"manual", false, true}, {"guest", true, false}, {"self", true, true}};
constexpr const char* kBlocks[] = {"search_forums", "news_items", "calendar_upcoming", "recent_activity"};
// clang-format on

/// Earlier versions wrote a graduation subject as major, "T", subject.
QString codeOf(const sql::Row& course, const QString& major) {
  const QString code = course.text("MaHP").trimmed();
  return code.startsWith(major + 'T') ? GraduationCourse{major, code.mid(kMajorCode + 1)}.code() : code;
}

struct StoredCourse {
  qint64 id = 0;
  QString fullName;
  bool hasMajor = false;
};

/// The major's courses by code, and those of no major where it has none of its own.
QHash<QString, StoredCourse> storedCourses(const QString& major) {
  QHash<QString, StoredCourse> courses;
  for (const sql::Row row : dbTracNghiem().query(
           "select id, MaHP, fullname, MaNganh from mdl_course where MaHP is not null and (MaNganh = ? or "
           "MaNganh is null) order by MaNganh, id desc",
           {major}))
    courses.insert(codeOf(row, major), {row[0].integer(), row.text(2), !row.isNull(3)});
  return courses;
}

/// One registration of units of a major.
class Registration {
 public:
  explicit Registration(const QString& major)
      : major_(major), title_(major + '-' + GetTenNganh(major, true)) {
    EnsureMoodleCategory();
  }

  void add(const Unit& unit, StoredCourse stored, bool rename) {
    if (stored.id == 0)
      stored.id = CreateMoodleCourse(unit);
    else if (!stored.hasMajor)
      updateRow("mdl_course", stored.id, {{"MaNganh", major_}, {"summary", title_}});
    if (rename)
      updateRow("mdl_course", stored.id, {{"fullname", unit.fullName()}, {"shortname", unit.shortName}});
    // What teachers took out of a working course, such as a block, isn't forced on them again.
    if (!works(stored.id)) complete(stored.id);
  }

 private:
  void EnsureMoodleCategory() {
    category_ = findRow("mdl_course_categories", {{"MaNganh", major_}});
    if (category_ == 0) {
      Fields fields = {{"name", title_},   {"description", ""}, {"parent", 0},
                       {"coursecount", 1}, {"visible", 1},      {"timemodified", now_},
                       {"depth", 1},       {"path", ""},        {"MaNganh", major_}};
      fields += site_.isModern ? Fields{{"sortorder", 10000},
                                        {"descriptionformat", 1},
                                        {"idnumber", major_},
                                        {"visibleold", 1}}
                               : Fields{{"sortorder", 999}};
      category_ = insertRow("mdl_course_categories", fields);
      updateRow("mdl_course_categories", category_, {{"path", '/' + QString::number(category_)}});
    }
    categoryPath_ = findContext(kCategoryLevel, category_).path;
    if (!categoryPath_.isEmpty()) return;
    categoryPath_ = ensureContext(kCategoryLevel, category_, kSystemContext).path;
    if (site_.isModern) announce(categoryPath_);
  }

  qint64 CreateMoodleCourse(const Unit& unit) const {
    if (unit.code.size() > courseCodeRoom())
      throw Refusal("Dữ liệu Moodle chưa có chỗ cho mã " + unit.code +
                    ". Người quản trị cần bấm \"Kết nối\" lại.");
    const Fields own = {{"category", category_}, {"fullname", unit.fullName()}, {"shortname", unit.shortName},
                        {"MaHP", unit.code},     {"MaNganh", major_},           {"summary", title_}};
    const Fields modern = {{"summaryformat", 1},  {"idnumber", unit.code}, {"sortorder", 10000},
                           {"newsitems", 5},      {"startdate", now_},     {"timecreated", now_},
                           {"timemodified", now_}};
    return insertRow("mdl_course", own + kEveryCourse + (site_.isModern ? modern : kOlderCourse));
  }

  bool works(qint64 course) const {
    return !findContext(kCourseLevel, course).path.isEmpty() &&
           findRow("mdl_course_sections", {{"course", course}, {"section", 0}}) > 0 &&
           (!site_.isModern || findRow("mdl_enrol", {{"courseid", course}, {"enrol", "manual"}}) > 0);
  }

  void complete(qint64 course) const {
    const Context context = ensureContext(kCourseLevel, course, categoryPath_);
    for (const int section : {1, 0})
      ensureRow("mdl_course_sections", {{"course", course}, {"section", section}});
    if (!site_.isModern) return;

    for (int section = 2; section <= kLastSection; ++section)
      ensureRow("mdl_course_sections", {{"course", course}, {"section", section}}, kEmptySection);
    for (const char* option : {"numsections", "hiddensections", "coursedisplay"})
      ensureRow("mdl_course_format_options",
                {{"courseid", course}, {"format", "weeks"}, {"sectionid", 0}, {"name", option}},
                {{"value", "0"}});
    for (int order = 0; const auto& [name, off, forStudents] : kEnrolMethods)
      ensureRow("mdl_enrol", {{"courseid", course}, {"enrol", name}},
                {{"status", off},
                 {"sortorder", order++},
                 {"expirythreshold", forStudents ? kDay : 0},
                 {"roleid", forStudents ? site_.studentRole : 0},
                 {"timecreated", now_},
                 {"timemodified", now_}});
    announce(context.path);
    for (int weight = 0; const char* name : kBlocks) {
      Fields rest = {{"showinsubcontexts", 0},
                     {"pagetypepattern", "course-view-*"},
                     {"defaultregion", "side-post"},
                     {"defaultweight", weight++}};
      if (blocksHaveTimes_) rest += Fields{{"timecreated", now_}, {"timemodified", now_}};
      const qint64 block =
          ensureRow("mdl_block_instances", {{"blockname", name}, {"parentcontextid", context.id}}, rest);
      ensureContext(kBlockLevel, block, context.path);
    }
  }

  /// Makes the site read the rights below a context anew.
  void announce(const QString& path) const {
    ensureRow("mdl_cache_flags", {{"flagtype", "accesslib/dirtycontexts"}, {"name", path}},
              {{"timemodified", now_}, {"value", "1"}, {"expiry", now_}});
  }

  const Installation site_;
  const bool blocksHaveTimes_ =
      upgrade::hasColumn(dbTracNghiem(), "mdl_block_instances", "timecreated");  // from release 3.4 on
  const qint64 now_ = now();
  const QString major_, title_;
  qint64 category_ = 0;
  QString categoryPath_;
};

/// The next cohort may have a new unit of the same name, but marks belong to the one that a class studies.
void addUnitsOfClasses(QList<Unit>& units, const QString& major) {
  const Condition seen = visibleCodes("b.Malop");
  for (const sql::Row row : db().query(
           "select u.mahp, u.TenHP, u.VietTat, u.heso, min(b.lanhb) from udeHocPhan u inner join "
           "udeHocBong b on b.mahp = u.mahp inner join udeLop c on c.Malop = b.Malop where b.lanhb > 0 "
           "and isnull(c.ketthuc, 0) = 0 and b.Malop like ? and " +
               seen.sql + " group by u.mahp, u.TenHP, u.VietTat, u.heso order by min(b.stt), u.mahp",
           sql::Params{LiteralPattern(major) + '%'} + seen.values))
    if (const QString code = row.text(0).trimmed();
        std::ranges::find(units, code, &Unit::code) == units.end())
      units.append({code, row.text(1), row.text(2), row.number(3), row.integer(4)});
  std::ranges::stable_sort(units, {}, &Unit::term);
}

/// Each once, though a unit may be taught in several terms.
QList<Unit> chosenUnits(const QString& major, QStringList codes) {
  QList<Unit> units;
  for (const Unit& unit : unitsOfMajor(major))
    if (codes.removeAll(unit.code) > 0) units += unit;
  return units;
}

}  // namespace

std::optional<GraduationCourse> GraduationCourse::of(const QString& code) {
  if (!code.startsWith('T')) return {};
  return GraduationCourse{code.mid(1, kMajorCode), code.mid(1 + kMajorCode).trimmed()};
}

QList<Unit> unitsOfMajor(const QString& major) {
  requireScope(major);
  const int terms = GetSoHocKyNganh(major);
  if (terms <= 0) return {};
  QList<Unit> units;
  for (const sql::Row row : db().query(
           "select u.mahp, u.TenHP, u.VietTat, u.heso, c.HocKy from udeHocPhan u inner join udeNganh_HocPhan "
           "c "
           "on c.mahp = u.mahp where c.manganh = ? and c.HocKy between 1 and ? order by c.HocKy, c.stt, c.ID",
           {major, terms}))
    units.append({row.text(0).trimmed(), row.text(1), row.text(2), row.number(3), row.integer(4)});
  addUnitsOfClasses(units, major);
  for (const sql::Row row : db().query(
           "select MaDiem, tendiem, VietTat, heso from udeNganhdiem where manganh = ? order by stt, ID",
           {major}))
    units.append(
        {GraduationCourse{major, row.text(0).trimmed()}.code(), row.text(1), row.text(2), row.number(3)});
  const QHash<QString, StoredCourse> courses = storedCourses(major);
  for (Unit& unit : units)
    if (const StoredCourse course = courses.value(unit.code); course.hasMajor) unit.course = course.id;
  return units;
}

QList<OtherName> otherNames(const QString& major, const QStringList& codes) {
  if (!Installation().isModern) return {};
  const QHash<QString, StoredCourse> courses = storedCourses(major);
  QList<OtherName> others;
  for (const Unit& unit : chosenUnits(major, codes))
    if (const StoredCourse course = courses.value(unit.code);
        course.id > 0 && course.fullName != unit.fullName())
      others.append({unit.code, course.fullName, unit.fullName()});
  return others;
}

void registerUnits(const QString& major, const QStringList& codes, const QStringList& renamed) {
  sql::Transaction transaction(dbTracNghiem());
  const sql::Lock lock(dbTracNghiem(), "courses");
  requireRight(online::kTestsCommand, Right::Edit);
  const QList<Unit> units = chosenUnits(major, codes);
  if (units.isEmpty()) return;
  const QHash<QString, StoredCourse> courses = storedCourses(major);
  Registration registration(major);
  for (const Unit& unit : units)
    registration.add(unit, courses.value(unit.code), renamed.contains(unit.code));
  transaction.commit();
}

std::optional<QList<Course>> coursesOf(const QString& major) {
  requireScope(major);
  const qint64 category = findRow("mdl_course_categories", {{"MaNganh", major}});
  if (category == 0) return {};
  QList<Course> courses;
  for (const sql::Row row :
       dbTracNghiem().query("select id, MaHP, fullname, shortname from mdl_course where category = ? "
                            "order by fullname collate Vietnamese_CI_AS, id",
                            {category})) {
    const QString stored = row.text(1).trimmed();
    courses.append({row[0].integer(), codeOf(row, major),
                    stored.isEmpty() ? row.text(2) : row.text(2).remove(stored + '-'), row.text(3)});
  }
  return courses;
}

}  // namespace moodle
