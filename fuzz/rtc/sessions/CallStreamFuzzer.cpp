#include "rtc/sessions/rse/call/DataPacket.h"
#include "rtc/sessions/rse/call/RseFileMgr.h"
#include "rtc/src/toolbox/ByteReader.h"
#include "tests/support/TempDir.h"

#include <cstdlib>

// The input is packets, each behind a byte with its length. Whatever they say, a file lies in the folder.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const support::TempDir folder;
    Lumarc::RseFileMgr files(folder.path(), [&](const Lumarc::RseFile& file) {
        if (std::filesystem::path(file.path()).parent_path() != folder.path())
            std::abort();
    });
    for (rtc::ByteReader input({data, size}); !input.atEnd();) {
        const rtc::ByteSpan piece = input.bytes(input.u8());
        // A copy, so that a read past its end is noticed.
        const rtc::Bytes packet(piece.begin(), piece.end());
        rtc::rse::DataPacket::decode(packet);
        files.Receive(packet);
    }
    return 0;
}
