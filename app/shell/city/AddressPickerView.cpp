#include "app/shell/city/AddressPickerView.h"

#include "app/shell/city/CityManager.h"
#include "app/ui/overlays/ActionSheet.h"
#include "app/ui/overlays/Alert.h"
#include "app/ui/screens/ViewController.h"

namespace mirovo {

namespace {

enum Column { ProvinceColumn, CityColumn };

template <class Place>
QStringList namesOf(const Refs<Place>& places) {
    QStringList names;
    for (const Ref<Place>& place : places)
        names << place->name();
    return names;
}

bool turnTo(PickerWheel& wheel, const QString& name) {
    const int row = int(wheel.titles().indexOf(name));
    wheel.selectRow(std::max(row, 0), true);
    return row >= 0;
}

} // namespace

Signal<Address> AddressPickerView::ask(ViewController& screen, const QString& province, const QString& city) {
    const Signal<Address> choice([province, city](const Sink<Address>& sink) {
        auto* picker = new AddressPickerView;
        picker->setData(province, city);
        ActionSheet::ask({.cancelButton = "取消", .otherButtons = {"确定"}}, picker)
            .feed(sink, [picker, sink](int index) {
                if (const std::optional<Address> address = picker->address(); address && index != 0)
                    sink.send(*address);
            });
    });
    CityManager& cities = CityManager::sharedManager();
    if (!cities.list().empty())
        return choice;
    return screen.whileLoading(cities.fetch()).onError(Alert::reporter("获取数据出错")).flatMap([choice] {
        return choice;
    });
}

AddressPickerView::AddressPickerView() : _provinces(CityManager::sharedManager().list()) {
    setColumns({namesOf(_provinces), {}});
    column(ProvinceColumn).rowSelected().subscribe(this, [this] { showCities(); });
    showCities();
}

void AddressPickerView::setData(const QString& province, const QString& city) {
    if (province.isEmpty() || city.isEmpty())
        return;
    const bool listed = turnTo(column(ProvinceColumn), province);
    showCities();
    if (listed)
        turnTo(column(CityColumn), city);
}

std::optional<Address> AddressPickerView::address() const {
    if (column(CityColumn).titles().isEmpty())
        return {};
    const ProvinceModel& province = *_provinces.at(column(ProvinceColumn).selectedRow());
    const CityModel& city = *province.citys().at(column(CityColumn).selectedRow());
    return Address{province.name(), city.name(), city.cityId()};
}

void AddressPickerView::showCities() {
    if (_provinces.empty())
        return;
    column(CityColumn).setTitles(namesOf(_provinces.at(column(ProvinceColumn).selectedRow())->citys()));
    column(CityColumn).selectRow(0, false);
}

} // namespace mirovo
