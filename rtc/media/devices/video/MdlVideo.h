#pragma once

#include "rtc/media/devices/video/VideoRenderView.h"

#include <string>
#include <string_view>
#include <vector>

// The cameras and views of the device layer (library rtc_media_devices_video). Any thread may call, but not from a
// frame's delivery; 0 is success. The engine's side is VideoSources.h.
//
// The setting media.camera chooses the device when a camera starts:
//   (empty)       the machine's first camera is the front one, its second the back one; a single one is both
//   "/dev/video2" that camera as both
//   "test:NAME"   a drawn portrait with that name and a frame stamp (FrameStamp.h), which has a webcam's noise if
//                 media.camera_grain is "true"
//   "none"        no camera

// The cameras' ids, which are also their source names and the render ids of their previews.
inline constexpr std::string_view MdlVideoFrontCamera = "camera:front";
inline constexpr std::string_view MdlVideoBackCamera = "camera:back";

struct MdlVideoFormat {
    int width = 0;
    int height = 0;
    int frameRate = 0;

    bool operator==(const MdlVideoFormat&) const = default;
};

struct MdlVideoCamera {
    std::string name; ///< contains "front" or "back", and never both
    std::string id;
    bool back = false;
    int mountingAngle = 0;
    std::vector<MdlVideoFormat> formats;
};

/// The front and the back camera; none while the machine has no camera.
std::vector<MdlVideoCamera> Mdl_VideoCameras();

/// Starts the camera in the format nearest to the one asked for; a started one stays as it is. It fails when there is
/// no camera or it can't be opened. One that is pulled out later is reported in the trace and taken up when it is back.
int Mdl_VideoCaptureStart(std::string_view cameraId, int width, int height, int frameRate);
/// No frame of it is delivered afterwards. Stopping a stopped camera succeeds.
int Mdl_VideoCaptureStop(std::string_view cameraId);
bool Mdl_VideoCaptureIsStarted(std::string_view cameraId);

/// Makes the view known. `type` is 0, the only kind of view there is.
int Mdl_VideoRenderStart(qivmme::VideoRenderView* view, int type);
/// Shows the pictures of that render id, whether they flow already or later. Of several ids in one view the one with
/// the highest `zOrder` is shown, among equals the last added. `mode` is a RenderMode.
int Mdl_VideoRenderAdd(qivmme::VideoRenderView* view, std::string_view renderId, int zOrder, int mode);
/// The old picture stays until the new id delivers one.
int Mdl_VideoRenderReplace(qivmme::VideoRenderView* view, std::string_view oldId, std::string_view newId);
int Mdl_VideoRenderRemove(qivmme::VideoRenderView* view, std::string_view renderId);
/// Forgets the view. No call of it is running or comes afterwards.
int Mdl_VideoRenderStop(qivmme::VideoRenderView* view);
