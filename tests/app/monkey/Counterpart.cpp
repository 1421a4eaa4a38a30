#include "tests/app/monkey/Counterpart.h"

#include "app/base/Mapper.h"
#include "app/shell/routes/Slots.h"
#include "rtc/mtc/Mtc.h"
#include "tests/app/monkey/Journal.h"

namespace mirovo::monkey {

using enum RoomAction;

void Counterpart::follow() {
    const auto requests = _world.service.requests("api/video/room");
    if (requests.size() == _requestsSeen)
        return;
    const auto meeting = lookUp(requests.back().query["user_id"], requests.back().query["id"]);
    _requestsSeen = _world.service.requests("api/video/room").size();
    if (!meeting)
        return;
    const auto identity = [](const Meeting& each) { return std::tie(each.ownId, each.slotId, each.conference); };
    if (!_meeting || identity(*_meeting) != identity(*meeting))
        enter(*meeting);
}

std::optional<Counterpart::Meeting> Counterpart::lookUp(const QString& appUserId, const QString& orderId) {
    // Somebody else may have signed in since, perhaps the very person whom it would play.
    if (!isLoginUser(appUserId))
        return {};
    const QJsonValue room = _world.get(appUserId, "api/video/room", {{"id", orderId}}).value("room");
    if (!room.isObject())
        return {};
    const QString hostId = room["user"]["id"].toString();
    const bool isHost = hostId != appUserId;
    return Meeting{.appUserId = appUserId,
                   .ownId = isHost ? hostId : listOf(room["buyer"]).value_or(QJsonArray()).first()["id"].toString(),
                   .slotId = room["time"]["id"].toString(),
                   .password = room["password"].toString(),
                   .conference = room["live"].toString(),
                   .isHost = isHost};
}

void Counterpart::enter(const Meeting& meeting) {
    leave();
    if (!meeting.isHost && meeting.conference.isEmpty())
        return;
    journal::note(QString("  user %1 enters slot %2").arg(meeting.ownId, meeting.slotId));
    _meeting = meeting;
    _served = 0;
    logIn(meeting.ownId);
    const std::string password = meeting.password.toStdString();
    if (meeting.isHost) {
        _media->run("create " + rtc::Json::object({{MtcConfPasswordKey, password}}).print());
        _meeting->conference = QString::number(_media->await(MtcConfCreateOkNotification)[MtcConfNumberKey].asInt());
        _world.post(meeting.ownId, "api/video/create", {{"time_id", meeting.slotId}, {"live", _meeting->conference}});
    }
    _media->run("meet " + _meeting->conference.toStdString() + ' ' + password);
    _socket.emplace(meeting.slotId, meeting.ownId);
}

void Counterpart::logIn(const QString& userId) {
    const std::string id = userId.toStdString();
    // A small picture takes the same ways as a large one, and leaves the processor to the taps.
    _media.emplace(peers::MemberProcess::Options{.name = id,
                                                 .folder = _folder / id,
                                                 .server = _world.cloud.serverAddress().str(),
                                                 .settings = {{"member.width", "160"}, {"member.height", "120"}}});
    _media->run("login " + id + ' ' + _world.service.realTimePasswords(userId).first().toStdString());
    _media->await(MtcLoginOkNotification);
}

void Counterpart::leave() {
    _socket.reset();
    _media.reset();
    _meeting.reset();
}

void Counterpart::act() {
    if (!_meeting)
        return;
    if (_dice.oneIn(40)) {
        journal::note("  the other leaves");
        leave();
    } else if (_dice.oneIn(8)) {
        journal::note("  the other switches media");
        _media->run(_dice.among({"stop 3", "stop 2", "start 3", "start 3"}));
    } else if (_meeting->isHost) {
        actAsHost();
    } else {
        say(_dice.among({RequestSpeak, RequestSpeak, Speaking, EndSpeak}));
    }
}

void Counterpart::actAsHost() {
    if (_dice.oneIn(25)) {
        const RoomAction ending = _dice.among({Stop, Timeout, CreateRoom});
        say(ending);
        if (ending == Stop)
            _world.post(_meeting->ownId, "api/video/close", {{"id", _meeting->slotId}});
        leave();
    } else if (_dice.oneIn(3)) {
        sayToApp(_dice.among({RespondSpeak, RespondSpeak, EnableVideo, DisableVideo}), _dice.between(0, 1));
    } else if (_dice.oneIn(4)) {
        say(_dice.among({Pause, StopSoon}));
    } else {
        say(Duration, _served += _dice.between(1, 30));
    }
}

void Counterpart::say(RoomAction action, qint64 content) {
    journal::note(QString("  the other says %1 (%2)").arg(int(action)).arg(content));
    _socket->say(action, content);
}

void Counterpart::sayToApp(RoomAction action, qint64 content) {
    if (!_socket->knows(_meeting->appUserId))
        return;
    journal::note(QString("  the other says %1 (%2) to the app").arg(int(action)).arg(content));
    _socket->sayTo(_meeting->appUserId, action, content);
}

} // namespace mirovo::monkey
