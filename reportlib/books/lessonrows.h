#pragma once
#include "reportlib/books/listpage.h"
#include "rules/timetable/lessonlog.h"

// What was taught, lesson by lesson, as the record book and the handbook list it.

namespace books {

/// Practice, theory and tests under one heading, each of a width.
QList<kit::Column> hourColumns(const QString& heading, int width);

/// The name of the first teacher who held one of the lessons; empty when there is none.
QString firstTeacher(const timetable::LessonLog& log);

/// Of a lesson that has a date.
using LessonText = std::function<QString(const timetable::BaiGiangRec&)>;
/// Date, hours and content of each lesson, and a row of totals. `afterDate` and `afterContent` are further
/// columns, where they are given.
kit::Rows lessonRows(const timetable::LessonLog& log, const LessonText& afterDate,
                     const LessonText& afterContent);

}  // namespace books
