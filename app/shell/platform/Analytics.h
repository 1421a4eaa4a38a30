#pragma once

#include "app/shell/platform/Replaceable.h"

#include <QString>

namespace mirovo {

/// The counting of the app's use.
class Analytics : public Replaceable<Analytics> {
public:
    virtual void setAppVersion(const QString& /*version*/) {}
    virtual void start(const QString& /*appKey*/) {}
};

} // namespace mirovo
