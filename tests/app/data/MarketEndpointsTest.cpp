#include "app/base/Dates.h"
#include "app/base/MainQueue.h"
#include "app/data/Activity.h"
#include "app/data/ActivityResult.h"
#include "app/data/Dynamic.h"
#include "app/data/Focus.h"
#include "app/data/Message.h"
#include "app/data/Order.h"
#include "app/data/ProvinceModel.h"
#include "app/data/Room.h"
#include "app/data/SearchDynamic.h"
#include "app/data/Trade.h"
#include "tests/app/data/EndpointsTest.h"

namespace mirovo {
namespace {

/// One topic from its draft to its deletion, seen by its host and by a guest.
struct MarketEndpoints : Endpoints {
    const QDateTime start = QDateTime::fromSecsSinceEpoch(MainQueue::now().toSecsSinceEpoch()).addDays(2);
    Ref<Topic> topic;
    Ref<Schedule> slot;
    Ref<Order> order;

    Ref<Message> newestNotice(MessageType type) {
        const auto [messages, page] = call(Message::messageListWithPageNum(1), "GET topic/my_notice + page=1");
        EXPECT_EQ(page->currentPage, 0);
        return find(messages, &Message::messageType, int(type));
    }

    void hostPublishes() {
        service.actAs(Host);
        const auto photos = valueOf(Affix::uploadImages({photo(), photo()})).first;
        const QStringList ids{photos.at(0)->affixId(), "", photos.at(1)->affixId()};
        topic = call(Topic::shareTopicWithTitle("草稿", "正文", {""}, TopicStatus::Draft),
                     "POST topic/create + content=正文 status=2 title=草稿");
        call(topic->editTopicWithTitle("茶道", "正文", ids, TopicStatus::Published),
             "POST topic/update + content=正文 id=* status=0 title=茶道 upfile=" + ids[0] + ',' + ids[2]);
        EXPECT_EQ(topic->affixs().at(1)->url(), photos[1]->url());

        const qint64 seconds = start.toSecsSinceEpoch();
        const auto offer = Schedule::shareScheduleWithTopicId(topic->topicId(), 2, seconds, 30, 9);
        call(valueOf(offer)->deleteSchedule(), "POST times/delete + id=*");
        slot = call(offer, QString("POST times/create + length=30 number=2 price=9 time=%1 topic_id=*").arg(seconds));
        call(slot->editScheduleWithQty(3, seconds, 45, 19.9),
             "POST times/update + id=* length=45 number=3 price=19.9 time=*");
        EXPECT_EQ(call(topic->myTopicInfo(), "GET topic/my_view + id=*")->schedules().at(0)->price(), 19.9);
        find(call(Topic::topicListWithPageNum(1), "GET topic/my + page=1"), &Topic::title, "茶道");
    }

    void guestBooksAndPays() {
        service.actAs(Guest);
        const auto seen =
            find(call(Topic::recommendTopicsWithPageNum(1), "GET topic/index page=1"), &Topic::title, "茶道");
        EXPECT_EQ(call(seen->topicInfo(), "GET topic/view + id=*")->schedules().at(0)->shareTime(), start);
        EXPECT_EQ(seen->user()->nickName(), Host.nickName);
        find(call(Topic::toSeeListWithPageNum(7), "GET topic/right_away"), &Purchase::timeId, slot->scheduleId());

        order = call(Order::addOrderWithId(slot->scheduleId()), "POST wxpay/create + id=" + slot->scheduleId());
        EXPECT_EQ(order->price().toString(), "19.9");
        EXPECT_GT(order->rest().toInt(), 0);
        const auto payment =
            call(Order::payOrderWithId(order->scheduleId(), PayType::WeChat), "POST wxpay/request + id=*");
        EXPECT_TRUE(service.confirmPayment(payment["prepayid"].toString()));
        find(call(Order::myOrdersWithStatus(0, 1), "GET order/my + page=1 status=0"), &Order::orderId,
             order->orderId());
        EXPECT_EQ(call(Order::ordersWithPageNum(1), "GET money/index + page=1").at(0)->orderMoney(), -19.9);
        EXPECT_EQ(call(Order::getOrderStateWithId(order->orderId()), "GET order/view + id=*")["status"], 0);
    }

