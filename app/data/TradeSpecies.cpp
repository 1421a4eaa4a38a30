#include "app/data/TradeSpecies.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields TradeSpecies::fields() const {
    static constexpr Field Table[] = {
        field<&TradeSpecies::speciesId>("id"),     field<&TradeSpecies::name>("name"),
        field<&TradeSpecies::iconUrl>("upfile"),   field<&TradeSpecies::currentId>("current_id"),
        field<&TradeSpecies::speciesList>("list"),
    };
    return Table;
}

Signal<Refs<TradeSpecies>> TradeSpecies::tradeBaseList() {
    return api::XKApiSiteOneLevel().toList<TradeSpecies>();
}

Signal<Refs<TradeSpecies>> TradeSpecies::allTradeSpeciesList() {
    return api::XKApiSiteAllIndustry().toList<TradeSpecies>();
}

Signal<Refs<TradeSpecies>> TradeSpecies::tradeSpeciesListWithId(const QString& parentId) {
    return api::XKApiSiteIndustry(parentId).toList<TradeSpecies>();
}

} // namespace mirovo
