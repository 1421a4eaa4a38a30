#pragma once

#include "app/data/ProvinceModel.h"

namespace mirovo {

/// The app's one list of provinces and their cities. It lives in memory only.
class CityManager {
public:
    static CityManager& sharedManager();

    /// In the service's order; empty until a fetch has succeeded.
    const Refs<ProvinceModel>& list() const { return _list; }
    /// Fetches the list anew; a failure leaves it as it was.
    Signal<Unit> fetch();
    /// The same, and nobody is told of a failure.
    void getCityList();
    void fetchIfMissing() {
        if (_list.empty())
            getCityList();
    }

private:
    CityManager() = default;

    Refs<ProvinceModel> _list;
};

} // namespace mirovo
