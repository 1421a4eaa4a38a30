#pragma once

#include "app/data/Room.h"
#include "app/data/Schedule.h"
#include "app/data/api/Endpoints.h"
#include "app/rooms/conference/DeviceManager.h"
#include "tests/app/rooms/support/FakeConference.h"
#include "tests/app/rooms/support/RoomSurroundings.h"
#include "tests/app/rooms/support/SocketPeer.h"
#include "tests/app/support/ScreenTest.h"
#include "tests/app/support/service/LoopbackService.h"

#include <gmock/gmock.h>

namespace mirovo {

using peers::sample::Guest;
using peers::sample::Host;
using peers::sample::MeetingOrderId;
using peers::sample::MeetingSlotId;
using support::runUntil;
using support::valueOf;
using testing::ElementsAre;
using testing::IsEmpty;

/// The sample's meeting of 30 minutes with two guests, on the real API, socket and devices.
class RoomTest : public ScreenTest {
protected:
    static constexpr auto ChangePath = "api/video/change";
    static constexpr auto ClosePath = "api/video/close";
    static constexpr auto RoomPath = "api/video/room";

    RoomTest() {
        user.alsoWaitFor([this] { return socket.isBusy(); });
    }

    Ref<Room> roomAs(const peers::sample::Account& account) {
        api.actAs(account);
        return valueOf(Room::roomInfo(MeetingOrderId));
    }

    /// From now on the service's record of the room has these fields in place of its own, and no other fault is left.
    void changeRecord(const QJsonObject& fields, const QJsonObject& fieldsOfTime = {}) {
        const auto change = [](QJsonObject record, const QJsonObject& changes) {
            for (auto field = changes.begin(); field != changes.end(); ++field)
                record.insert(field.key(), field.value());
            return record;
        };
        api.behave();
        QJsonObject room = valueOf(api::XKApiVideoRoom(MeetingOrderId))["room"].toObject();
        room["live"] = "7000"; // for guests who come after the host
        room["time"] = change(room["time"].toObject(), fieldsOfTime);
        api.misbehave(RoomPath, peers::Fault::payload({{"room", change(room, fields)}}));
    }

    bool isOnSocket(const char* userId) const { return std::ranges::count(socket.names(), userId) > 0; }

    /// Nothing of that user's visit is left running.
    void expectGone(const char* userId) {
        EXPECT_TRUE(runUntil([&] { return !isOnSocket(userId); }));
        EXPECT_FALSE(conference.members.contains(userId));
        EXPECT_FALSE(DeviceManager::sharedInstance().isOpeningAudioInput());
        EXPECT_FALSE(Mdl_VideoCaptureIsStarted(MdlVideoFrontCamera) || Mdl_VideoCaptureIsStarted(MdlVideoBackCamera));
    }

    support::LoopbackService api;
    RoomSurroundings socket;
    FakeConference conference;
};

} // namespace mirovo
