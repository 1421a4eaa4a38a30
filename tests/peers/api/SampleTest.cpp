#include "peers/api/areas/Areas.h"
#include "tests/peers/api/Client.h"

#include <QImage>

#include <gtest/gtest.h>

namespace peers {
namespace {

void collectUrls(const QJsonValue& value, std::set<QString>& urls) {
    if (value.toString().startsWith("http"))
        urls.insert(value.toString());
    for (const QJsonValue& element : value.toArray())
        collectUrls(element, urls);
    for (const QJsonValue& member : value.toObject())
        collectUrls(member, urls);
}

TEST(Sample, EveryAddressOnTheFirstScreensIsServed) {
    ApiServer server;
    const Client visitor(server);
    std::set<QString> urls{"weixin/site/agreement?type=app"};
    for (const char* path : {"focus/index", "site/one_level", "topic/view", "activity/view"})
        collectUrls(visitor.get(path, {{"id", *path == 'a' ? sample::EndedActivityId : sample::TopicId}}).payload,
                    urls);

    EXPECT_GT(urls.size(), 15);
    for (const QString& url : urls) {
        const auto result = visitor.fetch(url);
        ASSERT_TRUE(result && result->status == 200) << url.toStdString();
        const QByteArray body = QByteArray::fromStdString(result->body);
        EXPECT_TRUE(url.endsWith(".png") ? !QImage::fromData(body, "PNG").isNull() : body.contains("<h2>"))
            << url.toStdString();
    }
}

TEST(Sample, HasOrdersOnEveryTabAndNoticesOfEveryCommonType) {
    ApiServer server;
    const Client host(server, sample::Host);
    const Client guest(server, sample::Guest);
    auto orders = 0;
    for (const char* status : {"0", "1", "2", "3"}) {
        const auto bought = guest.get("order/my", {{"status", status}, {"page_size", "100"}}).list().size();
        EXPECT_GT(bought, 0) << status;
        orders += int(bought);
        EXPECT_FALSE(host.get("order/my_sell", {{"status", status}}).list().empty()) << status;
    }
    EXPECT_EQ(guest.get("user/my")["order_count"].toInt(), orders);
    std::set<int> types;
    for (const Client& client : {host, guest})
        for (const QJsonValue& notice : client.get("topic/my_notice", {{"page_size", "100"}}).list())
            types.insert(notice["type"].toInt());
    EXPECT_EQ(types, (std::set{1, 2, 4, 5, 6, 7, 8, 9, 11}));
    EXPECT_EQ(guest.get("video/room", {{"id", sample::MeetingOrderId}})["room"]["time"]["id"].toString(),
              sample::MeetingSlotId);
}

TEST(Sample, PagesCountFromOneAndReportFromZero) {
    ApiServer server;
    const Client visitor(server);
    const auto second = visitor.get("topic/index", {{"page", "2"}});
    EXPECT_EQ(second["page"].toObject(), (QJsonObject{{"currentPage", 1}, {"pageCount", 2}, {"itemCount", 13}}));
    EXPECT_EQ(second.list().size(), 3);
    EXPECT_TRUE(visitor.get("topic/index", {{"page", "2147483647"}}).list().empty());
}

/// Whoever calls, with whatever ids, gets an envelope; and nobody without a login gets past a member's endpoint.
TEST(Sample, EveryEndpointAnswersInTheEnvelope) {
    ApiServer server;
    for (const Endpoint& endpoint : allEndpoints()) {
        SCOPED_TRACE(endpoint.path.toStdString());
        const auto call = [&](const Client& client, const QString& value) {
            Client::Fields fields;
            for (const char* key :
                 {"id", "qid", "pid", "class_id", "seller_id", "topic_id", "time_id", "status", "content"})
                fields.insert(key, value);
            const QString path = endpoint.path.section('/', 1);
            return endpoint.method == Method::Get ? client.get(path, fields) : client.post(path, fields);
        };
        EXPECT_EQ(call(Client(server), "1").tips == "请先登录", endpoint.access == Access::Member);
        for (const char* value : {"", "1", "103", "201", "302", "403", "1001", "2001"})
            EXPECT_NE(call(Client(server, sample::Host), value).status, 0) << value;
    }
}

} // namespace
} // namespace peers
