#pragma once
#include <QString>

/// Whether the school keeps a secret under the key that `GetSecretConfig` can't open here: it was sealed
/// under another SQL password, or for the program in another folder. Whoever needs it says so and asks for it
/// again.
bool isSecretLost(const QString& key);

/// What to tell the user; `what` names the secret.
QString lostSecretText(const QString& what);
