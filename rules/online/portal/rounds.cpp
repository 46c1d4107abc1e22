#include "rules/online/portal/rounds.h"

#include "rules/common/codes.h"
#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/settings.h"
#include "rules/common/visibility.h"
#include "rules/online/sites.h"
#include "sql/lock.h"
#include "system/clock.h"

namespace surveys {
namespace {

void setOption(const char* key, const QString& value) {
  requireRight(online::kSurveysCommand, Right::Edit);
  SetConfig(key, value);
}

QList<int> listedQuestions(int round) {
  const QString list = dbDangKy().value("select listCauHoi from KS_DotKhaoSat where ID = ?", {round}).text();
  QList<int> numbers;
  for (const QString& number : list.split(','))
    if (number.toInt() > 0) numbers += number.toInt();
  return numbers;
}

/// `change` tells whether it changed the list.
bool changeQuestions(int round, const std::function<bool(QList<int>&)>& change) {
  sql::Transaction transaction(dbDangKy());
  const sql::Lock lock(dbDangKy(), "survey rounds");
  requireRight(online::kSurveysCommand, Right::Edit);
  QList<int> numbers = listedQuestions(round);
  if (!change(numbers)) return false;
  QStringList texts;
  for (const int number : std::as_const(numbers)) texts += QString::number(number);
  const QString list = texts.join(',');
  if (list.size() > kLongestQuestionList) throw Refusal("Đợt khảo sát này không chứa thêm được câu hỏi nữa.");
  if (dbDangKy().exec("update KS_DotKhaoSat set listCauHoi = ? where ID = ?", {list, round}) == 0)
    throw Refusal("Chọn một đợt khảo sát.");
  transaction.commit();
  return true;
}

}  // namespace

int surveyYear() {
  const int year = GetConfig("khaosat_Nam").toInt();
  return year > 0 ? year : sys::today().year();
}

void setSurveyYear(int year) { setOption("khaosat_Nam", QString::number(year)); }

int currentRound() { return GetConfig("id_dotkhaosat").toInt(); }

void setCurrentRound(int round) {
  setOption("id_dotkhaosat", round > 0 ? QString::number(round) : QString(""));
}

bool isSurveyRequired() { return GetConfig("khaosat_yeucau") == "1"; }

void setSurveyRequired(bool required) { setOption("khaosat_yeucau", required ? "1" : "0"); }

sql::Recordset LoadDotKhaoSat(int year) {
  return dbDangKy().query("select * from KS_DotKhaoSat where Nam = ? order by ID", {year});
}

void SaveDotKhaoSat(sql::Recordset& rounds, const Lines& lines, int year) {
  requireRight(online::kSurveysCommand, Right::Edit);
  const sql::Recordset stored = LoadDotKhaoSat(year);
  for (const int round : lines) {
    if (round < 0) continue;
    const sql::Row row = rounds.row(round);
    if (rounds.isAdded(round)) {
      rounds.set(round, "Nam", year);
    } else if (const int before = stored.find("ID", row["ID"]); before >= 0) {
      for (const char* day : {"NgayBD", "NgayKT"})
        if (row.isNull(day)) rounds.set(round, day, stored.row(before)[day]);
    }
  }
  rounds.update();
}

void requireUnanswered(int round) {
  if (dbDangKy().value("select count(*) from KS_KhaoSat where ID_DotKhaoSat = ?", {round}).flag())
    throw Refusal("Đã có hồ sơ khảo sát, không thể xoá được.");
}

void deleteRound(int round) {
  sql::Transaction transaction(dbDangKy());
  requireRight(online::kSurveysCommand, Right::Delete);
  requireUnanswered(round);
  dbDangKy().exec("delete from KS_DotKhaoSat where ID = ?", {round});
  transaction.commit();
  if (currentRound() == round) SetConfig("id_dotkhaosat", "");
}

QString roundName(int round) {
  return dbDangKy().value("select DotKhaoSat from KS_DotKhaoSat where ID = ?", {round}).text();
}

QList<Question> LoadCauHoiDot(int round) { return questionsNumbered(listedQuestions(round)); }

bool AddCauHoiDot(int round, int question) {
  return changeQuestions(round, [&](QList<int>& numbers) {
    if (numbers.contains(question)) return false;
    numbers += question;
    return true;
  });
}

void RemoveCauHoiDot(int round, int question) {
  changeQuestions(round, [&](QList<int>& numbers) { return numbers.removeAll(question) > 0; });
}

QList<QuestionResult> resultsOf(int round, const QString& teacher, const QString& section) {
  Condition given{"g.ID_DotKhaoSat = ?", {round}};
  if (!teacher.isEmpty()) given = given && Condition{"g.MaGV = ?", {teacher}};
  if (!section.isEmpty()) given = given && Condition{"g.MaLopHP = ?", {section}};

  QHash<std::pair<int, int>, Tally> tallies;
  for (const sql::Row row : dbDangKy().query(
           "select g.maCauHoi, g.MaTraLoi, count(*), sum(case when g.Traloi = '1' then 1 else 0 end) "
           "from KS_KhaoSat g where " +
               given.sql + " group by g.maCauHoi, g.MaTraLoi",
           given.values))
    tallies.insert({row.integer(0), row.integer(1)}, {row.integer(2), row.integer(3)});
  QHash<int, QStringList> opinions;
  for (const sql::Row row : dbDangKy().query(
           "select g.maCauHoi, g.MaTraLoi, g.Traloi from KS_KhaoSat g where g.Traloi <> '' and (g.maCauHoi "
           "in "
           "(select maCauHoi from KS_CauHoi where Loai = 3) or g.MaTraLoi in (select MaTraLoi from KS_TraLoi "
           "where Khac = 1)) and " +
               given.sql + " order by g.ID",
           given.values)) {
    opinions[row.integer(0)] += row.text(2);
    tallies[{row.integer(0), row.integer(1)}].texts += row.text(2);
  }

  QList<QuestionResult> choices, open;
  for (const Question& question : LoadCauHoiDot(round)) {
    if (question.kind == Kind::Opinion) {
      open.append({question, {}, opinions.value(question.number)});
      continue;
    }
    choices.append({question});
    for (const Answer& answer : question.answers)
      choices.last().tallies += tallies.value({question.number, answer.number});
  }
  return choices + open;
}

QList<Section> LoadLopHPDot() {
  QHash<QString, int> members;
  for (const sql::Row row :
       db().query("select malopHP, count(*) from udeLopHocPhanCT where isnull(Huy, 0) = 0 group by malopHP"))
    members.insert(row.text(0).trimmed(), row.integer(1));
  QList<Section> sections;
  for (const sql::Row row : dbDangKy().query(
           "select s.MaLopHP, s.MaGV, r.ID, r.DotKhaoSat from LopHocPhan s left join KS_DotKhaoSat r "
           "on r.ID = s.DotKhaoSat order by s.MaLopHP"))
    if (const QString code = row.text(0).trimmed(); maySee(code.left(kUnitCode)))
      sections.append(
          {code, GetTenLopHP(code), members.value(code), row.text(1).trimmed(), row.integer(2), row.text(3)});
  return sections;
}

void SaveLopHPDot(QList<Edited<Section>>& sections) {
  sql::Transaction transaction(dbDangKy());
  const sql::Lock lock(dbDangKy(), "survey sections");
  requireRight(online::kSurveysCommand, Right::Edit);
  QHash<QString, Section> stored;
  for (const Section& section : LoadLopHPDot()) stored.insert(section.code, section);
  Joining joining;
  QList<sql::Params> changed;
  for (Edited<Section>& section : sections) {
    const auto& [seen, now] = section;
    requireScope(seen.code.left(kUnitCode));
    if (const auto found = stored.constFind(seen.code); found != stored.cend()) {
      const auto nameOf = [&](int round) { return round == found->round ? found->roundName : now.roundName; };
      joining.lay(section, *found, seen.name, Part{"Giáo viên", &Section::teacher, GetHoTenGV},
                  Part{"Đợt khảo sát", &Section::round, nameOf});
      if (now.round == found->round) section.now.roundName = found->roundName;
      changed += {now.teacher, now.round, seen.code};
    } else if (now.teacher != seen.teacher || now.round != seen.round) {
      joining.loseRow(seen.name);
      section.now = seen;
    }
  }
  joining.finish();
  dbDangKy().execMany("update LopHocPhan set MaGV = ?, DotKhaoSat = ? where MaLopHP = ?", changed);
  transaction.commit();
}

}  // namespace surveys
