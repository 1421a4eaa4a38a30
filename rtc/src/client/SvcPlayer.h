#pragma once

#include <fstream>
#include <memory>
#include <thread>

struct MdlVideoCaptureEncoder;

namespace vyx {

/// Plays an ".svc" file of coded pictures over and over as a camera, under its path as capture id, on a thread of its
/// own ("svcplay") until it is destroyed. The file has a header (u16 width, u16 height, u8 frame rate) and then records
/// (u8 count, two bytes of flags, and that many units with a u16 length each), all big-endian.
class SvcPlayer {
public:
    /// Null when the file can't be opened. One that is no such file gives a player that plays nothing.
    static std::unique_ptr<SvcPlayer> open(const std::string& path);

private:
    SvcPlayer(std::string path, std::ifstream file);

    void play(const std::stop_token& stop);
    /// False when the file doesn't hold another whole record.
    bool playRecord(MdlVideoCaptureEncoder& descriptor);
    void rewind();

    const std::string _path;
    std::ifstream _file;
    int _width = 0;
    int _height = 0;
    std::jthread _thread;
};

} // namespace vyx
