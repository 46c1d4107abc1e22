#pragma once
#include "report/control.h"
#include "rules/common/texts/infoblock.h"

// What a list is about, under its title.

/// Two pairs on a line, their labels and values under each other, in the middle of the paper. `top` moves on.
void addInfoBlock(report::Section& section, int& top, int width, const QList<InfoPair>& pairs);

/// Free lines as the school writes them: "|" begins a new line and "^" a new cell, "@1800@text" puts a cell
/// 1800 twips from the left, "[B]" and the like set its letters. A cell makes way for the one before it, and
/// goes to the next line where this one has no room.
void addInfoLines(report::Section& section, int& top, int width, const QString& text);
