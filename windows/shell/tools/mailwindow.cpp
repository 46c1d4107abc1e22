#include "windows/shell/tools/mailwindow.h"

#include <QComboBox>
#include <QFormLayout>
#include <QIntValidator>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressDialog>
#include <QPushButton>
#include <QSplitter>

#include "grid/grid.h"
#include "rules/common/audit.h"
#include "rules/common/database.h"
#include "rules/common/lostsecret.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "widgets/passwordbox.h"
#include "windows/base/closingquestion.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"a",  "TT",     30,  grid::Cell::RowNumber, grid::Centred},
    {"a3", "Mã SV",  110},
    {"a2", "Tên",    160},
    {"a4", "Email",  200},
};
// clang-format on

const QColor kSent(128, 255, 128), kFailed(255, 180, 255), kArchived(235, 235, 235);

QPushButton* button(const char* caption, QLayout& layout) {
  auto* made = new QPushButton(caption);
  layout.addWidget(made);
  return made;
}

void tellFailures(const QStringList& failures) {
  constexpr qsizetype kShown = 10;
  QString text = "Gửi không thành công cho địa chỉ email: \n" + failures.mid(0, kShown).join('\n');
  if (failures.size() > kShown) text += QString("\n... và %1 địa chỉ khác").arg(failures.size() - kShown);
  ShowErrorMsg(text);
}

}  // namespace

GuiEmail::GuiEmail(const QStringList& students) {
  setWindowTitle("Gửi Email");
  resize(1060, 620);
  auto* left = new QWidget;
  auto* leftLayout = new QVBoxLayout(left);
  leftLayout->setContentsMargins(0, 0, 0, 0);
  leftLayout->addWidget(buildAccount());
  leftLayout->addWidget(buildText(), 1);
  auto* splitter = new QSplitter;
  splitter->addWidget(left);
  splitter->addWidget(buildRecipients());
  splitter->setSizes({440, 620});
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(splitter);

  const administration::MailAccount account = administration::loadMailAccount();
  sender_->setText(account.senderName);
  address_->setText(account.address);
  password_->setPlaceholderText(!account.password.isEmpty() ? "(đã lưu)"
                                : administration::isMailPasswordLost() ? "(không mở được, hãy nhập lại)"
                                                                       : "");
  server_->setText(account.server);
  port_->setText(QString::number(account.port));
  LoadRecipients(students);
  run(&GuiEmail::loadTitles);
}

QWidget* GuiEmail::buildAccount() {
  auto* box = new QWidget;
  auto* layout = new QFormLayout(box);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addRow("Người gửi:", sender_ = new QLineEdit);
  layout->addRow("Email:", address_ = new QLineEdit);
  layout->addRow("Pass:", password_ = new ui::PasswordBox);
  layout->addRow("Host mail server:", server_ = new QLineEdit);
  layout->addRow("Port SMTP:", port_ = new QLineEdit);
  port_->setValidator(new QIntValidator(1, 65535, port_));
  return box;
}

QWidget* GuiEmail::buildText() {
  auto* box = new QWidget;
  auto* layout = new QVBoxLayout(box);
  layout->setContentsMargins(0, 0, 0, 0);
  title_ = new QComboBox;
  title_->setEditable(true);
  title_->lineEdit()->setMaxLength(250);
  title_->setInsertPolicy(QComboBox::NoInsert);
  title_->setCompleter(nullptr);  // a new title that begins like an old one must not become it
  layout->addWidget(new QLabel("Tiêu đề:"));
  layout->addWidget(title_);
  layout->addWidget(new QLabel("1. Nội dung email:"));
  layout->addWidget(opening_ = new QPlainTextEdit, 1);
  layout->addWidget(new QLabel("2. Nội dung email:"));
  layout->addWidget(text_ = new QPlainTextEdit, 2);
  auto* buttons = new QHBoxLayout;
  layout->addLayout(buttons);
  connect(title_, &QComboBox::activated, this, [this] { run(&GuiEmail::chooseTemplate); });
  connect(title_->lineEdit(), &QLineEdit::textEdited, this,
          [this](const QString& title) { ownTitle_ = title; });
  QPushButton* save = button("SAVE  EMAIL", *buttons);
  connect(save, &QPushButton::clicked, this, [this] { run(&GuiEmail::saveTemplate); });
  askBeforeClosing(*this, {.saveButton = save,
                           .isChanged = [this] { return written() != kept_; },
                           .save = [this] { saveTemplate(); }});
  connect(button("Xóa mẫu", *buttons), &QPushButton::clicked, this,
          [this] { run(&GuiEmail::deleteTemplate); });
  buttons->addStretch(1);
  return box;
}

