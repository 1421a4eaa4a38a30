#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// An industry class.
class TradeSpecies : public Model {
public:
    Property<QString> speciesId;
    Property<QString> name;
    Property<QString> iconUrl;
    Property<Number> currentId;
    Property<Refs<TradeSpecies>> speciesList; ///< Its sub-classes.

    /// The top-level classes.
    static Signal<Refs<TradeSpecies>> tradeBaseList();
    /// The top-level classes with their sub-classes.
    static Signal<Refs<TradeSpecies>> allTradeSpeciesList();
    static Signal<Refs<TradeSpecies>> tradeSpeciesListWithId(const QString& parentId);

    Fields fields() const override;
};

} // namespace mirovo
