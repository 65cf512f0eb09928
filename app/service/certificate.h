#pragma once
// A certificate with its key, for the services that we run ourselves: an authority, or a server's signed by one. The
// key stays in memory.
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string>

class Certificate {
public:
    explicit Certificate(const std::string& name, const Certificate* authority = nullptr)
        : m_key(EVP_EC_gen("P-256"), EVP_PKEY_free), m_certificate(X509_new(), X509_free) {
        X509* x = m_certificate.get();
        X509_set_version(x, X509_VERSION_3);
        ASN1_INTEGER_set(X509_get_serialNumber(x), authority ? 2 : 1);
        X509_gmtime_adj(X509_getm_notBefore(x), -backdatedSeconds);
        X509_gmtime_adj(X509_getm_notAfter(x), validSeconds);
        X509_set_pubkey(x, m_key.get());
        X509_NAME_add_entry_by_txt(X509_get_subject_name(x), "CN", MBSTRING_ASC,
                                   reinterpret_cast<const unsigned char*>(name.c_str()), -1, -1, 0);
        X509_set_issuer_name(x, X509_get_subject_name(authority ? authority->m_certificate.get() : x));
        Extend(NID_basic_constraints, authority ? "CA:FALSE" : "critical,CA:TRUE");
        if (authority) Extend(NID_subject_alt_name, "DNS:" + name);
        X509_sign(x, (authority ? authority : this)->m_key.get(), EVP_sha256());
    }

    X509* Get() const { return m_certificate.get(); }
    EVP_PKEY* Key() const { return m_key.get(); }

    // Writes the certificate without its key. Throws std::runtime_error when that fails.
    void Write(const std::filesystem::path& path) const {
        const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "w"), std::fclose);
        if (!file || !PEM_write_X509(file.get(), m_certificate.get()) || std::fflush(file.get()) != 0) {
            throw std::runtime_error(path.string() + " could not be written. Check that the disk is not full.");
        }
    }

private:
    static constexpr int backdatedSeconds = 3600;
    static constexpr int validSeconds = 86400;

    void Extend(int kind, const std::string& value) {
        X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, nullptr, kind, value.c_str());
        X509_add_ext(m_certificate.get(), extension, -1);
        X509_EXTENSION_free(extension);
    }

    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> m_key;
    std::unique_ptr<X509, decltype(&X509_free)> m_certificate;
};
