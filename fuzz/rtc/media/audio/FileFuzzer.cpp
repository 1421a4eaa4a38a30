// The sound files that we read ourselves. The input is the file, or what follows the right beginning for its kind; for
// Ogg it is cut into packets, since no fuzzer guesses a page's checksum.
#include "rtc/media/audio/files/Ogg.h"
#include "rtc/media/audio/files/SoundFiles.h"

#include <fuzzer/FuzzedDataProvider.h>

#include <sstream>

using namespace qivmme;
using namespace qivmme::audio;
using namespace std::string_literals;

namespace {

std::string oggFile(FuzzedDataProvider& input) {
    std::stringbuf bytes;
    OggWriter ogg(std::make_unique<std::ostream>(&bytes));
    for (std::string start = "OpusHead"; input.remaining_bytes() > 0; start.clear()) {
        ogg.addPacket(rtc::asBytes(start + input.ConsumeRandomLengthString(600)));
        ogg.writePage(0);
    }
    return bytes.str();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const std::string Beginnings[] = {"",           "RIFF----WAVEfmt "s, "#!AMR\n", "#!AMR-WB\n",
                                             "#!iLBC20\n", "#!iLBC30\n",        "OggS"};
    FuzzedDataProvider input(data, size);
    const auto kind = input.ConsumeIntegralInRange<size_t>(0, std::size(Beginnings));
    const std::string file =
        kind < std::size(Beginnings) ? Beginnings[kind] + input.ConsumeRemainingBytesAsString() : oggFile(input);
    for (const SoundFileFormat format : {SoundFileFormat::Wav, SoundFileFormat::Compressed}) {
        const auto reader = readSound(std::make_unique<std::istringstream>(file), format);
        for (Samples sound; reader && reader->read(sound);)
            sound.clear();
    }
    return 0;
}
