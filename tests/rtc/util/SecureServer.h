#pragma once

#include <chrono>
#include <httplib.h>
#include <openssl/pem.h>
#include <optional>

namespace support {

/// An HTTPS server whose certificate is signed by nobody but itself.
class SecureServer {
public:
    struct Certificate {
        std::string host = "127.0.0.1";
        /// Negative for one that has expired.
        std::chrono::seconds lifetime = std::chrono::hours(1);
    };

    SecureServer() : SecureServer(Certificate()) {}
    explicit SecureServer(const Certificate& wanted) {
        X509_NAME* name = X509_get_subject_name(_certificate.get());
        X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const uint8_t*>(wanted.host.c_str()), -1,
                                   -1, 0);
        X509_set_issuer_name(_certificate.get(), name);
        X509_gmtime_adj(X509_getm_notBefore(_certificate.get()), -3600);
        X509_gmtime_adj(X509_getm_notAfter(_certificate.get()), wanted.lifetime.count());
        X509_set_pubkey(_certificate.get(), _key.get());
        X509_sign(_certificate.get(), _key.get(), EVP_sha256());
        _server.emplace(_certificate.get(), _key.get());
    }

    httplib::SSLServer& server() { return *_server; }

    void saveCertificate(const std::string& path) const {
        const std::unique_ptr<BIO, decltype(&BIO_free)> file(BIO_new_file(path.c_str(), "w"), &BIO_free);
        PEM_write_bio_X509(file.get(), _certificate.get());
    }

private:
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> _key{EVP_EC_gen("P-256"), &EVP_PKEY_free};
    const std::unique_ptr<X509, decltype(&X509_free)> _certificate{X509_new(), &X509_free};
    std::optional<httplib::SSLServer> _server;
};

} // namespace support
