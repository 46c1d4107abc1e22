#include "windows/online/quizzes/quizpage.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/common/texts/texts.h"
#include "rules/online/moodle/installation.h"
#include "system/clock.h"
#include "system/numberformat.h"
#include "widgets/datebox.h"
#include "widgets/dialogs.h"
#include "widgets/passwordbox.h"
#include "widgets/scrolled.h"
#include "windows/base/listfonts.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/lists/headingrows.h"
#include "windows/online/colours.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kCourseColumns[] = {
    {"Stt",     "Stt",      35,  Cell::RowNumber},
    {"MahP",    "Mã HP",    75,  Cell::Text, grid::Locked},
    {"TenHP",   "Tên HP",   220, Cell::Text, grid::Locked},
    {"VietTat", "Viết tắt", 70,  Cell::Text, grid::Locked},
};
const grid::Column kQuizColumns[] = {
    {"Stt",      "Stt",               35,  Cell::RowNumber},
    {"TenHP",    "Tên kỳ thi",        190, Cell::Text,   grid::Locked},
    {"thongtin", "Thông tin thêm",    240, Cell::Text,   grid::Locked},
    {"time",     "Thời gian làm bài", 70,  Cell::Number, grid::Locked},
};
const grid::Column kExportColumns[] = {
    {"a1", "STT",      50},
    {"a2", "Nội dung", 650},
    {"a3", "Điểm",     50, Cell::Number, grid::Format("0.0")},
};
// clang-format on

const QString kWordSetting = "tenkythitracnghiem", kCoursesTitle = "Danh sách học phần";

void listQuestions(grid::Grid& sheet, const QList<moodle::Question>& questions) {
  const auto add = [&](const QString& text) {
    const int row = sheet.addRow();
    sheet.setText(row, "a2", text);
    sheet.fitRow(row);
    return row;
  };
  for (int number = 0; const moodle::Question& question : questions) {
    const int heading = add(question.name);
    sheet.setText(heading, "a1", QString::number(++number));
    sheet.setRowColours(heading, kHeadingRow);
    sheet.setRowFont(heading, listFont(ListFont::Heading));
    if (question.isRandom) continue;
    add(question.text);
    for (const auto& [text, share] : question.answers) {
      const int row = add("        * " + text);
      if (share <= 0) continue;
      sheet.setNumber(row, "a3", share);
      sheet.setCellColours(row, "a2", kHighlight);
    }
  }
}

}  // namespace

// clang-format off
const ToolOf<QuizPage> QuizPage::kTools[] = {
    {"units",  "Đọc học phần",         "refresh", Right::None,   &QuizPage::loadUnits, false,
     "Danh sách Học phần theo Khung chương trình đã chọn trên cây tổ chức."},
    {"add",    "Thêm",                 "add",     Right::Edit,   &QuizPage::createQuiz},
    {"save",   "Sửa",                  "save",    Right::Edit,   &QuizPage::saveQuiz},
    {"delete", "Xóa",                  "delete",  Right::Delete, &QuizPage::deleteQuiz},
    {"export", "Xuất đề thi ra Excel", "excel",   Right::Edit,   &QuizPage::ExportQuizToExcel},
};
// clang-format on

QuizPage::QuizPage()
    : SitePage(online::kTestsCommand),
      courseList_(addList("frmAdmin_TracNghiem30", kCourseColumns, kCoursesTitle)),
      quizList_(addList("frmAdmin_TracNghiem31", kQuizColumns, "Danh sách đề thi")),
      hideClosed_(new QCheckBox("Ẩn/Hiện các kỳ thi đã đóng.")),
      word_(new QLineEdit(GetConfig(kWordSetting, "Kỳ thi:"))) {
  setTools(kTools);
  addChoices({{"Tiêu đề bảng điểm:", word_}, {"", hideClosed_}});
  editor_ = makeEditor();
  setContent(split(Qt::Horizontal, {{courseList_, 3},
                                    {split(Qt::Vertical, {{quizList_, 1}, {ui::scrolled(editor_), 1}}), 4}}));

  countEntry(*editor_);
  whenRowChosen(courseList_, [this](int row) {
    const qint64 chosen = courseList_->rowId(row);
    if (chosen == course_.id) return;
    if (!mayLeaveRows()) return goTo(*courseList_, course_.id);
    course_ = *std::ranges::find(courses_, chosen, &moodle::Course::id);
    LoadCourseQuizzes();
  });
  whenRowChosen(quizList_, [this](int row) {
    const qint64 chosen = quizList_->rowId(row), shown = quiz_ ? quiz_->id : 0;
    if (chosen == shown) return;
    if (!mayLeaveRows()) return goTo(*quizList_, shown);
    // Saving reads the list anew.
    if (quizList_->rowId(quizList_->currentRow()) != chosen) return goTo(*quizList_, chosen);
    ShowQuizDetails(quizWith(chosen));
  });
  connect(hideClosed_, &QCheckBox::toggled, this, &QuizPage::ApplyClosedQuizFilter);
  connect(word_, &QLineEdit::editingFinished, this, [this] {
    if (may(Right::Edit) && word_->isModified()) safely([this] { SetConfig(kWordSetting, word_->text()); });
  });
}

