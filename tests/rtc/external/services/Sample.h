#pragma once

#include "rtc/external/src/Account/Account.h"
#include "rtc/external/src/Endpoint/Endpoint.h"
#include "rtc/external/src/Group/Group.h"
#include "rtc/external/src/Message/Message.h"
#include "rtc/external/src/User/User.h"
#include "rtc/external/src/UserStorage/UserStorage.h"

#include <string>

/// The bytes of sample values, made without the codec, from a layout:
///     s, x    String, Stream          b, c, i, l    bool, byte, int, long
///     0       a record's version      [...]         a container with one element
///     m       [ss], a String map      v             [s], a set or vector of Strings
/// The values are numbered as they come, so no two can change places unseen.
std::string bytesOf(std::string_view layout);

/// Gives variables the values that `bytesOf` gives their layout.
class Sample {
public:
    template <class... T>
    void operator()(T&... values) {
        (fill(values), ...);
    }

private:
    void fill(Common::String& text) { text = "s" + std::to_string(++_count); }
    void fill(Common::Stream& data) { data = Common::Stream("x" + std::to_string(++_count)); }
    void fill(Common::WireScalar auto& number) { number = ++_count; }
    void fill(Group::RelationType& type) { type = Group::RelationType(++_count); }

    template <Common::WireContainer T>
    void fill(T& container) {
        if constexpr (requires { typename T::mapped_type; }) {
            std::pair<typename T::key_type, typename T::mapped_type> entry;
            (*this)(entry.first, entry.second);
            container = {entry};
        } else {
            typename T::value_type element;
            fill(element);
            container = {element};
        }
    }

    // In the order of the wire, whatever the record's own list says.
    void fill(Account::Request& r) { (*this)(r.command, r.params, r.callParams); }
    void fill(Account::OfflineMessage& r) { (*this)(r.receiver, r.props, r.content); }
    void fill(Endpoint::P2pHost& r) { (*this)(r.firstHost, r.firstPort, r.secondHost, r.secondPort); }
    void fill(Endpoint::EndpointStatistics& r) { (*this)(r.p2pBytes, r.serverBytes); }
    void fill(Group::Relation& r) { (*this)(r.type, r.value, r.props); }
    void fill(rtc::Message::MsgContent& r) { (*this)(r.type, r.body, r.streams, r.longValue, r.params); }
    void fill(rtc::Message::MsgEntry& r) { (*this)(r.msgId, r.time, r.sender, r.content); }
    void fill(rtc::Message::MsgBatch& r) { (*this)(r.msgs, r.longValue, r.intValue); }
    void fill(rtc::Message::BoxState& r) { (*this)(r.readMsgId, r.lastMsgId, r.strValue); }
    void fill(rtc::User::Relation& r) { (*this)(r.type, r.id); }
    void fill(rtc::User::AuthMode& r) { (*this)(r.mode, r.params); }
    void fill(rtc::User::RelationEntry& r) { (*this)(r.text1, r.text2, r.flag); }
    void fill(UserStorage::PathInfoEntry& r) { (*this)(r.value1, r.text1, r.text2, r.value2, r.byteValue); }

    int _count = 0;
};

/// By the codec, without the stream's type.
template <class... T>
std::string encoded(const T&... values) {
    const auto out = Common::OputStream::create();
    encode(*out, std::tie(values...));
    return std::string(out->getStream().view().substr(1));
}
