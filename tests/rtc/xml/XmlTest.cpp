#include "rtc/src/xml/XmlElement.h"

#include <gtest/gtest.h>

using rtc::XmlElement;

namespace {

TEST(Xml, AnyTextLeavesTheDocumentReadable) {
    const std::string replaced = "\xEF\xBF\xBD";
    const std::pair<std::string, std::string> cases[] = {
        {" <a href=\"x\">&amp;'\t\r\n 林 ", " <a href=\"x\">&amp;'\t\r\n 林 "},
        {std::string("a\0\x01", 3), "a" + replaced + replaced},
        {"cut \xE6\x9E", "cut " + replaced + replaced},
        {"\xC0\x80", replaced + replaced},
        {"\xED\xA0\x80", replaced + replaced + replaced},
    };
    for (const auto& [written, read] : cases) {
        const XmlElement element{"e", written, {{"z", written}, {"a", ""}}};
        EXPECT_EQ(XmlElement::parse(element.print()), (XmlElement{"e", read, {{"z", read}, {"a", ""}}})) << written;
    }
}

TEST(Xml, RefusesWhatIsBrokenOrCouldExhaustUs) {
    std::string deep = "<a/>";
    for (size_t depth = 1; depth < XmlElement::MaxDepth; ++depth)
        deep = "<a>" + deep + "</a>";
    EXPECT_TRUE(XmlElement::parse(deep));

    const std::string refused[] = {
        "", "<a>", "<a></b>", "<a/><a/>", "<!DOCTYPE a [<!ENTITY e 'x'>]><a>&e;</a>", "<a>" + deep + "</a>"};
    for (const std::string& document : refused)
        EXPECT_FALSE(XmlElement::parse(document)) << document;
}

} // namespace
