#include "app/data/Trade.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Trade::fields() const {
    static constexpr Field Table[] = {
        field<&Trade::user>("user"),
        field<&Trade::topic>("topic"),
    };
    return Table;
}

Signal<Trade::Listing> Trade::tradeSpecies(qint64 classId, int pageNum) {
    return api::XKApiSiteSellers(classId, pageNum).tryMap([](const QJsonValue& payload) -> Result<Listing> {
        const auto hosts = mapModels<Trade>(payload["list"]);
        if (!hosts)
            return hosts.error();
        return Listing(mapModel<TradeSpecies>(payload["head"]).valueOr(nullptr), *hosts);
    });
}

} // namespace mirovo
