#pragma once

/// Whether the administrator has sent a notice since this user last read it.
bool CheckThongBao();
