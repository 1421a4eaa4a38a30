#include "app/data/CityModel.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields CityModel::fields() const {
    static constexpr Field Table[] = {
        field<&CityModel::cityId>("id"),
        field<&CityModel::name>("name"),
    };
    return Table;
}

Signal<Refs<CityModel>> CityModel::cityListWithProvinceId(const QString& provinceId) {
    return api::XKApiSiteCity(provinceId).toList<CityModel>();
}

} // namespace mirovo
