#include <QDir>

#include "data/school/sample.h"
#include "rules/common/accountscope.h"
#include "rules/printcentre/catalogue.h"
#include "rules/printcentre/userreport.h"
#include "rules/statistics/storedlists.h"
#include "system/savefile.h"

namespace school {

using namespace statistics;

namespace {

void addLetter(Sample& sample) {
  sample.db.exec(
      "insert into udeBaoCao (Loai, TieuDe, VeViec, KinhGui, NoiDung, NguoiKy, ten) values (0, ?, ?, ?, ?, "
      "?, ?)",
      {"GIẤY MỜI", "V/v họp phụ huynh đầu năm học", "Kính gửi: Gia đình sinh viên",
       "Nhà trường trân trọng kính mời gia đình sinh viên lớp <<LOP>> đến dự buổi họp đầu năm học.\n"
       "Thời gian: 8 giờ sáng Chủ nhật tuần tới. Địa điểm: Hội trường A.",
       "TRƯỞNG PHÒNG ĐÀO TẠO", "Trần Thu Hà"});
}

/// Clerks print everything, teachers their lists and handbooks.
void grantPapers(Sample& sample) {
  QString all = ",", ofTeachers = ",";
  for (const printcentre::ItemGroup& group : printcentre::BuildPrintMenu())
    for (const printcentre::Item& item : group.items) {
      const QString key = QString(item.key) + ',';
      all += key;
      if (key.startsWith("sotay") || key.startsWith("dsthi") || key == "diemdanh," || key == "linkNhapdiem,")
        ofTeachers += key;
    }
  Bulk settings(sample.db, "udeConfig", "VarName, VarValue");
  for (const sql::Row user : sample.db.query("select mahs, accountRight from udeHosoGV where account <> ''"))
    settings.add(
        {"QI" + user.text(0).trimmed(), AccountScope(user.text(1)).isOwnTeaching() ? ofTeachers : all});
  settings.finish();
}

}  // namespace

void addUserReports(const QString& folder) {
  using printcentre::Sort;
  const std::pair<const char*, printcentre::UserReport> reports[] = {
      {"nusinh.bcr",
       {.title = "Danh sách nữ sinh viên",
        .description = "Theo lớp, kèm ngày sinh và nơi sinh",
        .columns =
            {{"udeHoSoSV", "ngaySinh", "Ngày sinh"},
             {.table = "udeHoSoSV", .field = "NoiSinh", .caption = "Nơi sinh", .sort = Sort::Ascending},
             {.table = "udeHoSoSV",
              .field = "GioiTinh",
              .caption = "Giới tính",
              .conditionName = "Nữ",
              .condition = {{.field = "GioiTinh", .value = "0"}},
              .shown = false}}}},
      {"canbo.bcr",
       {.title = "Danh sách cán bộ, giảng viên",
        .description = "Chức vụ và ngày vào cơ quan, theo đơn vị",
        .ofStudents = false,
        .columns = {{"udeHosoGV", "MaChucvu", "Chức vụ"}, {"udeHosoGV", "ngayvaoCQ", "Ngày vào cơ quan"}}}},
  };
  QDir(folder).mkpath("baocao");
  for (const auto& [name, report] : reports)
    sys::saveFile(folder + "/baocao/" + name, [&](QIODevice& file) { file.write(storedForm(report)); });
}

void addStoredReports(Sample& sample) {
  addLetter(sample);
  grantPapers(sample);
  const ListChoice studying{.recordKinds = {"HT"}};
  const std::pair<const char*, Search> searches[] = {
      {"Nữ sinh viên họ Nguyễn hoặc họ Trần",
       {.node = "1",
        .lists = studying,
        .rows = {{.field = "GioiTinh", .value = "0"},
                 {.opens = 1, .field = "Hoten", .comparison = Comparison::BeginsWith, .value = "Nguyễn"},
                 {.joint = Joint::Or,
                  .field = "Hoten",
                  .comparison = Comparison::BeginsWith,
                  .value = "Trần",
                  .closes = 1}}}},
      {"Thí sinh có điểm tổng từ 20 trở lên",
       {.persons = Persons::Applicants,
        .node = "2",
        .rows = {{.field = "DiemTong", .comparison = Comparison::AtLeast, .value = "20"}}}},
      {"Cán bộ, giảng viên nữ", {.persons = Persons::Staff, .rows = {{.field = "GioiTinh", .value = "0"}}}},
  };
  Bulk lists(sample.db, "udeBaoCao", "Loai, TieuDe, NoiDung");
  for (const auto& [title, search] : searches) lists.add({int(ListKind::Search), title, storedForm(search)});

  QString team;
  for (const Class& one : sample.classes)
    if (!one.hasEnded() && one.studentCount > 0 && team.count(',') < 12)
      team += sample.students[one.firstStudent].code + ',';
  lists.add({int(ListKind::Students), "Đội tuyển thi tay nghề", team});
  lists.finish();
}

}  // namespace school
