#include "app/data/CityModel.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields CityModel::fields() const {
    static constexpr Field table[] = {
        field<&CityModel::cityId>("id"),
        field<&CityModel::name>("name"),
    };
    return table;
}

Signal<Refs<CityModel>> CityModel::cityListWithProvinceId(const QString& provinceId) {
    return api::XKApiSiteCity(provinceId).toList<CityModel>();
}

} // namespace mirovo
