#pragma once

#include "app/base/Model.h"

#include <QJsonArray>
#include <QJsonObject>

// From JSON to models. A model lists its fields once:
//
//     Fields Tag::fields() const {
//         static constexpr Field table[] = {required<&Tag::tagId>("id"), field<&Tag::name>("name")};
//         return table;
//     }

namespace mirovo {

/// The codes of `Error::mapperDomain`.
enum class MapperError { InvalidData = 1, NilInput = 5 };

/// A new model from an object.
template <class M>
Result<Ref<M>> mapModel(const QJsonValue& json);

/// New models from a list: nested lists are flattened, other things than objects skipped, and the first element that
/// fails is the failure of all. Nothing and null are the empty list.
template <class M>
Result<Refs<M>> mapModels(const QJsonValue& json);

/// Writes the keys that `json` has into `model`, where null clears an optional field. On failure nothing is written.
template <class M>
Result<Ref<M>> mergeModel(const Ref<M>& model, const QJsonValue& json);

/// A single value, read as a field would read it; empty where a field would stay empty or fail.
QString textOf(const QJsonValue& json);
Number numberOf(const QJsonValue& json);
QStringList textsOf(const QJsonValue& json);

/// An array, or what services write in place of one: `""` or `{}` when it is empty, and `{"1": …, "3": …}` when some of
/// its elements were taken out. None for anything else. Read every list with this.
std::optional<QJsonArray> listOf(const QJsonValue& json);

struct Field {
    enum class Read { Value, Nothing, Mismatch };

    /// With a dot, it names a member of a nested object.
    std::string_view key;
    bool isRequired;
    /// Converts the JSON and, given a model, writes it there.
    Read (*read)(const QJsonValue& json, Model* model);
};

namespace mapper {

using Read = Field::Read;

Read convert(const QJsonValue& json, QString& value);
Read convert(const QJsonValue& json, Number& value);
Read convert(const QJsonValue& json, qint64& value);
Read convert(const QJsonValue& json, QDateTime& value);
Read convert(const QJsonValue& json, QStringList& value);
Read convert(const QJsonValue& json, QJsonArray& value);

template <class M>
Read convert(const QJsonValue& json, Ref<M>& value) {
    value = json.isObject() ? mapModel<M>(json).valueOr(nullptr) : nullptr;
    return value ? Read::Value : Read::Nothing;
}

template <class M>
Read convert(const QJsonValue& json, Refs<M>& value) {
    const Result<Refs<M>> models = mapModels<M>(json);
    value = models.valueOr({});
    return models ? Read::Value : Read::Mismatch;
}

template <class T>
T valueIn(const T&);
template <class T>
T valueIn(const Property<T>&);
template <class M, class T>
M* classOf(T M::*);

template <auto member>
Read readMember(const QJsonValue& json, Model* model) {
    auto* const target = static_cast<decltype(classOf(member))>(model);
    decltype(valueIn(target->*member)) value{};
    const Read read = json.isNull() ? Read::Nothing : convert(json, value);
    if (target)
        target->*member = std::move(value);
    return read;
}

std::optional<Error> fill(Model& model, const QJsonValue& json);
std::optional<Error> merge(Model& model, const QJsonValue& json);
std::optional<Error> forEachObject(const QJsonValue& json,
                                   const std::function<std::optional<Error>(const QJsonValue&)>& visit);

} // namespace mapper

/// A field that may be missing or null. `member` is a `Property` or a plain member.
template <auto member>
constexpr Field field(std::string_view key) {
    return {key, false, mapper::readMember<member>};
}

/// A field without which the model fails to map.
template <auto member>
constexpr Field required(std::string_view key) {
    return {key, true, mapper::readMember<member>};
}

template <class M>
Result<Ref<M>> mapModel(const QJsonValue& json) {
    auto model = std::make_shared<M>();
    if (auto error = mapper::fill(*model, json))
        return *error;
    return model;
}

template <class M>
Result<Refs<M>> mapModels(const QJsonValue& json) {
    Refs<M> models;
    const auto append = [&](const QJsonValue& element) {
        return mapper::fill(*models.emplace_back(std::make_shared<M>()), element);
    };
    if (auto error = mapper::forEachObject(json, append))
        return *error;
    return models;
}

template <class M>
Result<Ref<M>> mergeModel(const Ref<M>& model, const QJsonValue& json) {
    // A follower of one of the fields may drop the caller's hold on the model.
    const Ref<M> held = model;
    if (auto error = mapper::merge(*held, json))
        return *error;
    return held;
}

} // namespace mirovo
