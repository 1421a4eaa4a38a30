#include "app/data/Activity.h"
#include "app/data/ModelCenter.h"
#include "app/data/Topic.h"
#include "app/data/User.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/social/SocialService.h"
#include "app/shell/social/WeiboClient.h"
#include "app/ui/Screen.h"
#include "app/ui/overlays/ShareSheet.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QUuid>

namespace mirovo {

// The part of SocialService that is the share sheet.

namespace {

Signal<bool> report(const SocialService::Reported& data, const QString& reason) {
    if (const auto* topic = std::get_if<Ref<Topic>>(&data))
        return Topic::reportTopicWithId((*topic)->topicId(), reason);
    if (const auto* activity = std::get_if<Ref<Activity>>(&data))
        return Activity::reportActivityWithId((*activity)->activityId(), reason);
    return User::userReportUser(std::get<Ref<User>>(data)->accountId(), reason);
}

void askToReport(const SocialService::Reported& data) {
    if (!requireLogin())
        return;
    const QStringList reasons{"欺诈", "色情低俗", "政治敏感", "欺诈骗钱", "违法（暴力恐怖、违禁品等）", "侵权"};
    ActionSheet::choose(reasons)
        .flatMap([data, reasons](int index) { return report(data, reasons[index]); })
        .subscribe(
            &keyWindow(), [] { Alert::show({}, "举报成功", "好的"); }, Alert::reporter("举报出错", "好的"));
}

void shareToWeChat(const SharedPage& page, WeChatScene scene) {
    if (!SocialService::requireWeChat())
        return;
    WeChatClient::shared().share(page, scene);
    ModelCenter::sharedCenter().refreshTopic.execute();
}

void shareToWeibo(const SharedPage& page) {
    if (!WeiboClient::shared().isInstalled())
        return Alert::show("温馨提示", "您暂未安装微博客户端", "好的");
    WeiboClient::shared().share(page.title, SocialService::uuid(), page);
    ModelCenter::sharedCenter().refreshTopic.execute();
}

void copyLink(const QString& link) {
    SocialService::copy(link);
    Alert::show({}, "已成功复制到粘贴板", "好的");
}

} // namespace

void SocialService::shareWithlink(const QString& link, const QString& title, const Reported& data, bool edit) {
    const SharedPage page{link, title, "", pngData(imageNamed("icon_aboutUs_logo"))};
    QList<ShareSheet::Item> items{
        {"微信好友", "icn_weixin", [page] { shareToWeChat(page, WeChatScene::Chat); }},
        {"微信朋友圈", "icn_weixin_friend", [page] { shareToWeChat(page, WeChatScene::Timeline); }},
        {"新浪微博", "icn_weibo", [page] { shareToWeibo(page); }},
        {"复制链接", "icn_copy", [link] { copyLink(link); }},
        {"举报", "icn_inform", [data] { askToReport(data); }},
    };
    if (edit) {
        items.append({"编辑话题", "icn_edit", [] { ModelCenter::sharedCenter().editTopicSignal.send(); }});
        items.append({"删除话题", "icn_delete", [] { ModelCenter::sharedCenter().deleteTopicSignal.send(); }});
    }
    ShareSheet::show("分享", items);
}

QString SocialService::uuid() {
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}

void SocialService::copy(const QString& text) {
    QGuiApplication::clipboard()->setText(text);
}

} // namespace mirovo
