#include "rtc/arc/ArcMedia.h"

#include "rtc/arc/ArcLog.h"
#include "rtc/arc/MediaClient.h"
#include "rtc/arc/Module.h"

using namespace rtc::arc;

namespace {

std::shared_ptr<MediaClient> findMedia(ARC_MC_ID id, const char* function = __builtin_FUNCTION()) {
    const auto module = Module::find();
    auto media = module ? module->media(id) : nullptr;
    if (!media)
        Arc_LogErrStr("%s invalid id %u.", shortName(function), id);
    return media;
}

bool isStreamType(uint32_t type, const char* function = __builtin_FUNCTION()) {
    if (type >= ARC_MC_STRM_TYPES)
        Arc_LogErrStr("%s invalid type %u.", shortName(function), type);
    return type < ARC_MC_STRM_TYPES;
}

bool addStream(ARC_MC_ID id, uint32_t type, StreamMode mode, ARC_MC_RECV receive,
               const char* function = __builtin_FUNCTION()) {
    trace(function);
    if (!isStreamType(type, function))
        return false;
    if (!receive) {
        Arc_LogErrStr("%s null callback func.", shortName(function));
        return false;
    }
    const auto media = findMedia(id, function);
    if (!media)
        return false;
    if (media->hasStream(type)) {
        Arc_LogErrStr(mode == StreamMode::Multiplexed ? "McAddStrmX openstream already."
                                                      : "McAddStrm open stream already.");
        return false;
    }
    return media->addStream(type, mode, std::move(receive));
}

} // namespace

ARC_MC_ID Arc_McOpen() {
    trace();
    const auto module = Module::find();
    if (!module) {
        Arc_LogErrStr("McOpen invalid env.");
        return ARC_MC_NONE;
    }
    const ARC_MC_ID id = module->openMedia();
    if (id == ARC_MC_NONE)
        Arc_LogErrStr("McOpen create session.");
    else
        Arc_LogInfoStr("McOpen create session %u.", id);
    return id;
}

void Arc_McClose(ARC_MC_ID id) {
    trace();
    if (const auto module = Module::find(); !module || !module->closeMedia(id))
        Arc_LogErrStr("McClose invalid id %u.", id);
}

int Arc_McStart(ARC_MC_ID id, std::string_view endpoint, std::string_view param) {
    trace();
    const auto media = findMedia(id);
    return Zos_Result(media && media->start(endpoint, param));
}

const char* Arc_McGetState(ARC_MC_ID id) {
    trace();
    const auto media = findMedia(id);
    if (!media)
        return nameOf(MediaState::Idle);
    const char* name = nameOf(media->state());
    Arc_LogInfoStr("McGetState %s.", name);
    return name;
}

int Arc_McAddStrm(ARC_MC_ID id, uint32_t type, bool file, ARC_MC_RECV receive) {
    return Zos_Result(addStream(id, type, file ? StreamMode::File : StreamMode::Plain, std::move(receive)));
}

int Arc_McAddStrmX(ARC_MC_ID id, uint32_t type, ARC_MC_RECV receive) {
    if (!addStream(id, type, StreamMode::Multiplexed, std::move(receive)))
        return ZOS_FAILED;
    Arc_LogInfoStr("McAddStrmX %u stream %u.", id, type);
    return ZOS_OK;
}

int Arc_McRmvStrm(ARC_MC_ID id, uint32_t type) {
    trace();
    const auto media = isStreamType(type) ? findMedia(id) : nullptr;
    if (media)
        media->removeStream(type);
    return Zos_Result(media != nullptr);
}

int Arc_McRudpSetParms(ARC_MC_ID id, ARC_MC_RUDP_PARMS parms) {
    trace();
    const auto media = findMedia(id);
    if (media)
        media->setRudpParms(std::move(parms));
    return Zos_Result(media != nullptr);
}

int Arc_McRudpEnable(ARC_MC_ID id, bool enable) {
    trace();
    const auto media = findMedia(id);
    if (!media)
        return ZOS_FAILED;
    if (!enable) {
        media->closeRudp();
    } else if (!media->openRudp()) {
        Arc_LogErrStr("McRudpSetParms id %u open RUDP.", id);
        return ZOS_FAILED;
    }
    Arc_LogInfoStr("McRudpEnable %u %s RUDP.", id, enable ? "enable" : "disable");
    return ZOS_OK;
}

int Arc_McSend(ARC_MC_ID id, uint32_t type, std::span<const uint8_t> data) {
    trace();
    if (!isStreamType(type))
        return ZOS_FAILED;
    if (data.empty() || data.size() > ARC_MC_MAX_SEND) {
        Arc_LogErrStr("McSend invalid data %p %zu.", static_cast<const void*>(data.data()), data.size());
        return ZOS_FAILED;
    }
    const auto media = findMedia(id);
    return Zos_Result(media && media->send(type, Common::Stream(data.data(), int(data.size()))));
}

std::optional<std::string> Arc_McGetSts(ARC_MC_ID id, std::string_view name) {
    trace();
    const auto media = findMedia(id);
    if (!media)
        return std::nullopt;
    if (name == "EpAddr")
        return media->statistic("EndpointHost");
    if (name == "CpAddr")
        return media->statistic("ContentHost");
    Arc_LogErrStr("McGetSts unknown %s.", std::string(name).c_str());
    return std::nullopt;
}

std::optional<std::string> Arc_McGetReport(ARC_MC_ID id) {
    trace();
    const auto media = findMedia(id);
    return media ? media->statistic("Mpath.RecordedStatus") : std::nullopt;
}
