#pragma once
#include "sql/connection.h"

// Every major keeps its marks in a table of its own, "udediem" and the major's code.

namespace upgrade {

/// Makes one mark table, with its index. Throws when there is one already.
void CreateTableDiem(sql::Connection& connection, const QString& table);

/// Gives every major its mark table. One that is there keeps its rows and gets the columns that it lacks.
/// `firstDigit` limits the majors to those of one site.
void TaoBangdiem(sql::Connection& connection, const QString& firstDigit = {});

/// The mark tables that are there, of all majors.
QStringList markTables(sql::Connection& connection);

}  // namespace upgrade
