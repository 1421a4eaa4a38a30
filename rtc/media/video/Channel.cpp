#include "rtc/media/video/Channel.h"

#include "rtc/media/api/ViEBase.h"

namespace qivmme {

Channel::Channel(int id, CallbackSlot<VoiceEngine>& voiceEngine)
    : _id(id), _link(id, [this](rtc::ByteSpan packet, const PacketSource& from) { _receiver.enqueue(packet, from); }),
      _receiver(id, _link, _encoder, _observers, voiceEngine) {
    _decodedToRelayed = _receiver.pictures().subscribe({[this](const Picture& picture) { _relayed.deliver(picture); }});
    _receiver.run([this] {
        _encoder.report();
        _renderer.reportFrameRate();
    });
}

void Channel::close() {
    _input.reset();
    _relays.clear();
    _encoder.stop();
    _receiver.end();
    _renderer.stop();
    _link.port().close();
}

void Channel::connectInput(int sourceId, PictureSource& source) {
    disconnectInput();
    _inputId = sourceId;
    _encoder.ConnectSource(sourceId, false);
    _input = source.subscribe({
        [this, sourceId](const Picture& picture) {
            _encoder.storePicture(sourceId, picture);
            if (!_receiver.pictures().last())
                _relayed.deliver({picture.frame});
        },
        [this](rtc::ByteSpan unit, MdlVideoCaptureEncoder& description) { _encoder.deliverCoded(unit, description); },
    });
}

void Channel::disconnectInput() {
    if (!_input)
        return;
    _input.reset();
    _encoder.DisconnectSource(_inputId);
}

void Channel::connectRelay(Channel& from, int kind) {
    _encoder.ConnectSource(from._id, kind == MainRelayKind);
    _relays[from._id] = from._relayed.subscribe(
        {[this, sourceId = from._id](const Picture& picture) { _encoder.storePicture(sourceId, picture); }});
}

void Channel::disconnectRelay(int from) {
    if (_relays.erase(from) != 0)
        _encoder.DisconnectSource(from);
}

} // namespace qivmme
