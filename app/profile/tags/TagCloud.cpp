#include "app/profile/tags/TagCloud.h"

#include "app/data/ModelCenter.h"

namespace mirovo {

Signal<Refs<Tag>> tagsOfLoginUser() {
    return ModelCenter::sharedCenter().loginUser() ? Tag::myTags() : Signal<Refs<Tag>>::just({});
}

TagItem plainTag() {
    return {.text = {},
            .backgroundColor = theme::Clear,
            .padding = {5, 5, 5, 5},
            .borderColor = theme::TagBorder,
            .cornerRadius = 4};
}

Refs<Tag> showTags(TagView& cloud, const Refs<Tag>& tags, TagItem look, const QString& suffix) {
    Refs<Tag> shown = tags;
    std::erase_if(shown, [](const Ref<Tag>& tag) { return tag->name().isEmpty(); });
    cloud.removeAllTags();
    for (const Ref<Tag>& tag : shown) {
        look.text = tag->name() + suffix;
        cloud.addTag(look);
    }
    return shown;
}

} // namespace mirovo
