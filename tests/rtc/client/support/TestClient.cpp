#include "tests/rtc/client/support/TestClient.h"

#include <utility>

namespace support {

TestClient::TestClient(const std::string& uri) : RoomOperations(streams), id(uri) {
    static int count = 0;
    ZOS_TASK_ID task = ZOS_TASK_NONE;
    Zos_ModTaskStart({.name = "Vyx" + std::to_string(++count % 10'000)}, task);
    services().task = task;

    services().callbacks.setEventCallback([this](bool isReply, VyxEvent type, std::string_view json) {
        {
            const std::lock_guard lock(_mutex);
            const bool isOfMedia = type > VyxEvent::Room && type != VyxEvent::RenderTags;
            (isOfMedia ? _mediaEvents[type] : _events).push_back((isReply ? "reply " : "") + std::string(json));
        }
        if (onEvent)
            onEvent(isReply, type);
    });
    const auto sender = [this](bool isSignal) {
        return [this, isSignal](std::string_view to, rtc::ByteSpan data) {
            const std::lock_guard lock(_mutex);
            _sent.push_back({std::string(to), isSignal, {data.begin(), data.end()}});
            return isSignal ? sendResult.load() : int(data.size());
        };
    };
    configure(uri, sender(true), sender(false));
}

TestClient::~TestClient() {
    disconnect();
    Zos_ModTaskStop(services().task);
}

std::vector<TestClient::Sent> TestClient::takeSent() {
    const std::lock_guard lock(_mutex);
    return std::exchange(_sent, {});
}

std::vector<std::string> TestClient::takeRequests() {
    std::vector<std::string> texts;
    for (const Sent& sent : takeSent())
        if (sent.isSignal)
            texts.emplace_back(rtc::asText(sent.data));
    return texts;
}

std::vector<std::string> TestClient::takeEvents() {
    const std::lock_guard lock(_mutex);
    return std::exchange(_events, {});
}

std::vector<std::string> TestClient::takeEvents(VyxEvent type) {
    const std::lock_guard lock(_mutex);
    return std::exchange(_mediaEvents[type], {});
}

} // namespace support
