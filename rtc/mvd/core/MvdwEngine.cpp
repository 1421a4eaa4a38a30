#include "rtc/mvd/core/MvdwEngine.h"

#include "rtc/mme/common/Addresses.h"

#include <utility>

namespace rtc::mvd {
namespace {

qivmme::VideoEngine& initialised(qivmme::VideoEngine& engine) {
    engine.base().Init();
    return engine;
}

} // namespace

MvdwEngine::MvdwEngine(std::unique_ptr<qivmme::VideoEngine> engine, const ModuleTask& task)
    : _engine(std::move(engine)), _vie(initialised(*_engine)), _codecs(_vie.codec), _voice(_vie.base),
      _notifications(task, _streams, _listeners), _captures(_vie.capture, _notifications),
      _files(_vie, task, _streams, _captures, _codecs, _voice), _context{_vie,           task,
                                                                         _codecs,        _listeners,
                                                                         _notifications, _captures,
                                                                         _voice,         _recordingOptions,
                                                                         _pastTraffic} {
    _voice.AudioSyncEnable(true);
}

MvdwEngine::~MvdwEngine() {
    while (_streams.first())
        Close(_streams.first()->id());
    // Films may still play. The engine goes before the observers that it calls.
    _engine.reset();
}

int MvdwEngine::Open(LocalAddress address, bool defer, MVD_STREAM_ID& id) {
    if (!checkIp(mvdLog, address.ip))
        return ZOS_FAILED;
    return open({}, address, defer, id);
}

int MvdwEngine::Open(SendCallback send, bool defer, MVD_STREAM_ID& id) {
    return open(std::move(send), std::nullopt, defer, id);
}

int MvdwEngine::open(SendCallback send, std::optional<LocalAddress> address, bool defer, MVD_STREAM_ID& id) {
    const MVD_STREAM_ID freeId = _streams.freeId();
    if (freeId == MVD_STREAM_NONE)
        return refuse("get stream.", "Open");
    const auto stream = std::make_shared<MvdStream>(freeId, std::move(send), _context);
    if (address)
        stream->network().setLocalAddress(address->ip, address->port);
    if (!defer && !_allSuspended && failed(stream->StrmOpen(), "StrmOpen", "Open")) {
        stream->Close();
        return ZOS_FAILED;
    }
    _streams.add(stream);
    id = freeId;
    return ZOS_OK;
}

int MvdwEngine::Close(MVD_STREAM_ID id) {
    const auto stream = _streams.byId(id);
    if (!stream)
        return refuse("invalid id.");
    for (const auto& other : _streams.all())
        other->sources().RelayDetach(id);
    stream->Close();
    _streams.remove(id);
    return ZOS_OK;
}

int MvdwEngine::SuspendAllStrm() {
    _allSuspended = true;
    bool succeeded = true;
    for (const auto& stream : _streams.all())
        succeeded &= stream->SuspendStrm() == ZOS_OK;
    return Zos_Result(succeeded);
}

int MvdwEngine::ResumeAllStrm() {
    _allSuspended = false;
    bool succeeded = true;
    for (const auto& stream : _streams.all()) {
        if (stream->channel() != NoChannel)
            continue;
        succeeded &= stream->ResumeStrm() == ZOS_OK;
        for (const auto& other : _streams.all())
            other->sources().onResumed(stream->id());
    }
    return Zos_Result(succeeded);
}

int MvdwEngine::RelayAttach(MVD_STREAM_ID to, MVD_STREAM_ID from, uint8_t type) {
    const auto target = _streams.byId(to);
    if (!target)
        return mvdLog.failure("%s invalid to stream [%u].", __func__, to);
    const auto source = _streams.byId(from);
    if (!source)
        return mvdLog.failure("%s invalid from stream [%u].", __func__, from);
    return target->sources().RelayAttach(source->state(), type);
}

TrafficTotals MvdwEngine::GetTotalTraffic(bool reset) {
    if (reset)
        return std::exchange(_pastTraffic, {});
    TrafficTotals totals = _pastTraffic;
    for (const auto& stream : _streams.all())
        stream->addTrafficTo(totals);
    return totals;
}

} // namespace rtc::mvd
