#include "rtc/media/devices/video/camera/V4l2Camera.h"

#include "rtc/media/devices/video/NarrowRange.h"

#include <libyuv/convert.h>
#include <linux/videodev2.h>

#include <algorithm>
#include <array>
#include <cerrno>

namespace qivmme {
namespace {

/// From the cheapest to convert.
constexpr std::array<uint32_t, 3> PixelFormats{V4L2_PIX_FMT_YUV420, V4L2_PIX_FMT_YUYV, V4L2_PIX_FMT_MJPEG};
/// What is offered of a camera that takes any size.
constexpr std::array<std::pair<uint32_t, uint32_t>, 4> UsualSizes{{{320, 240}, {640, 480}, {800, 600}, {1280, 720}}};
constexpr int UsualRate = 30;
constexpr uint32_t BufferCount = 4;
constexpr int WaitMs = 100;

v4l2_buffer mappedBuffer(uint32_t index = 0) {
    v4l2_buffer buffer{};
    buffer.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    buffer.memory = V4L2_MEMORY_MMAP;
    buffer.index = index;
    return buffer;
}

/// The size counts first, then a rate that falls short.
std::pair<int, int> misfit(const MdlVideoFormat& offered, const MdlVideoFormat& wanted) {
    return {std::abs(offered.width - wanted.width) + std::abs(offered.height - wanted.height),
            std::max(wanted.frameRate - offered.frameRate, 0)};
}

} // namespace

V4l2Camera::V4l2Camera(const std::string& path) : _descriptor(_system->open(path)) {}

V4l2Camera::~V4l2Camera() {
    for (const auto buffer : _buffers)
        _system->unmap(buffer.data(), buffer.size());
    if (_descriptor >= 0)
        _system->close(_descriptor); // which ends the streaming
}

bool V4l2Camera::control(unsigned long request, void* argument) const {
    return _descriptor >= 0 && _system->ioctl(_descriptor, request, argument) == 0;
}

int V4l2Camera::bestRate(uint32_t pixelFormat, uint32_t width, uint32_t height) const {
    v4l2_frmivalenum entry{};
    entry.pixel_format = pixelFormat;
    entry.width = width;
    entry.height = height;
    uint32_t best = 0;
    for (; control(VIDIOC_ENUM_FRAMEINTERVALS, &entry); ++entry.index) {
        const v4l2_fract interval = entry.type == V4L2_FRMIVAL_TYPE_DISCRETE ? entry.discrete : entry.stepwise.min;
        if (interval.numerator > 0)
            best = std::max(best, (interval.denominator + interval.numerator / 2) / interval.numerator);
    }
    return best > 0 ? static_cast<int>(best) : UsualRate;
}

void V4l2Camera::addModes(uint32_t pixelFormat, std::vector<Mode>& modes) const {
    const auto add = [&](uint32_t width, uint32_t height) {
        modes.push_back(
            {pixelFormat, {static_cast<int>(width), static_cast<int>(height), bestRate(pixelFormat, width, height)}});
    };
    v4l2_frmsizeenum entry{};
    entry.pixel_format = pixelFormat;
    for (; control(VIDIOC_ENUM_FRAMESIZES, &entry); ++entry.index) {
        if (entry.type == V4L2_FRMSIZE_TYPE_DISCRETE) {
            add(entry.discrete.width, entry.discrete.height);
            continue;
        }
        for (const auto& [width, height] : UsualSizes) {
            if (width <= entry.stepwise.max_width && height <= entry.stepwise.max_height)
                add(width, height);
        }
    }
}

uint32_t V4l2Camera::capabilities() const {
    v4l2_capability capability{};
    if (!control(VIDIOC_QUERYCAP, &capability))
        return 0;
    return capability.capabilities & V4L2_CAP_DEVICE_CAPS ? capability.device_caps : capability.capabilities;
}

bool V4l2Camera::dependsOnOthers() const {
    v4l2_input sensor{};
    return (capabilities() & V4L2_CAP_IO_MC) != 0 || !control(VIDIOC_ENUMINPUT, &sensor);
}

std::vector<V4l2Camera::Mode> V4l2Camera::modes() const {
    constexpr uint32_t Needed = V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_STREAMING;
    if ((capabilities() & Needed) != Needed)
        return {};
    std::vector<Mode> modes;
    for (const uint32_t pixelFormat : PixelFormats)
        addModes(pixelFormat, modes);
    return modes;
}

std::vector<MdlVideoFormat> V4l2Camera::formats() const {
    std::vector<MdlVideoFormat> formats;
    for (const Mode& mode : modes()) {
        const auto same =
            std::ranges::find_if(formats, [&](const auto& known) { return misfit(known, mode.format).first == 0; });
        if (same == formats.end())
            formats.push_back(mode.format);
        else
            same->frameRate = std::max(same->frameRate, mode.format.frameRate);
    }
    return formats;
}

bool V4l2Camera::start(MdlVideoFormat wanted) {
    const std::vector<Mode> offered = modes();
    const auto best =
        std::ranges::min_element(offered, {}, [&](const Mode& mode) { return misfit(mode.format, wanted); });
    int type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    return best != offered.end() && setMode(*best, wanted.frameRate) && queueBuffers() &&
           control(VIDIOC_STREAMON, &type);
}

bool V4l2Camera::setMode(const Mode& mode, int frameRate) {
    v4l2_format format{};
    format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    v4l2_pix_format& picture = format.fmt.pix;
    picture.width = static_cast<uint32_t>(mode.format.width);
    picture.height = static_cast<uint32_t>(mode.format.height);
    picture.pixelformat = mode.pixelFormat;
    picture.field = V4L2_FIELD_NONE;
    if (!control(VIDIOC_S_FMT, &format) || picture.pixelformat != mode.pixelFormat)
        return false;
    // The driver has the last word on the size.
    _pixelFormat = picture.pixelformat;
    _width = static_cast<int>(picture.width);
    _height = static_cast<int>(picture.height);
    _stride = std::max(static_cast<int>(picture.bytesperline), _pixelFormat == V4L2_PIX_FMT_YUYV ? 2 * _width : _width);

    v4l2_streamparm parameters{};
    parameters.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    parameters.parm.capture.timeperframe = {1, static_cast<uint32_t>(frameRate)};
    control(VIDIOC_S_PARM, &parameters); // a camera with a fixed rate refuses, and serves all the same
    return true;
}

bool V4l2Camera::queueBuffers() {
    v4l2_requestbuffers request{};
    request.count = BufferCount;
    request.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    request.memory = V4L2_MEMORY_MMAP;
    if (!control(VIDIOC_REQBUFS, &request))
        return false;
    for (uint32_t index = 0; index < request.count; ++index) {
        v4l2_buffer buffer = mappedBuffer(index);
        void* const memory =
            control(VIDIOC_QUERYBUF, &buffer) ? _system->map(_descriptor, buffer.m.offset, buffer.length) : nullptr;
        if (!memory)
            return false;
        _buffers.emplace_back(static_cast<uint8_t*>(memory), buffer.length);
        if (!control(VIDIOC_QBUF, &buffer))
            return false;
    }
    return !_buffers.empty();
}

std::optional<I420Frame> V4l2Camera::read() {
    _system->wait(_descriptor, WaitMs);
    v4l2_buffer buffer = mappedBuffer();
    if (!control(VIDIOC_DQBUF, &buffer))
        return errno == EAGAIN ? std::optional(I420Frame()) : std::nullopt;

    I420Frame frame;
    if (buffer.index < _buffers.size() && buffer.bytesused <= _buffers[buffer.index].size() &&
        !(buffer.flags & V4L2_BUF_FLAG_ERROR))
        frame = convert(_buffers[buffer.index].first(buffer.bytesused));
    return control(VIDIOC_QBUF, &buffer) ? std::optional(frame) : std::nullopt;
}

I420Frame V4l2Camera::convert(rtc::ByteSpan data) const {
    I420Frame frame(_width, _height);
    if (!frame)
        return {};
    const auto [y, u, v] = frame.edit();
    const int strideY = frame.strideY();
    const int strideUV = frame.strideUV();
    const size_t firstPlane = static_cast<size_t>(_stride) * static_cast<size_t>(_height);
    const int chromaStride = (_stride + 1) / 2;
    const size_t chromaPlane = static_cast<size_t>(chromaStride) * static_cast<size_t>(frame.chromaHeight());

    int result = -1;
    if (_pixelFormat == V4L2_PIX_FMT_MJPEG) {
        result = libyuv::MJPGToI420(data.data(), data.size(), y, strideY, u, strideUV, v, strideUV, _width, _height,
                                    _width, _height);
        if (result == 0) {
            narrowRange({y, u}, 235);
            narrowRange({u, 2 * static_cast<size_t>(v - u)}, 240);
        }
    } else if (_pixelFormat == V4L2_PIX_FMT_YUYV && data.size() >= firstPlane) {
        result = libyuv::YUY2ToI420(data.data(), _stride, y, strideY, u, strideUV, v, strideUV, _width, _height);
    } else if (_pixelFormat == V4L2_PIX_FMT_YUV420 && data.size() >= firstPlane + 2 * chromaPlane) {
        result =
            libyuv::I420Copy(data.data(), _stride, &data[firstPlane], chromaStride, &data[firstPlane + chromaPlane],
                             chromaStride, y, strideY, u, strideUV, v, strideUV, _width, _height);
    }
    return result == 0 ? frame : I420Frame();
}

} // namespace qivmme
