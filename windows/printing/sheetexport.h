#pragma once
#include "reportlib/core/sheetreport.h"

/// A grid that is laid out like a sheet of paper as an Excel workbook: with its letters, colours, lines and
/// merged cells, and with the page breaks and repeated headings that printing it here gives.
void ExportSheetToExcel(const grid::Grid& grid, const SheetShape& shape, const ReportTemplate& layout,
                        const QString& path);
