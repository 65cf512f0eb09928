#pragma once
// The update channels: signs packages with the publisher's key and serves the ones that were published. The key is
// made on first use and kept in the service's folder; what was published is forgotten when the service ends.
#include "app/service/webserver.h"
#include "host/hostshell/package.h"

#include <openssl/evp.h>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

class Channels {
public:
    explicit Channels(const std::filesystem::path& folder) : m_keyFile(folder / "channels.key") {}

    // Serves "/channels/NAME?edition=INSTALLED": the package if its edition sorts higher, else no content.
    WebReply Respond(const WebRequest& request);

    // Runs a command of the parent process and returns its output; nullopt if it is not about channels.
    std::optional<std::string> RunCommand(const std::vector<std::string>& tokens);

private:
    struct Published {
        std::string edition;
        std::string bytes;
        WebReply::Delivery delivery = WebReply::Delivery::Whole;
    };

    EVP_PKEY* Key();
    std::string PublicKey();
    std::string Sign(const ChannelPackage& package);

    std::filesystem::path m_keyFile;
    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> m_key{nullptr, EVP_PKEY_free};
    std::mutex m_mutex; // guards m_published
    std::map<std::string, Published> m_published;
};
