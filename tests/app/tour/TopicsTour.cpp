#include "app/shell/routes/Slots.h"
#include "tests/app/tour/Tour.h"

namespace mirovo {

namespace {

using namespace peers::sample;

struct GuestTopicsTour : Tour {
    GuestTopicsTour() : Tour("topics") {}
};

struct HostTopicsTour : Tour {
    HostTopicsTour() : Tour("publishing") {}
};

TEST_F(GuestTopicsTour, LeadsThroughEveryScreen) {
    launchAs(Guest);
    lookAt("seenBtn", "SeenListVC", "guests");
    lookAt("commentBtn", "CommentListVC", "comments");
    user.tap("从零到一做一款产品");
    at("TopicDetailVC", "topic");
    user.scrollBy(450);
    at("TopicDetailVC", "topic-times");
    user.tap("约其他时间");
    user.tap("dateRow");
    at("BookTopicVC", "proposal-date");
    user.tap("确定");
    at("BookTopicVC", "proposal");
    lookAt("topicRow", "ChooseTopicVC", "proposal-topic");
    user.back();
    at("BookTopicVC", "proposal-leave");
    user.answer("离开");
    user.back();

    open(*window.visibleViewController(), route::TopicDetail{topicWithId("202")});
    at("TopicDetailVC", "long-topic");
    user.scrollTo("展开全文");
    at("TopicDetailVC", "long-topic-text");
    user.back();
    user.tap("我的Mirovo");
    at("IndexVC", "meetings");
}

TEST_F(HostTopicsTour, LeadsThroughEveryScreen) {
    launchAs(Host);
    at("IndexVC", "home");
    user.tap("icn_bar_publish");
    user.type("titleField", "怎样写一份别人愿意读的需求文档");
    user.type("contentView", "从一页纸开始，聊聊该写什么、不该写什么。");
    user.tap("addPhotoBtn");
    user.answer("从手机相册选择");
    user.tap("确定");
    at("ShareTopicVC", "new-topic");
    user.tap("publishBtn");
    at("TopicDetailVC", "own-topic");
    lookAt("添加时间", "TopicShareTimeTableVC", "new-time");
    user.tap("icn_share");
    at("TopicDetailVC", "share");
    user.tap("取消");
    user.back();
    user.tap("我的");
    user.tap("我的话题");
    at("MyTopicListVC", "my-topics");
    user.scrollTo("从零到一做一款产品");
    user.tap("从零到一做一款产品");
    user.scrollBy(300);
    at("TopicDetailVC", "own-times");
}

} // namespace

} // namespace mirovo
