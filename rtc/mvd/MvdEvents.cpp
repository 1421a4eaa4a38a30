#include "rtc/mvd/MvdEvents.h"

#include "rtc/mvd/Module.h"

using namespace rtc::mvd;

int Mvd_EvntSetCallback(MVD_EVNT_CALLBACK callback) {
    const auto set = [&](MvdwEngine& engine) {
        engine.listeners().setCallback(std::move(callback));
        return ZOS_OK;
    };
    return enter().run(set).log(".");
}

int Mvd_EvntRegister(uint32_t mask, bool enable) {
    const auto set = [&](MvdwEngine& engine) {
        engine.listeners().setMaskBits(mask, enable);
        return ZOS_OK;
    };
    return enter().run(set).log("mask %u %s.", mask, rtc::enableOrDisable(enable));
}

int Mvd_EvntAddCallback(const void* key, MVD_EVNT_CALLBACK callback, uint32_t mask) {
    return enter()
        .run([&](MvdwEngine& engine) { return engine.listeners().add(key, std::move(callback), mask); })
        .log("mask %u .", mask);
}

int Mvd_EvntRemoveCallback(const void* key) {
    return enter().run([&](MvdwEngine& engine) { return engine.listeners().remove(key); }).log(".");
}
