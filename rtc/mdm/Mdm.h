#pragma once

#include "rtc/src/util/Result.h"

#include <cstdint>
#include <string>

// The media-device parameter store: what this device can do (screen, video throughput, echo cancellation), kept in
// "mdm.ini" in the profile folder, and the decisions that follow from it. Any thread may call. Before the start and
// after the stop the decisions are made from the defaults.

/// Loads the parameters, and makes the files if need be. Fails while the store is started. Needs no other module.
int Mdm_Start();
/// Also forgets the parameter server's address.
void Mdm_Stop();

struct MdmVideoCaps {
    int32_t width = 0;
    int32_t height = 0;
    uint32_t frameRate = 0;
    uint32_t bitRate = 0; ///< kbit/s

    bool operator==(const MdmVideoCaps&) const = default;
};

/// The video that this device can receive. `level` says how much that leaves for audio processing: 0 to 2.
int CalcRecvCaps(bool audioOnly, MdmVideoCaps& caps, uint32_t& level);
/// The video that it can send to a peer that asks for `request`; all zero for a request without a size.
int CalcSendCaps(const MdmVideoCaps& request, MdmVideoCaps& caps);
/// The size at which to open the camera.
int GetCaptureSize(uint16_t& width, uint16_t& height);

/// Sets the echo canceller, and the adaptive-rate range of the stream's send codec. `video` is null without video.
int Mdm_ApplyAudioParms(const MdmVideoCaps* video, uint32_t voiceStream);
/// Sets the named codec's size and frame rate and the stream's adaptive-rate range, and lowers the bit rate in `caps`
/// to what the size needs. Changes nothing when `caps` is null or has no size.
int Mdm_ApplyVideoParms(MdmVideoCaps* caps, uint32_t videoStream, const std::string& codecName);

/// Whether the audio device is to be opened with its own echo canceller, and with its own gain control.
bool Mdm_GetOsAec();
bool Mdm_GetOsAgc();

/// See MmeDevice.h.
std::string Mdm_GetDevModel();
std::string Mdm_GetHwMachine();
std::string Mdm_GetOsVersion();

/// The parameter server, which is only stored. The address is cut to 15 characters.
std::string Mdm_CfgGetSrvAddr();
int Mdm_CfgSetSrvAddr(const std::string& address);
uint16_t Mdm_CfgGetSrvPort();
int Mdm_CfgSetSrvPort(uint16_t port);
