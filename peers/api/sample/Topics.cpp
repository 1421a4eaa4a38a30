#include "peers/api/sample/Fill.h"
#include "peers/api/sample/Pictures.h"
#include "peers/api/sample/Sample.h"

namespace peers::sample {
namespace {

struct Offer {
    const char* host;
    const char* title;
    const char* content;
};

/// Newest first.
const Offer Offers[] = {
    {Host.nickName, "从零到一做一款产品",
     "一个想法怎样变成有人愿意用的产品？我会用自己做成和做砸的例子，聊需求判断、第一版的取舍和最初的一千个用户。请带着"
     "你的问题来。"},
    {"顾清和", "和焦虑好好相处：写给总是睡不着、停不下来，又怕让别人失望的你",
     "焦虑不是敌人，而是信号。我们一起看看它想告诉你什么，再练习几个随时能用的放松方法。\n\n"
     "适合谁来聊：\n一、白天很累，晚上却睡不着的人；\n二、刚换了工作或城市，总觉得自己不够好的人；\n三、明明没有发生什"
     "么，心里却一直悬着的人。\n\n"
     "我们会怎么聊：\n先请你讲一件最近让你不安的小事，我只听，不评判。\n然后一起把它拆开，看看哪些是事实，哪些是担心。"
     "\n最后挑一两个练习，带回生活里试一个星期。\n\n"
     "需要准备什么：\n一个不会被打扰的房间，一杯温水，一支笔。\n\n请注意，这次交流不能代替诊断和治疗。如果不安已经影响"
     "到吃饭和工作，请及时就医。"},
    {"周野", "用手机拍出旅行大片", "不换器材，也能拍得更好。发来你的三张照片，我们从光线、构图和后期一张张聊。"},
    {"陈默", "技术面试到底在考什么",
     "站在面试官的一侧，拆解算法、系统设计和项目经历三类问题，并做一轮简短的模拟面试。"},
    {"沈星河", "留学申请的时间表与文书", "什么时候考语言，怎样选校，文书写什么。帮你排出一份走得通的计划。"},
    {"韩松", "投资人怎么看商业计划书", "十页讲清楚一门生意。聊聊创业者第一次融资时最常见的五个误区。"},
    {"叶知秋", "开一家小咖啡馆的真实账本", "房租、设备、人工和每天要卖多少杯。把七年的账摊开给你看。"},
    {"陆一鸣", "跑步入门：十六周完成半马", "从跑姿、心率到训练计划，帮你不受伤地跑完第一个半程马拉松。"},
    {"许安然", "一份让人想约面试的简历", "招聘者看一份简历只用二十秒。我们逐行修改你的简历，让亮点先被看到。"},
    {Host.nickName, "转行做产品经理，先想清楚这三件事",
     "运营、开发、设计都可以转产品，但路径各不相同。聊聊你的优势在哪里，第一步怎么走。"},
    {"韩松", "年轻人的第一份理财计划", "不推荐任何产品，只讲方法：记账、应急金、保险和长期定投的先后顺序。"},
    {"叶知秋", "在家冲好一杯手冲咖啡", "准备好豆子和滤杯，我们隔着屏幕一起冲一杯，边喝边调整。"},
    {"陈默", "从工程师到技术负责人", "第一次带团队，怎样分配任务、做评审，又不丢掉自己的技术。"},
};

Topic& addTopic(Store& store, const Offer& offer, Time time) {
    const Id hostId = store.users.first(is(&User::name, offer.host))->id;
    return store.topics.add({0, hostId, offer.title, offer.content, {}, false, false, time, time});
}

void addActivities(Store& store) {
    const auto add = [&](const char* id, const char* host, const char* title, const char* reward, int startsInDays) {
        const Time start = store.now + startsInDays * Day;
        Activity& activity = store.activities.add(
            {.id = toId(id),
             .userId = store.users.first(is(&User::name, host))->id,
             .title = title,
             .content = "支付一元即可参加。活动结束后随机抽出两位幸运用户，由Tavren亲自联系，约定交流时间。",
             .reward = reward,
             .price = Yuan,
             .start = start,
             .end = start + 7 * Day,
             .fewest = 5,
             .most = 200,
             .winners = 2});
        for (const User* user : store.users.all())
            if (startsInDays < 0 && user->id > toId(Newcomer.id) && user->id != activity.userId)
                activity.participants.insert(user->id);
    };
    add(RunningActivityId, Host.nickName, "一元赢取一对一产品诊断", "60分钟一对一交流", -2);
    add(ComingActivityId, "周野", "和摄影师一起云游大理", "作品点评与签名影集", 3);
    add(EndedActivityId, "叶知秋", "咖啡馆主理人的私房课", "手冲课与一包当季咖啡豆", -10);
    store.activities.at(toId(EndedActivityId)).participants.insert(toId(Guest.id));
}

} // namespace

void addTopics(Store& store) {
    Time time = store.now - 30 * Day;
    int cover = 0;
    for (const Offer& offer : Offers) {
        Topic& topic = addTopic(store, offer, time -= Day);
        for (int photos = 3 - topic.id % 3; photos > 0; --photos)
            topic.photos.push_back(
                store.attachments.add({0, topic.userId, UploadType::TopicPhoto, coverPath(cover++), "photo.png"}).id);
    }
    addTopic(store, {Host.nickName, "怎样做一次有用的用户访谈", "问什么，不问什么，以及怎样听出没有说出口的话。"}, time)
        .draft = true;
    store.users.at(toId(Guest.id)).followedTopics.insert(toId(TopicId));
    addActivities(store);
}

} // namespace peers::sample
