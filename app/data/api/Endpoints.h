#pragma once

#include "app/data/api/Endpoint.h"

// Every request function of the service's API. A new endpoint is a line here and a method of its model.
// Paths and keys are spelt as the service spells them, slips included.

namespace mirovo::api {

constexpr Parameter PushChannel = filled("channel_id").orElse("channel_id");
constexpr Constant clientSystem("client_system", "1");

// clang-format off

// Signing in
constexpr Endpoint XKApiUserLogin{Post, Open, "api/user/login",
    need("telephone"), need("password"), PushChannel, clientSystem};
constexpr Endpoint XKApiUserRegister{Post, Open, "api/user/register",
    need("telephone"), need("password"), need("rep_password"), need("code"), PushChannel, with("type").unless("0"),
    filled("openid"), Constant("source", "AppStore"), clientSystem};
constexpr Endpoint XKApiUserBindUser{Post, Open, "api/user/bind_user",
    need("telephone"), need("password"), PushChannel, needNonZero("type"), need("openid"), clientSystem};
constexpr Endpoint XKApiUserLogout{Post, Auth, "api/user/logout"};

// SMS codes and passwords
constexpr Endpoint XKApiUserSendSms{Post, Open, "api/user/sendsms", need("telephone"), need("type")};
constexpr Endpoint XKApiUserCheckCode{Post, Open, "api/user/check_code", need("telephone"), need("code")};
constexpr Endpoint XKApiUserRestPassword{Post, Open, "api/user/rest_password",
    need("telephone"), need("code"), need("password"), need("rep_password")};
constexpr Endpoint XKApiUserPassword{Post, Auth, "api/user/password",
    need("password"), need("new_password"), need("rep_password")};

// Profiles; the sex 2 leaves it as it is
constexpr Endpoint XKApiUserMy{Get, Auth, "api/user/my"};
constexpr Endpoint XKApiUserUserInfo{Get, Auth, "api/user/user_info"};
constexpr Endpoint XKApiUserView{Get, Auth, "api/user/view", need("id")};
constexpr Endpoint XKApiUserPerfect{Post, Auth, "api/user/perfect",
    filled("nick_name"), filled("about_me"), filled("city_id"), filled("id_auth"), filled("industry_id"),
    with("sex").unless("2")};
constexpr Endpoint XKApiUserUpdateSeller{Post, Auth, "api/user/updateseller",
    need("id_auth"), need("name"), need("about_me"), need("sex"), need("city_id"), need("industry_id")};
constexpr Endpoint XKApiUserReport{Post, Auth, "api/user/report", need("id"), need("content")};
constexpr Endpoint XKApiUserReportUser = XKApiUserReport;

// Phone number, withdrawals and income
constexpr Endpoint XKApiUserChangeTelephonePassword{Post, Auth, "api/user/change_telephone_password",
    need("telephone"), need("password"), need("code")};
constexpr Endpoint XKApiUserChangeTelephone{Post, Auth, "api/user/change_telephone",
    need("telephone"), need("code"), need("hash")};
constexpr Endpoint XKApiUserPayPassword{Post, Auth, "api/user/pay_password", need("password"), need("code")};
constexpr Endpoint XKApiUserSetPayPassword{Post, Auth, "api/user/set_pay_password",
    need("code"), need("pay_password"), need("rep_pay_password")};
constexpr Endpoint XKApiUserUpdatePayPassword{Post, Auth, "api/user/update_pay_password",
    need("pay_password"), need("code")};
constexpr Endpoint XKApiUserWithdraw{Post, Auth, "api/user/withdraw",
    need("money"), need("pay_type"), need("pay_password"), need("true_name"), filled("account")};
constexpr Endpoint XKApiUserIncome{Get, Auth, "api/user/income"};

// Follows and social accounts
constexpr Endpoint XKApiFansFocus{Get, Auth, "api/fans/focus", with("page")};
constexpr Endpoint XKApiFansMy{Get, Auth, "api/fans/my", with("page")};
constexpr Endpoint XKApiFansFocusUser{Post, Auth, "api/fans/focus_user",
    need("id"), otherPathFor("0", "api/fans/delete_user")};
constexpr Endpoint XKApiConnectCheck{Post, Auth, "api/connect/check"};
constexpr Endpoint XKApiConnectBind{Post, Auth, "api/connect/bind", with("type"), need("openid")};
constexpr Endpoint XKApiConnectDelete{Post, Auth, "api/connect/delete", with("type")};
constexpr Endpoint XKApiConnectLogin{Post, Auth, "api/connect/login",
    with("type"), need("openid"), filled("channel_id"), clientSystem};

// Education and work
constexpr Endpoint XKApiEducationCreate{Post, Auth, "api/education/create",
    need("school"), need("departments"), need("record"), need("time")};
constexpr Endpoint XKApiEducationUpdate{Post, Auth, "api/education/update",
    need("id"), need("school"), need("departments"), need("record"), need("time")};
constexpr Endpoint XKApiEducationDelete{Post, Auth, "api/education/delete", need("id")};
constexpr Endpoint XKApiJobCreate{Post, Auth, "api/job/create", need("company"), need("position"), need("time")};
constexpr Endpoint XKApiJobUpdate{Post, Auth, "api/job/update",
    need("id"), need("company"), need("position"), need("time")};
constexpr Endpoint XKApiJobDelete{Post, Auth, "api/job/delete", need("id")};

// Topics
constexpr Endpoint XKApiTopicIndex{Get, Open, "api/topic/index", with("page")};
constexpr Endpoint XKApiTopicMy{Get, Auth, "api/topic/my", with("page")};
constexpr Endpoint XKApiTopicUserList{Get, Auth, "api/topic/user_list",
    need("seller_id"), with("page"), with("page_size")};
constexpr Endpoint XKApiTopicView{Get, Auth, "api/topic/view", need("id")};
constexpr Endpoint XKApiTopicMyView{Get, Auth, "api/topic/my_view", need("id")};
constexpr Endpoint XKApiTopicCreate{Post, Auth, "api/topic/create",
    need("title"), need("content"), with("status"), filled("upfile")};
constexpr Endpoint XKApiTopicUpdate{Post, Auth, "api/topic/update",
    need("id"), need("title"), need("content"), with("status"), filled("upfile")};
constexpr Endpoint XKApiTopicDelete{Post, Auth, "api/topic/delete", need("id")};
constexpr Endpoint XKApiTopicFocus{Get, Auth, "api/topic/focus", with("page")};
constexpr Endpoint XKApiTopicFocusUser{Get, Auth, "api/topic/focus_user", need("id"), with("page")};
constexpr Endpoint XKApiTopicFocusTopic{Post, Auth, "api/topic/focus_topic",
    need("id"), otherPathFor("0", "api/topic/delete_focus_topic")};
constexpr Endpoint XKApiTopicOrderUser{Get, Auth, "api/topic/order_user", need("id"), with("page")};
constexpr Endpoint XKApiTopicComment{Get, Auth, "api/topic/comment", need("id"), with("page")};
constexpr Endpoint XKApiTopicReport{Post, Auth, "api/topic/report", need("id"), need("content")};

// Meetings, booking requests and notices
constexpr Endpoint XKApiTopicRightAway{Get, Open, "api/topic/right_away"};
constexpr Endpoint XKApiTopicRoom{Get, Auth, "api/topic/room"};
constexpr Endpoint XKApiTopicNotSuitable{Post, Auth, "api/topic/not_suitable", need("id")};
constexpr Endpoint XKApiTopicBespeak{Post, Auth, "api/topic/bespeak",
    need("topic_id"), need("seller_id"), need("title"), need("price"), need("time"), need("length"),
    need("remarks").unless("")};
constexpr Endpoint XKApiTopicBespeakAnswer{Post, Auth, "api/topic/bespass",
    need("qid"), otherPathFor("0", "api/topic/bescancel")};
constexpr Endpoint XKApiTopicSendNotices{Post, Auth, "api/topic/sendnotices", need("time_id")};
constexpr Endpoint XKApiTopicMyNotice{Get, Auth, "api/topic/my_notice", with("page")};

// Time slots and their rooms
constexpr Endpoint XKApiTimesCreate{Post, Auth, "api/times/create",
    need("topic_id"), needNonZero("time"), need("length"), need("price"), needNonZero("number")};
constexpr Endpoint XKApiTimesUpdate{Post, Auth, "api/times/update",
    need("id"), needNonZero("time"), need("length"), need("price"), needNonZero("number")};
constexpr Endpoint XKApiTimesDelete{Post, Auth, "api/times/delete", need("id")};
constexpr Endpoint XKApiVideoRoom{Get, Auth, "api/video/room", need("id")};
constexpr Endpoint XKApiVideoCreate{Post, Auth, "api/video/create", need("time_id"), need("live")};
constexpr Endpoint XKApiVideoClose{Post, Auth, "api/video/close", need("id")};
constexpr Endpoint XKApiVideoChange{Post, Auth, "api/video/change",
    with("id"), with("video_length"), with("pause_time"), with("start_time")};

// Orders and payments; the pay type 1 is Alipay
constexpr Endpoint XKApiMoneyIndex{Get, Auth, "api/money/index", with("page")};
constexpr Endpoint XKApiOrderMy{Get, Auth, "api/order/my", with("status"), with("page")};
constexpr Endpoint XKApiOrderMySell{Get, Auth, "api/order/my_sell", with("status"), with("page")};
constexpr Endpoint XKApiOrderCancel{Post, Auth, "api/order/cancel", need("id")};
constexpr Endpoint XKApiOrderView{Get, Auth, "api/order/view", need("id")};
constexpr Endpoint XKApiWxpayCreate{Post, Auth, "api/wxpay/create", need("id")};
constexpr Endpoint XKApiWxpayBespeakCreate{Post, Auth, "api/wxpay/bespeakcreate", need("qid")};
constexpr Endpoint XKApiPayRequest{Post, Auth, "api/wxpay/request",
    need("id"), otherPathFor("1", "api/alipay/request")};
constexpr Endpoint XKApiPayActivityRequest{Post, Auth, "api/wxpay/activity_request",
    need("id"), otherPathFor("1", "api/alipay/activity_request")};

// Evaluations
constexpr Endpoint XKApiCommentCreate{Post, Auth, "api/comment/create",
    need("order_no"), need("content"), with("star")};
constexpr Endpoint XKApiCommentMy{Get, Auth, "api/comment/my", with("page")};
constexpr Endpoint XKApiCommentReceive{Get, Auth, "api/comment/receive", with("page")};

// Banners, industries, search, feed and cities
constexpr Endpoint XKApiFocusIndex{Get, Open, "api/focus/index"};
constexpr Endpoint XKApiSiteOneLevel{Get, Open, "api/site/one_level"};
constexpr Endpoint XKApiSiteAllIndustry{Get, Open, "api/site/allIndustry"};
constexpr Endpoint XKApiSiteIndustry{Get, Open, "api/site/industry", need("pid")};
constexpr Endpoint XKApiSiteSellers{Get, Open, "api/site/sellers", with("class_id"), with("page")};
constexpr Endpoint XKApiSiteSearch{Get, Open, "api/site/search", need("keyword"), with("page")};
constexpr Endpoint XKApiTopicHotSearch{Get, Open, "api/topic/hotsearch"};
constexpr Endpoint XKApiSiteDynamic{Get, Open, "api/site/dynamic", with("page")};
constexpr Endpoint XKApiSiteProCity{Get, Open, "api/site/proCity"};
constexpr Endpoint XKApiSiteCity{Get, Open, "api/site/city", need("pid")};

// Tags, attachments, feedback and unread counts
constexpr Endpoint XKApiTagCreate{Post, Auth, "api/tag/create", need("name")};
constexpr Endpoint XKApiTagDelete{Post, Auth, "api/tag/delete", need("id")};
constexpr Endpoint XKApiTagMy{Get, Auth, "api/tag/my"};
constexpr Endpoint XKApiTagRecommend{Get, Open, "api/tag/recommend"};
constexpr Endpoint XKApiAttachmentUpload{Post, Auth, "api/attachment/upload", files("upfile"), with("type")};
constexpr Endpoint XKApiAttachmentUploads{Post, Auth, "api/attachment/uploads", files("upfiles[]")};
constexpr Endpoint XKApiAttachmentUser{Get, Auth, "api/attachment/user"};
constexpr Endpoint XKApiFeedbackCreate{Post, Auth, "api/feedback/create", need("content")};
constexpr Endpoint XKApiSystemPushQueueUnread{Get, Auth, "api/systemPushQueue/unread"};

// Activities
constexpr Endpoint XKApiActivityView{Get, Auth, "api/activity/view", need("id")};
constexpr Endpoint XKApiActivityUsers{Get, Auth, "api/activity/users", need("id"), with("page")};
constexpr Endpoint XKApiActivityReport{Post, Auth, "api/activity/report", need("id"), need("content")};
constexpr Endpoint XKApiActivityResult{Get, Auth, "api/activity/result", need("id")};

// clang-format on

} // namespace mirovo::api
