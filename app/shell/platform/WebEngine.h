#pragma once

#include "app/shell/platform/Replaceable.h"

#include <QUrl>
#include <QWidget>

namespace mirovo {

/// What shows web pages.
class WebEngine : public Replaceable<WebEngine> {
public:
    /// A view that loads `url`, which is an http or https address. Null when pages can't be shown here.
    virtual std::unique_ptr<QWidget> makeView(const QUrl& /*url*/) { return nullptr; }
};

} // namespace mirovo
