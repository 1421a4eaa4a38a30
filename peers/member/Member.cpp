#include "peers/member/Member.h"

#include "Common/Log.h"
#include "rtc/media/devices/video/MdlVideo.h"
#include "rtc/sessions/rse/RseCallApi.h"
#include "rtc/src/toolbox/Setting.h"

#include <malloc.h>

using rtc::Json;

namespace peers {
namespace {

constexpr int PictureSize = 1024;
constexpr int FrameRate = 30;

std::string takeWord(std::string_view& text) {
    const std::string word(text.substr(0, text.find(' ')));
    text = rtc::trimmed(text.substr(word.size()));
    return word;
}

size_t allocatedBytes() {
    const auto heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

class DiscardingUploader : public Common::LogUploader {
    void send(const Common::String&, const Common::LogMessageMap&, Completion done) override { done(true); }
};

} // namespace

Member::Member(const std::string& name, qivmme::audio::Samples voice)
    : _senses(name, std::move(voice)),
      _observation(rtc::NotificationCenter::shared().observe("", std::bind_front(&Member::onNotification, this))) {}

Json Member::run(std::string_view line) {
    line = rtc::trimmed(line);
    const std::string verb = takeWord(line);
    if (verb == "report")
        return _senses.report(std::string(line));
    if (verb == "memory")
        return Json::object({{"kilobytes", allocatedBytes() / 1024}});
    const std::string first = verb == "create" ? "" : takeWord(line);
    return Json::object({{"result", call(verb, first, std::string(line))}});
}

int64_t Member::call(const std::string& verb, const std::string& first, const std::string& rest) {
    const int64_t number = rtc::parseNumber<int64_t>(first).value_or(0);
    if (verb == "login")
        return Mtc_Login(first, {Mtc_WithTcpFallback(rtc::setting("rtc.server")), rest});
    if (verb == "logout")
        return Mtc_Logout();
    if (verb == "create")
        return Mtc_ConfCreate(0, "Meeting", /*isVideo=*/true, rest);
    if (verb == "query")
        return Mtc_ConfQuery(0, number);
    if (verb == "join")
        return join(first, rest);
    if (verb == "meet") {
        _appointment = {number, rest};
        return Mtc_GetLoginState() == MtcLoginState::LoggedIn ? Mtc_ConfQuery(0, number) : ZOS_OK;
    }
    if (verb == "leave")
        return Mtc_ConfLeave(_conference);
    if (verb == "start")
        return Mtc_ConfStartMedia(_conference, uint32_t(number));
    if (verb == "stop")
        return Mtc_ConfStopMedia(_conference, uint32_t(number));
    if (verb == "command")
        return Mtc_ConfCommand(_conference, first, rest);
    if (verb == "say") {
        _senses.say(Senses::readVoice(first));
        return ZOS_OK;
    }
    if (verb == "network") {
        Mtc_OnReachabilityChanged(RNE_REACHABLE);
        return ZOS_OK;
    }
    if (verb == "collect") {
        Common::setLogAgent(Common::makeHandle<DiscardingUploader>());
        return ZOS_OK;
    }
    return -1;
}

int64_t Member::join(const std::string& uri, const std::string& password) {
    const MTC_CONF_ID id = Mtc_ConfJoin(uri, 0, password);
    if (id == MTC_CONF_NONE)
        return ZOS_FAILED;
    _conference = id;
    return ZOS_OK;
}

void Member::onNotification(const rtc::Notification& notification) {
    const auto& [name, cookie, info] = notification;
    if (name == MtcLoginOkNotification && _appointment) {
        Mtc_ConfQuery(0, _appointment->number);
    } else if (name == MtcConfQueryOkNotification && _appointment) {
        join(info[MtcConfUriKey].asString(), std::exchange(_appointment, std::nullopt)->password);
    } else if (name == MtcConfJoinOkNotification) {
        _senses.startCamera();
        Mtc_ConfSetCapture(_conference, std::string(MdlVideoFrontCamera));
        Mtc_ConfStartMedia(_conference, MTC_CONF_MEDIA_ALL);
        for (const Json& participant : info[MtcConfPartpLstKey].items())
            watch(participant);
    } else if (name == MtcConfJoinedNotification) {
        watch(info);
    } else if (name == MtcCallConnectingNotification || name == MtcCallAddVideoOkNotification) {
        joinCall(MTC_CALL_ID(info[MtcCallIdKey].asInt()));
    }
}

void Member::joinCall(MTC_CALL_ID id) {
    if (!Mtc_CallHasVideo(id))
        return;
    _senses.startCamera();
    Rse_ExAttachCamera(id, std::string(MdlVideoFrontCamera));
    _senses.lookAt(Rse_SessGetName(id).value_or(""), Mtc_CallGetPeerName(id));
}

void Member::watch(const Json& participant) {
    const std::string uri = participant[MtcConfUserUriKey].asString();
    if (uri == Mtc_UeGetAccountId())
        return;
    _senses.lookAt(uri, Mtc_UserGetId(uri).value_or(uri));
    const Json request = Json::object(
        {{MtcConfUserUriKey, uri}, {MtcConfPictureSizeKey, PictureSize}, {MtcConfFrameRateKey, FrameRate}});
    Mtc_ConfCommand(_conference, MtcConfCmdRequestVideo, request.print());
    // Everybody enters a room muted.
    const Json forward = Json::object({{MtcConfUserUriKey, uri}, {MtcConfMediaOptionKey, int(MTC_CONF_MEDIA_ALL)}});
    Mtc_ConfCommand(_conference, MtcConfCmdStartForward, forward.print());
}

} // namespace peers
