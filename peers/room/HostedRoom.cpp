#include "peers/room/HostedRoom.h"

#include "rtc/src/client/signalling/Replies.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <algorithm>

namespace peers {
namespace {

using vyx::JsonValue;

constexpr int64_t SilenceLimitMs = 60'000;

JsonValue text(const std::string& written) {
    return JsonValue::text(JsonValue::escapeOnce(written));
}

/// {"pub":word,key:value}
JsonValue message(const char* word, const char* key, JsonValue value) {
    JsonValue result;
    result.member("pub") = JsonValue::text(word);
    result.member(key) = std::move(value);
    return result;
}

JsonValue single(const std::string& key, JsonValue value) {
    JsonValue result;
    result.member(key) = std::move(value);
    return result;
}

JsonValue describe(const Member& member) {
    JsonValue actor;
    actor.member("nick") = text(member.info.nick);
    actor.member("role") = JsonValue::number(member.info.roles);
    actor.member("state") = JsonValue::number(member.info.states);
    actor.member("idx") = JsonValue::number(member.info.idx);
    return actor;
}

void changeBits(uint32_t& bits, const JsonValue& value, const JsonValue& mask) {
    if (!value.isScalar())
        return;
    const uint32_t changed = mask.isScalar() ? mask.toInteger() : UINT32_MAX;
    bits = (bits & ~changed) | (value.toInteger() & changed);
}

} // namespace

JsonValue replyTo(const std::string& word, const std::optional<std::string>& refusal) {
    JsonValue reply;
    reply.member("rep") = text(word);
    reply.member("ret") = JsonValue::text(refusal ? "f" : "t");
    if (refusal)
        reply.member("reason") = text(*refusal);
    return reply;
}

bool expectsReply(const std::string& word) {
    return word == "join" || word == "leave" || word == "kick" || word == "actor" || word == "room";
}

HostedRoom::HostedRoom(Wires& wires, const std::string& id, const RoomSettings& settings)
    : _wires(wires), _capacity(settings.capacity),
      _qualityGrade(settings.qualityGrade), _room{.id = id,
                                                  .info = {.title = settings.title,
                                                           .password = settings.password,
                                                           .data = settings.data,
                                                           .keys = vyx::SrtpKeys::draw(),
                                                           .mode = int(settings.mode)}} {
    _room.profile.setQualityGrade(_qualityGrade);
}

void HostedRoom::receiveRequest(const std::string& from, const JsonValue& request) {
    const std::string& word = request["req"].written();
    if (word == "join") {
        onJoin(from, request);
    } else if (word == "leave") {
        send(from, replyTo(word));
        removeQuietly(from, "leave");
    } else if (Member* const member = _room.find(from)) {
        member->sinceHeard.restart();
        onMemberRequest(*member, word, request);
    } else if (expectsReply(word)) {
        send(from, replyTo(word, "permission"));
    }
    if (!isPerActor())
        _forwarder.rearrange();
}

void HostedRoom::onJoin(const std::string& from, const JsonValue& request) {
    if (const std::optional<std::string> refusal = joinRefusal(from, request)) {
        send(from, replyTo("join", refusal));
        return;
    }
    Member& member = admit(from, request["srtp"].write());
    const int idx = member.info.idx;
    vyx::readActorInfo(request["actor"][from], member.info);
    member.info.idx = idx;
    send(from, joinReply());
    publish(message("join", "actor", single(from, describe(member))), from);
}

std::optional<std::string> HostedRoom::joinRefusal(const std::string& from, const JsonValue& request) {
    if (request["ver"].written() != "1")
        return "signalversion";
    if (request["media"]["mdver"].written() != vyx::MediaProfile::MediaVersion)
        return "mediaversion";
    if (request["actor"].members().size() != 1)
        return "protocol";
    if (!request["actor"][from].isObject())
        return "permission";
    if (request["room"]["psswrd"].written() != _room.info.password)
        return "password";
    if (!_room.find(from) && _room.members.size() >= _capacity)
        return "full";
    return std::nullopt;
}

Member& HostedRoom::admit(const std::string& id, const std::string& offeredKeys) {
    if (Member* const known = _room.find(id); known && known->offeredKeys == offeredKeys)
        return *known;
    removeQuietly(id, "timeout");

    const auto isTaken = [this](const auto& entry) { return entry.second.info.idx == _lastIndex; };
    while (++_lastIndex == 0 || std::ranges::any_of(_room.members, isTaken)) {
    }
    const auto sendDatagram = [this, id](rtc::ByteSpan datagram) { _wires.sendDatagram(id, _room.id, datagram); };
    Member& member = _room.members.try_emplace(id, id, sendDatagram).first->second;
    member.info.idx = _lastIndex;
    member.offeredKeys = offeredKeys;
    return member;
}

JsonValue HostedRoom::joinReply() const {
    JsonValue reply = replyTo("join");
    JsonValue& room = reply.member("room");
    room.member("title") = text(_room.info.title);
    room.member("psswrd") = text(_room.info.password);
    room.member("screen") = text(_room.info.screen);
    room.member("dat") = text(_room.info.data);
    room.member("mode") = JsonValue::number(_room.info.mode);
    for (const auto& [id, member] : _room.members)
        reply.member("actor").member(id) = describe(member);
    reply.member("srtp") = _room.info.keys.toJson();
    reply.member("media").member("vid").member("vidqg") = JsonValue::number(_qualityGrade);
    return reply;
}

void HostedRoom::onMemberRequest(Member& from, const std::string& word, const JsonValue& request) {
    if (expectsReply(word))
        send(from.id, replyTo(word));
    if (word == "kick") {
        remove(addressed(request), "kick");
    } else if (word == "actor") {
        onActor(request);
    } else if (word == "room") {
        onRoom(request["room"]);
    } else if (word == "chat") {
        onChat(from, request);
    } else if (word == "sub") {
        onSubscribe(from, request["vid"]);
    } else if (word == "unsub") {
        for (const JsonValue& id : request["vid"].elements())
            from.feeds.erase(id.written());
    } else if (word == "heart") {
        // The client ignores it, but hears that we are there. Alone in a per-actor room it would hear nothing else.
        send(from.id, single("pub", JsonValue::text("heart")));
    }
}

void HostedRoom::onActor(const JsonValue& request) {
    const JsonValue& changes = request["attr"];
    JsonValue changed;
    for (const std::string& id : addressed(request)) {
        Member& member = *_room.find(id);
        if (changes["nick"].isScalar())
            member.info.nick = changes["nick"].written();
        changeBits(member.info.roles, changes["role"], changes["rolemsk"]);
        changeBits(member.info.states, changes["state"], changes["statmsk"]);
        changed.member(id) = describe(member);
    }
    if (!changed.isEmpty())
        publish(message("actor", "actor", std::move(changed)));
}

void HostedRoom::onRoom(const JsonValue& changes) {
    JsonValue changed;
    for (const char* const key : {"title", "psswrd", "screen", "dat"})
        if (changes[key].isScalar())
            changed.member(key) = text(changes[key].written());
    if (changed.isEmpty())
        return;
    if (changed["screen"].isScalar())
        setSharer(changed["screen"].written());
    vyx::readRoomInfo(changed, _room.info);
    publish(message("room", "room", std::move(changed)));
}

void HostedRoom::setSharer(const std::string& id) {
    if (id == _room.info.screen)
        return;
    _room.info.screen = id;
    // The new sharer's picture begins with a key frame.
    for (auto& [memberId, member] : _room.members)
        if (const auto feed = member.feeds.find(_room.id); feed != member.feeds.end())
            feed->second.grant({});
}

void HostedRoom::onChat(const Member& from, const JsonValue& request) {
    const JsonValue chat = message("chat", "chat", single(from.id, text(request["text"].written())));
    for (const std::string& id : addressed(request))
        send(id, chat);
}

void HostedRoom::onSubscribe(Member& from, const JsonValue& pictures) {
    JsonValue tags;
    for (const auto& [id, wish] : pictures.members()) {
        const int64_t spatial = wish["spalev"].toInteger();
        const int64_t temporal = wish["temlev"].toInteger();
        if (spatial < 0 || temporal < 0 || (id != _room.id && !_room.find(id))) {
            from.feeds.erase(id);
            continue;
        }
        from.feeds[id].subscribed = {int(std::min<int64_t>(spatial, vyx::MaxSpatialLayers - 1)),
                                     int(std::min<int64_t>(temporal, vyx::MaxTemporalLevel - 1)) + 1};
        if (!wish["rendtag"].written().empty())
            tags.member(id) = text(wish["rendtag"].written());
    }
    if (!tags.isEmpty())
        send(from.id, message("focus", "render", std::move(tags)));
}

VyxActorIds HostedRoom::addressed(const JsonValue& request) const {
    const JsonValue::Elements& listed = request["actorId"].elements();
    const bool inverse = request["inverse"].written() == "t";
    VyxActorIds ids = memberIds();
    std::erase_if(ids, [&](const std::string& id) {
        return (std::ranges::count(listed, id, &JsonValue::written) > 0) == inverse;
    });
    return ids;
}

VyxActorIds HostedRoom::memberIds() const {
    VyxActorIds ids;
    for (const auto& [id, member] : _room.members)
        ids.push_back(id);
    return ids;
}

void HostedRoom::remove(const VyxActorIds& ids, const std::string& reason) {
    JsonValue reasons;
    for (const std::string& id : ids)
        if (_room.find(id))
            reasons.member(id) = text(reason);
    if (reasons.isEmpty())
        return;
    publish(message("leave", "actor", std::move(reasons)));
    for (const std::string& id : ids)
        forget(id);
}

void HostedRoom::removeQuietly(const std::string& id, const std::string& reason) {
    if (!_room.find(id))
        return;
    publish(message("leave", "actor", single(id, text(reason))), id);
    forget(id);
}

void HostedRoom::forget(const std::string& id) {
    _room.members.erase(id);
    for (auto& [memberId, member] : _room.members)
        member.feeds.erase(id);
    if (id == _room.info.screen)
        onRoom(single("screen", text({})));
}

void HostedRoom::send(const std::string& to, const JsonValue& value) {
    _wires.sendText(to, _room.id, value.write());
}

void HostedRoom::publish(const JsonValue& value, const std::string& except) {
    for (const auto& [id, member] : _room.members)
        if (id != except)
            send(id, value);
}

bool HostedRoom::receiveDatagram(const std::string& from, const std::string& to, rtc::ByteSpan datagram) {
    Member* const sender = _room.find(from);
    if (!sender || (isPerActor() ? !_room.find(to) : to != _room.id))
        return false;
    sender->sinceHeard.restart();
    if (!isPerActor()) {
        _forwarder.receive(*sender, datagram);
    } else {
        // A client heads its control datagrams with the addressee's index, but finds the session by the sender's.
        rtc::Bytes passed(datagram.begin(), datagram.end());
        rtc::ByteWriter(std::span(passed)).u16(sender->info.idx);
        _wires.sendDatagram(to, _room.id, passed);
    }
    return true;
}

void HostedRoom::process() {
    VyxActorIds silent = memberIds();
    std::erase_if(silent,
                  [this](const std::string& id) { return _room.find(id)->sinceHeard.elapsed() < SilenceLimitMs; });
    remove(silent, "timeout");
    if (!isPerActor())
        _forwarder.process();
}

} // namespace peers
