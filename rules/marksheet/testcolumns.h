#pragma once
#include "rules/grades/entry/markstore.h"

// The test columns that a teacher adds to a sheet. Each is a row of the mark table under the owner's code; a
// study group has one in the table of each of its members' majors.

namespace marksheet {

struct NewTests {
  int coefficient = 1;
  QString title;  ///< several get a number behind it
  int count = 1;
  QString before;  ///< key of a test of the same coefficient; else they stand last
};
/// A name that none of the sheet's tests of the coefficient has yet.
QString freeTestTitle(const grades::UnitSheet& sheet, int coefficient);

/// Adds the tests and lets the teachers enter them. Where the ten columns of a coefficient are used up, those
/// that fit are added and the answer is the text to show; else it is empty.
QString ThemCotKiemTra(const grades::MarkEntry& entry, const NewTests& tests);

/// Gives a sheet without tests those that the school set for its formula, if the user may. True when it did.
bool addUsualTests(const grades::MarkEntry& entry, const grades::UnitSheet& sheet,
                   const grades::EntryGate& gate);

/// Deletes the test with its marks; what was computed from them is computed anew.
void XoaCotKiemTra(const grades::MarkEntry& entry, const QString& key);

/// A test that a sheet only shows since somebody has a mark in it, as from a study group, becomes the owner's
/// own before marks are entered there.
void adoptTests(const grades::MarkEntry& entry, const QList<grades::MarkEdit>& edits);

/// Whether the user may add and remove tests on this sheet.
bool mayChangeTests(const grades::UnitSheet& sheet, const grades::EntryGate& gate);

/// Gives the owner in the entry's unit the tests that it has in another one, where their keys are free.
void copyTests(const grades::MarkEntry& entry, const QString& source);

}  // namespace marksheet
