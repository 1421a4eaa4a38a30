#pragma once

#include "app/data/ProvinceModel.h"

namespace mirovo {

/// The app's one list of provinces and their cities. It lives in memory only.
class CityManager {
public:
    static CityManager& sharedManager();

    /// In the service's order; empty until a fetch has succeeded.
    const Refs<ProvinceModel>& list() const { return _list; }
    /// Fetches the list anew. A failure leaves it as it was, and tells nobody.
    void getCityList();
    void fetchIfMissing() {
        if (_list.empty())
            getCityList();
    }

    /// The same for who must know how it ends.
    Signal<Unit> fetch();

private:
    CityManager() = default;

    Refs<ProvinceModel> _list;
};

} // namespace mirovo
