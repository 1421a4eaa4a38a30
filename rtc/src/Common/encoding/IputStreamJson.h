#pragma once

#include "Common/IputStream.h"

#include <memory>

struct json_object;

namespace Common {

/// Reads the JSON form. An array stands for several members of one name, and null for none; a value of another type
/// than the one asked for is converted.
class IputStreamJson final : public IputStream {
public:
    /// Throws when the text is empty or malformed.
    explicit IputStreamJson(const String& text);

    int getType() const override { return StreamJson; }
    Stream getStream() const override;

    void getNames(StrSet& names) const override;
    int getCount(const String& name) const override;
    bool readStart(const String& name, int index) override;
    void readEnd() override;

    bool read(const String& name, bool& value, int index) override;
    bool read(const String& name, int& value, int index) override;
    bool read(const String& name, long long& value, int index) override;
    bool read(const String& name, double& value, int index) override;
    bool read(const String& name, String& value, int index) override;
    bool read(const String& name, Stream& value, int index) override;
    bool readData(const String& name, Stream& value, int index) override;

private:
    json_object* member(const String& name) const;
    json_object* find(const String& name, int index) const;

    const std::unique_ptr<json_object, int (*)(json_object*)> _root;
    std::vector<json_object*> _path; // from the root to the current value
};

} // namespace Common
