#pragma once

#include "rtc/mvd/MvdTypes.h"

#include <string_view>

// Where a stream's picture comes from, and recordings of what it sends.

/// `captureId` names a source of the device layer, or a file that plays as camera. It takes the place of the stream's
/// previous source. Streams may share a source, and there are at most 8 at a time.
int Mvd_CaptureAttach(MVD_STREAM_ID id, std::string_view captureId);
int Mvd_CaptureDetach(MVD_STREAM_ID id);

inline constexpr uint32_t MVD_RELAY_TILE = 1;
inline constexpr uint32_t MVD_RELAY_MAIN = 2;

/// Makes the pictures of stream `from` one of at most 16 sources of stream `to`; see MvdCdcCfg::svcMode.
int Mvd_RelayAttach(MVD_STREAM_ID to, MVD_STREAM_ID from, uint32_t type);
int Mvd_RelayDetach(MVD_STREAM_ID to, MVD_STREAM_ID from);

/// Starts playing an MP4 or AVI file, which streams then attach by its path. Once one of them sends it, its sound is
/// mixed into the sent audio. With a `voiceStream` other than 0 it is heard here as well.
int Mvd_FilePlayAsCamera(std::string_view path, uint32_t voiceStream, bool circular);
int Mvd_FilePlayStop(std::string_view path);

/// Records what the stream sends. `type`: 11 and 13 are I420 in AVI, 14 is H.264 in AVI, 15 is H.264 and AAC in MP4.
/// `audioSource`: 0 is none, 1 the microphone, 3 the playout, and 2 both. A recording that runs counts as started.
int Mvd_FileRecSendStart(MVD_STREAM_ID id, std::string_view path, uint32_t type, uint32_t width, uint32_t height,
                         uint32_t audioSource);
int Mvd_FileRecSendStop(MVD_STREAM_ID id);

struct MvdCaptureDevice {
    std::string name{};
    /// What Mvd_CaptureAttach takes.
    std::string id{};
};

int Mvd_DevGetCaptureCount(uint32_t& count);
int Mvd_DevEnumCapture(uint32_t index, MvdCaptureDevice& device);
/// The first camera, under the name "front" or "back".
int Mvd_DevGetCapture(MvdCaptureDevice& device);
/// Obsolete: succeeds, and changes nothing.
int Mvd_DevSetCapture(std::string_view name);
