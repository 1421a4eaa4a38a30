#include "Common/CallParams.h"

#include <mutex>

namespace Common {
namespace {

class CallParamsI final : public CallParams {
public:
    explicit CallParamsI(StrStrMap params) : _params(std::move(params)) {}

    bool getParam(const String& key, String& value) override {
        std::lock_guard lock(_mutex);
        const auto entry = _params.find(key);
        if (entry == _params.end())
            return false;
        value = entry->second;
        return true;
    }

    void setParam(const String& key, const String& value) override {
        std::lock_guard lock(_mutex);
        if (value.empty())
            _params.erase(key);
        else
            _params[key] = value;
    }

    void clear() override {
        std::lock_guard lock(_mutex);
        _params.clear();
    }

    void getParams(StrStrMap& out) override { getParams(String(), out); }

    void getParams(const String& prefix, StrStrMap& out) override {
        std::lock_guard lock(_mutex);
        for (const auto& [key, value] : _params) {
            if (key.view().starts_with(prefix.view()))
                out[key] = value;
        }
    }

    void setParams(const StrStrMap& params) override {
        std::lock_guard lock(_mutex);
        for (const auto& [key, value] : params)
            _params[key] = value;
    }

private:
    std::mutex _mutex;
    StrStrMap _params;
};

} // namespace

Handle<CallParams> CallParams::create(StrStrMap params) {
    return makeHandle<CallParamsI>(std::move(params));
}

} // namespace Common
