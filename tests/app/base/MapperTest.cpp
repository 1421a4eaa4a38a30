#include "app/base/Mapper.h"
#include "app/base/Dates.h"
#include "tests/app/support/Await.h"

#include <QJsonDocument>
#include <gmock/gmock.h>

namespace mirovo {
namespace {

struct Node : Model {
    Property<QString> id;
    Property<Number> sum;
    Property<QDateTime> time;
    Property<Ref<Node>> parent;
    Property<Refs<Node>> children;
    QStringList names;
    QJsonArray areas;
    Number action;

    Fields fields() const override {
        static constexpr Field Table[] = {
            required<&Node::id>("id"),          field<&Node::sum>("sum"),
            field<&Node::time>("time"),         field<&Node::parent>("parent"),
            field<&Node::children>("children"), field<&Node::names>("names"),
            field<&Node::areas>("areas"),       field<&Node::action>("content.action"),
        };
        return Table;
    }
};

QJsonValue json(const QByteArray& text) {
    return QJsonDocument::fromJson('[' + text + ']').array().at(0);
}

Ref<Node> nodeWith(const QByteArray& members) {
    return *mapModel<Node>(json(R"({"id":1,)" + members + '}'));
}

TEST(Mapper, ConvertsBetweenTextsAndNumbers) {
    const std::pair<const char*, const char*> sums[] = {
        {"7", "7"},
        {"7.0", "7"},
        {"19.9", "19.9"},
        {R"("200000.01")", "200000.01"},
        {R"("7.50")", "7.5"},
        {"true", "1"},
        {R"("abc")", "0"},
        {R"("nan")", "0"},
        {"1e-7", "0.0000001"},
        {"9007199254740993", "9007199254740993"},
    };
    for (const auto& [sent, printed] : sums)
        EXPECT_EQ(nodeWith(QByteArray(R"("sum":)") + sent)->sum().toString(), printed);
    EXPECT_FALSE(nodeWith(R"("sum":null)")->sum().isSet());
    EXPECT_EQ(nodeWith(R"("sum":1e300)")->sum().toInt(), std::numeric_limits<int>::max());
    EXPECT_EQ(nodeWith(R"("content":{"action":"3"})")->action, 3);
    EXPECT_EQ(nodeWith(R"("sum":0)")->id(), "1");
}

TEST(Mapper, ReadsDates) {
    const QDate day(2016, 5, 1);
    const std::pair<const char*, QDateTime> cases[] = {
        {R"("2016-05-01")", {day, {0, 0}}},
        {R"("2016-05-01 10:30")", {day, {10, 30}}},
        {R"("2016-05-01 10:30:15")", {day, {10, 30, 15}}},
        {R"("86400.5")", QDateTime::fromSecsSinceEpoch(86400)},
        {"86400.5", QDateTime::fromMSecsSinceEpoch(86400500)},
        {"1462098615500", QDateTime::fromMSecsSinceEpoch(1462098615500)},
        {R"("1462098615500")", QDateTime::fromMSecsSinceEpoch(1462098615500)},
        {R"("2016/05/01")", {}},
        {R"("2016-05-01 25:00")", {}},
        {R"("0000-00-00 00:00:00")", {}},
        {R"("")", {}},
        {"1e300", {}},
    };
    for (const auto& [sent, date] : cases)
        EXPECT_EQ(nodeWith(QByteArray(R"("time":)") + sent)->time(), date) << sent;
    EXPECT_EQ(jsonTextFromDate(QDateTime(day, {10, 30, 15}).toUTC()), "2016-05-01 10:30");
}

TEST(Mapper, FailsForWhatIsRequiredOrCannotFit) {
    for (const char* text : {"null", "[]", "{}", R"({"id":null})", R"({"id":{}})", R"({"id":1,"sum":[]})",
                             R"({"id":1,"time":{}})", R"({"id":1,"children":[{}]})", R"({"id":1,"children":3})"}) {
        const auto node = mapModel<Node>(json(text));
        ASSERT_FALSE(node) << text;
        EXPECT_EQ(node.error().domain, Error::mapperDomain);
    }
    EXPECT_FALSE(nodeWith(R"("parent":[])")->parent());
    EXPECT_FALSE(nodeWith(R"("parent":{"sum":1})")->parent());
}

TEST(Mapper, FlattensListsAndFailsThemWhole) {
    EXPECT_EQ(mapModels<Node>(json(R"([{"id":1},[{"id":2},{"id":3}],4])"))->size(), 3u);
    EXPECT_TRUE(mapModels<Node>(QJsonValue::Undefined)->empty());
    EXPECT_THAT(mapModels<Node>(json(R"([{"id":1},{}])")).error().description().toStdString(),
                testing::HasSubstr("\"id\""));
}

TEST(Mapper, TakesWhatServicesWriteForAnEmptyList) {
    for (const char* empty : {"null", "[]", R"("")", "{}"}) {
        EXPECT_TRUE(mapModels<Node>(json(empty))) << empty;
        const auto node = nodeWith(R"("children":[{"id":2}],"names":["a"],"areas":["b"])");
        EXPECT_TRUE(mergeModel(node, json(QByteArray(R"({"children":%,"names":%,"areas":%})").replace("%", empty))));
        EXPECT_TRUE(node->children().empty() && node->names.isEmpty() && node->areas.isEmpty()) << empty;
    }
    for (const char* other : {R"("none")", "3", R"({"id":1})"})
        EXPECT_FALSE(mapModels<Node>(json(other))) << other;
}

TEST(Mapper, TakesAListFromWhichElementsWereTakenOut) {
    EXPECT_EQ(textsOf(json(R"({"9":"a","10":"b","1":"c"})")), (QStringList{"c", "a", "b"}));
    const auto node = nodeWith(R"("children":{"3":{"id":4},"10":{"id":5}},"names":{"1":"a"},"areas":{"2":"b"})");
    EXPECT_EQ(node->children().at(1)->id(), "5");
    EXPECT_EQ(node->names, QStringList("a"));
    EXPECT_EQ(node->areas, QJsonArray{"b"});
    EXPECT_EQ(mapModels<Node>(json(R"([{"id":1},{"1":{"id":2},"4":{"id":3}}])"))->size(), 3u);
    EXPECT_FALSE(mapModels<Node>(json(R"({"1":{"id":2},"id":3})")));
}

TEST(Mapper, MergeIsAnnouncedAndAllOrNothing) {
    const auto node = nodeWith(R"("sum":1,"time":5,"children":[{"id":2}])");
    const support::Recorder sums(node->sum.changes());
    EXPECT_FALSE(mergeModel(node, json(R"({"sum":2,"children":[{}]})")));
    EXPECT_TRUE(mergeModel(node, json(R"({"id":null,"sum":3,"time":null})")));
    EXPECT_TRUE(mergeModel(node, json("[]")));

    EXPECT_THAT(sums.values, testing::ElementsAre(3));
    EXPECT_EQ(node->id(), "1");
    EXPECT_FALSE(node->time().isValid());
    EXPECT_EQ(node->children().size(), 1u);
}

} // namespace
} // namespace mirovo
