#pragma once

/// Takes the login of the online-test site, `gSqlLoginTN`, from the school's settings. Its server stays empty
/// where the school has no such site.
void readOnlineTestLogin();
