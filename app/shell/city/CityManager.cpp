#include "app/shell/city/CityManager.h"

namespace mirovo {

CityManager& CityManager::sharedManager() {
    static CityManager shared;
    return shared;
}

void CityManager::getCityList() {
    ProvinceModel::provinceList().start([this](const Refs<ProvinceModel>& provinces) { _list = provinces; });
}

} // namespace mirovo
