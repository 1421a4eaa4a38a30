#include "rtc/external/src/Mpath/PathReport.h"

namespace Mpath {
namespace {

/// Visits the fields in the order of the wire: each of them for all paths, then the next.
template <class Paths, class Visit>
void forEachField(Paths& paths, Visit visit) {
    const auto column = [&](auto field) {
        for (auto& path : paths)
            visit(path.*field);
    };
    column(&PathReport::valid);
    column(&PathReport::clock);
    column(&PathReport::relativeDelay);
    column(&PathReport::loss);
    column(&PathReport::sendDelay);
}

template <class Field>
using OnWire = std::conditional_t<std::is_same_v<Field, bool>, std::uint8_t, Field>;

} // namespace

Common::Stream Report::encode() const {
    Common::Stream body;
    char* out = body.getTailBuf(Size);
    forEachField(paths, [&]<class Field>(Field value) {
        rtc::storeBigEndian<OnWire<Field>>(out, value);
        out += sizeof(OnWire<Field>);
    });
    return body;
}

std::optional<Report> Report::decode(const Common::Stream& body) {
    if (body.size() < Size)
        return std::nullopt;
    Report report;
    const unsigned char* in = body.bytes().data();
    forEachField(report.paths, [&]<class Field>(Field& value) {
        value = rtc::loadBigEndian<OnWire<Field>>(in);
        in += sizeof(OnWire<Field>);
    });
    return report;
}

} // namespace Mpath
