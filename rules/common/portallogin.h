#pragma once

/// Takes the login of the school's web portal, `gSqlLoginDK`, from the school's settings.
void readPortalLogin();
