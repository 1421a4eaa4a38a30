#include "rtc/media/video/receive/DecodeStage.h"

#include "rtc/media/api/Trace.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/picture/Enhancement.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <utility>

namespace qivmme {

bool DecodeStage::decode(const ReceivedFrame& frame, bool enhanceColors) {
    ++_frames;
    _bytes += frame.data.size();
    _orientation = frame.orientation.value_or(_orientation);
    if (_observers.decodeProcess.call([&](ViEDecodeProcess& process) { process.onCodedFrame(_channel, frame.data); }))
        return true;

    if (frame.codec != _codec.type) {
        const ListedCodec& listed = *findCodec(frame.codec);
        _codec = {listed.type, std::string(listed.name)};
        _decoder = listed.coding->makeDecoder();
    }
    auto picture = _decoder->decode(frame.data);
    if (!picture) {
        ++_errors;
        Trace::add(TraceWarning, TraceModule::VideoCoding, _channel, "The decoder refuses frame %u.", frame.timestamp);
        _observers.decoder.call([&](ViEDecoderObserver& observer) { observer.onDecodeError(_channel, _errors); });
        return false;
    }
    if (!*picture)
        return true;

    ++_decoded;
    noteCodec(frame, *picture);
    if (enhanceColors)
        enhanceColor(*picture);
    picture->captureTimeMs = rtc::monotonicMs();
    picture->rotation = _orientation.quarterTurns * 90;
    picture->backCamera = _orientation.backCamera;
    _pictures.deliver({std::move(*picture)});
    return true;
}

void DecodeStage::noteCodec(const ReceivedFrame& frame, const I420Frame& picture) {
    if (frame.payloadType == _codec.payloadType && picture.width() == _codec.width && picture.height() == _codec.height)
        return;
    _codec.payloadType = frame.payloadType;
    _codec.width = picture.width();
    _codec.height = picture.height();
    _observers.decoder.call([&](ViEDecoderObserver& observer) { observer.onIncomingCodec(_channel, _codec); });
}

int DecodeStage::report() {
    _codec.maxFrameRate = std::exchange(_frames, 0);
    _codec.startBitrate = static_cast<uint32_t>(std::exchange(_bytes, 0) * 8 / 1000);
    _observers.decoder.call([&](ViEDecoderObserver& observer) {
        observer.onIncomingRate(_channel, _codec.maxFrameRate, static_cast<int>(_codec.startBitrate));
        observer.onDecodedPictures(_channel, _decoded);
    });
    return std::exchange(_decoded, 0);
}

} // namespace qivmme
