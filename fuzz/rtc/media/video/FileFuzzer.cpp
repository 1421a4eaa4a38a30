// The files that the video engine parses itself: RTP dumps and BMP pictures.
#include "rtc/media/rtp/RtpDump.h"
#include "rtc/media/video/picture/PictureFile.h"

#include <sys/mman.h>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace qivmme;
    static const std::string path = "/proc/self/fd/" + std::to_string(memfd_create("input", 0));
    const std::string_view input = rtc::asText({data, size});

    std::ofstream(path) << "#!rtpplay1.0 " << input;
    if (auto dump = rtp::RtpDumpReader::open(path))
        while (dump->next()) {
        }

    std::ofstream(path) << "BM" << input;
    readPicture(path, PictureFileType::Bmp);
    return 0;
}
