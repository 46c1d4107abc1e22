#pragma once
#include <QString>

/// Stores a signer, a title or another text of papers, which are settings of the school. Who works with a
/// part of it only stores his own, and all that reads the school's gets it for him. A text that says what the
/// school's does is nobody's own, so that he gets the next one, too. The preset is what the school has
/// without a stored one.
void SetPaperText(const QString& key, const QString& value, const QString& preset);
