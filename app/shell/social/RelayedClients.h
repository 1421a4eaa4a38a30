#pragma once

#include "app/base/HttpClient.h"
#include "app/shell/social/WeChatClient.h"
#include "app/shell/social/WeiboClient.h"

namespace mirovo {

/// Neither WeChat nor Weibo has a client for this platform, so a program behind an HTTP address can play both.
///
/// Each request is posted there as a form. The answer is a question for the user: "title", "message", "choices" (each
/// a "title" and a "path") and the path for "cancel". The chosen path is posted in turn, and answers with the URL under
/// "open" with which the client opens the app.
class RelayedClients {
public:
    /// They are the shared clients for as long as this lives.
    explicit RelayedClients(const QUrl& relay);

private:
    std::unique_ptr<WeChatClient> _weChat;
    std::unique_ptr<WeiboClient> _weibo;
    DisposeBag _installed;
};

} // namespace mirovo
