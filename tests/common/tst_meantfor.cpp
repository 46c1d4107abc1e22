#include <QTest>

#include "rules/common/database.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/records/archive.h"
#include "tests/support/answers.h"
#include "tests/support/everystatus.h"
#include "tests/support/smallschool.h"

class TestMeantFor : public QObject {
  Q_OBJECT

 private slots:
  void whoIsLeftOut() {
    useSmallSchool();
    QMap<QString, QString> people = oneOfEachStatus("1010001");
    const QString recognised = people["được công nhận"] =
        db().value("select max(mahs) from udeHoSoSV where left(mahs, 10) = ?", {kMixedClass}).text();
    db().exec("insert into udeVanBang (mahs, xeploai) values (?, N'Khá')", {recognised});
    const struct {
      Purpose purpose;
      QStringList leftOut;
    } cases[] = {
        {Purpose::Study,
         {"buộc thôi học", "bảo lưu", "chuyển ngành", "chưa xét", "rút hồ sơ", "thôi học", "trúng tuyển",
          "trượt", "tốt nghiệp"}},
        {Purpose::Enrolment,
         {"buộc thôi học", "bảo lưu", "chuyển ngành", "chưa xét", "rút hồ sơ", "thôi học", "trúng tuyển",
          "trượt", "tốt nghiệp", "được công nhận"}},
        {Purpose::Class,
         {"buộc thôi học", "bảo lưu", "chuyển ngành", "rút hồ sơ", "thôi học", "trượt", "tốt nghiệp"}},
        {Purpose::Admission, {"buộc thôi học", "bảo lưu", "chuyển ngành", "rút hồ sơ", "thôi học", "trượt"}},
        {Purpose::Results, {"buộc thôi học", "bảo lưu", "chuyển ngành", "rút hồ sơ", "thôi học"}},
        {Purpose::Diploma,
         {"buộc thôi học", "bảo lưu", "chuyển ngành", "không đạt", "rút hồ sơ", "thôi học"}},
    };
    for (const auto& [purpose, expected] : cases) {
      const qint64 before = db().statementCount();
      const Remarks leftOut = notMeantFor(purpose, people.values());
      QVERIFY(db().statementCount() - before <= 5);
      QStringList found;
      for (const QString& code : leftOut.keys()) found += people.key(code);
      found.sort();
      QCOMPARE(found, expected);
    }
    const Remarks reasons = notMeantFor(Purpose::Class, people.values());
    QCOMPARE(reasons[people["buộc thôi học"]], "hồ sơ đã lưu trữ (Buộc thôi học)");
    QCOMPARE(reasons[people["trượt"]], "chưa trúng tuyển");
    QVERIFY(reasons[people["chuyển ngành"]].startsWith("đã chuyển ngành, nay có mã 10102"));
  }

  /// Whatever the archive calls it: the diploma tells.
  void whoCancelsTheQuestionReachesNobody() {
    for (const auto& [answer, reached] :
         {std::pair<QVariant, QStringList>{true, {"A", "B"}}, {false, {"B"}}, {QVariant(), {}}}) {
      Answers answers;
      answers.give(answer);
      QStringList people{"A", "B"};
      QCOMPARE(askAbout({{"A", "đã nghỉ"}}, "Vẫn chuyển?", people).size(), answer.toBool() ? 1 : 0);
      QCOMPARE(people, reached);
    }
  }

  void whoHasADiplomaHasGraduated() {
    useSmallSchool();
    const QString student = oneOfEachStatus("1010001")["thôi học"];
    QCOMPARE(notMeantFor(Purpose::Diploma, {student}).size(), 1);
    db().exec("insert into udeVanBang (mahs, xeploai) values (?, ?)", {student, "Khá"});
    QCOMPARE(notMeantFor(Purpose::Diploma, {student}), Remarks());
  }

  /// Schools from before the weight have none. It alone decides whether marks can be typed.
  void whoIsCalledAGraduateIsOne() {
    useSmallSchool();
    const QMap<QString, QString> people = oneOfEachStatus("1010001");
    const QString graduate = people["tốt nghiệp"];
    db().exec("delete from udeVanBang where mahs = ?", {graduate});
    for (const auto& [name, weight, graduated] :
         {std::tuple("Tốt nghiệp ra trường", 0, true), {"Ra trường", 10, true}, {"Ra trường", 0, false}}) {
      db().exec("update udeTieuthuc set ten = ?, trongso = ? where ma = 'LD01'", {name, weight});
      QCOMPARE(notMeantFor(Purpose::Diploma, {graduate}).isEmpty(), graduated);
      QCOMPARE(!records::notForArchiving({people["không đạt"]}, "LD01").isEmpty(), graduated);
      QCOMPARE(closedRecords({graduate}).isEmpty(), weight == 10);
    }
  }

  /// The group was selected all the same.
  void theRestOfAGroupWhoseAdmittedAreInClassesIsTurnedDown() {
    useSmallSchool();
    const QMap<QString, QString> people = oneOfEachStatus("1010001");
    const QString group = people["trượt"].left(10);
    db().exec("update udeHoSoSV set TrungTuyen = 0 where left(mahs, 10) = ? and mahs <> ?",
              {group, people["trúng tuyển"]});
    ChangeMaHsAll({people["trúng tuyển"]}, kMixedClass);
    QCOMPARE(notMeantFor(Purpose::Class, {people["trượt"]}).size(), 1);
  }

  /// Who got a code that somebody else gave up has a name of his own.
  void anArchivedStudentIsntTheFormerOwnerOfHisCode() {
    useSmallSchool();
    const QMap<QString, QString> people = oneOfEachStatus("1010001");
    const QString code = people["thôi học"], other = people["đang học"];
    db().exec("insert into udeMaCu (Ma, IDHoSo) select ?, ID from udeHoSoSV where mahs = ?", {code, other});
    QCOMPARE(notMeantFor(Purpose::Study, {code}).value(code), "hồ sơ đã lưu trữ (Thôi học)");
  }
};

QTEST_MAIN(TestMeantFor)
#include "tst_meantfor.moc"
