#include "peers/cloud/services/Services.h"

using namespace Common;

namespace peers {
namespace {

/// A user has one box for each user who has written to them, named by that user's id.
class Messages final : public CloudService<rtc::Message::MessageServer> {
public:
    using CloudService::CloudService;

    bool send(const Call& call, const String& receiver, const rtc::Message::MsgContent& content, String& boxId,
              long long& messageId) override {
        CloudAccount* account = state().findAccount(receiver);
        if (!account)
            throw Exception("account-error");
        const Caller sender = callerOf(call);
        boxId = sender.userId;
        MessageBox& box = account->boxes[boxId];
        messageId = std::ssize(box.messages);
        box.updated = getCurTimeMs();
        rtc::Message::MsgEntry& entry =
            box.messages.emplace_back(rtc::Message::MsgEntry{messageId, box.updated, sender.userId, content});
        entry.content.params["account"] = sender.accountId;

        state().pushMessage(*account, "Message.MoreMessage",
                            {{"type", content.type},
                             {"msgId", String(messageId)},
                             {"time", String(entry.time)},
                             {"sender", entry.sender},
                             {"account", sender.accountId},
                             {"body", content.body},
                             {"boxId", boxId}},
                            {});
        return true;
    }

    bool recv(const Call& call, const String& boxId, const long long& first, const int& maxCount,
              rtc::Message::MsgBatch& batch) override {
        for (const rtc::Message::MsgEntry& entry : box(call, boxId).messages) {
            if (entry.msgId >= first && std::ssize(batch.msgs) < maxCount)
                batch.msgs[entry.msgId] = entry;
        }
        return true;
    }

    bool setRead(const Call& call, const String& boxId, const long long& messageId) override {
        MessageBox& marked = box(call, boxId);
        marked.readMark = std::clamp<long long>(messageId, marked.readMark, std::ssize(marked.messages) - 1);
        marked.updated = getCurTimeMs();
        return true;
    }

    bool getUpdateBoxs(const Call& call, const long long& since, rtc::Message::BoxStateMap& boxes,
                       long long& now) override {
        for (const auto& [id, box] : state().loginOf(call).account.boxes) {
            if (box.updated >= since)
                boxes[id] = {box.readMark, std::ssize(box.messages) - 1, {}};
        }
        now = getCurTimeMs();
        return true;
    }

private:
    MessageBox& box(const Call& call, const String& id) const {
        auto& boxes = state().loginOf(call).account.boxes;
        if (const auto entry = boxes.find(id); entry != boxes.end())
            return entry->second;
        throw Exception("box-error");
    }
};

} // namespace

Server makeMessage(const Handle<CloudState>& state) {
    return makeHandle<Messages>(state);
}

} // namespace peers
