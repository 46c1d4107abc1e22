#pragma once
#include <QFont>

// The fonts of lists are chosen for each workstation, in the section "Option" of its settings file: "font1"
// for texts beside lists, "font2" for headings and sums, "font3" for rows. Unless somebody chose, they follow
// the program's font.

enum class ListFont : quint8 { General = 1, Heading, Rows };
QFont listFont(ListFont which);

/// "Arial,9,1,0": name, size, bold, italic. What a text lacks stays as it was.
QFont FontFromText(const QString& text, QFont font = {});
QString textOfFont(const QFont& font);