moodle::Quiz QuizPage::quizWith(qint64 id) const {
  return *std::ranges::find(quizzes_, id, &moodle::Quiz::id);
}

void QuizPage::goTo(grid::Grid& list, qint64 id) {
  for (int row = 1; row <= list.rowCount(); ++row)
    if (list.rowId(row) == id) return list.setCurrentCell(row, 2);
}

QWidget* QuizPage::makeEditor() {
  auto* editor = new QGroupBox("Sửa");
  auto* form = new QFormLayout(editor);
  const auto add = [&]<class Box>(const char* name, const QString& caption, Box* box) {
    box->setObjectName(name);
    form->addRow(caption, box);
    return box;
  };
  name_ = add("name", "Tên kỳ thi:", new QLineEdit);
  intro_ = add("intro", "Thông tin thêm:", new QLineEdit);
  minutes_ = add("minutes", "Thời gian làm bài:", new QLineEdit);
  minutes_->setPlaceholderText("phút");
  password_ = add("quizPassword", "Mật khẩu đề thi:", new ui::PasswordBox);
  day_ = add("day", "Ngày thi: ", new ui::DateBox);
  auto* state = new QHBoxLayout;
  state->addWidget(open_ = new QRadioButton("Mở"));
  state->addWidget(closed_ = new QRadioButton(" Đóng"), 1);
  form->addRow(QString(), state);
  count_ = add("count", "Số câu hỏi:", new QLabel);
  return editor;
}

void QuizPage::start() {
  isModern_ = moodle::Installation().isModern;
  for (const char* tool : {"add", "delete"}) toolBar().setVisible(tool, !isModern_);
  toolBar().setVisible("export", isModern_);
  name_->setReadOnly(isModern_);
  for (QRadioButton* state : {open_, closed_}) state->setEnabled(!isModern_);
  LoadQuizUnits({});
}

void QuizPage::enter() {
  if (courseList_->rowCount() == 0 && currentChoice().code.size() >= kMajorCode) loadUnits();
}

void QuizPage::loadUnits() {
  if (!mayLeaveRows()) return;
  const QString code = currentChoice().code;
  LoadQuizUnits(code.size() < kMajorCode ? QString() : code.left(kMajorCode));
  if (code.size() < kMajorCode) throw Refusal("Chọn một ngành.");
}

void QuizPage::LoadQuizUnits(const QString& major) {
  empty(courseList_);
  courseList_->setTitle(kCoursesTitle);
  course_ = {};
  LoadCourseQuizzes();
  if (major.isEmpty()) return;
  const auto courses = moodle::coursesOf(major);
  courseList_->setTitle(courses ? major + " - " + GetTenNganh(major)
                                : "Chưa có học phần nào đăng ký thi trắc nghiệm.");
  courses_ = courses.value_or(QList<moodle::Course>());
  for (const moodle::Course& course : std::as_const(courses_)) {
    const int row = courseList_->addRow(course.code, course.id);
    courseList_->setText(row, "MahP", course.code);
    courseList_->setText(row, "TenHP", course.name);
    courseList_->setText(row, "VietTat", course.shortName);
  }
  courseList_->numberRows();
  if (!courses_.isEmpty()) courseList_->setCurrentCell(1, "MahP");
}

void QuizPage::LoadCourseQuizzes(qint64 chosenQuiz) {
  empty(quizList_);
  ShowQuizDetails({});
  quizzes_ = course_.id > 0 ? moodle::quizzesOf(course_.id) : QList<moodle::Quiz>();
  int chosenRow = 0;
  for (const moodle::Quiz& quiz : std::as_const(quizzes_)) {
    const int row = quizList_->addRow({}, quiz.id);
    quizList_->setText(row, "TenHP", quiz.name);
    quizList_->setText(row, "thongtin", quiz.intro);
    quizList_->setNumber(row, "time", quiz.minutes);
    if (!quiz.open) quizList_->setRowColours(row, online::kSetAside);
    if (quiz.id == chosenQuiz) chosenRow = row;
  }
  ApplyClosedQuizFilter();
  if (chosenRow > 0 && quizList_->isRowVisible(chosenRow)) quizList_->setCurrentCell(chosenRow, "TenHP");
}

void QuizPage::ApplyClosedQuizFilter() {
  const grid::Grid::Loading loading(*quizList_);
  for (int row = 1; row <= quizList_->rowCount(); ++row)
    quizList_->setRowVisible(row,
                             !hideClosed_->isChecked() ||
                                 std::ranges::find(quizzes_, quizList_->rowId(row), &moodle::Quiz::id)->open);
  quizList_->numberRows();
}

