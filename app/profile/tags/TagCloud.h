#pragma once

#include "app/data/Tag.h"
#include "app/ui/controls/TagView.h"

namespace mirovo {

/// The logged-in user's tags; an empty list for a visitor.
Signal<Refs<Tag>> tagsOfLoginUser();

/// The look of a person's tag.
TagItem plainTag();

/// Fills the cloud with the tags in the given look, each name followed by `suffix`, and returns those that show: a tag
/// without a name doesn't.
Refs<Tag> showTags(TagView& cloud, const Refs<Tag>& tags, TagItem look = plainTag(), const QString& suffix = {});

} // namespace mirovo
