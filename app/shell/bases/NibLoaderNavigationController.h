#pragma once

#include "app/ui/containers/NavigationController.h"

namespace mirovo {

/// A navigation controller whose root is the screen registered under a name. Without a name it stays empty.
class NibLoaderNavigationController : public NavigationController {
public:
    explicit NibLoaderNavigationController(const QString& rootName)
        : NavigationController(rootName.isEmpty() ? nullptr : loadScreen(rootName)) {}
};

} // namespace mirovo
