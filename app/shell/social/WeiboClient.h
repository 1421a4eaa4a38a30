#pragma once

#include "app/base/Signal.h"
#include "app/shell/platform/Replaceable.h"
#include "app/shell/social/SharedPage.h"

#include <QUrl>

#include <optional>

namespace mirovo {

struct WeiboResponse {
    enum class Kind { Share, Authorization };

    Kind kind;
    int statusCode = 0;
    /// These two belong to an authorisation.
    QString accessToken = {};
    QString userId = {};
};

struct WeiboProfile {
    QString name;
    /// "m", "f" or anything else.
    QString gender;
    QString largeAvatarUrl;
};

/// The Weibo app on this device. It takes requests, and answers by opening our app with a URL.
class WeiboClient : public Replaceable<WeiboClient> {
public:
    virtual void registerApp(const QString& /*appKey*/) {}
    virtual bool isInstalled() const { return false; }
    virtual void authorize(const QString& /*redirectUri*/, const QString& /*scope*/) {}
    virtual void share(const QString& /*text*/, const QString& /*objectId*/, const SharedPage&) {}
    virtual Signal<WeiboProfile> profile(const QString& /*userId*/, const QString& /*accessToken*/) {
        return Signal<WeiboProfile>::fail({.domain = "没有安装微博"});
    }
    /// None when the URL is not Weibo's.
    virtual std::optional<WeiboResponse> responseIn(const QUrl&) const { return {}; }
};

} // namespace mirovo
