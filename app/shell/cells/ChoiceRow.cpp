#include "app/shell/cells/ChoiceRow.h"

namespace mirovo {

MIROVO_REGISTER(ChoiceRow);

ChoiceRow::ChoiceRow() {
    setFixedHeight(48);
    _captionLabel->setFixedWidth(76);
    auto* arrow = new ImageView;
    arrow->setImageNamed("icn_arrow");
    arrow->setContentMode(ContentMode::Center);

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(theme::Margin, 0, theme::Margin, 0);
    row->setSpacing(10);
    row->addWidget(_captionLabel);
    row->addWidget(_valueLabel, 1);
    row->addWidget(arrow);
    setValue({});
}

void ChoiceRow::setValue(const QString& value) {
    _valueLabel->setText(value.isEmpty() ? _prompt : value);
    _valueLabel->setTextColor(value.isEmpty() ? theme::HintText : theme::PrimaryText);
    _value = value;
}

void ChoiceRow::setPrompt(const QString& prompt) {
    _prompt = prompt;
    setValue(value());
}

bool ChoiceRow::setFormProperty(const FormProperty& property) {
    return property.set("caption", _captionLabel, &Label::setText) ||
           property.set("prompt", this, &ChoiceRow::setPrompt) || Button::setFormProperty(property);
}

} // namespace mirovo
