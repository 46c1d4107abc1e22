#include "data/school/sample.h"
#include "program/statistics/storedlists.h"

namespace school {

using namespace statistics;

void addStoredReports(Sample& sample) {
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
