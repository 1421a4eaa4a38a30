#pragma once

#include "app/shell/platform/WebEngine.h"

namespace mirovo {

/// Shows web pages through the plugin "mirovo-web", which it loads for the first of them.
class PluginWebEngine : public WebEngine {
public:
    std::unique_ptr<QWidget> makeView(const QUrl& url) override;

private:
    Disposable _installed = install(*this);
};

} // namespace mirovo
