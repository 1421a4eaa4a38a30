#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// A banner of the home page.
class Focus : public Model {
public:
    Property<QString> focusId;
    Property<QString> title;
    Property<QString> photoUrl;
    Property<QString> link;
    Property<Number> type; ///< What `link` names: 1 an activity, 2 a topic, 3 a user, 4 a web page.

    static Signal<Refs<Focus>> focus();

    Fields fields() const override;
};

} // namespace mirovo
