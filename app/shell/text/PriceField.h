#pragma once

#include "app/base/Number.h"
#include "app/ui/controls/TextField.h"

namespace mirovo {

/// A field that takes only an amount of yuan, with two decimals at most.
class PriceField : public TextField {
public:
    PriceField();

    /// Missing while the field is empty.
    Number amount() const { return Number::parse(text().endsWith('.') ? text().chopped(1) : text()); }
};

} // namespace mirovo
