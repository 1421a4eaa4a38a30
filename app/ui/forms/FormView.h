#pragma once

#include "app/ui/forms/FormOwner.h"
#include "app/ui/forms/Registry.h"
#include "app/ui/views/View.h"

namespace mirovo {

/// A view with a form of its own: a header, a bar, a cell.
class FormView : public View, public FormOwner {
public:
    using View::View;

protected:
    QWidget& formRoot() override { return *this; }
};

} // namespace mirovo
