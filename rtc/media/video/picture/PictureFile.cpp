#include "rtc/media/video/picture/PictureFile.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <csetjmp>
#include <cstdio>
#include <fstream>
#include <jpeglib.h>
#include <libyuv.h>
#include <sstream>

namespace qivmme {
namespace {

constexpr int JpegQuality = 90;
constexpr uint32_t BmpHeaderLength = 54;
constexpr uint32_t BmpInfoLength = 40;

/// Rows of blue, green and red. A negative height puts the bottom row first.
rtc::Bytes toRows(const I420Frame& frame, int stride, int height) {
    rtc::Bytes rows(static_cast<size_t>(stride) * static_cast<size_t>(frame.height()));
    libyuv::I420ToRGB24(frame.y(), frame.strideY(), frame.u(), frame.strideUV(), frame.v(), frame.strideUV(),
                        rows.data(), stride, frame.width(), height);
    return rows;
}

I420Frame fromRows(rtc::ByteSpan rows, int stride, int width, int height) {
    if (rows.size() < static_cast<size_t>(stride) * static_cast<size_t>(std::abs(height)))
        return {};
    I420Frame frame(width, std::abs(height));
    const I420Frame::Planes to = frame.edit();
    libyuv::RGB24ToI420(rows.data(), stride, to.y, frame.strideY(), to.u, frame.strideUV(), to.v, frame.strideUV(),
                        width, height);
    return frame;
}

bool isSide(int64_t pixels) {
    return pixels >= 1 && pixels <= I420Frame::MaxSide;
}

int bmpStride(int width) {
    return (width * 3 + 3) & ~3;
}

rtc::Bytes encodeBmp(const I420Frame& frame) {
    const rtc::Bytes rows = toRows(frame, bmpStride(frame.width()), -frame.height());
    rtc::Bytes file;
    rtc::ByteWriter out(file, rtc::ByteOrder::Little);
    out.text("BM").u32(BmpHeaderLength + static_cast<uint32_t>(rows.size())).u32(0).u32(BmpHeaderLength);
    out.u32(BmpInfoLength).u32(static_cast<uint32_t>(frame.width())).u32(static_cast<uint32_t>(frame.height()));
    out.u16(1).u16(24).zeros(24).bytes(rows);
    return file;
}

I420Frame decodeBmp(rtc::ByteSpan file) {
    rtc::ByteReader in(file, rtc::ByteOrder::Little);
    const bool isBmp = in.text(2) == "BM";
    in.skip(8);
    const uint32_t offset = in.u32();
    in.skip(4);
    const auto width = static_cast<int32_t>(in.u32());
    const auto height = static_cast<int32_t>(in.u32());
    in.skip(2);
    const bool isPlainRgb = in.u16() == 24 && in.u32() == 0;
    if (!in.ok() || !isBmp || !isPlainRgb || !isSide(width) || !isSide(std::abs(int64_t{height})) ||
        offset > file.size())
        return {};
    return fromRows(file.subspan(offset), bmpStride(width), width, -height);
}

/// libjpeg ends the process at an error unless its handler jumps out; so no object with a destructor may be made
/// between `setjmp` and the last call of the library.
struct JpegErrors : jpeg_error_mgr {
    std::jmp_buf resume;

    JpegErrors() {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr codec) { std::longjmp(static_cast<JpegErrors*>(codec->err)->resume, 1); };
        output_message = [](j_common_ptr) {};
    }
};

bool compress(jpeg_compress_struct& codec, JpegErrors& errors, rtc::Bytes& rows, const I420Frame& frame, FILE* file) {
    if (setjmp(errors.resume) != 0)
        return false;
    jpeg_create_compress(&codec);
    jpeg_stdio_dest(&codec, file);
    codec.image_width = static_cast<JDIMENSION>(frame.width());
    codec.image_height = static_cast<JDIMENSION>(frame.height());
    codec.input_components = 3;
    codec.in_color_space = JCS_EXT_BGR;
    jpeg_set_defaults(&codec);
    jpeg_set_quality(&codec, JpegQuality, TRUE);
    jpeg_start_compress(&codec, TRUE);
    while (codec.next_scanline < codec.image_height) {
        JSAMPROW row = &rows[size_t{codec.next_scanline} * codec.image_width * 3];
        jpeg_write_scanlines(&codec, &row, 1);
    }
    jpeg_finish_compress(&codec);
    return true;
}

bool writeJpeg(const I420Frame& frame, const std::string& path) {
    FILE* const file = std::fopen(path.c_str(), "wbe");
    if (!file)
        return false;
    rtc::Bytes rows = toRows(frame, frame.width() * 3, frame.height());
    JpegErrors errors;
    jpeg_compress_struct codec{};
    codec.err = &errors;
    const bool written = compress(codec, errors, rows, frame, file);
    jpeg_destroy_compress(&codec);
    return std::fclose(file) == 0 && written;
}

bool decompress(jpeg_decompress_struct& codec, JpegErrors& errors, rtc::ByteSpan file, rtc::Bytes& rows) {
    if (setjmp(errors.resume) != 0)
        return false;
    jpeg_create_decompress(&codec);
    jpeg_mem_src(&codec, file.data(), file.size());
    jpeg_read_header(&codec, TRUE);
    if (!isSide(codec.image_width) || !isSide(codec.image_height))
        return false;
    codec.out_color_space = JCS_EXT_BGR;
    jpeg_start_decompress(&codec);
    const size_t stride = size_t{codec.output_width} * 3;
    while (codec.output_scanline < codec.output_height && errors.num_warnings == 0) {
        rows.resize(rows.size() + stride);
        JSAMPROW row = &rows[rows.size() - stride];
        jpeg_read_scanlines(&codec, &row, 1);
    }
    return errors.num_warnings == 0;
}

I420Frame decodeJpeg(rtc::ByteSpan file) {
    JpegErrors errors;
    jpeg_decompress_struct codec{};
    codec.err = &errors;
    rtc::Bytes rows;
    I420Frame frame;
    if (decompress(codec, errors, file, rows))
        frame = fromRgb24(rows, static_cast<int>(codec.output_width), static_cast<int>(codec.output_height));
    jpeg_destroy_decompress(&codec);
    return frame;
}

} // namespace

bool writePicture(const I420Frame& frame, const std::string& path, PictureFileType type) {
    if (type == PictureFileType::Jpeg)
        return writeJpeg(frame, path);
    std::ofstream file(path, std::ios::binary);
    if (type == PictureFileType::Bmp)
        file << rtc::asText(encodeBmp(frame));
    else
        file << rtc::asText(frame.bytes());
    return file.flush().good();
}

I420Frame readPicture(const std::string& path, PictureFileType type, int width, int height) {
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    const rtc::ByteSpan file = rtc::asBytes(content.view());
    if (type == PictureFileType::I420)
        return I420Frame::copyOf(file, width, height);
    return type == PictureFileType::Bmp ? decodeBmp(file) : decodeJpeg(file);
}

I420Frame fromRgb24(rtc::ByteSpan rgb, int width, int height) {
    if (!isSide(width) || !isSide(height) || rgb.size() != static_cast<size_t>(width * height * 3))
        return {};
    return fromRows(rgb, width * 3, width, height);
}

} // namespace qivmme
