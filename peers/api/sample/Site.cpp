#include "peers/api/sample/Fill.h"
#include "peers/api/sample/Pictures.h"
#include "peers/api/sample/Sample.h"

namespace peers::sample {
namespace {

/// A group's name, then its members.
using Groups = std::initializer_list<const char*>;

const Groups Regions = {
    "北京 北京",      "上海 上海",      "广东 广州 深圳 珠海 佛山", "浙江 杭州 宁波 温州", "江苏 南京 苏州 无锡",
    "四川 成都 绵阳", "湖北 武汉 宜昌", "福建 福州 厦门",           "陕西 西安 宝鸡",      "云南 昆明 大理 丽江",
};

const Groups Industries = {
    "互联网 产品经理 软件开发 运营增长", "创业投资 创业辅导 个人理财", "职场发展 求职面试 团队管理",
    "教育留学 留学申请 语言学习",        "心理情感 心理咨询 亲子关系", "健康运动 健身跑步 营养饮食",
    "文化艺术 摄影 写作 音乐",           "生活方式 旅行 咖啡美食",
};

void addGroups(Table<Category>& table, Groups groups) {
    for (const QString line : groups) {
        const QStringList names = line.split(' ');
        const Id parentId = table.add({.name = names.front()}).id;
        for (const QString& name : names.mid(1))
            table.add({.parentId = parentId, .name = name});
    }
}

const Article Agreement{
    "Mirovo用户协议",
    {{"一、服务内容",
      "Mirovo是付费制的小范围视频交流平台。Tavren发布话题和时间，用户预约并付费后，双方在约定的时间进入聊天室交流。"},
     {"二、账号", "请使用本人的手机号注册，并妥善保管登录密码和提现密码。账号不得转让或出借。"},
     {"三、付费与退款", "订单须在15分钟内支付。交流开始前1小时可以取消订单，款项原路退回。"},
     {"四、行为规范", "请尊重交流的每一方。未经同意，不得录制或传播交流内容；不得发布违法或侵害他人权益的信息。"},
     {"五、隐私", "手机号和身份资料仅用于登录、审核与结算，不会向其他用户公开。"}}};

const Article Questions{
    "常见问题",
    {{"如何预约一次交流？", "打开感兴趣的话题，选择一个时间并完成支付。没有合适的时间，也可以向Tavren发起预约。"},
     {"一次交流可以有几个人？", "由Tavren决定，最少一对一，最多5个人。"},
     {"可以取消订单吗？", "交流开始前1小时可以取消，款项会在一天内退回。Tavren没有开启聊天室的，全额退款。"},
     {"如何成为Tavren？", "在个人中心提交申请，填写真实姓名、行业和身份介绍，审核通过后即可发布话题。"},
     {"收入如何提现？", "交流结束后收入计入余额。设置提现密码后，即可申请提现。"}}};

} // namespace

void addSite(Store& store) {
    addGroups(store.regions, Regions);
    addGroups(store.industries, Industries);
    int icon = 0;
    for (Category* group : store.industries.where(is(&Category::parentId, 0)))
        group->icon = iconPath(icon++);

    store.banners.add({0, "一元赢取一对一交流", coverPath(90), BannerType::Activity, RunningActivityId});
    store.banners.add({0, "本周精选话题", coverPath(91), BannerType::Topic, TopicId});
    store.banners.add({0, "人气Tavren", coverPath(92), BannerType::User, Host.id});
    store.banners.add({0, "新手指南", coverPath(93), BannerType::Page, "weixin/site/question?type=app"});

    for (const QString& name : QString("创业 产品 设计 读书 摄影 旅行 跑步 咖啡 电影 理财 心理学 编程").split(' '))
        store.tags.add({.name = name});
    store.hotWords = QString("产品 面试 留学 理财 摄影 跑步 创业 咖啡").split(' ');
    store.articles = {{"weixin/site/agreement", Agreement}, {"weixin/site/question", Questions}};
}

} // namespace peers::sample
