#pragma once

#include "rtc/media/api/ViEFile.h"

#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

// Owners for the libraries' objects.
namespace qivmme::film {

template <auto Free>
struct Freeing {
    void operator()(auto* object) const { Free(&object); }
};

void freeOutput(AVFormatContext** output);
void freeScaler(SwsContext** scaler);

using Input = std::unique_ptr<AVFormatContext, Freeing<avformat_close_input>>;
using Output = std::unique_ptr<AVFormatContext, Freeing<freeOutput>>;
using Codec = std::unique_ptr<AVCodecContext, Freeing<avcodec_free_context>>;
using Packet = std::unique_ptr<AVPacket, Freeing<av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Freeing<av_frame_free>>;
using Resampler = std::unique_ptr<SwrContext, Freeing<swr_free>>;
using Scaler = std::unique_ptr<SwsContext, Freeing<freeScaler>>;

/// With a copy of the data. Null when there is no memory.
Packet packetWith(rtc::ByteSpan data);

constexpr AVRational Milliseconds{1, 1000};

/// Null for anything but an MP4 or AVI file.
Input openInput(const std::string& path);
/// The file is created at once; its streams and header are the caller's to add.
Output openOutput(const std::string& path, VideoFileFormat format);
/// Writes the index and closes the file.
bool finish(AVFormatContext& output);

/// Null when the film has none of that kind.
AVStream* mainStream(AVFormatContext& input, AVMediaType type);

} // namespace qivmme::film
