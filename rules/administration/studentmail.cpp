#include "rules/administration/studentmail.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lostsecret.h"
#include "rules/common/messages.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace administration {
namespace {

const QString kPassword = "passnguoigui";

QString lines(const QString& text, const QString& before, const QString& after) {
  QString html;
  for (const QString& line : text.split('|')) html += before + line + after;
  return html;
}

/// The breaks of a text that was typed in several lines. One that brings tags of its own for them is laid out
/// by these.
QString withBreaks(QString text) {
  static const QRegularExpression layout("<(br|p|div|table|ul|ol|h\\d)\\b",
                                         QRegularExpression::CaseInsensitiveOption);
  return text.contains(layout) ? text : text.remove('\r').replace('\n', '|');
}

void requireEditing() {
  if (!mayEditMail()) throw Refusal("Bạn không có quyền sửa tài khoản và mẫu email của trường.");
}

}  // namespace

QList<Recipient> recipientsOf(const QStringList& students) {
  QHash<QString, Recipient> found;
  for (const sql::Row row :
       StudentRows(students, "select mahs, masv, Hoten, Email, luu from udeHoSoSV where mahs %1")) {
    const QString code = row.text(0).trimmed();
    found.insert(code.toUpper(), {.student = code,
                                  .shownCode = row.text(1),
                                  .name = row.text(2),
                                  .className = GetThongTinLop(code).name,
                                  .major = GetTenNganh(code),
                                  .email = row.text(3).trimmed(),
                                  .archived = row.flag(4)});
  }
  QList<Recipient> recipients;
  for (const QString& code : students)
    if (const auto one = found.constFind(code.trimmed().toUpper()); one != found.constEnd())
      recipients.append(*one);
  return recipients;
}

MailAccount loadMailAccount() {
  return {.senderName = GetConfig("TTnguoigui", gHoTen, Scope::User),
          .address = GetConfig("emailnguoigui"),
          .password = GetSecretConfig(kPassword),
          .server = GetConfig("emailserver"),
          .port = GetConfig("emailport", "465").toInt()};
}

bool isMailPasswordLost() { return isSecretLost(kPassword); }

bool mayEditMail() { return allows(GetRight("clip_email"), Right::Edit); }

MailAccount withStoredPassword(MailAccount typed) {
  if (!typed.password.isEmpty()) return typed;
  const MailAccount stored = loadMailAccount();
  const bool isOther = typed.address != stored.address || typed.server != stored.server;
  if (isOther && !stored.password.isEmpty())
    throw Refusal("Đã đổi Email người gửi hoặc máy chủ: nhập lại mật khẩu.");
  typed.password = stored.password;
  return typed;
}

void saveMailAccount(const MailAccount& account) {
  sql::Transaction transaction(db());
  requireEditing();
  const QString password = withStoredPassword(account).password;
  saveSenderName(account.senderName);
  SetConfig("emailnguoigui", account.address);
  SetConfig("emailserver", account.server);
  SetConfig("emailport", QString::number(account.port));
  if (!password.isEmpty()) SetSecretConfig(kPassword, password);
  transaction.commit();
}

void saveSenderName(const QString& name) { SetConfig("TTnguoigui", name, {}, Scope::User); }

QStringList mailTemplates() {
  return sql::textsIn(
      dbDangKy().query("select TieuDe from NoiDungMail order by TieuDe collate Vietnamese_CI_AS"));
}

MailTemplate loadMailTemplate(const QString& title) {
  const sql::Recordset rows =
      dbDangKy().query("select TieuDe, NoiDungB, NoiDung from NoiDungMail where TieuDe = ?", {title});
  if (rows.isEmpty()) return {};
  return {rows.first().text(0), rows.first().text(1), rows.first().text(2)};
}

void saveMailTemplate(const MailTemplate& mail, const QList<MailTemplate>& known) {
  sql::Transaction transaction(dbDangKy());
  const sql::Lock lock(dbDangKy(), "mail templates");
  requireEditing();
  if (mail.title.isEmpty()) throw Refusal("Phải có tiêu đề để lưu.");
  sql::Recordset rows = dbDangKy().query("select * from NoiDungMail where TieuDe = ?", {mail.title});
  const auto isStored = [&](const MailTemplate& one) {
    return one.opening == rows.first().text("NoiDungB") && one.text == rows.first().text("NoiDung");
  };
  if (!rows.isEmpty() && !isStored(mail) && std::ranges::none_of(known, isStored))
    throw Refusal("Đã có mẫu email \"" + mail.title +
                  "\" với nội dung khác.\nHãy đặt tiêu đề khác, hoặc chọn mẫu đó để xem trước khi lưu đè.");
  const int row = rows.isEmpty() ? rows.addRow() : 0;
  rows.set(row, "TieuDe", mail.title);
  rows.set(row, "NoiDungB", mail.opening);
  rows.set(row, "NoiDung", mail.text);
  rows.update();
  transaction.commit();
}

void deleteMailTemplate(const QString& title) {
  requireEditing();
  dbDangKy().exec("delete from NoiDungMail where TieuDe = ?", {title});
}

sys::Mail mailTo(const Recipient& recipient, const MailTemplate& mail, const MailAccount& account) {
  const QString who =
      "Người nhận: " + recipient.name + "|Lớp: " + recipient.className + "| Ngành: " + recipient.major;
  // The school writes its texts with tags of its own; what comes from a record is only text.
  const QString html = lines(who.toHtmlEscaped(), "<div><strong>", "</strong></div>") + "<hr>" +
                       lines(withBreaks(mail.opening), "<div><strong>", "</strong></div><br>") +
                       lines(withBreaks(mail.text), "<div>", "</div>");
  return {.from = account.address,
          .fromName = account.senderName,
          .to = {recipient.email},
          .toName = recipient.name,
          .subject = mail.title,
          .text = lines(who + "||" + mail.opening + "||" + mail.text, {}, "\n"),
          .html = html};
}

}  // namespace administration
