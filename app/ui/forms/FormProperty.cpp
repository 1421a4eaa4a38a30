#include "app/ui/forms/FormProperty.h"

#include "app/ui/forms/FormError.h"
#include "app/ui/pictures/Images.h"
#include "app/ui/theme/Theme.h"

namespace mirovo {

int FormProperty::choice(const QStringList& choices) const {
    const auto index = choices.indexOf(_value.toString());
    if (index < 0)
        throw FormError(QString("%1 is \"%2\", not one of %3").arg(_name, _value.toString(), choices.join(", ")));
    return int(index);
}

QColor FormProperty::color() const {
    const QColor color =
        _value.typeId() == QMetaType::QColor ? _value.value<QColor>() : theme::color(_value.toString());
    if (!color.isValid())
        throw FormError(QString("%1 is \"%2\", which is no colour").arg(_name, _value.toString()));
    return color;
}

QImage FormProperty::image() const {
    const QImage image = imageNamed(_value.toString());
    if (image.isNull())
        throw FormError(QString("%1 is \"%2\", which is no picture").arg(_name, _value.toString()));
    return image;
}

} // namespace mirovo
