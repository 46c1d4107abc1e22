#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "rules/exams/candidates.h"
#include "rules/exams/printoptions.h"
#include "rules/exams/rounds.h"
#include "tests/marksheet/taught.h"
#include "tests/support/smallschool.h"

using namespace exams;

class Rounds : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  void everyRoundOfTheSampleHasCandidates() {
    QSet<Kind> kinds;
    for (const Exam& round : openRounds()) {
      kinds += round.kind;
      const QString subject =
          db().value("select min(mahp) from udeKhoaThiCT where maKT = ?", {round.id}).text();
      QVERIFY(!subjectName(round, subject).isEmpty());
      const QList<Candidate> all = candidatesOf(round.id, subject);
      qsizetype inRooms = 0;
      for (const QString& room : roomsOf(round.id, subject))
        inRooms += candidatesOf(round.id, subject, {room}).size();
      QVERIFY(inRooms > 0 && !all.first().name.isEmpty());
      QCOMPARE(inRooms, all.size());
    }
    QCOMPARE(kinds, (QSet{Kind::CourseUnit, Kind::Graduation, Kind::Entrance}));
  }

  void tellsAStudentWhereTheExamIs() {
    const qint64 exam =
        db().insert("insert into udeKhoaThi (ma, mahp, GioThi) values ('KD02', '9990001', '7h')");
    db().exec("insert into udeKhoaThiCT (maKT, mahs, phong) values (?, 'x', 'A1')", {exam});
    QCOMPARE(GetPhongThiSV("x", "9990001", "KD02"), "; Giờ: 7h; Phòng: A1");
    QCOMPARE(GetPhongThiSV("x", "9990001", "KD01"), "");
  }

  void aRetakeBelongsToTheTermOfItsUnit() {
    const Taught autumn;
    const QString spring = autumn.nextUnits().first();
    const QDate march(2026, 3, 5), june(2026, 6, 20);
    QCOMPARE(termOf({.classes = {autumn.classCode}, .unit = autumn.unit, .date = march}), "20251");
    QCOMPARE(termOf({.classes = {autumn.classCode}, .unit = spring, .date = june}), "20252");
    const Exam round{.id = db().insert("insert into udeKhoaThi (TotNghiep) values (0)"), .date = june};
    const auto seat = [&](const QString& unit) {
      db().exec("insert into udeKhoaThiCT (maKT, mahs, mahp) values (?, ?, ?)",
                {round.id, autumn.students[0], unit});
    };
    QCOMPARE(termOf(round), "20252");
    seat(autumn.unit);
    QCOMPARE(termOf(round), "20251");
    seat(spring);
    QCOMPARE(termOf(round), "20252");
  }

  void keepsPrintOptionsByKindAndPaper() {
    PrintOptions options = loadPrintOptions(true, Paper::Marks);
    QCOMPARE(options.coi1, "Cán bộ coi thi 1");
    options.coi1 = "Giám thị";
    options.title = "DANH SÁCH THI TỐT NGHIỆP";
    savePrintOptions(true, Paper::Marks, {loadPrintOptions(true, Paper::Marks), options});
    QCOMPARE(GetConfig("TNcoi13"), "Giám thị");
    QCOMPARE(GetConfig("TNOptionsTieuDeTN3"), "TD03");
    QCOMPARE(loadPrintOptions(true, Paper::Marks).title, options.title);
    QCOMPARE(loadPrintOptions(false, Paper::Marks).coi1, "Cán bộ coi thi 1");
    QVERIFY(loadPrintOptions(true, Paper::List).title != options.title);
  }
};

QTEST_MAIN(Rounds)
#include "tst_rounds.moc"
