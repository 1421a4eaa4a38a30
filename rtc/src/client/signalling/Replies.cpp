#include "rtc/src/client/signalling/Replies.h"

#include <algorithm>

namespace vyx {
namespace {

/// The server chooses the size of our encoder's pictures, and so the memory that they take.
constexpr int64_t MaxPictureSide = 4096;
constexpr double MaxFrameRate = 240;

void readText(const JsonValue& value, std::string& text) {
    if (value.isScalar())
        text = value.written();
}

template <std::integral T>
void readNumber(const JsonValue& value, T& number) {
    if (value.isPrimitive())
        number = static_cast<T>(value.toInteger());
}

template <std::integral T>
void readNumber(const JsonValue& value, T& number, int64_t highest) {
    if (value.toInteger() >= 1 && value.toInteger() <= highest)
        readNumber(value, number);
}

void readAudio(const JsonValue& value, MediaProfile& profile) {
    AudioProfile audio = profile.getAudioProfile();
    readText(value["cdc"], audio.codec);
    readNumber(value["pt"], audio.payloadType);
    readNumber(value["fec"], audio.fec);
    readNumber(value["rpt"], audio.redPayloadType);
    readNumber(value["srtp"], audio.srtp);
    readNumber(value["pkttime"], audio.packetTimeMs);
    readNumber(value["cdckbr"], audio.kbps);
    profile.setAudioProfile(audio);
}

/// Gives the layer's bit rate if the value names one, else 0.
uint32_t readLayer(const JsonValue& value, SpatialLayer& layer) {
    readNumber(value["wid"], layer.width, MaxPictureSide);
    readNumber(value["hei"], layer.height, MaxPictureSide);
    if (const double rate = value["fr"].toReal(); value["fr"].isPrimitive() && rate > 0 && rate <= MaxFrameRate)
        layer.frameRate = float(rate);

    const JsonValue::Elements& rates = value["pbrs"].elements();
    if (rates.empty())
        return 0;
    for (size_t level = 0; level < layer.levelRates.size(); ++level)
        readNumber(rates[std::min(level, rates.size() - 1)], layer.levelRates[level]);
    layer.bitrate = layer.levelRates.back();
    return layer.bitrate;
}

void readLayers(const JsonValue& value, VideoLayersProfile& layers) {
    readNumber(value["slnum"], layers.spatialLayers, MaxSpatialLayers);
    readNumber(value["tlnum"], layers.temporalLayers);
    if (value["lprof"].isArray()) {
        const JsonValue::Elements& given = value["lprof"].elements();
        layers.totalBitrate = 0;
        for (size_t i = 0; i < std::min(given.size(), layers.layers.size()); ++i)
            layers.totalBitrate += readLayer(given[i], layers.layers[i]);
    }
    // With a layer that has no size, none could be encoded.
    const auto sized = std::ranges::find_if_not(layers.layers, &SpatialLayer::hasSize) - layers.layers.begin();
    layers.spatialLayers = std::min<int>(layers.spatialLayers, sized);
}

void readVideo(const JsonValue& value, VideoKind kind, MediaProfile& profile) {
    VideoProfile codec = profile.getVideoProfile(kind);
    readText(value["cdc"], codec.codec);
    readNumber(value["pt"], codec.payloadType);
    readNumber(value["fec"], codec.fec);
    readNumber(value["fpt"], codec.fecPayloadType);
    readNumber(value["rpt"], codec.redPayloadType);
    readNumber(value["srtp"], codec.srtp);
    profile.setVideoProfile(kind, codec);

    // The grade comes first, since it says which layers are meant.
    if (kind == VideoKind::Camera && value["vidqg"].isPrimitive())
        profile.setQualityGrade(value["vidqg"].toInteger());
    VideoLayersProfile layers = profile.getLayersProfile(kind);
    readLayers(value, layers);
    profile.setVideoProfile(kind, layers);
}

} // namespace

VyxEvent readReplyType(const JsonValue& reply) {
    constexpr std::pair<std::string_view, VyxEvent> Types[] = {{"actor", VyxEvent::Actors},
                                                               {"join", VyxEvent::Join},
                                                               {"leave", VyxEvent::Leave},
                                                               {"room", VyxEvent::Room},
                                                               {"chat", VyxEvent::Chat}};
    for (const auto& [word, type] : Types)
        if (word == reply["rep"].written())
            return type;
    return VyxEvent::None;
}

VyxError reasonToError(std::string_view word) {
    constexpr std::pair<std::string_view, VyxError> Codes[] = {
        {"permission", VyxNotPermitted},
        {"full", VyxFull},
        {"password", VyxWrongPassword},
        {"timeout", VyxTimeout},
        {"protocol", VyxWrongProtocol},
        {"mediaversion", VyxWrongVersion},
        {"signalversion", VyxWrongVersion},
        {"over", VyxOver},
        {"kick", VyxKicked},
        {"hide", VyxHidden},
    };
    for (const auto& [known, code] : Codes)
        if (known == word)
            return code;
    return VyxOk;
}

std::optional<std::string> readJoinReply(const JsonValue& reply, RoomInfo& room, ActorInfos& actors,
                                         MediaProfile& profile) {
    if (!readRoomInfo(reply["room"], room))
        return "no room info";
    if (const JsonValue& mode = reply["room"]["mode"]; mode.isScalar())
        room.mode = int(mode.toInteger());

    if (!reply["actor"].isObject())
        return "no actor info";
    for (const auto& [id, value] : reply["actor"].members())
        if (!readActorInfo(value, actors[id]))
            return "invalid actor info";

    const JsonValue& keys = reply["srtp"];
    if (!keys.isObject())
        return "no srtp info";
    readText(keys["aud"], room.keys.audio);
    readText(keys["vid"], room.keys.video);
    readText(keys["scr"], room.keys.screen);

    readAudio(reply["media"]["aud"], profile);
    readVideo(reply["media"]["vid"], VideoKind::Camera, profile);
    readVideo(reply["media"]["scr"], VideoKind::Screen, profile);
    return std::nullopt;
}

bool readRoomInfo(const JsonValue& value, RoomInfo& room) {
    readText(value["title"], room.title);
    readText(value["psswrd"], room.password);
    readText(value["screen"], room.screen);
    readText(value["dat"], room.data);
    return value.isObject();
}

bool readActorInfo(const JsonValue& value, ActorInfo& actor) {
    readText(value["nick"], actor.nick);
    readNumber(value["role"], actor.roles);
    readNumber(value["state"], actor.states);
    readNumber(value["idx"], actor.idx);
    return value.isObject();
}

} // namespace vyx
