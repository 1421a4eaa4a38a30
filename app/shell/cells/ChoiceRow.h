#pragma once

#include "app/ui/Screen.h"

namespace mirovo {

/// A row of a form whose value is picked and not typed: a caption, the value or a grey prompt, and an arrow.
/// In a form: caption, prompt.
class ChoiceRow : public Button {
public:
    ChoiceRow();

    /// Empty while nothing is chosen.
    const QString& value() const { return _value(); }
    void setValue(const QString& value);
    /// The present value, then every new one.
    Signal<QString> valueSignal() const { return _value.signal(); }
    void setPrompt(const QString& prompt);

    bool setFormProperty(const FormProperty& property) override;

private:
    Property<QString> _value;
    QString _prompt = "请选择";
    Label* _captionLabel = new Label;
    Label* _valueLabel = new Label;
};

} // namespace mirovo
