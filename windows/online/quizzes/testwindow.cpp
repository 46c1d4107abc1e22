#include "windows/online/quizzes/testwindow.h"

#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>

#include "rules/common/backup/backup.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/online/moodle/installation.h"
#include "system/clock.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "widgets/progress.h"
#include "windows/online/connectionpanel.h"
#include "windows/online/quizzes/accountpage.h"
#include "windows/online/quizzes/coursepage.h"
#include "windows/online/quizzes/quizpage.h"
#include "windows/online/quizzes/resultpage.h"

namespace {

/// The connection, and what the administrator does to the database as a whole.
class UpkeepPage : public SitePage {
 public:
  explicit UpkeepPage(QWidget* connection)
      : SitePage(online::kTestsCommand),
        version_(new QLabel),
        folder_(new QLineEdit(iniFile().read("Option", "pathbackupmoodle"))) {
    // clang-format off
    const ToolOf<UpkeepPage> tools[] = {
        {"resetpass", "Reset Mật khẩu", "key",    Right::Edit,   &UpkeepPage::resetPassword},
        {"backup",    "Backup data",    "backup", Right::Edit,   &UpkeepPage::backUp},
        {"cleanup",   "Reset data",     "clear",  Right::Delete, &UpkeepPage::cleanUp},
    };
    // clang-format on
    gIsAdmin ? setTools(tools) : toolBar().hide();
    auto* data = new QGroupBox("Dữ liệu Moodle");
    auto* form = new QFormLayout(data);
    form->addRow(version_);
    form->addRow("Thư mục sao lưu", folder_);
    folder_->setEnabled(gIsAdmin);
    folder_->installEventFilter(this);
    connect(folder_->addAction(ui::icon("folder"), QLineEdit::TrailingPosition), &QAction::triggered, this,
            [this] { chooseFolder(); });
    setContent(stackPanels({connection, data}));
  }

  void start() override { version_->setText(" Moodle Version: " + moodle::Installation().release); }

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::MouseButtonDblClick || !folder_->isEnabled()) return false;
    chooseFolder();
    return true;
  }

  void chooseFolder() {
    if (const QString folder = ui::dialogs().chooseFolder("Chọn thư mục", folder_->text()); !folder.isEmpty())
      folder_->setText(folder);
    rememberHere("Option", "pathbackupmoodle", folder_->text());
  }

  void resetPassword() {
    const auto account =
        ui::dialogs().input("Velmoran Thông báo", "Nhập Account cần reset Mật khẩu", "admin");
    if (account && !account->trimmed().isEmpty()) moodle::ResetMoodlePassword(account->trimmed());
  }

  void backUp() {
    if (folder_->text().isEmpty()) chooseFolder();
    if (folder_->text().isEmpty()) return;
    try {
      const Backup backup = BackupDatabase(dbTracNghiem(), folder_->text(), false);
      ShowInfoMsg(backup.problem.isEmpty() && !backup.onServer
                      ? "Đã sao lưu thành công CSDL tại đường dẫn: " + folder_->text()
                      : backup.told());
    } catch (const std::exception& failure) {
      throw Refusal("Không sao lưu được CSDL\n" + QString::fromUtf8(failure.what()));
    }
  }

  void cleanUp() {
    if (!AskLoss("Xóa dữ liệu lưu trữ và quá trình sử dụng web moodle:\n"
                 "   - Giám sát đăng nhập.\n   - Thao tác tương tác web.\n   - Làm bài kiểm tra/thi.\n\n"
                 "Nên BACKUP dữ liệu trước khi xóa.\n\nChắc chắn xóa hết?"))
      return;
    {
      ui::Progress progress(moodle::kCleanUpSteps, "Reset data");
      moodle::cleanUp([&] { progress.step(); });
    }
    ShowInfoMsg("Thực hiện xong: " + sys::now().toString("dd/MM/yyyy HH:mm:ss"));
  }

  QLabel* version_;
  QLineEdit* folder_;
};

}  // namespace

frmAdmin_TracNghiem::frmAdmin_TracNghiem()
    : SiteWindow(online::kTestsCommand, online::Site::Tests), quizzes_(new QuizPage) {
  auto* courses = new CoursePage;
  connect(courses, &CoursePage::majorRead, quizzes_, &QuizPage::LoadQuizUnits);
  addTab("accounts", "Đăng ký Account", "users", new AccountPage);
  addTab("courses", "Đăng ký thi trắc nghiệm", "list", courses);
  addTab("quizzes", "Tổ chức kỳ thi trắc nghiệm", "exam", quizzes_);
  addTab("results", "Xem - Chuyển điểm", "mark", new ResultPage(*quizzes_));
  addTab("connection", "Kết nối data Moodle", "database",
         new UpkeepPage(makeConnectionPanel("connection", "Kết nối Data Thi trắc nghiệm")));
  open();
}

void frmAdmin_TracNghiem::prepare(bool byButton) {
  if (byButton) moodle::UpdateMoodleSchema();
}

void frmAdmin_TracNghiem::tabChosen(const QString& key) {
  if (key != "results" || quizzes_->quiz()) return;
  showTab("quizzes");
  ShowErrorMsg("Chưa xác định được học phần, kỳ thi để xem điểm.");
}