QWidget* GuiEmail::buildRecipients() {
  auto* box = new QWidget;
  auto* layout = new QVBoxLayout(box);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(new QLabel("Danh sách người nhận:"));
  grid_ = new grid::Grid;
  grid_->setColumns(withCaption(kColumns, "a3", options().tenGoiMaSV));
  grid_->showWhole({"a2"});
  grid_->setEditable(false);
  layout->addWidget(grid_, 1);
  auto* buttons = new QHBoxLayout;
  layout->addLayout(buttons);
  connect(button("Xóa", *buttons), &QPushButton::clicked, this, [this] { run(&GuiEmail::dropSelected); });
  buttons->addWidget(account_ = new QLabel, 1);
  connect(button("GỬI EMAIL", *buttons), &QPushButton::clicked, this, [this] { run(&GuiEmail::send); });
  connect(button("Xong", *buttons), &QPushButton::clicked, this, &QWidget::close);
  return box;
}

void GuiEmail::run(void (GuiEmail::*action)()) {
  guarded({}, [&] { (this->*action)(); });
}

void GuiEmail::LoadRecipients(const QStringList& students) {
  people_ = administration::recipientsOf(students);
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (const administration::Recipient& person : std::as_const(people_)) {
    const int row = grid_->addRow(person.student);
    grid_->setText(row, "a3", person.shownCode);
    grid_->setSecondLine(row, "a3", person.className);
    grid_->setText(row, "a2", person.name);
    grid_->setSecondLine(row, "a2", person.major);
    grid_->setText(row, "a4", person.email);
    if (person.archived) grid_->setRowColours(row, kArchived);
  }
  countRecipients();
}

void GuiEmail::countRecipients() {
  grid_->numberRows();
  int reachable = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row) reachable += grid_->text(row, "a4").contains('@');
  account_->setText(QString("%1 người nhận, %2 có Email").arg(grid_->rowCount()).arg(reachable));
}

void GuiEmail::loadTitles() {
  // A school without a web portal has no place for templates, and can send all the same.
  const QStringList titles = gSqlLoginDK.server.isEmpty() ? QStringList() : administration::mailTemplates();
  const QString title = title_->currentText();
  title_->clear();
  title_->addItems(titles);
  title_->setCurrentText(title);
}

void GuiEmail::chooseTemplate() {
  const administration::MailTemplate now = written();
  const bool isTyped = now.opening != kept_.opening || now.text != kept_.text;
  if (isTyped && !AskLoss("Thay nội dung đang soạn bằng mẫu email: " + now.title))
    return title_->setCurrentText(ownTitle_);
  known_ += administration::loadMailTemplate(now.title);
  write(known_.last());
}

void GuiEmail::write(const administration::MailTemplate& mail) {
  title_->setCurrentText(ownTitle_ = mail.title);
  opening_->setPlainText(mail.opening);
  text_->setPlainText(mail.text);
  kept_ = written();
}

administration::MailTemplate GuiEmail::written() const {
  return {title_->currentText().trimmed(), opening_->toPlainText(), text_->toPlainText()};
}

administration::MailAccount GuiEmail::account() const {
  return {.senderName = sender_->text().trimmed(),
          .address = address_->text().trimmed(),
          .password = password_->text(),
          .server = server_->text().trimmed(),
          .port = port_->text().toInt()};
}

