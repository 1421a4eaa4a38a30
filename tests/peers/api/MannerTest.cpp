#include "tests/peers/api/Client.h"

#include <QDateTime>

#include <gtest/gtest.h>

namespace peers {
namespace {

class ForeignManner : public testing::Test {
protected:
    ApiServer server{{.manner = Manner::Foreign}};
    const Client visitor{server};
    const Client host{server, sample::Host};
    const Client guest{server, sample::Guest};
};

TEST_F(ForeignManner, WritesTheSameRecordsInAnotherForm) {
    const auto topic = visitor.get("topic/view", {{"id", sample::TopicId}});
    const QJsonValue slot = topic["times"]["9"];
    EXPECT_EQ(topic.status, Success);
    EXPECT_TRUE(topic["status"].isString() && slot["price"].isString());
    EXPECT_EQ(topic["user"]["id"], sample::Host.id);
    for (const QJsonValue& record : {slot, topic["user"], QJsonValue(topic.payload)})
        EXPECT_TRUE(record["user_id"].isUndefined());
    const ApiServer own({.manner = Manner::Own});
    const auto seconds = Client(own).get("topic/view", {{"id", sample::TopicId}})["times"][0]["time"].toString();
    EXPECT_NEAR(QDateTime::fromString(slot["time"].toString(), "yyyy-MM-dd HH:mm:ss").toSecsSinceEpoch(),
                seconds.toLongLong(), 30);
    EXPECT_EQ(visitor.get("site/search", {{"keyword", "没有这样的词"}})["list"], "");
}

TEST_F(ForeignManner, TellsNoMoreThanItMust) {
    EXPECT_EQ(visitor.get("systemPushQueue/unread").status, Expired);
    const auto login =
        visitor.post("user/login", {{"telephone", sample::Guest.telephone}, {"password", sample::Guest.password}});
    EXPECT_EQ(login.payload.keys(), (QStringList{"auth_token", "user_id"}));
    const auto saved =
        host.post("education/create", {{"school", "一"}, {"departments", "二"}, {"record", "三"}, {"time", "四"}});
    EXPECT_EQ(saved.status, Success);
    EXPECT_TRUE(saved.payload.isEmpty());
    EXPECT_EQ(host.get("user/my")["edus"]["10"]["school"], "一");
    const QJsonValue order = guest.post("wxpay/create", {{"id", sample::OpenSlotId}})["order"];
    EXPECT_TRUE(order["id"].isString() && order["time_id"].isUndefined() && order["residue"].isUndefined());
}

TEST_F(ForeignManner, RepeatsItsLastPageForThosePastTheEnd) {
    // Not the whole records, which tell the time.
    const auto idsOfPage = [&](const char* page) {
        QStringList ids;
        for (const QJsonValue topic : visitor.get("topic/index", {{"page", page}})["list"].toObject())
            ids << topic["id"].toString();
        return ids;
    };
    EXPECT_FALSE(idsOfPage("2").isEmpty());
    EXPECT_EQ(idsOfPage("3"), idsOfPage("2"));
}

TEST_F(ForeignManner, AddsUpTheMeetingsPauses) {
    const auto report = [&](const char* what, qint64 time) {
        return host.post("video/change", {{"id", sample::MeetingSlotId}, {what, QString::number(time)}})["times"];
    };
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    for (int i = 0; i < 2; ++i) {
        report("pause_time", now);
        report("start_time", now + 20);
    }
    EXPECT_EQ(report("video_length", 1)["pause_length"], "40");
}

} // namespace
} // namespace peers
