#pragma once

#include "Common/IputStream.h"
#include "rtc/src/Common/encoding/TextTree.h"

namespace Common {

/// Reads the XML form. A text that is no number reads as 0, and only "true" and "1" are true.
class IputStreamXml final : public IputStream {
public:
    /// Throws when the text is empty or malformed.
    explicit IputStreamXml(const String& text);

    int getType() const override { return StreamXml; }
    Stream getStream() const override;

    void getNames(StrSet& names) const override;
    int getCount(const String& name) const override;
    bool readStart(const String& name, int index) override;
    void readEnd() override { _tree.leave(); }

    bool read(const String& name, bool& value, int index) override;
    bool read(const String& name, int& value, int index) override;
    bool read(const String& name, long long& value, int index) override;
    bool read(const String& name, double& value, int index) override;
    bool read(const String& name, String& value, int index) override;
    bool read(const String& name, Stream& value, int index) override;
    bool readData(const String& name, Stream& value, int index) override;

private:
    TextNode* find(const String& name, int index) const { return _tree.current().findChild(name, index); }

    TextTree _tree;
};

} // namespace Common
