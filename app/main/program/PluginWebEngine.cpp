#include "app/main/program/PluginWebEngine.h"

#include "app/web/WebPlugin.h"

#include <QCoreApplication>
#include <QLibrary>

namespace mirovo {

std::unique_ptr<QWidget> PluginWebEngine::makeView(const QUrl& url) {
    QLibrary plugin(QCoreApplication::applicationDirPath() + "/libmirovo-web.so");
    plugin.setLoadHints(QLibrary::PreventUnloadHint);
    const auto make = reinterpret_cast<decltype(&mirovoMakeWebView)>(plugin.resolve("mirovoMakeWebView"));
    if (!make) {
        qWarning("%s", qUtf8Printable(plugin.errorString()));
        return nullptr;
    }
    return std::unique_ptr<QWidget>(make(url));
}

} // namespace mirovo
