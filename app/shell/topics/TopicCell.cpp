#include "app/data/ModelCenter.h"
#include "app/data/Topic.h"
#include "app/data/User.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

namespace {

/// A topic's card: its host, title, text and cover, and the ways to those who met the host and to their comments.
class TopicCell : public ItemCell<Topic> {
public:
    TopicCell() {
        action("touchSeen:", [this] { ModelCenter::sharedCenter().topicSeenCommand.execute(item()->topicId()); });
        action("touchComment:", [this] { ModelCenter::sharedCenter().topicCommentCommand.execute(item()->topicId()); });
    }

private:
    void showItem(const Topic& topic) override {
        const User& host = orEmpty(topic.user());
        _avatarImage->setHearImageView(host.avatar());
        _nameLabel->setText(host.name());
        _identityLabel->setText(host.idInfo());
        _titleLabel->setText(listedTitle(topic));
        _contentLabel->setText(topic.content().simplified());
        _coverImage->setHidden(topic.photoUrl().isEmpty());
        _coverImage->setImageWithUrl(topic.photoUrl(), "item_topic_default");
        _seenBtn->setTitle(numberText(topic.seenQty()) + "人见过");
        _commentBtn->setTitle(numberText(topic.commentQty()) + "条评价");
    }

    Outlet<ImageView> _avatarImage{this, "avatarImage"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _identityLabel{this, "identityLabel"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _contentLabel{this, "contentLabel"};
    Outlet<ImageView> _coverImage{this, "coverImage"};
    Outlet<Button> _seenBtn{this, "seenBtn"};
    Outlet<Button> _commentBtn{this, "commentBtn"};
};

MIROVO_REGISTER(TopicCell);

} // namespace

} // namespace mirovo
