#include "rtc/arc/ArcMedia.h"

#include "rtc/arc/ArcLog.h"
#include "rtc/arc/ArcSlot.h"
#include "rtc/arc/MediaClient.h"

using namespace rtc::arc;

namespace {

std::shared_ptr<MediaClient> findMedia(ARC_MC_ID id, const char* function = __builtin_FUNCTION()) {
    const auto module = findModule();
    auto media = module ? module->media(id) : nullptr;
    if (!media)
        arcLog.error("%s invalid id %u.", rtc::shortName(function), id);
    return media;
}

bool isStreamType(uint32_t type, const char* function = __builtin_FUNCTION()) {
    if (type >= ARC_MC_STRM_TYPES)
        arcLog.error("%s invalid type %u.", rtc::shortName(function), type);
    return type < ARC_MC_STRM_TYPES;
}

bool addStream(ARC_MC_ID id, uint32_t type, StreamMode mode, ARC_MC_RECV receive,
               const char* function = __builtin_FUNCTION()) {
    arcLog.trace(function);
    if (!isStreamType(type, function))
        return false;
    if (!receive) {
        arcLog.error("%s null callback func.", rtc::shortName(function));
        return false;
    }
    const auto media = findMedia(id, function);
    if (!media)
        return false;
    if (media->hasStream(type)) {
        arcLog.error(mode == StreamMode::Multiplexed ? "McAddStrmX openstream already."
                                                     : "McAddStrm open stream already.");
        return false;
    }
    return media->addStream(type, mode, std::move(receive));
}

} // namespace

ARC_MC_ID Arc_McOpen() {
    arcLog.trace();
    const auto module = findModule();
    if (!module) {
        arcLog.error("McOpen invalid env.");
        return ARC_MC_NONE;
    }
    const ARC_MC_ID id = module->openMedia();
    if (id == ARC_MC_NONE)
        arcLog.error("McOpen create session.");
    else
        arcLog.info("McOpen create session %u.", id);
    return id;
}

void Arc_McClose(ARC_MC_ID id) {
    arcLog.trace();
    if (const auto module = findModule(); !module || !module->closeMedia(id))
        arcLog.error("McClose invalid id %u.", id);
}

int Arc_McStart(ARC_MC_ID id, std::string_view endpoint, std::string_view param, std::function<void()> onFailed) {
    arcLog.trace();
    const auto media = findMedia(id);
    return Zos_Result(media && media->start(endpoint, param, std::move(onFailed)));
}

const char* Arc_McGetState(ARC_MC_ID id) {
    arcLog.trace();
    const auto media = findMedia(id);
    if (!media)
        return nameOf(MediaState::Idle);
    const char* name = nameOf(media->state());
    arcLog.info("McGetState %s.", name);
    return name;
}

int Arc_McAddStrm(ARC_MC_ID id, uint32_t type, bool file, ARC_MC_RECV receive) {
    return Zos_Result(addStream(id, type, file ? StreamMode::File : StreamMode::Plain, std::move(receive)));
}

int Arc_McAddStrmX(ARC_MC_ID id, uint32_t type, ARC_MC_RECV receive) {
    if (!addStream(id, type, StreamMode::Multiplexed, std::move(receive)))
        return ZOS_FAILED;
    arcLog.info("McAddStrmX %u stream %u.", id, type);
    return ZOS_OK;
}

int Arc_McRmvStrm(ARC_MC_ID id, uint32_t type) {
    arcLog.trace();
    const auto media = isStreamType(type) ? findMedia(id) : nullptr;
    if (media)
        media->removeStream(type);
    return Zos_Result(media != nullptr);
}

int Arc_McRudpSetParms(ARC_MC_ID id, ARC_MC_RUDP_PARMS parms) {
    arcLog.trace();
    const auto media = findMedia(id);
    if (media)
        media->setRudpParms(std::move(parms));
    return Zos_Result(media != nullptr);
}

int Arc_McRudpEnable(ARC_MC_ID id, bool enable) {
    arcLog.trace();
    const auto media = findMedia(id);
    if (!media)
        return ZOS_FAILED;
    if (!enable) {
        media->closeRudp();
    } else if (!media->openRudp()) {
        arcLog.error("McRudpSetParms id %u open RUDP.", id);
        return ZOS_FAILED;
    }
    arcLog.info("McRudpEnable %u %s RUDP.", id, enable ? "enable" : "disable");
    return ZOS_OK;
}

int Arc_McSend(ARC_MC_ID id, uint32_t type, std::span<const uint8_t> data) {
    arcLog.trace();
    if (!isStreamType(type))
        return ZOS_FAILED;
    if (data.empty() || data.size() > ARC_MC_MAX_SEND) {
        arcLog.error("McSend invalid data %p %zu.", static_cast<const void*>(data.data()), data.size());
        return ZOS_FAILED;
    }
    const auto media = findMedia(id);
    return Zos_Result(media && media->send(type, Common::Stream(data.data(), int(data.size()))));
}

std::optional<std::string> Arc_McGetSts(ARC_MC_ID id, std::string_view name) {
    arcLog.trace();
    const auto media = findMedia(id);
    if (!media)
        return std::nullopt;
    if (name == "EpAddr")
        return media->statistic("EndpointHost");
    if (name == "CpAddr")
        return media->statistic("ContentHost");
    arcLog.error("McGetSts unknown %s.", std::string(name).c_str());
    return std::nullopt;
}

std::optional<std::string> Arc_McGetReport(ARC_MC_ID id) {
    arcLog.trace();
    const auto media = findMedia(id);
    return media ? media->statistic("Mpath.RecordedStatus") : std::nullopt;
}
