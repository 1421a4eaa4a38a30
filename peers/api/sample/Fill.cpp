#include "peers/api/sample/Fill.h"

namespace peers::sample {

void fill(Store& store) {
    addSite(store);
    addPeople(store);
    addTopics(store);
    addTrade(store);
}

} // namespace peers::sample
