#pragma once
#include "report/report.h"

/// A class list as small as a report gets: the page as tables of controls, and the events that fill them.
class ClassList : public report::Report {
 public:
  struct Student {
    QString name;
    double mark;
  };

  explicit ClassList(std::vector<Student> students) : students_(std::move(students)) {
    using namespace report;
    constexpr Font kBold{.size = 12, .bold = true};
    constexpr Borders kCell = Borders::all();
    const Control kTitle[] = {
        {.left = 0,
         .top = 0,
         .width = 10700,
         .height = 400,
         .text = "DANH SÁCH LỚP",
         .font = kBold,
         .align = Align::Centre},
    };
    const Control kHeadings[] = {
        {.left = 0,
         .width = 700,
         .height = 360,
         .text = "TT",
         .font = kBold,
         .align = Align::Centre,
         .borders = kCell},
        {.left = 700,
         .width = 4000,
         .height = 360,
         .text = "Họ và tên",
         .font = kBold,
         .align = Align::Centre,
         .borders = kCell},
        {.left = 4700,
         .width = 1000,
         .height = 360,
         .text = "Điểm",
         .font = kBold,
         .align = Align::Centre,
         .borders = kCell},
    };
    const Control kCells[] = {
        {.kind = Kind::Field,
         .name = "tt",
         .left = 0,
         .width = 700,
         .height = 300,
         .field = "tt",
         .align = Align::Centre,
         .borders = kCell,
         .fullHeight = true},
        {.kind = Kind::Field,
         .name = "hoten",
         .left = 700,
         .width = 4000,
         .height = 300,
         .field = "hoten",
         .borders = kCell,
         .canGrow = true,
         .fullHeight = true},
        {.kind = Kind::Field,
         .name = "diem",
         .left = 4700,
         .width = 1000,
         .height = 300,
         .field = "diem",
         .format = "0.0",
         .align = Align::Right,
         .borders = kCell,
         .fullHeight = true},
    };
    title = "Danh sách lớp";
    section(SectionKind::ReportHeader).add(kTitle);
    section(SectionKind::ReportHeader).height = 600;
    section(SectionKind::GroupHeader, 1).add(kHeadings);
    section(SectionKind::GroupHeader, 1).height = 360;
    section(SectionKind::GroupHeader, 1).onEveryPage = true;
    detail().add(kCells);
    detail().height = 300;
  }

 protected:
  bool fetch() override {
    const size_t next = size_t(recordNumber());
    if (next >= students_.size()) return false;
    setField("tt", recordNumber() + 1);
    setField("hoten", students_[next].name);
    setField("diem", students_[next].mark);
    return true;
  }
  void format(report::Section& section) override {
    if (section.kind == report::SectionKind::Detail)
      control("diem").colour = field("diem").toDouble() < 5 ? Qt::red : Qt::black;
  }

 private:
  std::vector<Student> students_;
};
