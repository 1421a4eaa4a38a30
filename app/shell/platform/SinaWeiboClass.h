#pragma once

#include "app/base/Signal.h"
#include "app/shell/platform/Replaceable.h"

#include <QJsonObject>
#include <QUrl>

namespace mirovo {

struct WeiboAuthorization {
    /// `user` has "userId", "nickname", "sex" (1 male, 2 female, 0 other) and "headimgurl".
    static constexpr int Granted = 0;
    /// `user` has only "userId" and "accessToken".
    static constexpr int GrantedWithoutProfile = 2215;

    int code = Granted;
    QJsonObject user = {};
};

/// The Weibo client on this device.
class SinaWeiboClass : public Replaceable<SinaWeiboClass> {
public:
    virtual void registerApp(const QString& /*appKey*/) {}
    virtual bool isInstalled() const { return false; }

    /// Sends the user's answer, a refusal too; fails when nobody can be asked.
    virtual Signal<WeiboAuthorization> oAuthSinaWeibolandingWithRedirectURI(const QString& /*redirectUri*/) {
        return Signal<WeiboAuthorization>::fail({.domain = "没有安装微博"});
    }

    /// Whether the URL was Weibo's.
    virtual bool handleOpenURL(const QUrl&) { return false; }
};

} // namespace mirovo
