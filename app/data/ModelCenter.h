#pragma once

#include "app/base/Command.h"
#include "app/base/Model.h"

#include <any>

namespace mirovo {

class Education;
class Job;
class Order;
class Purchase;
class Room;
class Schedule;
class Topic;
class TradeSpecies;
class User;
class ViewController;

enum class ConferenceProgress { Reenter = 0, Minimised = 1, Leave = 2 };

struct WeChatPayResponse {
    static constexpr int Paid = 0;
    static constexpr int Cancelled = -2;

    int errCode = Paid;
};

/// The app's login and room state, its app-wide events, and the slots through which rows reach the screen on display.
/// Main thread only.
class ModelCenter {
public:
    static ModelCenter& sharedCenter();

    /// Null while nobody is logged in.
    const Ref<User>& loginUser() const { return _loginUser(); }
    /// Also hands the user's present id and token to the HTTP client.
    void setLoginUser(Ref<User> user);
    /// Whether someone has signed in since `user` (null for nobody) was the logged-in one. The new login must not be
    /// ended for the sake of the old one.
    bool hasNewLoginSince(const Ref<User>& user) const { return loginUser() && loginUser() != user; }
    /// The logged-in user now, and every new one.
    Signal<Ref<User>> followLoginUser() const { return _loginUser.signal(); }
    /// `followLoginUser(&User::avatar)`: the value now, then for a new user, a merge, and (empty) for no user.
    template <class T>
    Signal<T> followLoginUser(Property<T> User::*field) const {
        return follow(followLoginUser(), field);
    }

    /// `chain` until the login changes, which ends it without a value. For one that makes a request only later, as
    /// after an answer of WeChat: it would act on the account of whoever has signed in by then.
    template <class T>
    Signal<T> whileLoginLasts(const Signal<T>& chain) const {
        return chain.takeUntil(followLoginUser().skip(1));
    }

    // The meeting that the user has left to the return-to-room bar.
    Property<Ref<Room>> currentRoom;
    Property<QString> currentOrderId;
    Property<QString> currentScheduleId;
    Property<QString> currentSellerId;

    /// This device at the push service.
    Property<QString> channelId;

    // The account.
    Subject<bool> loginSignal;                ///< Logged in, or out.
    Subject<> signOutSignal;                  ///< The user has signed out, which an expired login is not.
    Subject<ViewController*> needLoginSignal; ///< The screen that needs a logged-in user.
    Subject<> tokenInvalidSignal;             ///< The service knows the login no more.
    Subject<> welcomeSignal;                  ///< The user has left the welcome pages.
    Subject<> perfectinformationCommand;      ///< The profile must be completed.
    Subject<QString> individualitySignatureSignal;

    // Tabs and badges.
    Subject<> touchHostSignal;      ///< Go to the list of meetings.
    Subject<bool> readRedDotSignal; ///< True hides the red dots.
    Subject<int> unreadMessagesSignal;

    // Topics and payments.
    Subject<> editTopicSignal;
    Subject<> deleteTopicSignal;
    Subject<Ref<Topic>> topicAssessSignal;
    Subject<int> toDelPhotoSig; ///< The photo's index.
    Subject<WeChatPayResponse> weChatPaySuccessSignal;
    Subject<> timePaySuccessSignal;
    Subject<> activityPaySuccessSignal;

    // Rooms.
    Subject<ConferenceProgress> conferenceProgressSignal;
    Subject<QString> agreeSignal;   ///< The user id of a guest who may speak.
    Subject<QString> unAgreeSignal; ///< The user id of a guest who may not.

    // Slots for people, topics and times, which every `StaticTableViewController` fills.
    CommandSlot<std::any> headImageCommand;    ///< Open a person's page: a user id or a `User`.
    CommandSlot<std::any> messageTopicCommand; ///< Open a topic: a `Topic`.
    CommandSlot<QString> bookingSeeCommand;    ///< Propose a time: the host's user id.
    CommandSlot<QString> topicSeenCommand;     ///< The topic's id.
    CommandSlot<QString> topicCommentCommand;  ///< The topic's id.

    // Slots of the lists of topics, meetings, messages, orders and people.
    CommandSlot<std::any> toPayCommand; ///< Go to the payment: the row's record, which differs by screen.
    CommandSlot<Ref<Purchase>> toConferenceCommand;
    CommandSlot<Ref<Purchase>> cancelTopic;
    CommandSlot<Ref<Purchase>> refreshHost;
    CommandSlot<> publishTopicCommand;
    CommandSlot<bool> messageRefresh;
    CommandSlot<Ref<Order>> mineOrderCommand;
    CommandSlot<Ref<User>> cancelFollowCommand;

    /// The list that shows loads anew, since its content has changed behind it or the service refuses what it offers.
    CommandSlot<> refreshList;

    // Slots of the topic and activity screens.
    CommandSlot<Ref<Schedule>> topicDotCommand;
    CommandSlot<QObject*> topicEditorCommand; ///< The photo editor's view.
    CommandSlot<> refreshTopic;
    CommandSlot<QObject*> activityJoinCommand;    ///< The cell.
    CommandSlot<QObject*> activityLotteryCommand; ///< The cell.

    // Slots of the host application; the numbers say which photo is meant.
    CommandSlot<QString> reNameSignal;
    CommandSlot<QString> identityAuthenticationSignal;
    CommandSlot<QString> aboutMeSignal;
    CommandSlot<Ref<TradeSpecies>> bussinessSignal;
    CommandSlot<int> sellerUploadIconSignal;
    CommandSlot<int> sellerFigureSignal;
    CommandSlot<int> sellerCertificateSignal;

    // Slots of the profile's editors.
    CommandSlot<> refreshTags;
    CommandSlot<bool> addEducationSignal;
    CommandSlot<Ref<Education>> addEducationVCSignal;
    CommandSlot<Ref<Education>> deleteEducationVCSignal;
    CommandSlot<Ref<Job>> addJobSignal;
    CommandSlot<Ref<Job>> deleteJobSignal;

private:
    ModelCenter() = default;

    Property<Ref<User>> _loginUser;
};

} // namespace mirovo
