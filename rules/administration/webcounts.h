#pragma once

// What came in through the web and waits for somebody.

/// New requests on the web portal since the user last looked at them; for others than ADMIN those of the
/// offices and tasks that they follow. Throws when the portal doesn't answer.
int CountYeuCauMoi();
/// Marks entered online since marks were last taken over.
int CountNhapDiemOnline();