void GuiEmail::saveTemplate() {
  administration::saveSenderName(account().senderName);
  if (written().title.isEmpty()) title_->setFocus();
  administration::saveMailTemplate(written(), known_);
  known_ += kept_ = written();
  loadTitles();
  ShowInfoMsg("Đã lưu nội dung email");
}

void GuiEmail::deleteTemplate() {
  const QString title = title_->currentText();
  if (title.isEmpty() || !AskLoss("Chắc chắn xóa mẫu email: " + title)) return;
  administration::deleteMailTemplate(title);
  write({});
  loadTitles();
}

void GuiEmail::dropSelected() {
  const QList<int> rows = chosenRows(*grid_);
  for (auto row = rows.crbegin(); row != rows.crend(); ++row) grid_->removeRow(*row);
  countRecipients();
}

void GuiEmail::send() {
  const administration::MailAccount with = administration::withStoredPassword(account());
  if (administration::mayEditMail()) {
    administration::saveMailAccount(with);
    if (!with.password.isEmpty()) password_->setPlaceholderText("(đã lưu)");
    password_->clear();
  } else {
    administration::saveSenderName(with.senderName);
  }
  if (with.address.isEmpty()) return ShowInfoMsg("Chưa có Email người gửi.");
  if (with.password.isEmpty()) {
    ShowInfoMsg(administration::isMailPasswordLost() ? lostSecretText("Mật khẩu người gửi")
                                                     : "Chưa có Mật khẩu người gửi.");
    return password_->setFocus();
  }
  if (written().title.isEmpty()) {
    ShowInfoMsg("Mail chưa có tiêu đề.");
    return title_->setFocus();
  }
  sendAll(with);
}

void GuiEmail::sendAll(const administration::MailAccount& account) {
  sys::MailSender sender({.host = account.server,
                          .port = account.port,
                          .user = account.address,
                          .password = account.password,
                          .certificates = iniFile().read("Option", "mailCertificates")});
  const administration::MailTemplate mail = written();
  QHash<QString, const administration::Recipient*> person;
  for (const administration::Recipient& one : std::as_const(people_)) person.insert(one.student, &one);

  // After a pause or a failure the same mail goes on to the others.
  const QString text = mail.title + '\n' + mail.opening + '\n' + mail.text;
  if (std::exchange(sent_, text) != text) reached_.clear();
  const std::optional<bool> again =
      reached_.isEmpty()
          ? true
          : AskLossOrCancel(QString("%1 người đã nhận thư này. Gửi lại cho cả họ?").arg(reached_.size()));
  if (!again) return;
  WriteAudit(windowTitle() + QString(" -> %1 người nhận -> ").arg(grid_->rowCount()) + mail.title);
  int sent = 0;
  QStringList failures;
  QProgressDialog progress({}, "Dừng", 0, grid_->rowCount(), this);
  progress.setWindowTitle(windowTitle());
  progress.setWindowModality(Qt::WindowModal);
  progress.setMinimumDuration(0);
  progress.setMinimumWidth(360);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const administration::Recipient& recipient = *person.value(grid_->rowKey(row));
    if (!recipient.email.contains('@') || (!*again && reached_.contains(recipient.student))) continue;
    progress.setLabelText(recipient.email + "...");
    progress.setValue(row - 1);
    if (progress.wasCanceled()) break;
    try {
      sender.send(administration::mailTo(recipient, mail, account));
      grid_->setRowColours(row, kSent);
      reached_.insert(recipient.student);
      ++sent;
    } catch (const std::runtime_error& failure) {
      grid_->setRowColours(row, kFailed);
      failures += recipient.email + " - " + QString::fromUtf8(failure.what());
    }
  }
  progress.reset();
  if (sent > 0) kept_ = mail;
  account_->setText(QString("Đã gửi %1 thư, %2 thư không gửi được").arg(sent).arg(failures.size()));
  if (!failures.isEmpty()) tellFailures(failures);
}
