#pragma once
#include "widgets/comboitem.h"

// Choices for those who plan teaching.

/// Teachers by given name; with a training plan those who teach in its term and haven't finished, else all
/// staff. Columns: code, unit.
ui::ComboItems LoadCboGVKeHoach(const QString& plan = {});
/// Rooms that timetables may use, of a site ("VT") and a kind ("LP") when these are given. The number is the
/// seats.
ui::ComboItems LoadCboPhongXepLich(const QString& site = {}, const QString& kind = {});
