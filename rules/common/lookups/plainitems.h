#pragma once
#include "widgets/comboitem.h"

// Items of drop-down lists that ask nothing of the database.

/// Items whose texts are their keys.
ui::ComboItems textItems(const QStringList& texts);

/// "1" to the last; key and number are the same.
ui::ComboItems countedItems(int last);
/// "2025 - 2026"; key and number are the first year.
ui::ComboItems schoolYearItems(int first, int last);

/// So many terms ("HK"), with each study year ("nam") behind its second term if asked; the number tells
/// which.
ui::ComboItems termItems(int terms, bool withYears = false);
/// The item of the whole course, "Toàn khóa học", with the key "KHOA".
ui::ComboItem wholeCourseItem(int number = 0);
/// For lists that serve all majors: the terms and years of the longest course, and the whole course.
ui::ComboItems allPeriodItems();
