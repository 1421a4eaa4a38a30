#include "rtc/src/Common/transport/CallData.h"

namespace Common {
namespace {

constexpr int MaxAnnouncedLength = 0x3FFFFFF;

/// The last two pieces share what is left, so that none is tiny.
int nextPieceSize(int left) {
    if (left >= 2 * MaxUnitPayload)
        return MaxUnitPayload;
    return left > MaxUnitPayload ? left / 2 : left;
}

} // namespace

bool splitCallData(uint8_t typeByte, Stream payload, const std::function<bool(uint8_t, Stream&, bool)>& send) {
    if (payload.size() <= MaxUnitPayload)
        return send(typeByte, payload, false);
    payload.putHeadInt(payload.size());
    for (typeByte |= DataFlagFirstFragment; !payload.empty(); typeByte = DataFragment) {
        Stream piece = payload.slice(0, nextPieceSize(payload.size()));
        payload.cutHead(piece.size());
        if (!send(typeByte, piece, !payload.empty()))
            return false;
    }
    return true;
}

bool Reassembly::isInterruptedBy(uint8_t typeByte) const {
    return !_data.empty() && (typeByte & DataMaskType) != DataFragment;
}

Reassembly::Step Reassembly::add(uint8_t& typeByte, Stream& payload) {
    if ((typeByte & DataMaskType) == DataFragment)
        return extend(typeByte, payload);
    clear();
    const bool isFirstPiece = typeByte & DataFlagFirstFragment;
    typeByte &= DataMaskType | DataFlagZipped;
    return isFirstPiece ? begin(typeByte, payload) : Complete;
}

void Reassembly::clear() {
    if (!_data.empty())
        _data.clear();
}

Reassembly::Step Reassembly::begin(uint8_t typeByte, Stream& piece) {
    if (!piece.setReadPos(0) || !piece.getInt(_length))
        return TooSmall;
    piece.cutHead(sizeof _length);
    if (_length > MaxAnnouncedLength || piece.size() >= _length)
        return InvalidLength;
    _typeByte = typeByte;
    _data = std::move(piece);
    return Incomplete;
}

Reassembly::Step Reassembly::extend(uint8_t& typeByte, Stream& piece) {
    if (_data.empty() || piece.size() > _length - _data.size()) {
        clear();
        return TooBig;
    }
    _data += piece;
    if (_data.size() < _length)
        return Incomplete;
    typeByte = _typeByte;
    piece = std::exchange(_data, {});
    return Complete;
}

} // namespace Common
