#include "tests/app/rooms/support/FakeConference.h"

#include "app/base/MainQueue.h"
#include "app/data/ModelCenter.h"
#include "app/data/User.h"
#include "rtc/sessions/names/UserUri.h"
#include "rtc/src/notify/NotificationCenter.h"

namespace mirovo {

namespace {

using rtc::Json;

void post(const char* name, const Json& info, uintptr_t cookie = 0) {
    MainQueue::post([=] { rtc::NotificationCenter::shared().post({name, cookie, info}); });
}

/// It says who has asked.
std::string roomUri() {
    return "room/" + ModelCenter::sharedCenter().loginUser()->accountId().toStdString();
}

std::string uriOf(const QString& userId) {
    return "[username:" + userId.toStdString() + "@fake.test]";
}

Json about(const QString& userId, MTC_CONF_ID listener) {
    return Json::object({{MtcConfUserUriKey, uriOf(userId)}, {MtcConfIdKey, listener}});
}

} // namespace

void FakeConference::tell(int64_t number, const char* name, const QString& userId) const {
    for (const auto& [other, member] : members) {
        if (member.number == number)
            post(name, about(userId, member.id));
    }
}

void FakeConference::add(const QString& userId) {
    // Another phone of the same user puts the first one out.
    if (const auto first = members.extract(userId))
        post(MtcConfDidLeaveNotification,
             about(userId, first.mapped().id).set(MtcConfReasonKey, int(MTC_CONF_REASON_OFFLINE)));
    tell(_number, MtcConfJoinedNotification, userId);
    members[userId] = {.id = ++_lastId, .number = _number};
}

void FakeConference::remove(const QString& userId, MTC_CONF_REASON reason) {
    const Member leaving = members.at(userId);
    post(MtcConfDidLeaveNotification, about(userId, leaving.id).set(MtcConfReasonKey, int(reason)));
    members.erase(userId);
    tell(leaving.number, MtcConfLeavedNotification, userId);
}

void FakeConference::answer(const char* name, const Json& info, uintptr_t cookie) const {
    if (!isSilent)
        post(name, info, cookie);
}

int FakeConference::confCreate(uintptr_t newCookie, const std::string&, const std::string& parameters) {
    if (loginState != MtcLoginState::LoggedIn)
        return Refused;
    cookie = newCookie;
    createParameters = Json::parse(parameters).value();
    answer(MtcConfCreateOkNotification, Json::object({{MtcConfUriKey, roomUri()}, {MtcConfNumberKey, ++_number}}),
           cookie);
    return 0;
}

int FakeConference::confQuery(uintptr_t newCookie, int64_t number) {
    if (loginState != MtcLoginState::LoggedIn)
        return Refused;
    cookie = newCookie;
    const bool fails = failingQueries > 0 && failingQueries-- > 0;
    const MTC_CONF_REASON reason = fails ? MTC_CONF_REASON_OTHER : MTC_CONF_REASON_NOT_EXIST;
    if (fails || number != _number)
        answer(MtcConfQueryDidFailNotification, Json::object({{MtcConfReasonKey, int(reason)}}), cookie);
    else
        answer(MtcConfQueryOkNotification, Json::object({{MtcConfUriKey, roomUri()}}), cookie);
    return 0;
}

MTC_CONF_ID FakeConference::confJoin(const std::string& uri, const std::string& password) {
    const QString userId = QString::fromStdString(uri.substr(uri.find('/') + 1));
    if (const auto found = members.find(userId); found != members.end() && !found->second.isLost)
        return MTC_CONF_NONE;
    if (refusesJoins || password != createParameters[MtcConfPasswordKey].asString(password)) {
        post(MtcConfJoinDidFailNotification, about(userId, ++_lastId));
        return _lastId;
    }
    add(userId);
    Json participants = Json::array();
    for (const auto& [each, member] : members) {
        if (member.number == _number)
            participants.append(about(each, _lastId));
    }
    answer(MtcConfJoinOkNotification, about(userId, _lastId).set(MtcConfPartpLstKey, participants));
    return _lastId;
}

template <class Change>
int FakeConference::change(MTC_CONF_ID id, Change change) {
    const auto found = std::ranges::find_if(members, [id](const auto& entry) { return entry.second.id == id; });
    if (found == members.end() || found->second.isLost)
        return Refused;
    change(QString(found->first), found->second);
    return 0;
}

int FakeConference::confLeave(MTC_CONF_ID id) {
    if (isSilent)
        return 0;
    return refusesLeaves ? Refused : change(id, [this](const QString& userId, Member&) { remove(userId); });
}

int FakeConference::confSetCapture(MTC_CONF_ID id, const std::string& camera) {
    return change(id, [&](const QString&, Member& member) { member.camera = camera; });
}

int FakeConference::confStartMedia(MTC_CONF_ID id, uint32_t media) {
    return change(id, [&](const QString&, Member& member) { member.sending |= media; });
}

int FakeConference::confStopMedia(MTC_CONF_ID id, uint32_t media) {
    return change(id, [&](const QString&, Member& member) { member.sending &= ~media; });
}

int FakeConference::confStartCdn(MTC_CONF_ID id) {
    return change(id, [&](const QString&, Member&) { ++cdnStarts; });
}

int FakeConference::confCommand(MTC_CONF_ID, std::string_view name, const std::string& parameters) {
    const Json json = Json::parse(parameters).value();
    const auto found = members.find(QString::fromStdString(Mtc_UserGetId(json[MtcConfUserUriKey].asString()).value()));
    if (found == members.end())
        return Refused;
    if (name == MtcConfCmdStartForward)
        found->second.forwarded |= uint32_t(json[MtcConfMediaOptionKey].asInt());
    return 0;
}

std::string FakeConference::confGetProp(MTC_CONF_ID, std::string_view name) {
    return name == MtcConfDeliveryUriProp ? uriOf(DeliveryUser) : "";
}

} // namespace mirovo
