#pragma once

#include "app/ui/screens/ViewController.h"

#include <QUrl>

namespace mirovo {

/// One web page; whoever opens it sets the title. Any address but an http or https one leaves it blank.
class WebViewController : public ViewController {
public:
    explicit WebViewController(QUrl url = {});

    /// A page of the service, such as "weixin/site/agreement?type=app".
    static std::shared_ptr<WebViewController> servicePage(const QString& path, const QString& title);

private:
    void viewDidLoad() override;

    QUrl _url;
    Outlet<View> _unavailableView{this, "unavailableView"};
};

} // namespace mirovo
