#pragma once

#include "app/data/Topic.h"
#include "app/data/TradeSpecies.h"
#include "app/data/User.h"

namespace mirovo {

/// A host, with one topic, as listed under an industry class.
class Trade : public Model {
public:
    Property<Ref<User>> user;
    Property<Ref<Topic>> topic;

    /// The class itself, which may be null, and its hosts.
    using Listing = std::pair<Ref<TradeSpecies>, Refs<Trade>>;
    static Signal<Listing> tradeSpecies(qint64 classId, int pageNum);

    Fields fields() const override;
};

} // namespace mirovo
