#pragma once

#include "app/ui/controls/TextField.h"

namespace mirovo {

/// A round text field with a magnifier; its return key is the search key.
class SearchBar : public TextField {
public:
    explicit SearchBar(QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent* event) override;
};

} // namespace mirovo
