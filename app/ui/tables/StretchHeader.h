#pragma once

#include "app/ui/tables/TableView.h"

namespace mirovo {

/// Makes `header` the table's header and lays `backdrop` behind it. While the list is pulled down, the backdrop grows
/// to fill the gap above the header.
void setStretchHeader(TableView& table, QWidget& header, QWidget& backdrop);

} // namespace mirovo
