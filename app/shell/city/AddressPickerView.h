#pragma once

#include "app/data/ProvinceModel.h"
#include "app/ui/pickers/PickerView.h"

namespace mirovo {

class ViewController;

struct Address {
    QString province;
    QString city;
    QString cityId;
};

/// The provinces beside the cities of the selected one, from `CityManager`'s list as it is when the picker is made.
class AddressPickerView : public PickerView {
public:
    /// Shows a picker in an action sheet, starting at the city named, and sends the one that the user confirms. First
    /// it fetches a missing list while `screen` shows a spinner, and tells the user if that fails.
    static Signal<Address> ask(ViewController& screen, const QString& province, const QString& city);

    AddressPickerView();

    /// Turns to a city by name, if both names are given. A name that isn't listed leaves its column at the first row.
    void setData(const QString& province, const QString& city);
    /// None while the list is empty, or the selected province has no cities.
    std::optional<Address> address() const;

private:
    void showCities();

    const Refs<ProvinceModel> _provinces;
};

} // namespace mirovo
