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
  // Applicants' units, majors and groups have codes of their own that begin with "2".
  const bool applicants = what_ == What::ApplicantGroups;
  const auto belongsHere = [&](const QString& code) { return code.startsWith('2') == applicants; };

  for (const sql::Row unit :
       db().query("select madv, tendv, IsDaotao from udeDonvi where an = 0 or an is null "
                  "order by stt, madv")) {
    const QString code = unit.text("madv").trimmed();
    if (!belongsHere(code)) continue;
    const bool isDepartment = code.size() > 3;
    add(isDepartment ? "ko" + code.left(3) : rootKey, {.key = (isDepartment ? "bm" : "ko") + code,
                                                       .caption = unit.text("tendv"),
                                                       .icon = "unit",
                                                       .tag = unit.integer("IsDaotao")});
  }

  for (const sql::Row major : db().query("select manganh, tennganh, Mota from udeNganh where ketthuc = 0 or "
                                         "ketthuc is null order by stt, manganh")) {
    const QString code = major.text("manganh").trimmed();
    if (!belongsHere(code)) continue;
    const bool isSpecialisation = code.size() > 5;
    const QString description = major.text("Mota");
    add(isSpecialisation ? "ng" + code.left(5) : "ko" + code.left(3),
        {.key = (isSpecialisation ? "cn" : "ng") + code,
         .caption = major.text("tennganh") + (description.isEmpty() ? QString() : " (" + description + ")"),
         .icon = "major"});
  }

  QHash<QString, int> classesOfCohort;
  for (const sql::Row row : db().query(
           "select Malop, Tenlop, Khoa from udeLop where ketthuc = 0 or ketthuc is null order by Malop")) {
    const QString code = row.text("Malop").trimmed();
    if (!belongsHere(code)) continue;
    const QString cohort = "no" + code.left(7);
    if (!parents_.contains(cohort)) {
      const QString name = row.text("Khoa");
      add("ng" + code.left(5),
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
