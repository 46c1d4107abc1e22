#pragma once
#include <QString>
#include <functional>

// Upkeep of the database, with its questions to the user, that windows of several subsystems start.

/// Brings the database forward after a login or a refresh; for ADMIN also what outside programs have written.
/// A failure is told to ADMIN and never stops the user. Marks are converted only where a question is given.
void UpdateCSDL(const std::function<bool()>& mayConvertMarks = {});
/// Advises a backup before stored marks are converted; true when the user goes on.
bool UpgradeWarning();
/// Refreshes what admissions statistics count by, after a question about records with broken codes.
/// `cohortYear` (two digits) limits the addresses.
void UpdateHoSoKhoa(const QString& cohortYear = {});
