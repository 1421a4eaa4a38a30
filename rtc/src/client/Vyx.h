#pragma once

#include "rtc/src/client/base/VyxTypes.h"

// The room client: it joins rooms, knows who is in them, and carries their sound and pictures. It has no network of its
// own. What it sends leaves through the callbacks of Vyx_Config, and what arrives is handed to Vyx_RecvData. Any thread
// may call. vyx::App has the operations that are not here, such as creating a room, chat and kick.
//
// Leaving a room, and whatever else closes a stream, waits for the callbacks that send its packets. So call with no
// lock held that a callback takes.

std::string Vyx_GetVersion();

/// Starts the task "Vyx". With a `directory` (an empty one too) it starts the runtime and the media components as well;
/// without one they must be running. Gives 0 or -1; every failure, a second call included, terminates the client.
/// Without a `callback` the events become notifications (VyxIos.h).
int Vyx_Initialize(const std::optional<std::string>& directory, VyxEventCb callback);
/// Leaves all rooms without a word. No callback runs once it has returned. Harmless in any state.
void Vyx_Terminate();

/// The whole `uri` is our actor id in every room. `sendSignal` must deliver its texts whole and in order, `sendMedia`
/// takes datagrams. With a `dravelAddress` and without them the built-in transport is used. Gives 0, -1, or -8 while
/// there is a room.
int Vyx_Config(const std::string& uri, const std::optional<std::string>& dravelAddress, VyxSendCb sendSignal,
               VyxSendCb sendMedia);
/// One whole signalling text, or one datagram. An empty text means that the room doesn't exist.
void Vyx_RecvData(bool isSignal, std::string_view roomId, rtc::ByteSpan data);

// Requests. A room has one of them under way at a time, and each ends in one event with `isReply` set, after 33 s at
// the latest. A join or a leave takes the place of the request that waits, which then gets no event; any other request
// waits in its call until the one before has ended.

/// `roles` 0 counts as 1.
void Vyx_Join(const std::string& roomId, const std::string& password, const std::string& nick, int roles);
void Vyx_Leave(const std::string& roomId);
/// `attributes` is a list such as `VyxActorStates:12,VyxActorStatesMask:8`, which may also have "VyxActorRoles",
/// "VyxActorRolesMask" and "VyxActorNick". With `inverse` it is for all but the listed; no list means ourselves.
void Vyx_SetActors(const std::string& roomId, bool inverse, const std::optional<VyxActorIds>& actorIds,
                   const std::string& attributes);
void Vyx_SetActor(const std::string& roomId, const std::string& actorId, const std::string& attributes);
/// The same with "VyxRoomTitle", "VyxRoomPassword", "VyxRoomData" and "VyxRoomScreen" (who shares the screen).
void Vyx_SetRoom(const std::string& roomId, const std::string& attributes);
void Vyx_SetRoomTitle(const std::string& roomId, const std::string& title);

/// Chooses the source of our picture; an empty id takes it away. Gives -3 for an unknown room.
int Vyx_SetVideoCapture(const std::string& roomId, const std::string& captureId);
/// The pictures go to the device layer under the subscribed id.
void Vyx_SubscribeVideos(const std::string& roomId, const std::vector<VyxSubscription>& subscriptions);
/// The levels are clamped to 0..3 and 0..14.
void Vyx_SubscribeVideo(const std::string& roomId, const std::string& actorId, int spatialLevel, int temporalLevel,
                        const std::optional<std::string>& renderTag = {});
void Vyx_UnsubscribeVideos(const std::string& roomId, const VyxActorIds& actorIds);
void Vyx_UnsubscribeVideo(const std::string& roomId, const std::string& actorId);

/// Plays a file under its path as capture id. Gives 0 or -1.
int Vyx_OpenFileAsCamera(const std::string& path);
void Vyx_CloseFile(const std::string& path);

/// Worsens the way of the datagrams that are sent, or of those that are received, until Vyx_Terminate.
void Vyx_SetNetworkLimits(const VyxNetworkLimits& limits, bool isSend);

/// Rows of text; empty for an unknown room.
std::string Vyx_GetActorStatistics(const std::string& roomId, const std::string& actorId);
std::string Vyx_GetNetworkStatistics(const std::string& roomId);

/// Writes those texts to a file in the log folder, at an interval above 100 ms. `actorIds` are separated by commas.
/// Gives 0 or -1; a failure, a second start included, stops the room's file.
int Vyx_StartStatistics(const std::string& roomId, const std::string& fileName, int intervalMs,
                        const std::string& actorIds);
void Vyx_StopStatistics(const std::string& roomId);