    void hostHoldsTheMeeting() {
        service.actAs(Host);
        const auto sold = call(Order::myOrdersSellerWithStatus(0, 1), "GET order/my_sell + page=1 status=0");
        EXPECT_EQ(find(sold, &Order::orderId, order->orderId())->buyerName(), Guest.nickName);
        EXPECT_EQ(find(call(Topic::mySeeListWithPageNum(1), "GET topic/room +"), &Purchase::title, "茶道")->time(),
                  start);
        EXPECT_EQ(newestNotice(MessageType::Bought)->topic()->actionTime(), start);
        call(Topic::sendMessageToCustomerWithScheduleId(slot->scheduleId()), "POST topic/sendnotices + time_id=*");

        const auto room = call(Room::roomInfo(order->orderId()), "GET video/room + id=" + order->orderId());
        EXPECT_EQ(room->buyer().at(0)->userId(), Guest.id);
        call(room->updateLive("8001"), "POST video/create + live=8001 time_id=" + slot->scheduleId());
        EXPECT_EQ(room->live(), "8001");
        const auto timing = room->timeInfo();
        // In the past it would end the meeting.
        const QDateTime moment = QDateTime::fromMSecsSinceEpoch(4000000000500);
        call(timing->updateTimePauseTime(90, {}, {}), "POST video/change + id=* video_length=90");
        call(timing->updateTimePauseTime({}, moment, {}), "POST video/change + id=* pause_time=4000000000.5");
        EXPECT_TRUE(timing->isPaused());
        call(timing->updateTimePauseTime({}, {}, moment), "POST video/change + id=* start_time=4000000000.5");
        EXPECT_FALSE(timing->isPaused());
        EXPECT_EQ(timing->actionDuration(), 90);
        call(room->closeLive(slot->scheduleId()), "POST video/close + id=" + slot->scheduleId());
    }

    void guestEvaluates() {
        service.actAs(Guest);
        const QString id = topic->topicId();
        call(Opinion::shareOpinionWithOrderNO(order->orderNO(), 4, "受益"),
             "POST comment/create + content=受益 order_no=* star=4");
        const auto written = call(Opinion::myOpinionsWithPageNum(1), "GET comment/my + page=1");
        EXPECT_EQ(find(written, &Opinion::content, "受益")->topic()->schedule()->duration(), 45);
        EXPECT_EQ(call(Topic::topicCommentListWithId(id, 1), "GET topic/comment + id=* page=1").at(0)->star(), 4);
        EXPECT_EQ(call(Topic::topicSeenListWithId(id, 1), "GET topic/order_user + id=* page=1").at(0)->toUserId(),
                  Guest.id);

        call(Topic::followTopicWithId(id, true), "POST topic/focus_topic + id=" + id);
        find(call(Topic::followTopicListWithPageNum(1), "GET topic/focus + page=1"), &Topic::topicId, id);
        EXPECT_EQ(call(Topic::followTopicUsersWithId(id, 1), "GET topic/focus_user + id=* page=1").size(), 1u);
        call(Topic::followTopicWithId(id, false), "POST topic/delete_focus_topic + id=" + id);
        call(Topic::reportTopicWithId(id, "理由"), "POST topic/report + content=理由 id=" + id);
    }

    void guestAsksForAnotherTime(const QString& note, bool accepted) {
        service.actAs(Guest);
        const QString time = formatDate(start, "yyyy-MM-dd HH:mm:00");
        call(Topic::bookTopicWithId(topic->topicId(), Host.id, "茶道", 88.5, time, 60, note),
             "POST topic/bespeak + length=60 price=88.5 " + (note.isEmpty() ? "" : "remarks=" + note + ' ') +
                 "seller_id=101 time=" + time + " title=茶道 topic_id=*");
        service.actAs(Host);
        const auto request = newestNotice(MessageType::Requested);
        EXPECT_EQ(request->bookContent()->expectTime(), dateFromJsonText(time));
        EXPECT_EQ(request->bookContent()->remarks(), note);
        call(Topic::agreeBookTopicWithMessageId(request->messageId(), accepted),
             accepted ? "POST topic/bespass + qid=*" : "POST topic/bescancel + qid=*");
    }

    void guestPaysTheRequestAndCancels() {
        service.actAs(Guest);
        order = call(Order::bookOrderWithId(newestNotice(MessageType::RequestAccepted)->messageId()),
                     "POST wxpay/bespeakcreate + qid=*");
        EXPECT_EQ(order->price(), 88.5);
        call(Order::payOrderWithId(order->scheduleId(), PayType::Alipay), "POST alipay/request + id=*");
        call(Order::cancelOrderWithId(order->orderId()), "POST order/cancel + id=" + order->orderId());
        call(Topic::notSuitable(topic->topicId()), "POST topic/not_suitable + id=" + topic->topicId());
    }

