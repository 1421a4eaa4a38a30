#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// A label that a user gives themselves.
class Tag : public Model {
public:
    Property<QString> tagId;
    Property<QString> name;

    static Signal<Ref<Tag>> addTagWithName(const QString& name);
    Signal<bool> deleteTag() const;
    static Signal<Refs<Tag>> myTags();
    static Signal<Refs<Tag>> recommendTags();

    Fields fields() const override;
};

} // namespace mirovo
