#include "rtc/external/src/Stun/StunMessage.h"

#include "Common/Util.h"

#include <algorithm>
#include <arpa/inet.h>

using namespace Common;

namespace Stun {
namespace {

constexpr std::size_t HeaderSize = 20;
constexpr std::size_t CookieOffset = 4;
constexpr std::size_t IdOffset = 8;
constexpr int Cookie = 0x2112A442;

constexpr short BindingRequest = 0x0001;
constexpr short BindingSuccess = 0x0101;

constexpr std::size_t AttributeHeaderSize = 4;
constexpr short MappedAddress = 0x0001;
constexpr short XorMappedAddress = 0x0020;
constexpr short Lifetime = 0x000D;

constexpr short AddressSize = 8;
constexpr unsigned char FamilyIpv4 = 1;
constexpr int OneYearInSeconds = 31536000;

std::optional<Address> findMappedAddress(Bytes attributes) {
    while (attributes.size() >= AttributeHeaderSize) {
        const auto type = rtc::loadBigEndian<short>(&attributes[0]);
        const std::size_t size = rtc::loadBigEndian<std::uint16_t>(&attributes[2]);
        const Bytes value = attributes.subspan(AttributeHeaderSize);
        const std::size_t padded = (size + 3) / 4 * 4;
        if (padded > value.size())
            break;
        if ((type == XorMappedAddress || type == MappedAddress) && size == AddressSize && value[1] == FamilyIpv4)
            return Address{formatString("%d.%d.%d.%d", value[4], value[5], value[6], value[7]),
                           rtc::loadBigEndian<std::uint16_t>(&value[2])};
        attributes = value.subspan(padded);
    }
    return std::nullopt;
}

Stream encodeMessage(short type, const TransactionId& id, const Stream& attributes) {
    Stream message;
    message.putTailShort(type);
    message.putTailShort(short(attributes.size()));
    message.putTailInt(Cookie);
    message.putTail(id.data(), int(id.size()));
    message += attributes;
    return message;
}

} // namespace

std::optional<Binding> decodeBinding(Bytes packet) {
    if (packet.size() < HeaderSize || rtc::loadBigEndian<int>(&packet[CookieOffset]) != Cookie)
        return std::nullopt;
    const auto type = rtc::loadBigEndian<short>(packet.data());
    if (type != BindingRequest && type != BindingSuccess)
        return std::nullopt;
    Binding binding;
    binding.isRequest = type == BindingRequest;
    std::copy_n(&packet[IdOffset], binding.id.size(), binding.id.begin());
    if (!binding.isRequest)
        binding.mapped = findMappedAddress(packet.subspan(HeaderSize));
    return binding;
}

Stream encodeBindingRequest(const TransactionId& id) {
    return encodeMessage(BindingRequest, id, {});
}

std::optional<Stream> encodeBindingSuccess(const TransactionId& id, const Address& requester) {
    in_addr host{};
    if (inet_pton(AF_INET, requester.host.c_str(), &host) != 1)
        return std::nullopt;
    Stream attributes;
    attributes.putTailShort(XorMappedAddress);
    attributes.putTailShort(AddressSize);
    attributes.putTailShort(FamilyIpv4);
    attributes.putTailShort(short(requester.port));
    attributes.putTail(&host, sizeof host);
    attributes.putTailShort(Lifetime);
    attributes.putTailShort(sizeof OneYearInSeconds);
    attributes.putTailInt(OneYearInSeconds);
    return encodeMessage(BindingSuccess, id, attributes);
}

} // namespace Stun
