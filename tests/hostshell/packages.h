#pragma once
// Channel packages signed with a key generated for the test, and an application folder that trusts it.
#include "host/windows/paths.h"

#include <openssl/evp.h>
#include <unistd.h>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class Publisher {
public:
    Publisher() : m_key(EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"), EVP_PKEY_free) {}

    std::string PublicKey() const {
        std::string bytes(32, '\0');
        std::size_t size = bytes.size();
        EVP_PKEY_get_raw_public_key(m_key.get(), reinterpret_cast<unsigned char*>(bytes.data()), &size);
        return bytes;
    }

    std::string Package(const std::string& channel, const std::string& edition,
                        const std::vector<std::pair<std::string, std::string>>& files) const {
        std::string text = "channel=" + channel + "\nedition=" + edition + "\n\n";
        for (const auto& [path, content] : files) text += std::to_string(content.size()) + ' ' + path + '\n' + content;
        return "CHANNEL PACKAGE 1\n" + Sign(text) + '\n' + text;
    }

private:
    std::string Sign(const std::string& text) const {
        const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
        unsigned char signature[64];
        std::size_t size = sizeof signature;
        EVP_DigestSignInit(digest.get(), nullptr, nullptr, nullptr, m_key.get());
        EVP_DigestSign(
            digest.get(), signature, &size, reinterpret_cast<const unsigned char*>(text.data()), text.size());
        std::string hex;
        for (const unsigned char byte : signature) {
            hex += "0123456789abcdef"[byte >> 4];
            hex += "0123456789abcdef"[byte & 15];
        }
        return hex;
    }

    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> m_key;
};

// The application's own folder for a test, with the publisher's key in it.
class ApplicationFolder {
public:
    explicit ApplicationFolder(const Publisher& publisher) {
        std::string name = (std::filesystem::temp_directory_path() / "application-XXXXXX").string();
        m_path = mkdtemp(name.data());
        SetAppFolder(m_path.string());
        Write("Channels.pub", publisher.PublicKey());
    }
    ~ApplicationFolder() {
        ResetPaths();
        std::filesystem::remove_all(m_path);
    }
    ApplicationFolder(const ApplicationFolder&) = delete;
    ApplicationFolder& operator=(const ApplicationFolder&) = delete;

    std::string Write(const std::string& name, const std::string& content) const {
        std::ofstream(m_path / name, std::ios::binary) << content;
        return "C:\\" + name;
    }
    const std::filesystem::path& Path() const { return m_path; }

private:
    std::filesystem::path m_path;
};
