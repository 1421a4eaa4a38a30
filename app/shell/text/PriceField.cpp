#include "app/shell/text/PriceField.h"

#include "app/ui/forms/Registry.h"

#include <QRegularExpression>

namespace mirovo {

MIROVO_REGISTER(PriceField);

PriceField::PriceField() {
    setInputMethodHints(Qt::ImhFormattedNumbersOnly);
    setShouldChange([](const QString& proposed) {
        static const QRegularExpression amount(R"(\A([0-9]{1,6}(\.[0-9]{0,2})?)?\z)");
        return amount.match(proposed).hasMatch();
    });
}

} // namespace mirovo
