#include "app/shell/platform/WebViewController.h"

#include "app/base/Urls.h"
#include "app/data/api/XKNetworkManager.h"
#include "app/shell/platform/WebEngine.h"

#include <QLayout>

namespace mirovo {

MIROVO_REGISTER(WebViewController);

WebViewController::WebViewController(QUrl url) : _url(std::move(url)) {}

std::shared_ptr<WebViewController> WebViewController::servicePage(const QString& path, const QString& title) {
    const auto page =
        loadFromNibFile<WebViewController>(XKNetworkManager::sharedInstance().baseUrl().toString() + path);
    page->setTitle(title);
    return page;
}

void WebViewController::viewDidLoad() {
    if (!isWebUrl(_url))
        return;
    if (auto webView = WebEngine::shared().makeView(_url))
        view().layout()->addWidget(webView.release());
    else
        _unavailableView->show();
}

} // namespace mirovo
