#include "app/shell/city/CityManager.h"

namespace mirovo {

CityManager& CityManager::sharedManager() {
    static CityManager shared;
    return shared;
}

void CityManager::getCityList() {
    fetch().start();
}

Signal<Unit> CityManager::fetch() {
    return ProvinceModel::provinceList().map([this](const Refs<ProvinceModel>& provinces) {
        _list = provinces;
        return Unit();
    });
}

} // namespace mirovo
