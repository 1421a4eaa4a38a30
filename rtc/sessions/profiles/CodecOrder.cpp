#include "rtc/sessions/profiles/CodecOrder.h"

#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace rtc {
namespace {

/// A model reads like "iPhone3,1".
bool isOlderThan(std::string_view model, std::string_view family, int generation) {
    if (!model.starts_with(family))
        return false;
    model.remove_prefix(family.size());
    return parseNumber<int>(model.substr(0, model.find(','))).value_or(generation) < generation;
}

} // namespace

CodecOrder CodecOrder::forVoice(const std::vector<std::string>& codecs, std::string_view hardwareModel) {
    CodecOrder order = preferring({"opus", "AMR", "iLBC"}, codecs);
    if (isOlderThan(hardwareModel, "iPhone", 4) || isOlderThan(hardwareModel, "iPod", 5))
        order.enable("opus", false);
    return order;
}

CodecOrder CodecOrder::forVideo(const std::vector<std::string>& codecs) {
    return preferring({"H264-SVC", "H264"}, codecs);
}

CodecOrder CodecOrder::preferring(const std::vector<std::string>& first, const std::vector<std::string>& codecs) {
    CodecOrder order;
    order.assign(codecs);
    size_t position = 0;
    for (const std::string& name : first)
        position += order.move(name, position) ? 1 : 0;
    return order;
}

std::vector<std::string> CodecOrder::names() const {
    return {_places.begin(), std::ranges::find(_places, "")};
}

void CodecOrder::assign(const std::vector<std::string>& names) {
    for (size_t index = 0; index < Capacity; ++index)
        _places[index] = index < names.size() ? names[index] : "";
}

bool CodecOrder::enable(const std::string& name, bool on) {
    std::vector<std::string> list = names();
    if (!on)
        std::erase(list, name);
    else if (!std::ranges::count(list, name))
        list.push_back(name);
    assign(list);
    return list.size() <= Capacity;
}

bool CodecOrder::move(const std::string& name, size_t position) {
    std::vector<std::string> list = names();
    if (std::erase(list, name) == 0)
        return false;
    list.insert(list.begin() + std::ptrdiff_t(std::min(position, list.size())), name);
    assign(list);
    return true;
}

void CodecOrder::addFields(const std::string& path, ProfileTable& table) {
    for (size_t index = 0; index < Capacity; ++index)
        table.push_back({path + "[" + std::to_string(index + 1) + "]", {{"", &_places[index]}}});
}

} // namespace rtc
