#pragma once

#include "rtc/mme/srtp/CryptHooks.h"

#include <array>
#include <memory>
#include <mutex>

namespace rtc {

/// The three encryption layers of a stream. A packet is encrypted by the enabled ones from 2 down, and decrypted from 0
/// up; when none takes part it is copied. Any thread may use it, also while packets flow; no lock is held around a
/// hook.
class CryptLayers {
public:
    static constexpr uint32_t Count = 3;

    /// Both fail for a layer that doesn't exist. A packet that is on its way still sees the old state.
    int install(uint32_t layer, CryptHooks hooks);
    int enable(uint32_t layer, bool on);
    bool anyEnabled() const;

    /// Give the length of the output; 0 when the packet is dropped, also for want of room.
    int encrypt(uint32_t streamId, bool isRtp, ByteSpan input, std::span<uint8_t> output) const;
    int decrypt(uint32_t streamId, bool isRtp, ByteSpan input, std::span<uint8_t> output, PacketSource from = {}) const;

private:
    struct Layer {
        bool enabled = false;
        std::shared_ptr<const CryptHooks> hooks;
    };

    /// Null for a layer that is off.
    std::array<std::shared_ptr<const CryptHooks>, Count> enabledHooks() const;

    mutable std::mutex _mutex;
    std::array<Layer, Count> _layers;
};

} // namespace rtc
