#include "rtc/media/video/picture/PictureSource.h"

namespace qivmme {

std::unique_ptr<PictureSource::Subscription> PictureSource::subscribe(Listener listener) {
    auto subscription = std::make_unique<Subscription>(std::move(listener));
    const std::lock_guard lock(_mutex);
    std::erase_if(_slots, [](const auto& slot) { return !slot->isSet(); });
    _slots.push_back(subscription->_slot);
    return subscription;
}

void PictureSource::deliver(const Picture& picture) {
    {
        const std::lock_guard lock(_mutex);
        _last = picture.frame;
    }
    for (const auto& slot : slots())
        slot->call([&](const Listener& listener) { listener.onPicture(picture); });
}

void PictureSource::deliver(rtc::ByteSpan unit, MdlVideoCaptureEncoder& description) {
    for (const auto& slot : slots())
        slot->call([&](const Listener& listener) {
            if (listener.onCodedUnit)
                listener.onCodedUnit(unit, description);
        });
}

I420Frame PictureSource::last() const {
    const std::lock_guard lock(_mutex);
    return _last;
}

PictureSource::Slots PictureSource::slots() const {
    const std::lock_guard lock(_mutex);
    return _slots;
}

} // namespace qivmme
