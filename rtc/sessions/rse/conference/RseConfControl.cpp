// What the app asks of a conference that it has joined.

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/UserUri.h"
#include "rtc/sessions/rse/conference/ConfReasons.h"
#include "rtc/sessions/rse/conference/ConfUri.h"
#include "rtc/sessions/rse/conference/RseConf.h"
#include "rtc/src/client/Vyx.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/Files.h"

using namespace rtc;

namespace Lumarc {
namespace {

constexpr uint32_t Sending = VyxStateAudioOn | VyxStateCameraOn;
constexpr uint32_t HeldBack = VyxStateMuted | VyxStateCameraPaused;
constexpr uint32_t PictureSizePerLayer = 256;
constexpr uint32_t HighestTemporalLevel = 14;

struct NumericAttribute {
    const char* key;
    const char* attribute;
    uint32_t invertedBits;
};

constexpr NumericAttribute NumericAttributes[] = {
    {MtcConfRoleKey, "VyxActorRoles", 0},
    {MtcConfRoleMaskKey, "VyxActorRolesMask", 0},
    {MtcConfStateKey, "VyxActorStates", RseConfPartp::InvertedStates},
    {MtcConfStateMaskKey, "VyxActorStatesMask", 0},
};

std::string statesAttributes(uint32_t states, uint32_t mask) {
    return formatText("VyxActorStates:%u,VyxActorStatesMask:%u", states, mask);
}

/// What one member of a participant's properties adds to a list of attributes; none when it doesn't fit.
std::optional<std::string> attributeOf(const std::string& key, const Json& value) {
    if (key == MtcConfDisplayNameKey && value.isString())
        return "VyxActorNick:" + value.print() + ",";
    for (const NumericAttribute& numeric : NumericAttributes) {
        if (key == numeric.key && value.isNumber())
            return formatText("%s:\"%u\",", numeric.attribute, uint32_t(value.asInt()) ^ numeric.invertedBits);
    }
    return std::nullopt;
}

/// How the log names a member that doesn't fit.
std::string labelOf(const std::string& key) {
    if (key == MtcConfStateMaskKey)
        return "VyxActorStatesMask";
    const bool isKnown = key == MtcConfPartpLstKey || key == MtcConfDisplayNameKey || attributeOf(key, 0);
    return isKnown ? key : "<" + key + ">";
}

} // namespace

bool RseConf::isVideo() const {
    return property(kRseConfVideoKey) == "1";
}

RseConfReq::Outcome RseConf::errorTeller(MTC_CONF_EVENT event) {
    return [this, event](const Json& reply) {
        postOutcome(MtcConfErrorNotification, event, rse::reasonOfRoomError(reply["VyxError"].asInt()));
    };
}

int RseConf::SetPartpProp(const Json& properties) {
    std::optional<VyxActorIds> actors;
    std::string attributes;
    for (const auto& [key, value] : properties.members()) {
        if (key == MtcConfPartpLstKey && !value.items().empty()) {
            actors.emplace();
            for (const Json& userUri : value.items())
                actors->push_back(userUri.asString());
        } else if (const auto attribute = attributeOf(key, value)) {
            attributes += *attribute;
        } else {
            return rseLog.failure("SetPartpProp %s is invalid.", labelOf(key).c_str());
        }
    }
    _requests.Add({"SetPartpProp", [this, actors, attributes] { Vyx_SetActors(_roomId, false, actors, attributes); }});
    return ZOS_OK;
}

int RseConf::StartMedia(uint32_t media) {
    return changeMedia({"StartMedia", Sending, VyxStateAudioOn, VyxStateCameraOn, MTC_CONF_EVENT_START_MEDIA},
                       std::nullopt, media);
}

int RseConf::StopMedia(uint32_t media) {
    return changeMedia({"StopMedia", 0, VyxStateAudioOn, VyxStateCameraOn, std::nullopt}, std::nullopt, media);
}

int RseConf::StartForward(const std::string& userUri, uint32_t media) {
    return changeMedia({"StartForward", 0, VyxStateMuted, VyxStateCameraPaused, MTC_CONF_EVENT_START_FORWARD},
                       VyxActorIds{userUri}, media);
}

int RseConf::StopForward(const std::string& userUri, uint32_t media) {
    return changeMedia({"StopForward", HeldBack, VyxStateMuted, VyxStateCameraPaused, MTC_CONF_EVENT_STOP_FORWARD},
                       VyxActorIds{userUri}, media);
}

int RseConf::changeMedia(const MediaChange& change, const std::optional<VyxActorIds>& actors, uint32_t media) {
    uint32_t mask = media & MTC_CONF_MEDIA_AUDIO ? change.audioBit : 0;
    if (media & MTC_CONF_MEDIA_VIDEO && isVideo())
        mask |= change.videoBit;
    else if (media & MTC_CONF_MEDIA_VIDEO)
        rseLog.warn("%s not video conference.", change.name);
    if (mask == 0)
        return rseLog.failure("%s conf<%u> invalid opt.", change.name, _id);

    const std::string attributes = statesAttributes(change.states, mask);
    _requests.Add({change.name, [this, actors, attributes] { Vyx_SetActors(_roomId, false, actors, attributes); },
                   change.event ? errorTeller(*change.event) : nullptr});
    return ZOS_OK;
}

int RseConf::StartDeliveryPush() {
    _requests.Add({"StartDeliveryPush", [this] {
                       Vyx_SetActor(_roomId, _deliveryUri,
                                    statesAttributes(MTC_CONF_STATE_DELIVERY_PUSH, MTC_CONF_STATE_DELIVERY_PUSH));
                   }});
    return ZOS_OK;
}

int RseConf::SetTitle(const std::string& title) {
    _props[kRseConfTitleKey] = title;
    _requests.Add(
        {"SetTitle", [this, title] { Vyx_SetRoomTitle(_roomId, title); }, errorTeller(MTC_CONF_EVENT_CHANGE_TITLE)});
    return ZOS_OK;
}

int RseConf::RequestVideo(const std::string& videoUri, uint32_t pictureSize, uint32_t frameRate,
                          const std::optional<std::string>& renderTag) {
    if (videoUri != _roomId && !Mtc_UserParseUri(videoUri))
        return mtcLog.failure("ConfRequestVideo invalid video Uri<%s>.", videoUri.c_str());
    if (!isVideo())
        return rseLog.failure("RequestVideo not video conference.");
    if (pictureSize == 0) {
        rseLog.info("RequestVideo no video.");
        Vyx_UnsubscribeVideo(_roomId, videoUri);
    } else {
        Vyx_SubscribeVideo(_roomId, videoUri, int((pictureSize - 1) / PictureSizePerLayer),
                           int(std::min(frameRate / 2, HighestTemporalLevel)), renderTag);
    }
    return ZOS_OK;
}

int RseConf::SetCapture(const std::string& capture) {
    if (!_captureFile.empty()) {
        if (_captureFile == capture)
            return ZOS_OK;
        Vyx_CloseFile(std::exchange(_captureFile, {}));
    }
    if (Zos_FileIsExist(capture)) {
        if (Vyx_OpenFileAsCamera(capture) < 0)
            return rseLog.failure("ConfSetCapture invalid <%s>.", capture.c_str());
        _captureFile = capture;
    }
    return Vyx_SetVideoCapture(_roomId, capture);
}

std::optional<std::string> RseConf::info(const std::string& key) const {
    constexpr std::pair<const char*, const char*> Properties[] = {
        {MtcConfTitleKey, kRseConfTitleKey},  {MtcConfNumberKey, kRseConfNumberKey}, {MtcConfCapacityKey, "capacity"},
        {MtcConfPasswordKey, kRseConfPwdKey}, {MtcConfStartTimeKey, "start"},        {MtcConfDurationKey, "duration"},
    };
    for (const auto& [name, propertyKey] : Properties) {
        if (key == name)
            return property(propertyKey).str();
    }
    rseLog.error("ConfGetInfo unknown name <%s>.", key.c_str());
    return std::nullopt;
}

std::optional<std::string> RseConf::roomProperty(const std::string& name) const {
    const auto found = _roomProps.find(name);
    return found == _roomProps.end() ? std::nullopt : std::optional(found->second);
}

} // namespace Lumarc
