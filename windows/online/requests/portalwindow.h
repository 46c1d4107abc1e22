#pragma once
#include "windows/online/sitewindow.h"

/// The settings of the school's web portal, and the requests that students send through it.
class frmadmin_web : public SiteWindow {
  Q_OBJECT
 public:
  frmadmin_web();

 private:
  void tabChosen(const QString& key) override;
};
