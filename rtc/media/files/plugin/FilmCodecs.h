#pragma once

#include "rtc/media/files/plugin/Libav.h"

#include <algorithm>

namespace qivmme::film {

/// A codec that both the engine and the library know.
struct FilmCodec {
    std::string_view name;
    AVCodecID id;
    /// None for sound.
    VideoCodecType type = VideoCodecType::None;
};

constexpr std::array FilmCodecs{
    FilmCodec{"H264", AV_CODEC_ID_H264, VideoCodecType::H264},
    FilmCodec{"VP8", AV_CODEC_ID_VP8, VideoCodecType::Vp8},
    FilmCodec{"I420", AV_CODEC_ID_RAWVIDEO, VideoCodecType::I420},
    FilmCodec{"AAC", AV_CODEC_ID_AAC},
    FilmCodec{"L16", AV_CODEC_ID_PCM_S16LE},
    FilmCodec{"PCMU", AV_CODEC_ID_PCM_MULAW},
    FilmCodec{"PCMA", AV_CODEC_ID_PCM_ALAW},
};

/// Null when there is none whose `field` has this value.
template <class Field, class Value>
const FilmCodec* findFilmCodec(Field FilmCodec::*field, const Value& value) {
    const auto found = std::ranges::find(FilmCodecs, value, field);
    return found == FilmCodecs.end() ? nullptr : &*found;
}

} // namespace qivmme::film
