#include "rtc/src/client/SvcPlayer.h"

#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/Threads.h"

#include <condition_variable>
#include <mutex>
#include <optional>

namespace vyx {
namespace {

using Descriptor = MdlVideoCaptureEncoder;

constexpr size_t HeaderSize = 5;

std::optional<rtc::Bytes> read(std::ifstream& file, size_t count) {
    rtc::Bytes bytes(count);
    file.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(count));
    return file ? std::optional(std::move(bytes)) : std::nullopt;
}

/// The descriptor's bits that a record's two flag bytes give.
uint64_t flagsOf(uint64_t a, uint64_t b) {
    return ((a & 0x0F) << 8 | b) << 16 | (a & 0x80 ? Descriptor::EndOfFrame : 0) | (a >> 4 & 7) << 34 |
           (b & 0x40 ? Descriptor::SwitchingPoint : 0);
}

} // namespace

std::unique_ptr<SvcPlayer> SvcPlayer::open(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return rtc::unlessOutOfThreads(
        [&] { return std::unique_ptr<SvcPlayer>(file ? new SvcPlayer(path, std::move(file)) : nullptr); });
}

SvcPlayer::SvcPlayer(std::string path, std::ifstream file)
    : _path(std::move(path)), _file(std::move(file)), _thread([this](const std::stop_token& stop) { play(stop); }) {}

void SvcPlayer::play(const std::stop_token& stop) {
    pthread_setname_np(pthread_self(), "svcplay");
    const rtc::Bytes header = read(_file, HeaderSize).value_or(rtc::Bytes());
    rtc::ByteReader reader(header);
    _width = reader.u16();
    _height = reader.u16();
    const int frameRate = reader.u8();
    if (frameRate == 0)
        return;

    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any pause;
    auto frameTime = std::chrono::steady_clock::now();
    Descriptor descriptor;
    bool passHasFrame = false;
    while (!stop.stop_requested()) {
        if (!playRecord(descriptor)) {
            // Only the end of a frame pauses, so a file without one would be played at full load.
            if (!passHasFrame)
                return;
            passHasFrame = false;
            rewind();
        } else if (descriptor.flags & Descriptor::EndOfFrame) {
            passHasFrame = true;
            // The file begins with a key frame.
            if (descriptor.flags & Descriptor::KeyFrameWanted)
                rewind();
            descriptor.flags = 0;
            pause.wait_until(lock, stop, frameTime + std::chrono::milliseconds(1000 / frameRate), [] { return false; });
            frameTime = std::chrono::steady_clock::now();
        }
    }
}

bool SvcPlayer::playRecord(Descriptor& descriptor) {
    const std::optional<rtc::Bytes> head = read(_file, 3);
    if (!head)
        return false;
    const uint64_t recordFlags = flagsOf((*head)[1], (*head)[2]);
    const auto setFlags = [&](uint64_t unitFlags) {
        descriptor.flags = (descriptor.flags & Descriptor::KeyFrameWanted) | recordFlags | unitFlags;
    };
    setFlags(0);
    for (int left = (*head)[0]; left > 0; --left) {
        const std::optional<rtc::Bytes> length = read(_file, 2);
        const std::optional<rtc::Bytes> unit = length ? read(_file, rtc::ByteReader(*length).u16()) : std::nullopt;
        if (!unit)
            return false;
        setFlags(unit->size() | (left == 1 ? Descriptor::LastOfRecord : 0));
        Mdl_VideoCaptureInput(_path, 0, 0, 0, _width, _height, *unit, &descriptor);
    }
    return true;
}

void SvcPlayer::rewind() {
    _file.clear();
    _file.seekg(HeaderSize);
}

} // namespace vyx
