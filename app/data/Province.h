#pragma once

#include "app/data/City.h"

namespace mirovo {

/// A province of an address tree without ids. No request delivers one: see `ProvinceModel`.
class Province : public Model {
public:
    Property<QString> name;
    Property<Refs<City>> cityMuArr;

    Fields fields() const override;
};

} // namespace mirovo
