#include "oneclass.h"

using namespace grades;

OneClass::OneClass(const QString& levelAndMode, bool newRegulation)
    : major(std::make_shared<MajorRules>()), plan(std::make_shared<ClassRules>()) {
  major->academic = {{"HA01", "Xuất sắc", "Excellent", 9},
                     {"HA02", "Giỏi", "Very good", 8},
                     {"HA03", "Khá", "Good", 7},
                     {"HA04", "TB khá", "Fairly", 6},
                     {"HA05", "Trung bình", "Average", 5},
                     {"HA06", "Yếu", "Weak", 3},
                     {"HA07", "Kém", "Poor", 0}};
  major->conduct = {{"RL01", "Tốt", {}, 80}, {"RL02", "Khá", {}, 70}, {"RL03", "TB", {}, 50}};
  major->conductNew = {{"R301", "Xuất sắc", {}, 90}, {"R302", "Tốt", {}, 70}, {"R303", "Yếu", {}, 30}};
  major->disciplineForms = {{"KL03", "Buộc thôi học", {}, 3},
                            {"KL02", "Đình chỉ", {}, 2},
                            {"KL01", "Cảnh cáo", {}, 1},
                            {"KL00", "Khiển trách", {}, 0.5}};
  plan->code = "1020114A" + levelAndMode;
  plan->regulation = regulationOf(plan->code, newRegulation);
  plan->major = major;
  student.code = plan->code + "01";
  student.rules = plan;
}

OneClass& OneClass::add(const QList<std::pair<int, double>>& marks, const Unit& unit) {
  Course course;
  course.code = QString("101MĐ%1").arg(plan->plan.size() + 1, 2, 10, QChar(u'0'));
  course.name = QString("Môn %1").arg(plan->plan.size() + 1);
  course.shortName = QString("M%1").arg(plan->plan.size() + 1);
  course.credits = unit.credits;
  course.conditional = unit.conditional;
  course.generalCulture = unit.generalCulture;
  course.testOnly = unit.testOnly;
  major->courses.insert(course.code, course);
  plan->plan.append({unit.term, course});
  for (const auto& [lan, mark] : marks)
    student.units[course.code].push_back({.component = QString("KD%1").arg(lan), .lan = lan, .value = mark});
  return *this;
}

OneClass& OneClass::finals(const QList<double>& marks, int term) {
  for (const double mark : marks) add({{Lan::Final, mark}}, {.term = term});
  return *this;
}

OneClass& OneClass::graduation(const QString& component, double weight, const QList<double>& sittings,
                               bool topic) {
  major->components.append({component, "Thi " + component, weight, topic});
  for (qsizetype i = 0; i < sittings.size(); ++i)
    student.units["TN"].push_back(
        {.component = (i == 0 ? QString("TN") : QString("T%1").arg(i + 1)) + component,
         .lan = 1,
         .value = sittings[i]});
  return *this;
}

OneClass& OneClass::conduct(int term, double mark) {
  student.units["RLHK"].push_back({.component = "TC", .lan = term, .value = mark});
  return *this;
}

OneClass& OneClass::discipline(int term, const QString& form, bool leaves) {
  student.discipline.append({term, form, true, leaves});
  return *this;
}
