#include "rtc/src/client/DeviceTests.h"

#include "rtc/mvc/Mvc.h"
#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/base/VyxTypes.h"

#include <utility>

namespace vyx {
namespace {

constexpr int NoLevel = 128;
constexpr uint32_t PlayOnce = 1;

bool isKnown(DeviceType type) {
    const bool known = type >= DeviceType::Microphone && type <= DeviceType::Camera;
    if (!known)
        log(LogFatal, "%s:%d unknow device type:%d", AppSource, __LINE__, int(type));
    return known;
}

uint32_t playedFileType(const std::string& path) {
    for (const auto& [part, type] : {std::pair{".ilbc", MVC_FILE_ILBC}, {".amr", MVC_FILE_AMR}, {".pcm", MVC_FILE_PCM}})
        if (path.find(part) != path.npos)
            return type;
    return MVC_FILE_WAV;
}

bool startSending(MVC_STREAM_ID stream) {
    MvcCdcCfg codec;
    return Mvc_ArsEnable(stream, false) == ZOS_OK && Mvc_GetCdc(stream, "AMR", codec) == ZOS_OK &&
           Mvc_SetCdc(stream, codec) == ZOS_OK && Mvc_SetSendPayload(stream, codec.payloadType) == ZOS_OK &&
           Mvc_SetRec(stream, true) == ZOS_OK && Mvc_SetSend(stream, true) == ZOS_OK;
}

} // namespace

int DeviceTests::start(DeviceType type, const std::string& file) {
    if (!isKnown(type))
        return VyxFailed;
    const std::lock_guard lock(_mutex);
    const char* const failure = type == DeviceType::Microphone ? startMicrophone()
                                : type == DeviceType::Speaker  ? startSpeaker(file)
                                                               : nullptr;
    if (failure)
        logFailure(AppSource, failure);
    return failure ? VyxFailed : VyxOk;
}

const char* DeviceTests::startMicrophone() {
    if (_microphoneStream)
        return "mic test already started";
    const auto measure = [this](MVC_STREAM_ID, rtc::ByteSpan, bool isRtp, uint8_t level) {
        if (isRtp && level < NoLevel)
            _microphoneLevel = (NoLevel - level) * 100 / NoLevel;
        return ZOS_OK;
    };
    MVC_STREAM_ID stream = MVC_STREAM_NONE;
    if (Mvc_OpenEL(measure, false, stream) != ZOS_OK)
        return "Mvc_OpenEL failed";
    const bool measures = Mvc_IndicateAudioLevel(stream, true, false, 0) == ZOS_OK;
    if (!measures || !startSending(stream)) {
        Mvc_Close(stream);
        return measures ? "startTestMicrophone failed" : "Mvc_IndicateAudioLevel failed";
    }
    _microphoneStream = stream;
    return nullptr;
}

const char* DeviceTests::startSpeaker(const std::string& file) {
    if (_speakerPlays)
        return "speaker test already started";
    if (file.empty())
        return "speaker test file invalid";
    _speakerPlays = Mvc_SndPlayStartX(file, playedFileType(file), 0, PlayOnce, 0, 0) == ZOS_OK;
    return _speakerPlays ? nullptr : "Mvc_SndPlayStartX failed";
}

void DeviceTests::stop(DeviceType type) {
    if (!isKnown(type))
        return;
    const std::lock_guard lock(_mutex);
    if (type == DeviceType::Microphone && _microphoneStream)
        Mvc_Close(std::exchange(_microphoneStream, 0));
    else if (type == DeviceType::Speaker && std::exchange(_speakerPlays, false))
        Mvc_SndPlayStop();
}

} // namespace vyx
