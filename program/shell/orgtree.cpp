#include "program/shell/orgtree.h"

#include "program/common/database.h"

namespace shell {

OrganisationTree::OrganisationTree(What what) : what_(what) {
  load();
  markParents();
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

QStringList OrganisationTree::pathTo(const QString& key) const {
  QStringList path{key};
  while (parents_.contains(path.first())) path.prepend(parents_.value(path.first()));
  return path;
}

void OrganisationTree::add(const QString& parentKey, ui::Node node) {
  parents_.insert(node.key, parentKey);
  children_[parentKey].append(std::move(node));
}

void OrganisationTree::load() {
  const QString rootKey = root().key;
  for (const sql::Row unit :
       db().query("select madv, tendv, IsDaotao from udeDonvi where an = 0 or an is null "
                  "order by stt, madv")) {
    const QString code = unit.text("madv").trimmed();
    const bool isDepartment = code.size() > 3;
    add(isDepartment ? "ko" + code.left(3) : rootKey, {.key = (isDepartment ? "bm" : "ko") + code,
                                                       .caption = unit.text("tendv"),
                                                       .icon = "unit",
                                                       .tag = unit.integer("IsDaotao")});
  }

  for (const sql::Row major : db().query("select manganh, tennganh, Mota from udeNganh where ketthuc = 0 or "
                                         "ketthuc is null order by stt, manganh")) {
    const QString code = major.text("manganh").trimmed();
    const bool isSpecialisation = code.size() > 5;
    const QString description = major.text("Mota");
    add(isSpecialisation ? "ng" + code.left(5) : "ko" + code.left(3),
        {.key = (isSpecialisation ? "cn" : "ng") + code,
         .caption = major.text("tennganh") + (description.isEmpty() ? QString() : " (" + description + ")"),
         .icon = "major"});
  }

  const QString firstDigit = what_ == What::Classes ? "1" : "2";
  QHash<QString, int> classesOfCohort;
  QHash<QString, QString> cohortKeys;
  for (const sql::Row row : db().query("select Malop, Tenlop, Khoa from udeLop where left(Malop, 1) = ? and "
                                       "(KT = 0 or KT is null) order by Malop",
                                       {firstDigit})) {
    const QString code = row.text("Malop").trimmed();
    // Applicant groups hang under the major of the official code, which differs in the first digit.
    const QString major = "1" + code.mid(1, 4);
    const QString cohort = "no" + code.left(7);
    if (!cohortKeys.contains(cohort)) {
      cohortKeys.insert(cohort, row.text("Khoa"));
      const QString name = row.text("Khoa");
      add("ng" + major,
          {.key = cohort, .caption = name.isEmpty() ? "Khoá 20" + code.mid(5, 2) : name, .icon = "calendar"});
    }
    add(cohort, {.key = "lo" + code, .caption = row.text("Tenlop"), .icon = "class"});
    ++classesOfCohort[cohort];
  }
  for (auto& nodes : children_)
    for (ui::Node& node : nodes)
      if (const int classes = classesOfCohort.value(node.key))
        node.caption += " (" + QString::number(classes) + ")";
}

void OrganisationTree::markParents() {
  for (auto& nodes : children_)
    for (ui::Node& node : nodes) node.hasChildren = children_.contains(node.key);
}

}  // namespace shell
