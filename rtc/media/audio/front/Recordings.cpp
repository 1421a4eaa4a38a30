#include "rtc/media/audio/front/Recordings.h"

#include "rtc/media/api/Trace.h"
#include "rtc/media/sound/SampleCoding.h"

namespace qivmme::audio {
namespace {

std::unique_ptr<Tap> recordWhileWritten(std::function<bool(SampleSpan)> write) {
    return std::make_unique<Tap>(SampleRate, [write = std::move(write)](SampleSpan sound) {
        const bool written = write(sound);
        if (!written)
            Trace::add(TraceError, TraceModule::Voice, -1, "a recording has ended: it can't be written");
        return written;
    });
}

} // namespace

std::unique_ptr<Tap> recordTo(std::unique_ptr<SoundWriter> file) {
    return recordWhileWritten(
        [file = std::shared_ptr(std::move(file))](SampleSpan sound) { return file->write(sound); });
}

std::unique_ptr<Tap> recordTo(RecordingSink& sink) {
    return recordWhileWritten(
        [&sink](SampleSpan sound) { return sink.write(encodeSamples(SampleCoding::Linear16LittleEndian, sound)); });
}

} // namespace qivmme::audio
