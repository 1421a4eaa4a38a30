#include "rtc/src/Common/encoding/IputStreamJson.h"

#include "Common/Exception.h"
#include "Common/Log.h"
#include "Common/Util.h"
#include "rtc/src/Common/encoding/TextTree.h"

#include <json-c/json.h>

namespace Common {
namespace {

json_object* parse(const String& text) {
    int len = 0;
    const char* characters = text.c_str(len);
    if (len == 0)
        throw Exception("empty json stream");
    const std::unique_ptr<json_tokener, decltype(&json_tokener_free)> tokener(json_tokener_new(), json_tokener_free);
    // With the NUL, or a bare number would count as unfinished.
    json_object* root = json_tokener_parse_ex(tokener.get(), characters, len + 1);
    if (!root)
        throw Exception("invalid json stream");
    return root;
}

bool isArray(const json_object* value) {
    return json_object_is_type(value, json_type_array);
}

bool isObject(const json_object* value) {
    return json_object_is_type(value, json_type_object);
}

Stream encodeValue(json_object* value) {
    return toEncoded(StreamJson, json_object_get_string(value));
}

template <class T, class Access>
bool convert(json_object* found, T& value, Access access) {
    if (found)
        value = access(found);
    return found != nullptr;
}

} // namespace

IputStreamJson::IputStreamJson(const String& text) : _root(parse(text), json_object_put), _path{_root.get()} {}

Stream IputStreamJson::getStream() const {
    return encodeValue(_root.get());
}

json_object* IputStreamJson::member(const String& name) const {
    return json_object_object_get(_path.back(), name.c_str());
}

json_object* IputStreamJson::find(const String& name, int index) const {
    json_object* value = member(name);
    if (isArray(value))
        return index >= 0 ? json_object_array_get_idx(value, index) : nullptr;
    return index == 0 ? value : nullptr;
}

void IputStreamJson::getNames(StrSet& names) const {
    if (!isObject(_path.back()))
        return;
    const json_object_iterator end = json_object_iter_end(_path.back());
    for (auto entry = json_object_iter_begin(_path.back()); !json_object_iter_equal(&entry, &end);
         json_object_iter_next(&entry))
        names.insert(json_object_iter_peek_name(&entry));
}

int IputStreamJson::getCount(const String& name) const {
    const json_object* value = member(name);
    if (isArray(value))
        return static_cast<int>(json_object_array_length(value));
    return value ? 1 : 0;
}

bool IputStreamJson::readStart(const String& name, int index) {
    json_object* found = find(name, index);
    if (!found || (!isObject(found) && !isArray(member(name))))
        return false;
    _path.push_back(found);
    return true;
}

void IputStreamJson::readEnd() {
    if (_path.size() > 1)
        _path.pop_back();
    else
        assertPrint("_nodes.size() > 0");
}

bool IputStreamJson::read(const String& name, bool& value, int index) {
    return convert(find(name, index), value, json_object_get_boolean);
}

bool IputStreamJson::read(const String& name, int& value, int index) {
    return convert(find(name, index), value, json_object_get_int);
}

bool IputStreamJson::read(const String& name, long long& value, int index) {
    return convert(find(name, index), value, json_object_get_int64);
}

bool IputStreamJson::read(const String& name, double& value, int index) {
    return convert(find(name, index), value, json_object_get_double);
}

bool IputStreamJson::read(const String& name, String& value, int index) {
    return convert(find(name, index), value, json_object_get_string);
}

bool IputStreamJson::read(const String& name, Stream& value, int index) {
    json_object* found = find(name, index);
    return isObject(found) ? convert(found, value, encodeValue) : readData(name, value, index);
}

bool IputStreamJson::readData(const String& name, Stream& value, int index) {
    json_object* found = find(name, index);
    return found && !isObject(found) && decodeBase64(json_object_get_string(found), value);
}

} // namespace Common
