#pragma once

#include "rtc/media/devices/video/camera/V4l2System.h"

#include <linux/videodev2.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <thread>

namespace qivmme {

/// The driver of a USB camera that films a still of 640x480 in one format. Before its node come that of its metadata
/// and two of the board that it is plugged into: a receiver for a sensor, and an image processor.
class UsbCamera : public V4l2System {
public:
    UsbCamera(uint32_t pixelFormat, std::string picture) : _pixelFormat(pixelFormat), _picture(std::move(picture)) {}

    std::atomic<bool> plugged = true;
    std::atomic<int> streaming = -1; ///< the descriptor
    std::atomic<int> held = 0;       ///< descriptors and mappings
    std::atomic<int> hanging = -1;   ///< a descriptor that gets no more pictures
    std::atomic<int> opened = 0;     ///< how often one of the nodes was opened

    std::vector<std::string> nodes() override { return {"metadata", "receiver", "processor", "pictures"}; }
    int open(const std::string& path) override {
        if (!plugged)
            return -1;
        ++held;
        ++opened;
        const std::vector<std::string> all = nodes();
        return path == "pictures" ? ++_lastDescriptor : static_cast<int>(std::ranges::find(all, path) - all.begin());
    }
    void close(int descriptor) override {
        --held;
        streaming.compare_exchange_strong(descriptor, -1);
    }
    void* map(int, size_t, size_t) override {
        ++held;
        return _picture.data();
    }
    void unmap(void*, size_t) override { --held; }
    void wait(int, int) override { std::this_thread::sleep_for(std::chrono::milliseconds(10)); }

    int ioctl(int descriptor, unsigned long request, void* argument) override {
        if (request == VIDIOC_DQBUF && (descriptor == hanging || descriptor <= Processor)) {
            errno = EAGAIN;
            return -1;
        }
        errno = plugged ? EINVAL : ENODEV;
        return plugged && answer(descriptor, request, argument) ? 0 : -1;
    }

private:
    enum { Metadata, Receiver, Processor };

    static uint32_t capabilities(int descriptor) {
        switch (descriptor) {
        case Metadata:
            return V4L2_CAP_META_CAPTURE;
        case Receiver:
            return V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_IO_MC;
        default:
            return V4L2_CAP_VIDEO_CAPTURE;
        }
    }

    bool answer(int descriptor, unsigned long request, void* argument) {
        switch (request) {
        case VIDIOC_QUERYCAP:
            static_cast<v4l2_capability*>(argument)->capabilities = V4L2_CAP_STREAMING | capabilities(descriptor);
            return true;
        case VIDIOC_ENUMINPUT:
            return descriptor != Metadata && descriptor != Processor;
        case VIDIOC_ENUM_FRAMESIZES: {
            auto& entry = *static_cast<v4l2_frmsizeenum*>(argument);
            entry.type = V4L2_FRMSIZE_TYPE_DISCRETE;
            entry.discrete = entry.index == 0 ? v4l2_frmsize_discrete{160, 120} : v4l2_frmsize_discrete{640, 480};
            return entry.pixel_format == _pixelFormat && entry.index < 2;
        }
        case VIDIOC_S_FMT:
        case VIDIOC_REQBUFS:
            return streaming == -1;
        case VIDIOC_STREAMON:
            return streaming.exchange(descriptor) == -1;
        case VIDIOC_QUERYBUF:
        case VIDIOC_DQBUF: {
            auto& buffer = *static_cast<v4l2_buffer*>(argument);
            buffer.length = static_cast<uint32_t>(_picture.size());
            buffer.bytesused = ++_fetched % 2 == 0 ? buffer.length : 100; // every other picture is cut short
            return true;
        }
        default:
            return request == VIDIOC_QBUF;
        }
    }

    const uint32_t _pixelFormat;
    std::string _picture;
    std::atomic<int> _lastDescriptor = Processor;
    std::atomic<int> _fetched = 0;
};

} // namespace qivmme
