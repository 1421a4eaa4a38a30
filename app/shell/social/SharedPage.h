#pragma once

#include <QByteArray>
#include <QString>

namespace mirovo {

/// A web page as it is handed to WeChat or Weibo.
struct SharedPage {
    QString link;
    QString title;
    QString description = {};
    /// A PNG.
    QByteArray thumbData = {};
};

} // namespace mirovo
