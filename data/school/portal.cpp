#include "data/school/websites.h"
#include "rules/common/settings.h"
#include "system/clock.h"

namespace school {
namespace {

struct Question {
  int kind;
  const char* text;
  const char* details;
  QStringList answers;  ///< the last of a question with several choices is "other"
};

const QStringList kAgreement = {"Rất đồng ý", "Đồng ý", "Phân vân", "Không đồng ý"};
const Question kQuestions[] = {
    {1, "Giảng viên truyền đạt rõ ràng, dễ hiểu", "Đánh giá chung trong cả học phần", kAgreement},
    {1, "Phòng học và thiết bị đáp ứng việc học", "", kAgreement},
    {2,
     "Bạn muốn nhà trường tăng thêm nội dung nào?",
     "Có thể chọn nhiều ý",
     {"Giờ thực hành", "Tham quan doanh nghiệp", "Ngoại ngữ", "Ý kiến khác"}},
    {3, "Góp ý của bạn cho học phần", "", {}},
    {1, "Bạn có việc làm sau khi tốt nghiệp chưa?", "", {"Đã có", "Đang tìm", "Học tiếp"}},
};
constexpr int kAsked = 4;  ///< of them, in the running round

const QStringList kOpinions = {"Mong có thêm bài tập mẫu.", "Thầy cô nhiệt tình.", "Phòng máy cần nâng cấp.",
                               "Nên gửi tài liệu trước buổi học."};

QList<QList<int>> addQuestions(sql::Connection& portal) {
  Bulk questions(portal, "KS_CauHoi", "maCauHoi, CauHoi, Loai, NoiDung, Nhom");
  Bulk answers(portal, "KS_TraLoi", "MaTraLoi, maCauHoi, CauTraLoi, IsDung, Khac");
  QList<QList<int>> numbers;
  for (int answer = 0; const Question& question : kQuestions) {
    numbers.emplaceBack();
    questions.add({numbers.size(), question.text, question.kind, question.details, "KS01"});
    for (const QString& text : question.answers) {
      numbers.last() += ++answer;
      answers.add({answer, numbers.size(), text, 0, question.kind == 2 && text == question.answers.last()});
    }
  }
  questions.finish();
  answers.finish();
  return numbers;
}

void addSurveys(Sample& sample, sql::Connection& portal) {
  const QList<QList<int>> answers = addQuestions(portal);
  const QDate today = sys::today();
  const QString addRound =
      "insert into KS_DotKhaoSat (DotKhaoSat, NoiDung, NgayBD, NgayKt, listCauHoi, Nam, KiemTraHS, "
      "XemKetQua) "
      "values (?, ?, ?, ?, ?, ?, 1, 0)";
  const qint64 round =
      portal.insert(addRound, {"Ý kiến người học", "Về giảng dạy trong học kỳ này", today.addDays(-14),
                               today.addDays(14), "1,2,3,4", today.year()});
  portal.exec(addRound, {"Việc làm sau tốt nghiệp", "Khóa vừa ra trường", today.addDays(20),
                         today.addDays(40), "5", today.year()});
  SetConfig("id_dotkhaosat", QString::number(round));

  Bulk sections(portal, "LopHocPhan", "malopHP, MaGV, DotKhaoSat");
  for (const sql::Row group : sample.db.query("select malopHP, MaGV from udeLopHocPhan order by malopHP"))
    sections.add({group.text(0).trimmed(), group[1], round});
  sections.finish();

  Bulk given(portal, "KS_KhaoSat",
             "mahs, ID_DotKhaoSat, maCauHoi, MaTraLoi, Traloi, NgayKhaoSat, MaGV, malopHP");
  for (const sql::Row member : sample.db.query(
           "select top 60 m.mahs, g.MaGV, m.malopHP from udeLopHocPhanCT m inner join udeLopHocPhan g "
           "on g.malopHP = m.malopHP order by m.malopHP, m.mahs")) {
    const QDate day = today.addDays(-sample.number(14));
    for (int question = 0; question < kAsked; ++question) {
      const auto give = [&](int answer, const QString& text) {
        given.add({member[0], round, question + 1, answer, text, day, member[1], member[2]});
      };
      const auto opinion = [&] { return sample.chance(15) ? sample.oneOf(kOpinions) : QString(""); };
      const QList<int>& offered = answers[question];
      const int kind = kQuestions[question].kind;
      if (kind == 3) give(0, opinion());
      const int liked = std::min(sample.number(4), sample.number(4));
      for (const int answer : offered)
        if (kind == 1)
          give(answer, answer == offered[liked] ? "1" : "0");
        else
          give(answer, answer == offered.last() ? opinion() : QString(sample.chance(55) ? "1" : "0"));
    }
  }
  given.finish();
}

void addRequests(Sample& sample, sql::Connection& portal) {
  const auto staff = [&](const char* account) {
    return sample.db.value("select mahs from udeHosoGV where account = ?", {account}).text();
  };
  const QString office = staff("DAOTAO");
  sample.db.execMany("insert into udeXulyOnline (maPhong, MaCV) values (?, ?)",
                     {{office, "N501"},
                      {office, "N502"},
                      {staff("HIEUTRUONG"), "N501"},
                      {staff("HIEUTRUONG"), "N502"},
                      {staff("GIAOVU1"), "N501"}});
  SetConfig(office + "yeucau_listcanhbao" + office, office + "N501," + office + "N502");
  // The banner counts those of the last three days as new.
  SetConfig("yeucau_canhbao", "1");
  SetConfig("yeucau_canhbaoPhut", "1");
  SetConfig("yeucau_lasttime", sys::today().addDays(-3).toString("dd/MM/yyyy") + " 00:00:00", "True");

  const QStringList purposes = {"vay vốn ngân hàng", "tạm hoãn nghĩa vụ quân sự", "làm vé xe buýt tháng"};
  const QStringList replies = {"", "Đã nhận, đang trình ký.", "Em đến phòng đào tạo nhận giấy."};
  const sql::Recordset students = sample.db.query(
      "select top 18 mahs from udeHoSoSV where mahs like '1%' and isnull(luu, 0) = 0 and stt = 2 "
      "order by mahs");
  Bulk requests(
      portal, "udeYeucau",
      "mahs, MaCV, maPhong, NoiDung, Ghichu, ngayGUI, tinhtrangTC, tinhtrang, NoiDungXULY, ngayxuly, "
      "nguoixuly");
  Bulk history(portal, "QuaTrinhXyLy", "IDYeucau, MaGV, ngayxuly, tinhtrangTC, tinhtrang, NoiDungXULY");
  for (const sql::Row student : students) {
    const int age = students.rowCount() - student.index(), steps = std::min(age / 4, 2);
    const QDateTime sent(sys::today().addDays(-age), QTime(7 + sample.number(12), sample.number(60)));
    const bool defers = student.index() % 4 == 3;
    const auto status = [](int step) { return QString("N70%1").arg(step + 1); };
    requests.add({student[0], defers ? "N502" : "N501", office,
                  defers ? QString("Em xin bảo lưu kết quả một học kỳ vì lý do gia đình.")
                         : "Em xin giấy chứng nhận sinh viên để " + sample.oneOf(purposes) + '.',
                  sample.chance(30) ? "Em cần trong tuần này" : "", sent, status(steps), status(steps),
                  replies[steps], steps > 0 ? sent.addDays(steps) : QDateTime(),
                  steps > 0 ? sql::Value(office) : sql::Value()});
    for (int step = 1; step <= steps; ++step)
      history.add(
          {student.index() + 1, office, sent.addDays(step), status(step), status(step), replies[step]});
  }
  requests.finish();
  history.finish();
}

}  // namespace

void addPortal(Sample& sample, sql::Connection& portal) {
  addSurveys(sample, portal);
  addRequests(sample, portal);
}

}  // namespace school
