#include "rtc/media/files/plugin/Libav.h"

#include <algorithm>

namespace qivmme::film {
namespace {

/// Without the scheme a path such as "http://..." or "concat:..." would be followed.
std::string fileUrl(const std::string& path) {
    return "file:" + path;
}

} // namespace

void freeOutput(AVFormatContext** output) {
    avio_closep(&(*output)->pb);
    avformat_free_context(*output);
}

void freeScaler(SwsContext** scaler) {
    sws_freeContext(*scaler);
}

Packet packetWith(rtc::ByteSpan data) {
    Packet packet(av_packet_alloc());
    if (!packet || av_new_packet(packet.get(), static_cast<int>(data.size())) < 0)
        return nullptr;
    std::ranges::copy(data, packet->data);
    return packet;
}

Input openInput(const std::string& path) {
    // Some other formats are lists of files and addresses to fetch.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "format_whitelist", "mov,avi", 0);
    av_dict_set(&options, "protocol_whitelist", "file", 0);
    AVFormatContext* opened = nullptr;
    avformat_open_input(&opened, fileUrl(path).c_str(), nullptr, &options);
    av_dict_free(&options);

    Input input(opened);
    return input && avformat_find_stream_info(opened, nullptr) >= 0 ? std::move(input) : nullptr;
}

Output openOutput(const std::string& path, VideoFileFormat format) {
    const std::string url = fileUrl(path);
    AVFormatContext* created = nullptr;
    avformat_alloc_output_context2(&created, nullptr, format == VideoFileFormat::Mp4 ? "mp4" : "avi", url.c_str());
    Output output(created);
    return output && avio_open(&output->pb, url.c_str(), AVIO_FLAG_WRITE) >= 0 ? std::move(output) : nullptr;
}

bool finish(AVFormatContext& output) {
    const bool indexed = av_write_trailer(&output) >= 0;
    return avio_closep(&output.pb) >= 0 && indexed;
}

AVStream* mainStream(AVFormatContext& input, AVMediaType type) {
    const int index = av_find_best_stream(&input, type, -1, -1, nullptr, 0);
    return index < 0 ? nullptr : input.streams[index];
}

} // namespace qivmme::film
