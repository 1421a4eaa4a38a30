#include "app/ui/Controls.h"
#include "app/ui/forms/Registry.h"

namespace mirovo {

// Designer knows Qt's own classes, so forms use those names for the app's basic controls.
[[maybe_unused]] static const bool areBasicViewsRegistered =
    Registry::add<View>("QWidget") && Registry::add<Label>("QLabel") && Registry::add<Button>("QPushButton") &&
    Registry::add<TextField>("QLineEdit") && Registry::add<TextView>("QPlainTextEdit") &&
    Registry::add<ScrollView>("QScrollArea");

MIROVO_REGISTER(ActivityIndicator);
MIROVO_REGISTER(Badge);
MIROVO_REGISTER(Button);
MIROVO_REGISTER(GridView);
MIROVO_REGISTER(Hairline);
MIROVO_REGISTER(ImageView);
MIROVO_REGISTER(LPLabel);
MIROVO_REGISTER(SearchBar);
MIROVO_REGISTER(SegmentedControl);
MIROVO_REGISTER(TableView);
MIROVO_REGISTER(TagView);

} // namespace mirovo
