#include "app/data/ProvinceModel.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields ProvinceModel::fields() const {
    static constexpr Field Table[] = {
        field<&ProvinceModel::provinceId>("id"),
        field<&ProvinceModel::name>("name"),
        field<&ProvinceModel::citys>("citys"),
    };
    return Table;
}

Signal<Refs<ProvinceModel>> ProvinceModel::provinceList() {
    return api::XKApiSiteProCity().toList<ProvinceModel>();
}

} // namespace mirovo
