#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// A city that a profile can name.
class CityModel : public Model {
public:
    Property<QString> cityId;
    Property<QString> name;

    static Signal<Refs<CityModel>> cityListWithProvinceId(const QString& provinceId);

    Fields fields() const override;
};

} // namespace mirovo
