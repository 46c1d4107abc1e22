#pragma once
#include "report/report.h"

/// A class list as small as a report gets: its sections with their controls, and the events that fill them.
class ClassList : public report::Report {
 public:
  struct Student {
    QString name;
    double mark;
  };

  explicit ClassList(std::vector<Student> students) : students_(std::move(students)) {
    using namespace report;
    constexpr Font kBold{.size = 12, .bold = true};
    const Control heading{.height = 360,
                          .font = kBold,
                          .align = Align::Centre,
                          .valign = VAlign::Middle,
                          .borders = Borders::all()};
    const Control cell{.kind = Kind::Field,
                       .height = 300,
                       .align = Align::Centre,
                       .borders = Borders::all(),
                       .canGrow = true,
                       .fullHeight = true};

    title = "Danh sách lớp";
    Section& top = section(SectionKind::ReportHeader);
    top.add({.width = 5700, .height = 360, .text = "DANH SÁCH LỚP", .font = kBold, .align = Align::Centre});
    top.height = 500;

    Section& headings = section(SectionKind::GroupHeader, 1);
    headings.addRow(heading, {{"h1", 700, "TT"}, {"h2", 4000, "Họ và tên"}, {"h3", 1000, "Điểm"}});
    headings.height = 360;
    headings.onEveryPage = true;

    detail().addRow(cell, {{"tt", 700}, {"hoten", 4000, {}, Align::Left}, {"diem", 1000}});
    control("diem").format = "0.0";
    detail().height = 300;
  }

 protected:
  bool fetch() override {
    const size_t next = size_t(recordNumber());
    if (next == students_.size()) return false;
    setField("tt", int(next) + 1);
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
