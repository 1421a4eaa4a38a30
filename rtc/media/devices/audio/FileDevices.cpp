#include "rtc/media/devices/audio/FileDevices.h"

#include "rtc/media/sound/FilePlayer.h"
#include "rtc/media/sound/WavFile.h"

#include <istream>
#include <utility>

namespace qivmme::audio {
namespace {

class FileMicrophone final : public SoundDevice {
public:
    explicit FileMicrophone(FilePlayer player) : _player(std::move(player)) {}
    Frame capture() override { return _player.next().value_or(Frame{}); }

private:
    FilePlayer _player;
};

class FileSpeaker final : public SoundDevice {
public:
    explicit FileSpeaker(std::unique_ptr<SoundWriter> writer) : _writer(std::move(writer)) {}

    void play(const Frame& frame) override {
        if (_writer && !_writer->write(frame)) {
            _writer.reset();
            _failed = true;
        }
    }
    bool takeFailure() override { return std::exchange(_failed, false); }

private:
    std::unique_ptr<SoundWriter> _writer;
    bool _failed = false;
};

} // namespace

std::unique_ptr<SoundDevice> openFileMicrophone(const std::string& path) {
    auto player = FilePlayer::open([path] { return readWav(openInput(path)); }, {.loop = true});
    return player ? std::make_unique<FileMicrophone>(std::move(*player)) : nullptr;
}

std::unique_ptr<SoundDevice> openFileSpeaker(const std::string& path) {
    auto writer = writeWav(openOutput(path));
    return writer ? std::make_unique<FileSpeaker>(std::move(writer)) : nullptr;
}

} // namespace qivmme::audio
