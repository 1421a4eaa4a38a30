#include "app/rooms/socket/FloodControl.h"

#include "app/rooms/model/RoomMessage.h"

#include <gmock/gmock.h>

namespace mirovo {
namespace {

using enum RoomAction;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

/// As the server passes it on.
QByteArray say(const char* sender, RoomAction action, int content) {
    return QString(R"({"type":"say","from_client_id":"%1","content":{"action":%2,"content":%3}})")
        .arg(sender)
        .arg(int(action))
        .arg(content)
        .toUtf8();
}

QByteArray login(const char* sender, int content) {
    return QString(R"({"type":"login","client_id":"%1","content":{"content":%2}})").arg(sender).arg(content).toUtf8();
}

std::vector<int> contentsOf(const FloodControl::Batch& batch) {
    std::vector<int> contents;
    for (const QJsonObject& message : batch.messages)
        contents.push_back(message["content"]["content"].toInt());
    return contents;
}

struct Flood : testing::Test {
    static constexpr FloodControl::Duration Start = 1h;

    FloodControl control;
};

TEST_F(Flood, BeginsAboveFiftyMessagesInASecondAndLastsUntilASecondWithFewer) {
    const QByteArray alike = say("bob", EndSpeak, 1) + say("bob", EndSpeak, 2);
    const std::tuple<FloodControl::Duration, int, bool> steps[] = {
        {0ms, 25, false},   {1000ms, 25, false}, {1500ms, 1, true},  {2100ms, 1, true},
        {3100ms, 1, false}, {3200ms, 25, true},  {5100ms, 1, false},
    };
    for (const auto& [time, pairs, isFlood] : steps) {
        SCOPED_TRACE(time.count());
        const FloodControl::Batch batch = control.feed(alike.repeated(pairs), Start + time);
        EXPECT_THAT(batch.messages, SizeIs(isFlood ? 1 : 2 * pairs));
        EXPECT_EQ(batch.rest, isFlood ? 50ms : 0ms);
        // It goes on over the next connection.
        control.endStream();
    }
}

TEST_F(Flood, LeavesOfEachConnectionTheLastOfWhatItHasSaidAlike) {
    const QByteArray list = R"({"type":"login","client_id":"bob","client_list":{},"content":{"content":8}})";
    const QByteArray piece = (say("bob", RequestSpeak, 1) + say("bob", EndSpeak, 2)).repeated(30) + login("bob", 3) +
                             say("ann", Pause, 4) + list + say("eve", EndSpeak, 5) + login("bob", 6) +
                             say("bob", RequestSpeak, 7);
    EXPECT_THAT(contentsOf(control.feed(piece, Start)), ElementsAre(2, 4, 8, 5, 6, 7));
}

TEST_F(Flood, LagsForAsLongAsThereIsAlwaysMoreToRead) {
    const QByteArray full(FloodControl::PieceSize, ' ');
    control.feed(full, Start);
    control.feed(full, Start + 1s);
    EXPECT_EQ(control.lag(Start + 2s), 2s);
    control.feed(full.chopped(1), Start + 2s);
    EXPECT_EQ(control.lag(Start + 3s), 0s);

    control.feed(full, Start + 3s);
    control.endStream();
    EXPECT_EQ(control.lag(Start + 4s), 0s);
}

TEST_F(Flood, AnObjectThatIsTooLongEndsOnlyItsOwnStream) {
    const QByteArray word = say("ann", Pause, 1);
    EXPECT_THAT(contentsOf(control.feed(word + "{\"a\":\"" + QByteArray(2 << 20, 'x'), Start)), ElementsAre(1));
    EXPECT_TRUE(control.hasOverflowed());
    EXPECT_THAT(control.feed(word, Start).messages, IsEmpty());
    control.endStream();
    EXPECT_FALSE(control.hasOverflowed());
    EXPECT_THAT(contentsOf(control.feed(word, Start)), ElementsAre(1));
}

} // namespace
} // namespace mirovo
