#include "rtc/mvd/stream/StreamSources.h"

#include <algorithm>

namespace rtc::mvd {
namespace {

constexpr size_t MaxRelays = 16;
constexpr int AllocationFailed = -1;

} // namespace

int StreamSources::CaptureAttach(std::string_view name) {
    const std::string text(name);
    int id = _captures.idOf(name);
    if (id != NoCapture && id == _captureId)
        return ZOS_OK;
    if (id == NoCapture) {
        if (_captures.isFull())
            return refuse("capture table is full.");
        id = _captures.addCamera(name);
    }
    if (id == NoCapture) {
        mvdLog.warn("%s:can't attach %s", __func__, text.c_str());
        return AllocationFailed;
    }

    CaptureDetach();
    _captures.addUser(id, isFileId(id) ? qivmme::CaptureCapability{} : wantedCapability());
    _captureId = id;
    _stream.show(Row::Capture, isFileId(id) ? "File" : "Camera");
    if (_stream.sending)
        mvdLog.info("stream [%u] connect capture:%s, ret = %d", _stream.id, text.c_str(), connectAttached());
    else
        mvdLog.info("stream [%u] attach capture:%s", _stream.id, text.c_str());
    return ZOS_OK;
}

qivmme::CaptureCapability StreamSources::wantedCapability() const {
    MvdCdcCfg codec;
    _codecs.GetSendCdc(codec);
    return {.width = codec.iXRes, .height = codec.iYRes, .maxFrameRate = static_cast<int>(codec.iFrameRate)};
}

int StreamSources::CaptureDetach() {
    if (_captureId == NoCapture)
        return ZOS_OK;
    if (qivmme::Clipping whole; _imageControl.isActive())
        _stream.vie.capture.SetClipping(_captureId, whole, false);

    const std::string name = _captures.nameOf(_captureId);
    if (_stream.sending)
        mvdLog.info("stream [%u] disconnect capture:%s, ret = %d", _stream.id, name.c_str(), disconnectAttached());
    else
        mvdLog.info("stream [%u] detach capture:%s", _stream.id, name.c_str());
    _captures.removeUser(_captureId);
    _captureId = NoCapture;
    _stream.show(Row::Capture, NotAvailable);
    return ZOS_OK;
}

int StreamSources::connectAttached() const {
    if (!isFileId(_captureId))
        return _stream.vie.capture.ConnectCaptureDevice(_captureId, _stream.channel);
    _stream.vie.file.StartPlayFileAsMicrophone(_captureId, -1, true, 1);
    return _stream.vie.file.SendFileOnChannel(_captureId, _stream.channel);
}

int StreamSources::disconnectAttached() const {
    return isFileId(_captureId) ? _stream.vie.file.StopSendFileOnChannel(_stream.channel)
                                : _stream.vie.capture.DisconnectCaptureDevice(_stream.channel);
}

int StreamSources::ExtCaptureStart(int width, int height) {
    if (!_external.isStarted())
        return _external.start(width, height);
    mvdLog.warn("stream [%u] local ExtCapture is playing.", _stream.id);
    return ZOS_OK;
}

int StreamSources::ExtCaptureStop() {
    if (_external.isStarted() && !_stream.isSuspended())
        _stream.vie.capture.DisconnectCaptureDevice(_stream.channel);
    _external.stop();
    return ZOS_OK;
}

int StreamSources::ExtCapture(int width, int height, ByteSpan picture, uint32_t format, int64_t timeMs) {
    if (!_external.isStarted())
        return mvdLog.failure("%s stream [%u] external capture is disabled.", __func__, _stream.id);
    return _external.push(width, height, picture, format, timeMs);
}

std::vector<StreamSources::Relay>::iterator StreamSources::findRelay(MVD_STREAM_ID from) {
    return std::ranges::find(_relays, from, [](const Relay& relay) { return relay.from->id; });
}

/// A suspended source is connected when it is resumed.
int StreamSources::connect(const Relay& relay) const {
    if (relay.from->isSuspended())
        return 0;
    return _stream.vie.base.ConnectOtherChannel(relay.from->channel, _stream.channel, relay.type);
}

int StreamSources::disconnect(const Relay& relay) const {
    if (relay.from->isSuspended())
        return 0;
    return _stream.vie.base.DisconnectOtherChannel(relay.from->channel, _stream.channel);
}

int StreamSources::RelayAttach(const StreamState& from, uint8_t type) {
    if (_external.isStarted())
        return mvdLog.failure("%s stream [%u] already external capture.", __func__, _stream.id);
    if (findRelay(from.id) != _relays.end())
        return ZOS_OK;
    if (_relays.size() == MaxRelays)
        return mvdLog.failure("%s stream [%u] already has the attached the max streams", __func__, _stream.id);

    const Relay relay{&from, type};
    if (_stream.sending && failed(connect(relay), "relay ConnectOtherChannel"))
        return ZOS_FAILED;
    _relays.push_back(relay);
    return ZOS_OK;
}

int StreamSources::RelayDetach(MVD_STREAM_ID from) {
    const auto listed = findRelay(from);
    if (listed == _relays.end())
        return ZOS_OK;
    const Relay relay = *listed;
    _relays.erase(listed);
    return _stream.sending ? checked(disconnect(relay), "relay DisconnectOtherChannel") : ZOS_OK;
}

void StreamSources::onResumed(MVD_STREAM_ID from) {
    if (const auto relay = findRelay(from); relay != _relays.end() && _stream.sending)
        failed(connect(*relay), "relay ConnectOtherChannel", "ResumeStrm");
}

void StreamSources::connectOwnSources() {
    for (const Relay& relay : _relays)
        mvdLog.info("stream [%u] connect to relay from stream [%u] with type %d, ret = %d", _stream.id, relay.from->id,
                    relay.type, connect(relay));
    if (!_relays.empty())
        return;
    if (_external.isStarted())
        mvdLog.info("stream [%u] local external as capture, ret = %d", _stream.id,
                    _stream.vie.capture.ConnectCaptureDevice(_external.id(), _stream.channel));
    else if (_captureId == NoCapture)
        mvdLog.warn("stream [%u] no capture source.", _stream.id);
}

void StreamSources::connectCapture() {
    if (_captureId != NoCapture)
        mvdLog.info("stream [%u] connect capture[%d], ret = %d", _stream.id, _captureId, connectAttached());
}

void StreamSources::disconnect() {
    for (const Relay& relay : _relays)
        mvdLog.info("stream [%u] disconnect to relay from stream [%u], ret = %d", _stream.id, relay.from->id,
                    disconnect(relay));
    if (_relays.empty() && _external.isStarted())
        mvdLog.info("stream [%u] disconnect local external capture, ret = %d", _stream.id,
                    _stream.vie.capture.DisconnectCaptureDevice(_stream.channel));
    if (_captureId != NoCapture && _stream.sending)
        mvdLog.info("stream [%u] disconnect capture[%d], ret = %d", _stream.id, _captureId, disconnectAttached());
}

} // namespace rtc::mvd
