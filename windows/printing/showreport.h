#pragma once
#include "reportlib/core/gridtexts.h"
#include "reportlib/core/member.h"

namespace grid {
class Grid;
}

/// Prints a grid as its window shows it and opens the preview. How it looks lies in the template that the
/// report options of the grid menu keep for the grid's layout name; windows that share one template name it
/// by its path without ".brt". Without any title the list is called as its window.
///
///     ShowReport(*grid_, {.TenBaoCao = "DANH SÁCH PHÒNG HỌC", .rptFieldHead = "Học kỳ 1"});
void ShowReport(const grid::Grid& grid, GridTexts texts = {}, const QString& sharedTemplate = {});

/// Opens the preview of any report, after telling what the report has to remark:
///
///     ShowPrintout(gReport().InBaoCao(codes, 7), "Giấy giới thiệu");
void ShowPrintout(const Printout& printout, const QString& caption = "Xem trang in", bool mayExport = true);

/// Caption of the window that a grid stands in, or its own where it has one; empty in the main window's
/// panels.
QString windowCaption(const grid::Grid& grid);

/// Where the template of a grid's layout lies.
QString gridTemplateFile(const grid::Grid& grid);
