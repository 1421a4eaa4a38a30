#include "peers/api/sample/Fill.h"
#include "peers/api/sample/Pictures.h"
#include "peers/api/sample/Sample.h"

namespace peers::sample {
namespace {

struct Person {
    const char* name;
    int sex;
    const char* city;
    const char* industry;
    const char* identity; ///< Only hosts have one.
    const char* aboutMe;
    const char* tags;
};

const Person HostPerson{Host.nickName,   1,
                        "北京",          "产品经理",
                        "资深产品总监",  "把复杂的事讲简单。做了十二年产品，带过三款用户过千万的应用。",
                        "产品 创业 读书"};
const Person GuestPerson{Guest.nickName, 0, "杭州", "运营增长", "", "保持好奇。工作第三年，正在从运营转向产品。",
                         "旅行 咖啡"};

const Person Others[] = {
    {"陈默", 1, "深圳", "软件开发", "云计算架构师", "代码是写给人看的。十年后端经验，面试过五百多位工程师。",
     "编程 跑步"},
    {"顾清和", 0, "上海", "心理咨询", "国家二级心理咨询师，专栏「慢一点也没关系」作者",
     "先照顾好自己。从业九年，关注职场压力与亲密关系。", "心理学 读书"},
    {"周野", 1, "大理", "摄影", "旅行摄影师", "光线比器材重要。走过四十个国家，现在住在洱海边。", "摄影 旅行"},
    {"沈星河", 0, "北京", "留学申请", "留学规划顾问", "申请是一次认识自己的机会。陪三百多名学生走完了申请季。",
     "读书 电影"},
    {"韩松", 1, "上海", "创业辅导", "早期投资人", "先想清楚再出发。创业两次，现在每年看一千个项目。", "创业 理财"},
    {"叶知秋", 0, "成都", "咖啡美食", "独立咖啡馆主理人", "一杯好咖啡不必昂贵。开店七年，自己烘豆。", "咖啡 设计"},
    {"陆一鸣", 1, "厦门", "健身跑步", "马拉松教练", "慢慢来比较快。完成过二十六场全程马拉松。", "跑步 旅行"},
    {"许安然", 0, "广州", "求职面试", "招聘负责人", "简历是你的第一份作品。做了十一年招聘。", "心理学 电影"},
    {"阿禾", 0, "武汉", "写作", "", "每天写五百字。", "读书"},
    {"北岛的风和一只叫汤圆的橘猫 Tangyuan", 1, "西安", "软件开发", "", "大四，正在找第一份工作。", "编程"},
    {"米粒", 0, "南京", "语言学习", "", "想去更远的地方看看。", "旅行 电影"},
    {"老麦", 1, "苏州", "团队管理", "", "四十岁开始学新东西。", "跑步 理财"},
};

Id memberNamed(Table<Category>& table, const char* name) {
    return table.first([&](const Category& one) { return one.parentId && one.name == name; })->id;
}

User& addAccount(Store& store, const Account& account) {
    return store.users.add({.id = toId(account.id),
                            .telephone = account.telephone,
                            .password = account.password,
                            .realTimePassword = randomHex(8),
                            .createdAt = store.now - 200 * Day});
}

void describe(Store& store, User& user, const Person& person) {
    user.nickName = person.name;
    user.sex = person.sex;
    user.cityId = memberNamed(store.regions, person.city);
    user.industryId = memberNamed(store.industries, person.industry);
    user.identity = person.identity;
    user.aboutMe = person.aboutMe;
    user.avatar = avatarPath(user.id, person.sex == 0);
    user.lastLoginAt = store.now - Day;
    store.attachments.add({0, user.id, UploadType::Avatar, user.avatar, "avatar.png"});
    for (const QString& tag : QString(person.tags).split(' '))
        store.tags.add({0, user.id, tag});
    if (user.identity.isEmpty())
        return;
    user.name = person.name;
    user.hostState = HostState::Approved;
    user.appliedAt = user.createdAt + Day;
    user.approvedAt = user.appliedAt + Day;
}

void addCareers(Store& store, Id host, Id guest) {
    const Time then = store.now - 100 * Day;
    const auto school = [&](Id user, const char* name, const char* department, const char* degree, const char* time) {
        store.educations.add(
            {0, user, {{"school", name}, {"departments", department}, {"record", degree}, {"time", time}}, then, then});
    };
    const auto job = [&](Id user, const char* company, const char* position, const char* time) {
        store.jobs.add({0, user, {{"company", company}, {"position", position}, {"time", time}}, then, then});
    };
    school(host, "浙江大学", "计算机学院", "硕士", "2009-09-01－2012-06-30");
    job(host, "青橙网络", "产品经理", "2012-07-01－2017-03-31");
    job(host, "远山科技", "产品总监", "2017-04-01－至今");
    school(guest, "武汉大学", "新闻与传播学院", "本科", "2018-09-01－2022-06-30");
    job(guest, "拾光文化", "用户运营", "2022-07-01－至今");
}

} // namespace

void addPeople(Store& store) {
    User& host = addAccount(store, Host);
    describe(store, host, HostPerson);
    host.payPassword = HostPayPassword;
    host.openIds[Social::Weibo] = HostWeiboOpenId;

    User& guest = addAccount(store, Guest);
    describe(store, guest, GuestPerson);
    guest.openIds[Social::WeChat] = GuestWeChatOpenId;
    guest.followedUsers.insert(host.id);

    addAccount(store, Newcomer);
    addCareers(store, host.id, guest.id);

    // They share the guest's password, so that their side of a booking can be played too.
    for (const Person& person : Others) {
        User& user = addAccount(store, {"0", "", Guest.password, person.name});
        user.telephone = "13700000" + QString::number(user.id);
        describe(store, user, person);
        user.followedUsers = {host.id, user.id % 4 == 0 ? guest.id : host.id};
        if (user.isHost() && user.id % 3 != 1)
            (user.id % 3 == 0 ? guest : host).followedUsers.insert(user.id);
    }
}

} // namespace peers::sample
