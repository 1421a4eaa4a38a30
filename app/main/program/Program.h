#pragma once

#include "app/main/program/DesktopDevice.h"
#include "app/main/program/DesktopPushService.h"
#include "app/main/program/PluginWebEngine.h"
#include "app/main/program/StackClientApi.h"
#include "app/main/program/StackConferenceApi.h"
#include "app/shell/launch/AppDelegate.h"
#include "app/shell/social/RelayedClients.h"
#include "app/shell/social/WeChatBridge.h"
#include "app/shell/social/WeiboBridge.h"
#include "app/ui/screens/Window.h"

#include <QTranslator>

namespace mirovo {

/// The whole app on a desktop, for a process that has its QApplication.
class Program {
public:
    Program();
    /// Ends a meeting that is still running, and the stack.
    ~Program();

    /// Shows the window and starts the app in it; false when the real-time stack can't start.
    bool launch();
    Window& window() { return _window; }

private:
    QTranslator _qtTexts;
    StackClientApi _clientApi;
    StackConferenceApi _conferenceApi;
    PluginWebEngine _webEngine;
    Window _window;
    DesktopDevice _device{_window};
    DesktopPushService _push;
    std::optional<RelayedClients> _socialClients;
    WeChatBridge _weChat;
    WeiboBridge _weibo;
    AppDelegate _delegate;
};

} // namespace mirovo
