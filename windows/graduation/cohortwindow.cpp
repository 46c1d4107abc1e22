#include "windows/graduation/cohortwindow.h"

#include <QLineEdit>

#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/visibility.h"
#include "rules/graduation/blanks.h"
#include "widgets/combolist.h"

namespace {

constexpr char kAllMajors[] = "00";

}  // namespace

CohortWindow::CohortWindow(const QString& caption, const char* command, Choosing choosing)
    : StudentListWindow(caption, GetRight(command)),
      levels_(makeList("CboCap", [this] { levelChosen(); })),
      modes_(makeList("CboHe")),
      cohorts_(makeList("cboKhoa")),
      majors_(makeList("cboNganh")),
      choosing_(choosing) {
  const auto offer = [&](ui::ComboList* list, const ui::ComboItems& items) {
    list->setItems(choosing == Choosing::Freely ? withAll(items) : items);
    if (choosing == Choosing::Freely) list->setCurrentIndex(0);
  };
  offer(levels_, categoryItems("CD"));
  offer(modes_, categoryItems("HT"));
  offer(cohorts_, yearItems());
  majors_->setMinimumWidth(fontMetrics().averageCharWidth() * 34);
  if (choosing == Choosing::Freely) {
    majors_->setTickMode(true);
    majors_->setPlaceholderText("Tất cả");
    majors_->setHeader({"Tên", "Mã", "Khoa"});
    majors_->setItems(graduation::majorItems());
  } else {
    modes_->selectNumber(int(StudyMode::FullTime));
    levels_->selectKey(GetDefaultTieuThuc("CD"));
    CohortWindow::levelChosen();
  }
}

void CohortWindow::levelChosen() {
  if (choosing_ == Choosing::Freely) return;
  const int level = levels_->currentNumber();
  ui::ComboItems items = level > 0 ? FillNganhGrid(level) : withAll(FillNganh(), kAllMajors);
  items.removeIf([](const ui::ComboItem& major) { return major.key != kAllMajors && !maySee(major.key); });
  const QString before = majors_->currentKey();
  majors_->setItems(items);
  majors_->selectKey(before);
}

QString CohortWindow::treeCode() {
  const TreeChoice node = currentChoice();
  return node.kind == "nh" || node.kind == "hs" ? QString() : node.code;
}

void CohortWindow::takeNode(const QString& code) {
  if (code.size() == kClassCode) {
    levels_->selectNumber(int(levelOf(code)));
    modes_->selectNumber(int(studyModeOf(code)));
    cohorts_->selectKey("20" + cohortOf(code));
    levelChosen();
  } else if (code.size() != kMajorCode) {
    return;
  }
  const QString major = code.left(kMajorCode);
  choosing_ == Choosing::Freely ? majors_->setTickedKeys({major}) : void(majors_->selectKey(major));
}

QString CohortWindow::cohort() const { return cohorts_->currentKey().right(2); }

QStringList CohortWindow::majors() const {
  if (choosing_ == Choosing::Freely) return majors_->tickedKeys();
  const QString major = majors_->currentKey();
  return major.size() == kMajorCode ? QStringList{major} : QStringList();
}

graduation::RegisterChoice CohortWindow::registerChoice(const QString& search) const {
  return {.node = treeCode(),
          .cohort = cohort(),
          .level = levels_->currentNumber(),
          .mode = modes_->currentNumber(),
          .majors = majors(),
          .search = search.trimmed()};
}

QLineEdit* CohortWindow::makeSearch(const QString& tool) {
  auto* box = new QLineEdit(this);
  box->setObjectName("txtTim");
  box->setClearButtonEnabled(true);
  connect(box, &QLineEdit::returnPressed, this, [this, tool] { DoToolBar(tool); });
  return box;
}

void CohortWindow::openDesigner() { runCommand(graduation::kBlankDesigner, {}); }
