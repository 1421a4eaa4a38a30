#pragma once

#include "app/base/Number.h"
#include "app/base/Property.h"

#include <QDateTime>
#include <QJsonValue>

#include <span>

namespace mirovo {

/// Models are shared: every screen that holds one sees what is merged into it.
template <class M>
using Ref = std::shared_ptr<M>;
template <class M>
using Refs = std::vector<Ref<M>>;

struct Field;
using Fields = std::span<const Field>;

/// A record that the mapper (Mapper.h) fills from JSON. What the JSON lacks stays empty: a null QString, an unset
/// Number, an invalid QDateTime, a null Ref, an empty list. Always made with `std::make_shared`.
class Model : public std::enable_shared_from_this<Model> {
public:
    Model() = default;
    Model(const Model&) = delete;
    Model& operator=(const Model&) = delete;
    virtual ~Model() = default;

    /// Which key of the JSON goes into which member.
    virtual Fields fields() const = 0;
    /// Runs once when a new model has been filled from `json`; not after a merge.
    virtual void didMap(const QJsonObject& /*json*/) {}

protected:
    template <class M>
    static Ref<M> refTo(M* self) {
        return std::static_pointer_cast<M>(self->shared_from_this());
    }
};

} // namespace mirovo
