#pragma once

#include "app/base/Model.h"

#include <QJsonArray>

namespace mirovo {

/// A city of a `Province`, with its areas.
class City : public Model {
public:
    Property<QString> name;
    Property<QJsonArray> areaMuArr;

    Fields fields() const override;
};

} // namespace mirovo
