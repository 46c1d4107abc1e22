#include "rules/online/portal/questions.h"

#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/oneof.h"
#include "rules/common/requireright.h"
#include "rules/online/sites.h"
#include "rules/upgrade/schema.h"
#include "sql/lock.h"

namespace surveys {
namespace {

void addCategoryList(const QString& group) {
  if (!db().value("select ma from udeTieuthuc where ma = ?", {group}).isNull()) return;
  schema::Rows list = schema::seed("udeTieuthuc");
  const int code = list.column("ma");
  list.rows.removeIf([&](const QStringList& row) { return !row[code].startsWith(group); });
  schema::insert(db(), list);
}

QList<Question> readQuestions(const Condition& where) {
  QList<Question> questions;
  for (const sql::Row row :
       dbDangKy().query("select q.maCauHoi, q.CauHoi, q.NoiDung, q.Loai, q.Nhom, a.MaTraLoi, a.CauTraLoi, "
                        "a.IsDung, a.Khac "
                        "from KS_CauHoi q left join KS_TraLoi a on a.maCauHoi = q.maCauHoi where " +
                            where.sql + " order by q.ID, a.ID",
                        where.values)) {
    if (questions.isEmpty() || questions.last().number != row.integer(0)) {
      const int kind = row.integer(3);
      questions.append({row.integer(0), row.text(1), row.text(2),
                        kind == 1 || kind == 2 ? Kind(kind) : Kind::Opinion, row.text(4)});
    }
    if (!row.isNull(5))
      questions.last().answers.append({row.integer(5), row.text(6), row.flag(7), row.flag(8)});
  }
  return questions;
}

void saveAnswer(int question, const Answer& answer) {
  sql::Connection& portal = dbDangKy();
  const sql::Params key{question, answer.number};
  const QString where = " where maCauHoi = ? and MaTraLoi = ?";
  if (answer.text.trimmed().isEmpty()) {
    if (answer.number == 0) return;
    if (portal.value("select count(*) from KS_KhaoSat" + where, key).flag())
      throw Refusal("Đã có người khảo sát với câu trả lời này. Không thể xóa: " +
                    portal.value("select CauTraLoi from KS_TraLoi" + where, key).text());
    portal.exec("delete from KS_TraLoi" + where, key);
    return;
  }
  const sql::Params values{answer.text, answer.isRight, answer.isOther};
  if (portal.exec("update KS_TraLoi set CauTraLoi = ?, IsDung = ?, Khac = ?" + where, values + key) > 0)
    return;
  const qint64 id =
      portal.insert("insert into KS_TraLoi (CauTraLoi, IsDung, Khac, maCauHoi) values (?, ?, ?, ?)",
                    values + sql::Params{question});
  portal.exec("update KS_TraLoi set MaTraLoi = ID where ID = ?", {id});
}

/// What colleagues have stored since stays, unless the user changed it.
void join(Edited<Question>& question, const Question& stored) {
  Joining joining;
  joining.lay(question, stored, "Câu hỏi", Part{"Câu hỏi", &Question::text},
              Part{"Nội dung", &Question::details}, Part{"Loại", &Question::kind},
              Part{"Nhóm", &Question::group, GetTieuThuc});
  const auto in = [](const QList<Answer>& answers, int number) {
    const auto found = std::ranges::find(answers, number, &Answer::number);
    return found == answers.end() ? Answer{number} : *found;
  };
  for (Answer& now : question.now.answers) {
    if (now.number == 0) continue;
    Edited<Answer> answer{in(question.seen.answers, now.number), now};
    joining.lay(answer, in(stored.answers, now.number), "Trả lời", Part{"Nội dung", &Answer::text},
                Part{"Đúng", &Answer::isRight});
    now = answer.now;
  }
  question.seen.answers = stored.answers;
  joining.finish();
}

bool isAnswered(int question) {
  return dbDangKy().value("select count(*) from KS_KhaoSat where maCauHoi = ?", {question}).flag();
}

/// The words that would be lost, by their place.
QMap<QString, QString> reworded(const Question& stored, const Question& now) {
  QMap<QString, QString> words;
  const auto compare = [&](const QString& place, const QString& was, const QString& is) {
    if (was.trimmed() != is.trimmed()) words.insert(place, was);
  };
  compare("Câu hỏi", stored.text, now.text);
  compare("Nội dung", stored.details, now.details);
  for (const Answer& answer : stored.answers) {
    const auto typed = std::ranges::find(now.answers, answer.number, &Answer::number);
    if (typed == now.answers.end() || typed->text.trimmed().isEmpty()) continue;  // stays, or is deleted
    const auto place = 1 + std::distance(now.answers.begin(), typed);
    compare(answer.isOther ? "Trả lời Khác" : QString("Trả lời %1").arg(place), answer.text, typed->text);
  }
  return words;
}

}  // namespace

void UpdateKhaoSatSchema() {
  if (!allows(GetRight(online::kSurveysCommand), Right::Edit)) return;
  for (const char* group : {"DK", "KS"}) addCategoryList(group);
  sql::Connection& portal = dbDangKy();
  sql::Transaction transaction(portal);
  for (const schema::Table& table : schema::outsideTables("portal"))
    if (table.name.startsWith("KS_") && !portal.tableExists(table.name)) schema::create(portal, table);
  online::addMissingColumns(portal, online::Site::Portal, "KS_KhaoSat", {"MaGV", "MaLopHP"});
  if (portal.tableExists("LopHocPhan"))
    online::addMissingColumns(portal, online::Site::Portal, "LopHocPhan", {"DotKhaoSat", "MaGV"});
  transaction.commit();
}

QList<Question> LoadNganHangCauHoi(const QString& group) { return readQuestions({"q.Nhom = ?", {group}}); }

QList<Question> questionsNumbered(const QList<int>& numbers) {
  if (numbers.isEmpty()) return {};
  const QList<Question> found = readQuestions(oneOf("q.maCauHoi", numbers));
  QList<Question> ordered;
  for (const int number : numbers)
    if (const auto question = std::ranges::find(found, number, &Question::number); question != found.end())
      ordered += *question;
  return ordered;
}

int SaveCauHoi(Edited<Question>& edit, const Replacing& decided) {
  sql::Connection& portal = dbDangKy();
  sql::Transaction transaction(portal);
  const sql::Lock lock(portal, "survey questions");
  requireRight(online::kSurveysCommand, Right::Edit);
  const Question& question = edit.now;
  if (question.text.trimmed().isEmpty()) throw Refusal("Chưa nhập câu hỏi.");
  if (question.group.isEmpty()) throw Refusal("Chọn một nhóm câu hỏi.");
  if (question.number != 0) {
    const QList<Question> stored = questionsNumbered({question.number});
    if (stored.isEmpty()) throw Refusal("Câu hỏi này vừa bị xóa ở máy khác: " + edit.seen.text);
    join(edit, stored.first());
    if (isAnswered(question.number))
      requireDecided(decided,
                     "Đã có người trả lời câu hỏi này. Kết quả khảo sát cũ sẽ hiện theo lời mới, thay cho:",
                     reworded(stored.first(), question), [](const QString& place) { return place; });
  }
  const sql::Params values{question.text, question.details, question.group, int(question.kind)};
  int number = question.number;
  if (number != 0) {
    portal.exec("update KS_CauHoi set CauHoi = ?, NoiDung = ?, Nhom = ?, Loai = ? where maCauHoi = ?",
                values + sql::Params{number});
  } else {
    number =
        int(portal.insert("insert into KS_CauHoi (CauHoi, NoiDung, Nhom, Loai) values (?, ?, ?, ?)", values));
    portal.exec("update KS_CauHoi set maCauHoi = ID where ID = ?", {number});
  }
  if (question.kind != Kind::Opinion)
    for (const Answer& answer : question.answers) saveAnswer(number, answer);
  transaction.commit();
  return number;
}

void DeleteCauHoi(int number) {
  sql::Connection& portal = dbDangKy();
  sql::Transaction transaction(portal);
  requireRight(online::kSurveysCommand, Right::Delete);
  if (isAnswered(number)) throw Refusal("Đã tổ chức khảo sát câu hỏi này. Không thể xóa.");
  portal.exec("delete from KS_TraLoi where maCauHoi = ?", {number});
  portal.exec("delete from KS_CauHoi where maCauHoi = ?", {number});
  transaction.commit();
}

}  // namespace surveys
