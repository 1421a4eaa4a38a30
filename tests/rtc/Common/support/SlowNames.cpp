#include "tests/rtc/Common/support/SlowNames.h"

#include "Common/Net.h"

using namespace Common;

namespace support {

SlowNames::SlowNames(StrSet addresses) {
    hang();
    setHostLookup([state = _state, addresses = std::move(addresses)](const String&, StrSet& out) {
        const std::shared_ptr<Turn> turn = state->turn.load();
        ++state->lookups;
        turn->answers.wait(false);
        out = addresses;
        return out.empty() ? -2 : 0;
    });
}

SlowNames::~SlowNames() {
    answer();
    setHostLookup({});
}

void SlowNames::answer() {
    const std::shared_ptr<Turn> turn = _state->turn.load();
    turn->answers = true;
    turn->answers.notify_all();
}

void SlowNames::hang() {
    _state->turn = std::make_shared<Turn>();
}

} // namespace support
