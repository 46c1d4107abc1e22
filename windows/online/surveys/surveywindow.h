#pragma once
#include "windows/online/sitewindow.h"

/// "Quản trị Khảo sát": the surveys that students answer on the school's web portal.
class frmAdmin_KhaoSat : public SiteWindow {
  Q_OBJECT
 public:
  frmAdmin_KhaoSat();

 private:
  void prepare(bool byButton) override;
};
