#include "rtc/mme/common/CryptLayers.h"

#include "rtc/src/util/Result.h"

#include <algorithm>

namespace rtc {
namespace {

/// A packet on its way through the layers.
class Passage {
public:
    Passage(ByteSpan input, std::span<uint8_t> output) : _packet(input), _output(output) {}

    template <class Hook, class... More>
    void through(const Hook& hook, uint32_t streamId, More... more) {
        if (!hook || _packet.empty())
            return;
        // A hook's input and output never overlap.
        if (_inOutput)
            _packet = copyTo(_between);
        if (_packet.empty())
            return;
        const int length = hook(streamId, _packet, _output, more...);
        _packet = length > 0 && size_t(length) <= _output.size() ? _output.first(length) : ByteSpan();
        _inOutput = true;
    }

    int finish() const { return int(_inOutput ? _packet.size() : copyTo(_output).size()); }

private:
    ByteSpan copyTo(std::span<uint8_t> room) const {
        if (_packet.size() > room.size())
            return {};
        std::ranges::copy(_packet, room.begin());
        return room.first(_packet.size());
    }

    /// Empty once it is dropped.
    ByteSpan _packet;
    const std::span<uint8_t> _output;
    bool _inOutput = false;
    std::array<uint8_t, 1500> _between;
};

} // namespace

int CryptLayers::install(uint32_t layer, CryptHooks hooks) {
    if (layer >= Count)
        return ZOS_FAILED;
    auto exchanged = std::make_shared<const CryptHooks>(std::move(hooks));
    const std::lock_guard lock(_mutex);
    _layers[layer].hooks.swap(exchanged);
    return ZOS_OK;
}

int CryptLayers::enable(uint32_t layer, bool on) {
    if (layer >= Count)
        return ZOS_FAILED;
    const std::lock_guard lock(_mutex);
    _layers[layer].enabled = on;
    return ZOS_OK;
}

bool CryptLayers::anyEnabled() const {
    const std::lock_guard lock(_mutex);
    return std::ranges::any_of(_layers, &Layer::enabled);
}

int CryptLayers::encrypt(uint32_t streamId, bool isRtp, ByteSpan input, std::span<uint8_t> output) const {
    auto layers = enabledHooks();
    std::ranges::reverse(layers);
    Passage passage(input, output);
    for (const auto& hooks : layers) {
        if (hooks)
            passage.through(isRtp ? hooks->encryptRtp : hooks->encryptRtcp, streamId);
    }
    return passage.finish();
}

int CryptLayers::decrypt(uint32_t streamId, bool isRtp, ByteSpan input, std::span<uint8_t> output,
                         PacketSource from) const {
    Passage passage(input, output);
    for (const auto& hooks : enabledHooks()) {
        if (hooks)
            passage.through(isRtp ? hooks->decryptRtp : hooks->decryptRtcp, streamId, from);
    }
    return passage.finish();
}

std::array<std::shared_ptr<const CryptHooks>, CryptLayers::Count> CryptLayers::enabledHooks() const {
    std::array<std::shared_ptr<const CryptHooks>, Count> hooks;
    const std::lock_guard lock(_mutex);
    for (uint32_t layer = 0; layer < Count; ++layer) {
        if (_layers[layer].enabled)
            hooks[layer] = _layers[layer].hooks;
    }
    return hooks;
}

} // namespace rtc
