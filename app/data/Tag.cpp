#include "app/data/Tag.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Tag::fields() const {
    static constexpr Field Table[] = {
        required<&Tag::tagId>("id"),
        required<&Tag::name>("name"),
    };
    return Table;
}

Signal<Ref<Tag>> Tag::addTagWithName(const QString& name) {
    return api::XKApiTagCreate(name).at("tag").toSaved<Tag>();
}

Signal<bool> Tag::deleteTag() const {
    return api::XKApiTagDelete(tagId()).toYes();
}

Signal<Refs<Tag>> Tag::myTags() {
    return api::XKApiTagMy().toList<Tag>();
}

Signal<Refs<Tag>> Tag::recommendTags() {
    return api::XKApiTagRecommend().toList<Tag>();
}

} // namespace mirovo
