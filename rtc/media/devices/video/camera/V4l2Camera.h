#pragma once

#include "rtc/media/devices/video/camera/CameraDevice.h"
#include "rtc/media/devices/video/camera/V4l2System.h"

namespace qivmme {

/// A Video4Linux camera that delivers YUYV, I420 or MJPEG into mapped buffers.
class V4l2Camera : public CameraDevice {
public:
    /// Opens the node without turning the camera on.
    explicit V4l2Camera(const std::string& path);
    ~V4l2Camera() override;
    V4l2Camera(const V4l2Camera&) = delete;
    V4l2Camera& operator=(const V4l2Camera&) = delete;

    /// The sizes that we can take from it, each with its best rate. None when the node is no camera: most cameras have
    /// a second node for their metadata.
    std::vector<MdlVideoFormat> formats() const;
    /// Whether it only delivers what others feed it with or have routed to it, as a board's image processor does.
    bool dependsOnOthers() const;
    bool start(MdlVideoFormat wanted);

    std::optional<I420Frame> read() override;
    bool filmsItsUser() const override { return true; }

private:
    struct Mode {
        uint32_t pixelFormat;
        MdlVideoFormat format;
    };

    bool control(unsigned long request, void* argument) const;
    uint32_t capabilities() const;
    std::vector<Mode> modes() const;
    void addModes(uint32_t pixelFormat, std::vector<Mode>& modes) const;
    int bestRate(uint32_t pixelFormat, uint32_t width, uint32_t height) const;
    bool setMode(const Mode& mode, int frameRate);
    bool queueBuffers();
    I420Frame convert(rtc::ByteSpan data) const;

    const std::shared_ptr<V4l2System> _system = V4l2System::current();
    const int _descriptor;
    std::vector<std::span<uint8_t>> _buffers;
    uint32_t _pixelFormat = 0;
    int _width = 0;
    int _height = 0;
    int _stride = 0;
};

} // namespace qivmme
