#include "peers/api/sample/Fill.h"
#include "peers/api/sample/Sample.h"
#include "peers/api/store/Lifecycle.h"

namespace peers::sample {
namespace {

constexpr const char* Praise[] = {
    "讲得很具体，困扰我很久的问题一下子清楚了。",
    "非常耐心，给的建议第二天就用上了。",
    "干货很多，就是时间过得太快，下次还约。",
    "像和老朋友聊天一样，收获比预想的多。",
    "思路清晰，例子也很真实，推荐。",
};

/// Plays the past through the same steps that requests take, with the store's clock turned back, so that orders,
/// notices, comments and money agree with each other.
class History {
public:
    explicit History(Store& store) : _store(store), _today(store.now) {}

    void play() {
        comingMeetings();
        for (const Topic* topic : _store.topics.where(std::mem_fn(&Topic::isPublic)))
            regularTrade(*topic);
        guestsOrders();
        bookingRequests();
        serviceNotices();
        _store.now = _today;
    }

    /// Five minutes long, because a host may end a meeting only in its last five minutes.
    void meetingsDueNow() {
        turnBack(Hour);
        buy(offer(_topic, _today, 1, 39 * Yuan, 5), _guest);
        const Slot& group = offer(_topic, _today, 3, 19 * Yuan, 5);
        buy(group, _guest);
        buy(group, otherGuest(1));
        _store.now = _today;
    }

    QStringList fullMeeting() {
        turnBack(Hour);
        const Slot& slot = offer(_topic, _today, 5);
        QStringList telephones;
        for (int place = 0; place < slot.places; ++place) {
            const Order& order = buy(slot, place == 0 ? _guest : otherGuest(place));
            telephones << _store.users.at(order.buyerId).telephone;
        }
        _store.now = _today;
        return telephones;
    }

private:
    void turnBack(Seconds time) { _store.now = _today - time; }

    /// On the full hour, that many days from today.
    Time inDays(int days) const { return _today / Hour * Hour + days * Day; }

    Slot& offer(Id topicId, Time start, int places = 3, Fen price = 99 * Yuan, int minutes = 30) {
        return addSlot(_store, {0, topicId, 0, start, minutes, places, price});
    }

    Order& buy(const Slot& slot, Id buyerId) {
        Order& order = placeOrder(_store, slot, buyerId);
        pay(_store, order);
        return order;
    }

    Order& pastMeeting(Id topicId, Id buyerId, int daysAgo) {
        turnBack((daysAgo + 1) * Day);
        Slot& slot = offer(topicId, inDays(-daysAgo));
        Order& order = buy(slot, buyerId);
        _store.now = slot.end();
        slot.served = slot.minutes * Minute;
        endMeeting(_store, slot);
        return order;
    }

    void praise(Order& order) {
        evaluate(_store, order, order.id % 4 == 0 ? 4 : 5, Praise[order.id % std::size(Praise)]);
    }

    Id otherGuest(int index) {
        const auto guests =
            _store.users.where([](const User& user) { return !user.isHost() && user.id > toId(Newcomer.id); });
        return guests[index % guests.size()]->id;
    }

    /// First, so that these get the ids by which `Sample.h` names them.
    void comingMeetings() {
        turnBack(3 * Hour);
        offer(_topic, inDays(2));
        const Slot& meeting = offer(_topic, _today + 5 * Minute);
        buy(meeting, _guest);
        buy(meeting, otherGuest(0));
    }

    void regularTrade(const Topic& topic) {
        const int n = topic.id - _topic;
        for (int i = 0; i < 3 - n % 3; ++i)
            praise(pastMeeting(topic.id, otherGuest(n + i), 4 + n + 6 * i));
        turnBack(Day + n * Hour);
        offer(topic.id, inDays(3 + n % 4) + n * Hour, 5 - n % 4, (20 + n % 5 * 20) * Yuan - 10, 30 + n % 2 * 15);
        offer(topic.id, inDays(8 + n % 4), 1, (199 + n % 3 * 50) * Yuan, 60);
    }

    void guestsOrders() {
        praise(pastMeeting(_topic, _guest, 9));
        praise(pastMeeting(_topic + 2, _guest, 6));
        pastMeeting(_topic, _guest, 2);

        turnBack(5 * Day);
        cancel(_store, buy(offer(_topic, inDays(-3)), _guest));
        cancel(_store, placeOrder(_store, offer(_topic, inDays(-1)), _guest));
        turnBack(4 * Day);
        catchUp(_store);
        turnBack(5 * Hour);
        cancel(_store, buy(offer(_topic, inDays(5)), _guest));
        buy(offer(_topic + 1, inDays(1), 1, 159 * Yuan, 45), _guest);
    }

    Booking& ask(Id buyerId, Seconds ago, int startsInDays, const char* remarks) {
        turnBack(ago);
        return requestBooking(_store, {0, _topic, buyerId, inDays(startsInDays), 45, 150 * Yuan, remarks});
    }

    void bookingRequests() {
        ask(otherGuest(1), 8 * Day, -6, "想请您看看我的毕业设计。");
        answerBooking(_store, ask(_guest, 7 * Day, -5, "这周内都可以。"), true);
        answerBooking(_store, ask(_guest, 3 * Day, 1, "不知道您这天是否方便？"), false);
        answerBooking(_store, ask(_guest, 2 * Hour, 4, "想单独聊聊转岗的计划。"), true);
        ask(otherGuest(2), Hour, 6, "我们在做一款学语言的应用，想听听您的意见。");
    }

    void serviceNotices() {
        turnBack(60 * Day);
        notify(_store, {0, _host, NoticeType::HostApproved, "恭喜您通过审核，快去发布第一个话题吧"});
        for (const Id user : {_host, _guest})
            notify(_store, {0, user, NoticeType::Announcement, "欢迎来到Mirovo，去见你想见的人吧"});
        turnBack(3 * Day);
        recordMoney(_store, {0, _host, Flow::Withdrawal, -100 * Yuan, "提现到支付宝（林知远）", _host});
        for (Notice* notice : _store.notices.all())
            notice->read = notice->seenAmongMeetings = notice->createdAt < _today - Day;
    }

    Store& _store;
    const Time _today;
    const Id _host = toId(Host.id);
    const Id _guest = toId(Guest.id);
    const Id _topic = toId(TopicId);
};

} // namespace

void addTrade(Store& store) {
    History(store).play();
}

void addMeetingsDueNow(Store& store) {
    History(store).meetingsDueNow();
}

QStringList addFullMeeting(Store& store) {
    return History(store).fullMeeting();
}

} // namespace peers::sample
