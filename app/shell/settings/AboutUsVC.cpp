#include "app/ui/Screen.h"

#include <QCoreApplication>

namespace mirovo {

namespace {

/// The app's version, and what the service is.
class AboutUsVC : public ViewController {
public:
    AboutUsVC() {
        action("touchAgreement", [this] { push(loadScreen("AgreementVC")); });
    }

private:
    void viewDidLoad() override { _versionLabel->setText("Mirovo v" + QCoreApplication::applicationVersion()); }

    Outlet<Label> _versionLabel{this, "versionLabel"};
};

MIROVO_REGISTER(AboutUsVC);

} // namespace

} // namespace mirovo
