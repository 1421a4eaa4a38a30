#pragma once

#include "app/data/CityModel.h"

namespace mirovo {

/// A province of the list from which a user picks a city.
class ProvinceModel : public Model {
public:
    Property<QString> provinceId;
    Property<QString> name;
    Property<Refs<CityModel>> citys;

    static Signal<Refs<ProvinceModel>> provinceList();

    Fields fields() const override;
};

} // namespace mirovo
