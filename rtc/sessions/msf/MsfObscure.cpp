#include "rtc/sessions/msf/MsfObscure.h"

#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Setting.h"

#include <memory>
#include <openssl/evp.h>
#include <openssl/provider.h>

namespace {

constexpr size_t BlockSize = 8;
constexpr char DefaultKey[] = "m1r0v0.k";
constexpr char DefaultFill[] = "Z";

enum Direction { Decrypt = 0, Encrypt = 1 };

/// In a library context of its own, so that the legacy provider changes nothing for the rest of the process.
struct LegacyDes {
    OSSL_LIB_CTX* context = OSSL_LIB_CTX_new();
    OSSL_PROVIDER* provider = OSSL_PROVIDER_load(context, "legacy");
    EVP_CIPHER* cipher = EVP_CIPHER_fetch(context, "DES-ECB", nullptr);
};

std::optional<rtc::Bytes> crypt(Direction direction, rtc::ByteSpan blocks) {
    std::string key = rtc::setting("rtc.obscure_key", DefaultKey);
    key.resize(BlockSize);
    const EVP_CIPHER* des = rtc::immortal<LegacyDes>().cipher;
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> run(EVP_CIPHER_CTX_new(),
                                                                              EVP_CIPHER_CTX_free);
    rtc::Bytes out(blocks.size());
    int written = 0;
    const bool done = des && run &&
                      EVP_CipherInit_ex2(run.get(), des, rtc::asBytes(key).data(), nullptr, direction, nullptr) &&
                      EVP_CIPHER_CTX_set_padding(run.get(), 0) &&
                      EVP_CipherUpdate(run.get(), out.data(), &written, blocks.data(), int(blocks.size()));
    return done ? std::optional(out) : std::nullopt;
}

} // namespace

std::optional<std::string> Msf_EncryptStr(std::string_view bytes) {
    if (bytes.empty() || bytes.size() > MSF_OBSCURE_MAX)
        return std::nullopt;
    std::string plain = char(bytes.size()) + std::string(bytes);
    const std::string fill = rtc::setting("rtc.obscure_fill", DefaultFill);
    for (size_t index = 0; plain.size() % BlockSize != 0; ++index)
        plain += fill.empty() ? '\0' : fill[index % fill.size()];
    const auto cipher = crypt(Encrypt, rtc::asBytes(plain));
    return cipher ? std::optional(rtc::toHex(*cipher)) : std::nullopt;
}

std::optional<std::string> Msf_DecryptStr(std::string_view text) {
    const auto cipher = rtc::fromHex(text);
    if (!cipher || cipher->empty() || cipher->size() % BlockSize != 0)
        return std::nullopt;
    const auto plain = crypt(Decrypt, *cipher);
    if (!plain || plain->front() >= plain->size() || plain->front() > MSF_OBSCURE_MAX + 1)
        return std::nullopt;
    return std::string(rtc::asText(*plain).substr(1, plain->front()));
}
