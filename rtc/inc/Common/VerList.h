#pragma once

#include "Common/Handle.h"

#include <vector>

namespace Common {

class IputStream;

/// The versions that a request is encoded for, or that a server serves: first the operation's, then those of its
/// records. An entry has its nesting level in the top four bits; a negative one means "not supported".
class VerList : public virtual Shared {
public:
    static constexpr short Exhausted = 0x0FFF;

    static Handle<VerList> create(std::vector<short> entries);
    /// Reads a count and that many entries; throws when the stream ends early.
    static std::vector<short> readEntries(IputStream& in);

    /// The entry under the cursor, which then moves on by `step`; `Exhausted` at the end.
    virtual short read(int step) = 0;
    /// Moves past the entries that are nested under the one just read.
    virtual void skip() = 0;
    virtual int getIndex() = 0;
    virtual void setIndex(int index) = 0;
};

} // namespace Common
