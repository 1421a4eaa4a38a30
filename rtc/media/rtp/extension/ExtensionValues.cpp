#include "rtc/media/rtp/extension/ExtensionValues.h"

#include "rtc/media/api/Trace.h"
#include "rtc/src/toolbox/ByteReader.h"

namespace qivmme::rtp {
namespace {

constexpr int TerminatingId = 15;

bool hasLength(rtc::ByteSpan data, size_t wanted, const char* what) {
    if (data.size() != wanted)
        Trace::add(TraceWarning, TraceModule::RtpRtcp, -1, "Incorrect %s len: %d", what, int(data.size()) - 1);
    return data.size() == wanted;
}

bool readElement(ExtensionType type, rtc::ByteSpan data, ExtensionValues& values) {
    rtc::ByteReader reader(data);
    switch (type) {
    case ExtensionType::TransmissionOffset:
        if (!hasLength(data, 3, "transmission time offset"))
            return false;
        values.transmissionOffset = static_cast<int32_t>(reader.u24() << 8) >> 8;
        return true;
    case ExtensionType::AudioLevel:
        return true;
    case ExtensionType::Orientation:
    case ExtensionType::SecondOrientation:
        if (!hasLength(data, 1, "encode rotate angle"))
            return false;
        values.orientation = Orientation::fromByte(data[0]);
        return true;
    case ExtensionType::ApplicationData:
        values.application = ApplicationItem{data[0], {data.begin() + 1, data.end()}};
        return true;
    case ExtensionType::AudioArs:
        if (!hasLength(data, 3, "encode audio ars"))
            return false;
        values.audioArs = AudioArs{reader.u16() * 1000u, reader.u8()};
        return true;
    case ExtensionType::PictureId:
        if (!hasLength(data, 2, "encode picture id"))
            return false;
        values.pictureId = reader.u16();
        return true;
    }
    Trace::add(TraceWarning, TraceModule::RtpRtcp, -1, "Extension type not implemented.");
    return false;
}

} // namespace

ExtensionValues ParseHeaderExtensionElements(const ExtensionMap& map, rtc::ByteSpan elements) {
    ExtensionValues values;
    rtc::ByteReader reader(elements);
    while (!reader.atEnd()) {
        const uint8_t head = reader.u8();
        if (head == 0)
            continue; // padding
        const int id = head >> 4;
        if (id == TerminatingId) {
            Trace::add(TraceWarning, TraceModule::RtpRtcp, -1, "Ext id: 15 encountered, parsing terminated.");
            break;
        }
        const auto type = map.typeOf(id);
        if (!type) {
            Trace::add(TraceStream, TraceModule::RtpRtcp, -1, "Failed to find extension id: %d", id);
            break;
        }
        const rtc::ByteSpan data = reader.bytes((head & 15u) + 1);
        if (!reader.ok()) {
            Trace::add(TraceWarning, TraceModule::RtpRtcp, -1, "Extension id %d crosses the end of its block.", id);
            break;
        }
        if (!readElement(*type, data, values))
            break;
    }
    return values;
}

} // namespace qivmme::rtp
