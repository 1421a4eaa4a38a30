#pragma once

#include "app/base/Signal.h"
#include "app/shell/platform/Replaceable.h"

#include <QJsonObject>
#include <QUrl>

namespace mirovo {

class ViewController;

/// The WeChat client on this device.
class WeChatClass : public Replaceable<WeChatClass> {
public:
    static constexpr auto UserInfoScope = "snsapi_userinfo";
    /// The codes of the errors that the user brings about.
    static constexpr int Cancelled = -2;
    static constexpr int Refused = -4;
    static bool isUsersChoice(const Error& error) { return error.code == Cancelled || error.code == Refused; }

    virtual void registerApp(const QString& /*appId*/) {}
    virtual bool isInstalled() const { return false; }

    /// Sends the user's "openid", "nickname", "sex" (1 male, 2 female) and "headimgurl"; fails when the user cancels or
    /// refuses. Whoever implements it adds a fresh random part to `state`, and drops every answer that lacks it: anyone
    /// can hand the app a URL.
    virtual Signal<QJsonObject> sendAuth(const QString& /*scope*/, const QString& /*state*/, const QString& /*appId*/,
                                         ViewController& /*presenter*/) {
        return Signal<QJsonObject>::fail({.domain = "未安装微信"});
    }

    /// Whether the URL was WeChat's.
    virtual bool handleOpenURL(const QUrl&) { return false; }
};

} // namespace mirovo
