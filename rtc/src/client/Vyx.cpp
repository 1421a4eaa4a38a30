#include "rtc/src/client/Vyx.h"

#include "rtc/src/client/App.h"
#include "rtc/src/client/base/JsonValue.h"
#include "rtc/src/client/base/RoomLog.h"

#include <algorithm>

using vyx::App;
using vyx::LogTrace;

namespace {

const char* orNull(const std::optional<std::string>& text) {
    return text ? text->c_str() : "(null)";
}

/// For a trace line, which tells only whether the argument was given.
template <class T>
const void* addressOrNull(const T& argument) {
    return argument ? &argument : nullptr;
}

} // namespace

std::string Vyx_GetVersion() {
    return App::GetVersion();
}

int Vyx_Initialize(const std::optional<std::string>& directory, VyxEventCb callback) {
    vyx::log(LogTrace, "%s(%s,%p)\n", "int Vyx_Initialize(const char *, void (*)(int, int, const char *, int))",
             orNull(directory), addressOrNull(callback));
    return App::instance().Initialize(directory, std::move(callback));
}

void Vyx_Terminate() {
    vyx::log(LogTrace, "%s()\n", "void Vyx_Terminate()");
    App::instance().Terminate();
}

int Vyx_Config(const std::string& uri, const std::optional<std::string>& dravelAddress, VyxSendCb sendSignal,
               VyxSendCb sendMedia) {
    vyx::log(LogTrace, "%s(%s,%s,%p,%p)\n",
             "int Vyx_Config(const char *, const char *, int (*)(const char *, const void *, int), "
             "int (*)(const char *, const void *, int))",
             uri.c_str(), orNull(dravelAddress), addressOrNull(sendSignal), addressOrNull(sendMedia));
    return App::instance().Config(uri, dravelAddress, std::move(sendSignal), std::move(sendMedia));
}

void Vyx_RecvData(bool isSignal, std::string_view roomId, rtc::ByteSpan data) {
    App::instance().RecvData(isSignal, roomId, data);
}

void Vyx_Join(const std::string& roomId, const std::string& password, const std::string& nick, int roles) {
    vyx::log(LogTrace, "%s(%s,%s,%s,%d)\n", "void Vyx_Join(const char *, const char *, const char *, const int)",
             roomId.c_str(), "***", nick.c_str(), roles);
    App::instance().Join(roomId, password, nick, roles);
}

void Vyx_Leave(const std::string& roomId) {
    vyx::log(LogTrace, "%s(%s)\n", "void Vyx_Leave(const char *)", roomId.c_str());
    App::instance().Leave(roomId);
}

void Vyx_SetActors(const std::string& roomId, bool inverse, const std::optional<VyxActorIds>& actorIds,
                   const std::string& attributes) {
    vyx::log(LogTrace, "%s(%s,%d,%p,%s)\n",
             "void SetActors(const char *, const int, const char **, const char *, va_list)", roomId.c_str(), inverse,
             addressOrNull(actorIds), attributes.c_str());
    App::instance().SetActors(roomId, inverse, actorIds, attributes);
}

void Vyx_SetActor(const std::string& roomId, const std::string& actorId, const std::string& attributes) {
    Vyx_SetActors(roomId, false, VyxActorIds{actorId}, attributes);
}

void Vyx_SetRoom(const std::string& roomId, const std::string& attributes) {
    vyx::log(LogTrace, "%s(%s,%s)\n", "void Vyx_SetRoom(const char *, const char *, ...)", roomId.c_str(),
             vyx::withoutSecrets(attributes).c_str());
    App::instance().SetRoom(roomId, attributes);
}

void Vyx_SetRoomTitle(const std::string& roomId, const std::string& title) {
    Vyx_SetRoom(roomId, "VyxRoomTitle:\"" + vyx::JsonValue::escape(title) + '"');
}

int Vyx_SetVideoCapture(const std::string& roomId, const std::string& captureId) {
    vyx::log(LogTrace, "%s(%s,%s)\n", "int Vyx_SetVideoCapture(const char *, const char *)", roomId.c_str(),
             captureId.c_str());
    return App::instance().SetVideoCapture(roomId, captureId);
}

void Vyx_SubscribeVideos(const std::string& roomId, const std::vector<VyxSubscription>& subscriptions) {
    const void* const list = subscriptions.data();
    vyx::log(LogTrace, "%s(%s,%p,%p,%p)\n",
             "void Vyx_SubscribeVideos(const char *, const char **, const int *, const int *, const char **)",
             roomId.c_str(), list, list, list);
    App::instance().SubscribeVideos(roomId, subscriptions);
}

void Vyx_SubscribeVideo(const std::string& roomId, const std::string& actorId, int spatialLevel, int temporalLevel,
                        const std::optional<std::string>& renderTag) {
    Vyx_SubscribeVideos(roomId, {{actorId, std::clamp(spatialLevel, 0, vyx::MaxSpatialLayers - 1),
                                  std::clamp(temporalLevel, 0, vyx::MaxTemporalLevel - 1), renderTag}});
}

void Vyx_UnsubscribeVideos(const std::string& roomId, const VyxActorIds& actorIds) {
    vyx::log(LogTrace, "%s(%s,%p)\n", "void Vyx_UnsubscribeVideos(const char *, const char **)", roomId.c_str(),
             static_cast<const void*>(actorIds.data()));
    App::instance().UnsubscribeVideos(roomId, actorIds);
}

void Vyx_UnsubscribeVideo(const std::string& roomId, const std::string& actorId) {
    Vyx_UnsubscribeVideos(roomId, {actorId});
}

int Vyx_OpenFileAsCamera(const std::string& path) {
    vyx::log(LogTrace, "%s(%s)\n", "int Vyx_OpenFileAsCamera(const char *)", path.c_str());
    return App::instance().OpenFileAsCamera(path);
}

void Vyx_CloseFile(const std::string& path) {
    vyx::log(LogTrace, "%s(%s)\n", "void Vyx_CloseFile(const char *)", path.c_str());
    App::instance().CloseFile(path);
}

void Vyx_SetNetworkLimits(const VyxNetworkLimits& limits, bool isSend) {
    vyx::log(LogTrace, "%s(%d,%d,%d,%d,%d,%d,%d)\n", "void Vyx_SetNetworkLimits(int, int, int, int, int, int, int)",
             limits.delayMs, limits.jitterMs, limits.lossPercent, limits.reorderPercent, limits.rate, limits.queueLimit,
             isSend);
    App::instance().SetNetworkLimits(limits, isSend);
}

std::string Vyx_GetActorStatistics(const std::string& roomId, const std::string& actorId) {
    return App::instance().GetActorStatistics(roomId, actorId);
}

std::string Vyx_GetNetworkStatistics(const std::string& roomId) {
    return App::instance().GetNetworkStatistics(roomId);
}

int Vyx_StartStatistics(const std::string& roomId, const std::string& fileName, int intervalMs,
                        const std::string& actorIds) {
    return App::instance().StartStatistics(roomId, fileName, intervalMs, actorIds);
}

void Vyx_StopStatistics(const std::string& roomId) {
    App::instance().StopStatistics(roomId);
}