void QuizPage::ShowQuizDetails(const std::optional<moodle::Quiz>& quiz) {
  quiz_ = quiz;
  emit quizChanged();
  fillBoxes(quiz.value_or(moodle::Quiz()));
  count_->setText(quiz ? QString::number(moodle::CountQuizQuestions(quiz->id)) : QString());
  editor_->setEnabled(may(Right::Edit) && (quiz || !isModern_));
  setChanged(false);
}

void QuizPage::fillBoxes(const moodle::Quiz& quiz) {
  name_->setText(quiz.name);
  intro_->setText(quiz.intro);
  minutes_->setText(quiz.id > 0 ? sys::formatNumber(quiz.minutes, {}) : QString());
  password_->setText(may(Right::Edit) ? quiz.password : QString());
  day_->setDate(quiz.day);
  (quiz.open ? open_ : closed_)->setChecked(true);
}

QString QuizPage::quizHeading() const {
  return word_->text() + ' ' + quiz_->name + "         Ngày: " + quiz_->day.toString("dd/MM/yyyy");
}

QString QuizPage::courseHeading(const QString& node) const {
  const auto graduation = moodle::GraduationCourse::of(course_.code);
  QString text =
      "Học phần: " + (graduation ? GetTenDiem(graduation->major, graduation->subject) + ';'
                                 : GetHocPhanInfo(course_.code).name + ";     Mã HP: " + course_.code);
  if (node.size() == kClassCode) text += "\n     Lớp: " + GetLopHPInfo(node) + ';';
  if (node.size() == kMajorCode) text += "\n     Ngành: " + GetTenNganh(node) + ';';
  return text + "\nSố câu hỏi: " + count_->text() +
         "          Thời gian làm bài: " + sys::formatNumber(quiz_->minutes, {});
}

const moodle::Quiz& QuizPage::chosenQuiz() const {
  if (!quiz_) throw Refusal("Chọn một kỳ thi trong danh sách đề thi.");
  return *quiz_;
}

moodle::Quiz QuizPage::typedQuiz() const {
  if (!day_->isSound()) throw Refusal("Ngày thi không đúng: " + day_->text());
  moodle::Quiz quiz = quiz_.value_or(moodle::Quiz{.course = course_.id});
  if (minutes_->text() != sys::formatNumber(quiz.minutes, {})) {
    const std::optional<double> minutes = sys::parseNumber(minutes_->text().trimmed().section(' ', 0, 0));
    // Taken as 0, a slip would give the quiz unlimited time.
    if (!minutes) throw Refusal("Thời gian làm bài phải là số phút.");
    quiz.minutes = *minutes;
  }
  quiz.name = name_->text();
  quiz.intro = intro_->text();
  quiz.password = password_->text();
  quiz.day = day_->date();
  quiz.open = open_->isChecked();
  return quiz;
}

void QuizPage::createQuiz() {
  if (name_->text().trimmed().isEmpty() || minutes_->text().trimmed().isEmpty())
    throw Refusal("Nhập liệu chưa đầy đủ.");
  if (course_.id == 0) throw Refusal("Chọn một học phần muốn tạo đề thi.");
  LoadCourseQuizzes(moodle::CreateQuizOld(typedQuiz()));
}

void QuizPage::saveQuiz() {
  Edited<moodle::Quiz> quiz{chosenQuiz(), typedQuiz()};
  try {
    moodle::SaveQuizSettings(quiz);
  } catch (const Overtaken&) {
    ShowQuizDetails(quiz.seen);
    fillBoxes(quiz.now);  // what else was typed still waits
    throw;
  }
  LoadCourseQuizzes(quiz.now.id);
}

bool QuizPage::save() {
  quiz_ ? saveQuiz() : createQuiz();
  return true;
}

void QuizPage::deleteQuiz() {
  const moodle::Quiz quiz = chosenQuiz();
  if (!AskLoss("Chắc chắn xóa kỳ thi này?\n" + quiz.name)) return;
  moodle::DeleteQuiz(quiz);
  LoadCourseQuizzes();
}

void QuizPage::ExportQuizToExcel() {
  grid::Grid sheet;
  sheet.setColumns(kExportColumns);
  listQuestions(sheet, moodle::questionsOf(chosenQuiz()));
  sheet.setTitle("ĐỀ THI\n" + quizHeading() + '\n' + courseHeading(currentChoice().code));
  static const QRegularExpression unfit(R"([ \\/:*?"<>|])");
  const QString name =
      StripAccents(quiz_->name).replace(unfit, "_") + sys::now().toString("_dd.MM.yyHH.mm.ss");
  const QString path = ui::dialogs().saveFile("Chọn file", "Excel Workbook (*.xlsx)", name + ".xlsx");
  if (!path.isEmpty()) ExportGridToExcel(sheet, path);
}