    void hostWithdrawsTheTopic() {
        service.actAs(Host);
        find(call(Opinion::getOpinionsWithPageNum(1), "GET comment/receive + page=1"), &Opinion::content, "受益");
        call(topic->deleteTopic(), "POST topic/delete + id=" + topic->topicId());
        const auto left =
            call(Topic::myTopicListWithUserId(Host.id, 1, 1), "GET topic/user_list + page=1 page_size=1 seller_id=101");
        EXPECT_EQ(left.at(0)->topicId(), TopicId);
        EXPECT_TRUE(call(SearchDynamic::hotsearch(), "GET topic/hotsearch").contains("产品"));
    }
};

TEST_F(MarketEndpoints, OfOneTopicsLife) {
    hostPublishes();
    guestBooksAndPays();
    hostHoldsTheMeeting();
    guestEvaluates();
    guestAsksForAnotherTime("", false);
    guestAsksForAnotherTime("周末", true);
    guestPaysTheRequestAndCancels();
    hostWithdrawsTheTopic();
    expectAllCalled({"topic", "times", "order", "money", "video", "comment"});
}

TEST_F(Endpoints, OfTheSiteNeverCarryTheLogin) {
    service.actAs(Guest);
    EXPECT_EQ(find(call(Focus::focus(), "GET focus/index"), &Focus::type, 2)->link(), TopicId);
    const auto internet = call(TradeSpecies::tradeBaseList(), "GET site/one_level").at(0);
    EXPECT_FALSE(internet->iconUrl().isEmpty());
    EXPECT_EQ(
        call(TradeSpecies::allTradeSpeciesList(), "GET site/allIndustry").at(0)->speciesList().at(0)->name(),
        call(TradeSpecies::tradeSpeciesListWithId(internet->speciesId()), "GET site/industry pid=*").at(0)->name());
    const auto [head, hosts] =
        call(Trade::tradeSpecies(internet->speciesId().toInt(), 1), "GET site/sellers class_id=* page=1");
    EXPECT_EQ(head->name(), "互联网");
    EXPECT_EQ(hosts.at(0)->topic()->userId(), hosts.at(0)->user()->userId());

    const auto [users, hits, page] =
        call(SearchDynamic::searchWithKeyword("产品", 1), "GET site/search keyword=产品 page=1");
    EXPECT_FALSE(find(hits, &SearchDynamic::userName, Host.nickName)->aboutMe().isEmpty());
    EXPECT_EQ(page->totalItems, qint64(hits.size()));
    const auto entry = call(Dynamic::dynamicListWithPageNum(1), "GET site/dynamic page=1").at(0);
    EXPECT_TRUE(entry->user() && entry->topic() && entry->createTime().isValid());

    const auto province = find(call(ProvinceModel::provinceList(), "GET site/proCity"), &ProvinceModel::name, "浙江");
    EXPECT_EQ(call(CityModel::cityListWithProvinceId(province->provinceId()), "GET site/city pid=*").at(0)->name(),
              "杭州");
    expectAllCalled({"site", "focus"});
}

TEST_F(Endpoints, OfActivities) {
    service.actAs(Newcomer);
    call(Order::payActivityWithId(RunningActivityId, PayType::Alipay), "POST alipay/activity_request + id=401");
    service.actAs(Guest);
    const auto payment =
        call(Order::payActivityWithId(RunningActivityId, PayType::WeChat), "POST wxpay/activity_request + id=401");
    service.confirmPayment(payment["prepayid"].toString());
    const auto activity = call(Activity::activityInfoWithId(RunningActivityId), "GET activity/view + id=401");
    EXPECT_EQ(activity->activityType(), ActivityPhase::UnderWay);
    EXPECT_EQ(activity->activityJoinType(), 1);
    EXPECT_FALSE(
        call(Activity::activityListWithId(RunningActivityId, 1), "GET activity/users + id=401 page=1").empty());
    call(Activity::reportActivityWithId(RunningActivityId, "理由"), "POST activity/report + content=理由 id=401");
    EXPECT_EQ(call(ActivityResult::activityResult(EndedActivityId), "GET activity/result + id=403")->luckyList().size(),
              2);
    expectAllCalled({"activity"});
}

} // namespace
} // namespace mirovo
