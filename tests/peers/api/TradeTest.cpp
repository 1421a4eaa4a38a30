#include "tests/peers/api/Client.h"

#include <QDateTime>

#include <gtest/gtest.h>

namespace peers {
namespace {

using namespace std::chrono_literals;

class Trade : public testing::Test {
protected:
    static Client::Fields slotFor(const QString& topicId) {
        return {{"topic_id", topicId},
                {"time", QString::number(QDateTime::currentSecsSinceEpoch() + 7200)},
                {"length", "30"},
                {"price", "19.9"},
                {"number", "1"}};
    }

    static QJsonValue newest(const Client& client, const char* path, const Client::Fields& query = {}) {
        return client.get(path, query).list().at(0);
    }

    ApiServer server;
    const Client host{server, sample::Host};
    const Client guest{server, sample::Guest};
    const Client stranger{server, sample::Newcomer};
};

TEST_F(Trade, GoesFromPublishingOverTheMeetingToTheEvaluation) {
    const auto photos = host.upload("attachment/uploads", {{"upfiles[]", "\x89PNG", "a.png", "image/png"},
                                                           {"upfiles[]", "text", "b.png", "image/png"}});
    EXPECT_EQ(photos.list("error").size(), 1);
    const QString topic = host.post("topic/create", {{"title", "新话题"},
                                                     {"content", "内容"},
                                                     {"status", "0"},
                                                     {"upfile", photos["success"][0]["id"].toString()}})["id"]
                              .toString();
    const Client::Fields slot{{"id", host.post("times/create", slotFor(topic))["id"].toString()}};
    EXPECT_EQ(newest(guest, "topic/index")["upfile"], photos["success"][0]["upfile"]);

    const QJsonValue order = guest.post("wxpay/create", slot)["order"];
    const Client::Fields orderId{{"id", order["id"].toString()}};
    EXPECT_EQ(order["total"].toDouble(), 19.9);
    EXPECT_EQ(stranger.post("wxpay/create", slot).tips, "名额已满");
    const auto requestPayment = [&] { return guest.post("wxpay/request", slot)["info"]["prepayid"].toString(); };
    const QString abandoned = requestPayment();
    EXPECT_EQ(guest.get("video/room", orderId).tips, "订单未支付或已取消");
    EXPECT_TRUE(server.confirmPayment(requestPayment()));
    EXPECT_FALSE(server.confirmPayment(abandoned));
    EXPECT_EQ(newest(host, "order/my_sell", {{"status", "0"}})["id"], order["id"]);

    const Client::Fields evaluation{{"order_no", order["order_no"].toString()}, {"star", "4"}, {"content", "很好"}};
    EXPECT_EQ(guest.post("comment/create", evaluation).tips, "交流结束后才能评价");
    const double balance = host.get("user/income")["balance"].toDouble();
    host.post("video/create", {{"time_id", slot["id"]}, {"live", "7788"}});
    EXPECT_EQ(guest.get("video/room", orderId)["room"]["live"].toString(), "7788");
    EXPECT_EQ(host.post("video/change", {{"id", slot["id"]}, {"pause_time", "4000000000.5"}})["times"]["pause_time"]
                  .toString(),
              "4000000000");
    EXPECT_TRUE(
        host.post("video/change", {{"id", slot["id"]}, {"start_time", "4000000060"}})["times"]["pause_time"].isNull());
    for (int i = 0; i < 2; ++i)
        host.post("video/close", slot);

    EXPECT_EQ(guest.get("order/view", orderId)["order"]["status"].toInt(), 1);
    EXPECT_DOUBLE_EQ(host.get("user/income")["balance"].toDouble(), balance + 19.9);
    guest.post("comment/create", evaluation);
    EXPECT_EQ(stranger.get("topic/view", {{"id", topic}})["avg_star"].toDouble(), 4);
}

TEST_F(Trade, APauseOfFifteenMinutesEndsTheMeetingAndPaysTheHost) {
    const Client::Fields order{{"id", sample::MeetingOrderId}};
    const auto status = [&] { return guest.get("order/view", order)["order"]["status"].toInt(); };
    const double balance = host.get("user/income")["balance"].toDouble();
    host.post("video/change",
              {{"id", sample::MeetingSlotId}, {"pause_time", QString::number(QDateTime::currentSecsSinceEpoch())}});
    server.advance(14min);
    EXPECT_EQ(status(), 0);
    server.advance(1min);
    EXPECT_EQ(status(), 1);
    EXPECT_EQ(guest.get("video/room", order).tips, "交流已结束");
    EXPECT_DOUBLE_EQ(host.get("user/income")["balance"].toDouble(), balance + 2 * 99);
}

TEST_F(Trade, AnUnpaidOrderLapsesAndFreesItsPlace) {
    const Client::Fields slot{{"id", host.post("times/create", slotFor(sample::TopicId))["id"].toString()}};
    guest.post("wxpay/create", slot);
    guest.post("wxpay/request", slot);
    server.advance(15min);
    EXPECT_EQ(guest.post("wxpay/request", slot).tips, "订单不存在或已超时");
    EXPECT_EQ(stranger.post("wxpay/create", slot).status, Success);
}

TEST_F(Trade, AnAcceptedRequestCanBeBoughtByItsGuestAlone) {
    guest.post("topic/bespeak", {{"topic_id", sample::TopicId},
                                 {"seller_id", sample::Host.id},
                                 {"title", "话题"},
                                 {"price", "88"},
                                 {"length", "60"},
                                 {"time", QDateTime::currentDateTime().addDays(3).toString("yyyy-MM-dd 12:00:00")}});
    const Client::Fields request{{"qid", newest(host, "topic/my_notice")["qid"].toString()}};
    EXPECT_EQ(guest.post("topic/bespass", request).tips, "您没有权限进行此操作");
    EXPECT_EQ(host.post("topic/bespass", request).status, Success);
    EXPECT_EQ(host.post("topic/bescancel", request).tips, "该预约已处理");

    const QJsonValue acceptance = newest(guest, "topic/my_notice");
    EXPECT_EQ(stranger.post("wxpay/create", {{"id", acceptance["content"]["times"]["id"].toString()}}).tips,
              "该时间已不可预约");
    EXPECT_EQ(guest.post("wxpay/bespeakcreate", {{"qid", acceptance["qid"].toString()}})["order"]["total"].toDouble(),
              88);
}

TEST_F(Trade, NobodyTouchesWhatIsAnothers) {
    const std::pair<const char*, Client::Fields> cases[] = {
        {"topic/update", {{"id", sample::TopicId}}},
        {"topic/delete", {{"id", sample::TopicId}}},
        {"times/create", slotFor(sample::TopicId)},
        {"times/delete", {{"id", sample::OpenSlotId}}},
        {"order/cancel", {{"id", sample::MeetingOrderId}}},
        {"video/close", {{"id", sample::MeetingSlotId}}},
        {"job/delete", {{"id", "1"}}},
        {"tag/delete", {{"id", "1"}}},
    };
    for (const auto& [path, form] : cases)
        EXPECT_EQ(stranger.post(path, form).tips, "您没有权限进行此操作") << path;
    EXPECT_EQ(stranger.get("video/room", {{"id", sample::MeetingOrderId}}).tips, "您没有权限进行此操作");
}

} // namespace
} // namespace peers
