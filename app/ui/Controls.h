#pragma once

// The controls that a form can hold.

#include "app/ui/controls/ActivityIndicator.h"
#include "app/ui/controls/Badge.h"
#include "app/ui/controls/Button.h"
#include "app/ui/controls/GridView.h"
#include "app/ui/controls/ImageView.h"
#include "app/ui/controls/LPLabel.h"
#include "app/ui/controls/SearchBar.h"
#include "app/ui/controls/SegmentedControl.h"
#include "app/ui/controls/TagView.h"
#include "app/ui/controls/TextView.h"
#include "app/ui/tables/TableView.h"
#include "app/ui/views/Hairline.h"
