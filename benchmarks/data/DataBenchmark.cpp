#include "app/base/Mapper.h"
#include "app/data/Topic.h"
#include "app/data/api/XKNetworkManager.h"
#include "benchmarks/support/Report.h"
#include "peers/api/Service.h"

#include <QCoreApplication>
#include <QJsonDocument>

using namespace mirovo;

namespace {

constexpr int TopicsOnPage = 100;

void check(bool holds, const char* what) {
    if (!holds)
        qFatal("%s", what);
}

/// The service's own page of recommendations, each topic with its host and next slot, repeated to the full length.
QByteArray answerWithTopics() {
    peers::Request request;
    request.method = "GET";
    request.path = "api/topic/index";
    QJsonObject envelope =
        QJsonDocument::fromJson(peers::Service("http://127.0.0.1/", peers::Manner::Own).answer(request).body).object();
    const QJsonArray sample = envelope["RESPONSE_INFO"].toObject()["list"].toArray();
    check(!sample.isEmpty(), "the service has no topics");
    QJsonArray list;
    while (list.size() < TopicsOnPage)
        list.append(sample[list.size() % sample.size()]);
    envelope["RESPONSE_INFO"] = QJsonObject{{"list", list}};
    return QJsonDocument(envelope).toJson(QJsonDocument::Compact);
}

void measurePage() {
    const QByteArray bytes = answerWithTopics();
    const XKNetworkManager& client = XKNetworkManager::sharedInstance();
    std::vector<double> milliseconds;
    for (int round = 0; round < 200; ++round) {
        Refs<Topic> topics;
        const bench::Stopwatch watch;
        client.commonHandleBlock({QJsonDocument::fromJson(bytes).object(), 200}, client.credentials())
            .tryMap([](const QJsonValue& payload) { return mapModels<Topic>(payload["list"]); })
            .start([&](const Refs<Topic>& page) { topics = page; });
        milliseconds.push_back(watch.milliseconds());
        check(topics.size() == TopicsOnPage && topics.back()->user(), "the page did not map");
    }
    bench::report("data.page_of_100_topics.size", double(bytes.size()) / 1024, "KiB");
    bench::report("data.page_of_100_topics.median", bench::percentile(milliseconds, 0.5), "ms");
    bench::report("data.page_of_100_topics.p95", bench::percentile(milliseconds, 0.95), "ms", bench::atMost(10));
}

/// A subject, three operators and a subscriber.
void measureChain() {
    constexpr int Values = 2'000'000;
    Subject<int> source;
    int delivered = 0;
    const Disposable chain = source.map([](int value) { return value * 2; })
                                 .filter([](int value) { return value >= 0; })
                                 .distinct()
                                 .listen([&] { ++delivered; });
    const bench::Stopwatch watch;
    for (int value = 0; value < Values; ++value)
        source.send(value);
    bench::report("data.signal_chain.per_value", watch.microseconds() * 1000 / Values, "ns");
    check(delivered == Values, "the chain lost values");
}

} // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    measurePage();
    measureChain();
    return bench::exitCode();
}
