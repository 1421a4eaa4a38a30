#pragma once

// All that the source of a screen, a cell or a header usually needs of the toolkit.

#include "app/ui/Controls.h"
#include "app/ui/containers/NavigationController.h"
#include "app/ui/overlays/ActionSheet.h"
#include "app/ui/overlays/Alert.h"
#include "app/ui/overlays/HUDUtil.h"
#include "app/ui/screens/Window.h"
