#pragma once

// The screens that one feature opens in another, each with its inputs: `push(screenFor(route::UserPage{userId}))`.

#include "app/data/User.h"
#include "app/ui/forms/Registry.h"

namespace mirovo {

class Activity;
class Order;
class Room;
class Topic;

namespace route {

// The roots of the three tabs

struct Home {
    static constexpr auto ScreenName = "IndexVC";
};

struct Discover {
    static constexpr auto ScreenName = "DiscoverVC";
};

struct PersonalCentre {
    static constexpr auto ScreenName = "MineVC";
};

// The account

struct Settings {
    static constexpr auto ScreenName = "SettingsVC";
};

/// The check of identity before the phone number or the withdrawal password changes.
struct IdentityCheck {
    static constexpr auto ScreenName = "ModifyPhoneVC";
    CaptchaType modifyType = CaptchaType::ChangePhone;
};

// People

struct UserPage {
    static constexpr auto ScreenName = "InfoVC";
    QString userId;
};

struct Feed {
    static constexpr auto ScreenName = "DynamicVC";
};

/// The people who have joined an activity.
struct Participants {
    static constexpr auto ScreenName = "DidSeeVC";
    Ref<Activity> activity;
};

// Activities

struct ActivityDetail {
    static constexpr auto ScreenName = "ActivityVC";
    QString activityId;
};

// Topics and booking

/// A topic that has only its id will do.
struct TopicDetail {
    static constexpr auto ScreenName = "TopicDetailVC";
    Ref<Topic> topic;
};

struct PublishTopic {
    static constexpr auto ScreenName = "ShareTopicVC";
    /// The topic to edit; null for a new one.
    Ref<Topic> topic = {};
};

/// The form with which a guest asks a host for a meeting at a time of their own.
struct ProposeTime {
    static constexpr auto ScreenName = "BookTopicVC";
    QString sellerId;
    /// Null leaves the choice to the guest.
    Ref<Topic> topic = {};
    /// Whether the earliest date is three days from now.
    bool timeLimit = true;
};

struct MyTopics {
    static constexpr auto ScreenName = "MyTopicListVC";
};

struct HostTopics {
    static constexpr auto ScreenName = "HostTopicListVC";
    QString userId;
};

/// The people who have met the host on a topic.
struct TopicGuests {
    static constexpr auto ScreenName = "SeenListVC";
    QString topicId;
};

struct TopicComments {
    static constexpr auto ScreenName = "CommentListVC";
    QString topicId;
};

struct MyMeetings {
    static constexpr auto ScreenName = "HostVC";
};

struct MeetNow {
    static constexpr auto ScreenName = "ToSeenVC";
};

// Money and messages

/// Pays an order or, where there is none, the place in an activity.
struct Payment {
    static constexpr auto ScreenName = "PayVC";
    Ref<Order> order = {};
    Ref<Activity> activity = {};
};

struct Messages {
    static constexpr auto ScreenName = "MessageListVC";
};

struct Orders {
    static constexpr auto ScreenName = "MineOrderVC";
};

struct Income {
    static constexpr auto ScreenName = "IncomeVC";
};

// Rooms

/// The inputs of the four room screens, which are presented and not pushed.
struct Meeting {
    /// The host's user id.
    QString sellerId;
    QString orderId;
    QString scheduleId;
    Ref<Room> currentRoom;
};

struct SellerRoom : Meeting {
    static constexpr auto ScreenName = "SellerRoomVC";
};

struct SingleSellerRoom : Meeting {
    static constexpr auto ScreenName = "SingleSellerRoomVC";
};

struct BuyerRoom : Meeting {
    static constexpr auto ScreenName = "BuyerRoomVC";
};

struct SingleBuyerRoom : Meeting {
    static constexpr auto ScreenName = "SingleBuyerRoomVC";
};

/// Every route, so that a test can look for its screen.
using All =
    std::tuple<Home, Discover, PersonalCentre, Settings, IdentityCheck, UserPage, Feed, Participants, ActivityDetail,
               TopicDetail, PublishTopic, ProposeTime, MyTopics, HostTopics, TopicGuests, TopicComments, MyMeetings,
               MeetNow, Payment, Messages, Orders, Income, SellerRoom, SingleSellerRoom, BuyerRoom, SingleBuyerRoom>;

} // namespace route

/// The host's or the guest's screen for a meeting: the one-to-one screen or the group's, as the room's type says.
ScreenPtr roomScreenFor(const route::Meeting& meeting, bool isHost);

} // namespace mirovo
