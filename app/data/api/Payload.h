#pragma once

#include "app/base/Mapper.h"

namespace mirovo::api {

/// What a request function returns: the signal of the answer's payload, and the shapes that models give it.
class [[nodiscard]] Payload : public Signal<QJsonValue> {
public:
    Payload(Signal<QJsonValue> signal) : Signal(std::move(signal)) {}

    /// The value under one key; nothing when the payload is no object.
    Payload at(const char* key) const;

    /// True, whatever the payload holds.
    Signal<bool> toYes() const;
    /// Empty when the payload is no object.
    Signal<QJsonObject> toObject() const;

    template <class M>
    Signal<Ref<M>> toModel() const {
        return tryMap(mapModel<M>);
    }
    template <class M>
    Signal<Refs<M>> toList(const char* key = "list") const {
        return at(key).tryMap(mapModels<M>);
    }
    /// Delivers `model`, which the call keeps alive.
    template <class M>
    Signal<Ref<M>> mergedInto(Ref<M> model) const {
        return tryMap([model](const QJsonValue& payload) { return mergeModel(model, payload); });
    }
};

} // namespace mirovo::api
