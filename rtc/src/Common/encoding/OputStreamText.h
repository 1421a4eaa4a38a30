#pragma once

#include "Common/OputStream.h"
#include "rtc/src/Common/encoding/TextTree.h"

namespace Common {

/// What the XML and the JSON encoder share: they build a tree whose texts are ready to be printed.
class OputStreamText : public OputStream {
public:
    int getType() const final { return _type; }
    Stream getStream() const final { return toEncoded(_type, getText()); }

    void markArray(const String& name) final { _tree.current().arrayNames.insert(name); }
    void writeStart(const String& name) final { _tree.enter(addMember(name)); }
    void writeEnd() final { _tree.leave(); }
    void writeData(const String& name, const Stream& value) final;

protected:
    explicit OputStreamText(StreamType type) : _type(type) {}

    const TextNode& root() const { return _tree.root(); }

    /// Throws when the form can't print the name.
    virtual void checkName(const String& /*name*/) const {}
    /// A text value as the form prints it.
    virtual String quote(const String& value) const = 0;
    virtual String quoteBase64(const String& digits) const = 0;

private:
    void writeLiteral(const String& name, const String& literal) final { addMember(name).text = literal; }
    void writeText(const String& name, const String& value) final { writeLiteral(name, quote(value)); }
    void writeNested(const String& name, const Stream& value) final;

    TextNode& addMember(const String& name);

    const StreamType _type;
    TextTree _tree;
};

} // namespace Common
