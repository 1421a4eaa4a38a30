#include "rtc/sessions/rne/Rne.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rne/ReachabilityWatch.h"
#include "rtc/src/zos/Slots.h"

namespace {

constexpr uint32_t Slot = 151;

class NetworkEnabler {
public:
    RNE_OPS operations{
        .start = [this] { return start(); },
        .stop =
            [this] {
                _watch.reset();
                return ZOS_OK;
            },
        .getAccNetType =
            [this](int& type) {
                type = _watch ? Rne_NetTypeOf(rtc::ReachabilityWatch::currentFlags()) : 0;
                return ZOS_OK;
            },
        .subsNetChanged =
            [this](RNE_NET_CHANGED_CB callback) {
                _subscriber = std::move(callback);
                return ZOS_OK;
            },
    };

private:
    int start() {
        if (!_watch) {
            _watch = rtc::ReachabilityWatch::start([this](uint32_t flags) {
                if (_subscriber)
                    _subscriber(Rne_NetTypeOf(flags));
            });
        }
        return Zos_Result(_watch != nullptr);
    }

    std::unique_ptr<rtc::ReachabilityWatch> _watch;
    RNE_NET_CHANGED_CB _subscriber;
};

int notImplemented(const char* operation) {
    return rtc::rneLog.failure("phone %s not implement", operation);
}

} // namespace

RNE_OPS Rne_GetOps() {
    return Zos_SysEnvObtain<NetworkEnabler>(Slot)->operations;
}

int Rne_SetOps(RNE_OPS operations) {
    const auto enabler = Zos_SysEnvLocate<NetworkEnabler>(Slot);
    if (enabler)
        enabler->operations = std::move(operations);
    return Zos_Result(enabler != nullptr);
}

int Rne_GetAccNetType(int& networkType) {
    const auto operation = Rne_GetOps().getAccNetType;
    return operation ? operation(networkType) : notImplemented("GetAccNetType");
}

int Rne_SubsNetChanged(RNE_NET_CHANGED_CB callback) {
    const auto operation = Rne_GetOps().subsNetChanged;
    return operation ? operation(std::move(callback)) : notImplemented("SubsNetChanged");
}
