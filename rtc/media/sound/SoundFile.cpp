#include "rtc/media/sound/SoundFile.h"

#include <filesystem>
#include <fstream>

namespace qivmme::audio {

InputFile openInput(const std::string& path) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error))
        return nullptr;
    auto file = std::make_unique<std::ifstream>(path, std::ios::binary);
    return file->is_open() ? std::move(file) : nullptr;
}

OutputFile openOutput(const std::string& path) {
    auto file = std::make_unique<std::ofstream>(path, std::ios::binary);
    return file->is_open() ? std::move(file) : nullptr;
}

rtc::Bytes readBytes(std::istream& file, size_t count) {
    rtc::Bytes bytes(count);
    file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(count));
    bytes.resize(static_cast<size_t>(file.gcount()));
    return bytes;
}

bool writeBytes(std::ostream& file, rtc::ByteSpan bytes) {
    return (file << rtc::asText(bytes)).good();
}

} // namespace qivmme::audio
