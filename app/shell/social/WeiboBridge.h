#pragma once

#include "app/base/Subject.h"
#include "app/shell/platform/SinaWeiboClass.h"
#include "app/shell/social/WeiboClient.h"

namespace mirovo {

/// Runs a Weibo authorisation and fetches the user's profile. It is the shared `SinaWeiboClass` for as long as it
/// lives. The token is never stored.
class WeiboBridge : public SinaWeiboClass {
public:
    void registerApp(const QString& appKey) override { WeiboClient::shared().registerApp(appKey); }
    bool isInstalled() const override { return WeiboClient::shared().isInstalled(); }
    /// An authorisation that is still pending then ends without a value.
    Signal<WeiboAuthorization> oAuthSinaWeibolandingWithRedirectURI(const QString& redirectUri) override;
    bool handleOpenURL(const QUrl& url) override;

private:
    Subject<WeiboResponse> _authorizations;
    Subject<> _replaced;
    Disposable _installed = install(*this);
};

} // namespace mirovo
