#pragma once

#include "app/data/User.h"

namespace mirovo {

/// An evaluation as a topic's page lists it.
class Comment : public Model {
public:
    Property<QString> commentId;
    Property<Number> star;
    Property<QString> content;
    Property<QString> createTime; ///< Shown as the service writes it.
    Property<Ref<User>> user;

    Fields fields() const override;
};

} // namespace mirovo
