#pragma once

#include "app/base/HttpClient.h"
#include "app/base/Mapper.h"

namespace mirovo::api {

/// What a request function returns: the signal of the answer's payload, and the shapes that models give it.
class [[nodiscard]] Payload : public Signal<QJsonValue> {
public:
    /// `sent` is the form with which the request was made.
    Payload(Signal<QJsonValue> signal, HttpClient::Parameters sent = {})
        : Signal(std::move(signal)), _sent(std::move(sent)) {}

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

    // For what the service saves. It may do so without sending the record back, or send only its id, and it has saved
    // it all the same.

    /// What the answer leaves out is as it was sent, if the form calls it what the record does.
    Payload withSent() const;
    /// In place of an answer that has nothing of what was sent, that of `record`, if there is one.
    Payload orAnswerOf(const Payload& record) const;
    /// As `mergedInto`, with what is known of the record.
    template <class M>
    Signal<Ref<M>> savedInto(Ref<M> model) const {
        return map([model](const QJsonValue& payload) { return mergeModel(model, payload).valueOr(model); });
    }
    /// The same for a new record.
    template <class M>
    Signal<Ref<M>> toSaved() const {
        return map([](const QJsonValue& payload) {
            const auto model = std::make_shared<M>();
            return mergeModel(model, payload).valueOr(model);
        });
    }

private:
    HttpClient::Parameters _sent;
};

} // namespace mirovo::api
