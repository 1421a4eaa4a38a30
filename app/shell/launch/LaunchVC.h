#pragma once

#include "app/ui/screens/ViewController.h"

namespace mirovo {

/// What the window shows until the launch knows where to go.
class LaunchVC : public ViewController {};

} // namespace mirovo
