#include "rules/common/lookups/orgtree.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/visibility.h"
#include "system/search.h"

namespace lookups {

OrganisationTree::OrganisationTree(What what) : what_(what) { reread(); }

void OrganisationTree::reread() {
  read_.clear();
  parents_.clear();
  names_.clear();
  const QHash<QString, Count> known = std::exchange(counts_, {});
  readUnits();
  readMajors();
  readClasses();
  QStringList others;
  for (const auto& [key, parent] : parents_.asKeyValueRange())
    if (const QString code = key.mid(2); key.startsWith("lo")) {
      counts_[code] = known.value(code);
      if (!known.contains(code)) others += code;
    }
  if (!others.isEmpty()) countPeople(known.isEmpty() ? Condition() : inClasses("MaHS", others));
  settle(root().key);
}

bool OrganisationTree::recount(const QStringList& codes) {
  QStringList classes;
  for (const QString& code : codes)
    if (const QString ofClass = code.left(kClassCode); counts_.contains(ofClass)) classes += ofClass;
  classes.removeDuplicates();
  if (classes.isEmpty()) return false;
  const QHash<QString, Count> before = counts_;
  for (const QString& code : std::as_const(classes)) counts_[code] = {};
  countPeople(inClasses("MaHS", classes));
  if (counts_ == before) return false;
  settle(root().key);
  return true;
}

ui::Node OrganisationTree::root() const {
  const bool classes = what_ == What::Classes;
  return {.key = classes ? "ro1" : "ro2",
          .caption = classes ? "Hệ thống tổ chức" : "Tuyển sinh",
          .icon = "unit",
          .bold = true,
          .hasChildren = true};
}

QList<ui::Node> OrganisationTree::children(const ui::Node& parent) const {
  return children_.value(parent.key);
}

QString OrganisationTree::keyNow(const QString& key) const {
  if (key.startsWith("no"))
    for (const QString& classCode : key.mid(2).split(','))
      if (const QString cohort = parents_.value("lo" + classCode); !cohort.isEmpty()) return cohort;
  return key;
}

QStringList OrganisationTree::pathTo(const QString& key) const {
  QStringList path{key};
  while (parents_.contains(path.first())) path.prepend(parents_.value(path.first()));
  return path;
}

void OrganisationTree::add(const QString& parentKey, ui::Node node) {
  parents_.insert(node.key, parentKey);
  names_.insert(node.key, node.caption);
  read_[parentKey].append(std::move(node));
}

bool OrganisationTree::belongsHere(const QString& code) const {
  return isApplicant(code) == (what_ == What::ApplicantGroups);
}

void OrganisationTree::readUnits() {
  for (const sql::Row unit :
       db().query("select madv, tendv, IsDaotao from udeDonvi where an = 0 or an is null "
                  "order by stt, madv")) {
    const QString code = unit.text("madv").trimmed();
    if (!belongsHere(code)) continue;
    const bool isDepartment = code.size() > kUnitCode;
    add(isDepartment ? "ko" + code.left(kUnitCode) : root().key, {.key = (isDepartment ? "bm" : "ko") + code,
                                                                  .caption = unit.text("tendv"),
                                                                  .icon = "unit",
                                                                  .tag = unit.integer("IsDaotao")});
  }
}

void OrganisationTree::readMajors() {
  for (const sql::Row major : db().query("select manganh, tennganh, Mota from udeNganh where ketthuc = 0 or "
                                         "ketthuc is null order by stt, manganh")) {
    const QString code = major.text("manganh").trimmed();
    if (!belongsHere(code)) continue;
    const bool isSpecialisation = code.size() > kMajorCode;
    const QString description = major.text("Mota");
    add(isSpecialisation ? "ng" + code.left(kMajorCode) : "ko" + code.left(kUnitCode),
        {.key = (isSpecialisation ? "cn" : "ng") + code,
         .caption = major.text("tennganh") + (description.isEmpty() ? QString() : " (" + description + ")"),
         .icon = "major"});
  }
}

void OrganisationTree::readClasses() {
  struct Cohort {
    QString major, name;
    QList<ui::Node> classes;
  };
  QList<Cohort> cohorts;
  QHash<QString, qsizetype> known;
  for (const sql::Row row : db().query(
           "select Malop, Tenlop, Khoa from udeLop where ketthuc = 0 or ketthuc is null order by Malop")) {
    const QString code = row.text("Malop").trimmed();
    if (!belongsHere(code)) continue;
    const QString typed = row.text("Khoa").trimmed();
    const QString name = typed.isEmpty() ? "Khoá 20" + cohortOf(code) : typed;
    const QString key = code.left(kMajorCode) + sys::inOneSpelling(name);
    if (!known.contains(key)) {
      known.insert(key, cohorts.size());
      cohorts.append({.major = code.left(kMajorCode), .name = name});
    }
    cohorts[known[key]].classes.append({.key = "lo" + code, .caption = row.text("Tenlop"), .icon = "class"});
  }
  for (const Cohort& cohort : cohorts) {
    QStringList codes;
    for (const ui::Node& node : cohort.classes) codes += node.key.mid(2);
    const QString key = "no" + codes.join(',');
    add("ng" + cohort.major, {.key = key, .caption = cohort.name, .icon = "calendar"});
    for (const ui::Node& node : cohort.classes) add(key, node);
  }
}

void OrganisationTree::countPeople(const Condition& which) {
  const Condition counted =
      which && (what_ == What::ApplicantGroups ? Condition{"MaHS like '2%' and HoTen <> ''"}
                                               : Condition{"MaHS like '1%' and (luu = 0 or luu is null)"});
  for (const sql::Row row : db().query("select left(MaHS, 10), NhapHoc, count(*) from udeHoSoSV where " +
                                           counted.sql + " group by left(MaHS, 10), NhapHoc",
                                       counted.values)) {
    Count& count = counts_[row.text(0)];
    count.all += row.integer(2);
    if (row.flag(1)) count.enrolled += row.integer(2);
  }
}

OrganisationTree::Count OrganisationTree::settle(const QString& key) {
  Count total = key.startsWith("lo") ? counts_.value(key.mid(2)) : Count();
  QList<ui::Node> kept;
  const bool seesUnits = maySee("2");  // a teacher gets classes and the way to them, no empty units
  children_.remove(key);
  for (ui::Node node : read_.value(key)) {
    const Count below = settle(node.key);
    node.hasChildren = children_.contains(node.key);
    if (!node.hasChildren && !(maySee(node.key.mid(2)) && (node.key.startsWith("lo") || seesUnits))) continue;
    if (below.all > 0)
      node.caption += what_ == What::Classes
                          ? QString(" (%1)").arg(below.all)
                          : QString("   (%1/%2)")
                                .arg(below.enrolled ? QString::number(below.enrolled) : "_")
                                .arg(below.all);
    total.all += below.all;
    total.enrolled += below.enrolled;
    kept.append(std::move(node));
  }
  if (!kept.isEmpty()) children_.insert(key, kept);
  return total;
}

}  // namespace lookups
