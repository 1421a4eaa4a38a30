#pragma once

#include "app/shell/platform/Replaceable.h"
#include "app/shell/social/SharedPage.h"

#include <QUrl>

#include <optional>

namespace mirovo {

class ViewController;

enum class WeChatScene { Chat = 0, Timeline = 1 };

struct WeChatPayRequest {
    QString partnerId;
    QString prepayId;
    QString nonceStr;
    quint32 timeStamp = 0;
    QString package;
    QString sign;
};

struct WeChatResponse {
    enum class Kind { Share, Authorization, Payment };

    Kind kind;
    int errCode = 0;
    /// These two belong to an authorisation.
    QString code = {};
    QString state = {};
};

/// The WeChat app on this device. It takes requests, and answers by opening our app with a URL.
class WeChatClient : public Replaceable<WeChatClient> {
public:
    virtual void registerApp(const QString& /*appId*/) {}
    virtual bool isInstalled() const { return false; }
    virtual void authorize(const QString& /*scope*/, const QString& /*state*/, const QString& /*appId*/,
                           ViewController& /*presenter*/) {}
    virtual void share(const SharedPage&, WeChatScene) {}
    virtual void pay(const WeChatPayRequest&) {}
    /// None when the URL is not WeChat's.
    virtual std::optional<WeChatResponse> responseIn(const QUrl&) const { return {}; }
};

} // namespace mirovo
