#pragma once

#include "app/base/Subject.h"
#include "app/shell/platform/WeChatClass.h"
#include "app/shell/social/WeChatClient.h"

namespace mirovo {

/// Receives all that the WeChat client answers: it runs the OAuth exchange of a sign-in, and passes the outcome of a
/// payment on to `ModelCenter`. It is the shared `WeChatClass` for as long as it lives.
///
/// WeChat's tokens lie in the secret store, until the app's own login ends.
class WeChatBridge : public WeChatClass {
public:
    WeChatBridge();

    void registerApp(const QString& appId) override { WeChatClient::shared().registerApp(appId); }
    bool isInstalled() const override { return WeChatClient::shared().isInstalled(); }
    /// A sign-in that is still pending then fails as cancelled.
    Signal<QJsonObject> sendAuth(const QString& scope, const QString& state, const QString& appId,
                                 ViewController& presenter) override;
    bool handleOpenURL(const QUrl& url) override;

private:
    Signal<QJsonObject> authorize(const QString& scope, const QString& state, const QString& appId,
                                  ViewController& presenter);

    Subject<WeChatResponse> _authorizations;
    std::optional<Sink<QJsonObject>> _pending;
    DisposeBag _bag;
};

} // namespace mirovo
