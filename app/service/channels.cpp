#include "app/service/channels.h"

#include "app/service/fields.h"
#include "app/service/updatedisk.h"
#include "host/commandhub/arguments.h"
#include "host/corekit/settingstext.h"
#include "host/windows/crypto.h"
#include "host/windows/descriptor.h"
#include "host/windows/paths.h"

#include <fcntl.h>
#include <unistd.h>
#include <cerrno>
#include <stdexcept>

namespace fs = std::filesystem;

namespace {

constexpr std::uint32_t keySize = 32;
constexpr std::size_t signatureSize = 64;

unsigned char* Bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

std::string Hex(const std::string& bytes) {
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    for (const unsigned char byte : bytes) text += {digits[byte / 16], digits[byte % 16]};
    return text;
}

// The link fails if another service on the same folder was faster; both then use that one's key.
void MakeKey(const fs::path& path) {
    const std::string draft = path.string() + std::to_string(getpid());
    const std::string key = RandomBytes(keySize);
    const Descriptor file(draft.c_str(), O_WRONLY | O_CREAT | O_TRUNC);
    const bool made = file && write(file.Number(), key.data(), keySize) == keySize && fsync(file.Number()) == 0 &&
                      (link(draft.c_str(), path.c_str()) == 0 || errno == EEXIST);
    unlink(draft.c_str());
    if (!made) throw std::runtime_error(path.string() + " could not be written. Check that the disk is not full.");
}

// --- the payroll package

std::string ShippedFile(const std::string& name) {
    const std::string path = SHIPPED_FILES "/Components/Payroll/" + name;
    const auto content = ReadWholeFile(path.c_str());
    if (!content) throw std::runtime_error(path + " cannot be read. Restore it from the repository.");
    return *content;
}

std::string NewestVersion() {
    const SettingsText table(ShippedFile("TaxTable.ini"));
    const std::string_view* const shipped = table.Find("Table", "Version");
    return std::to_string(std::stoul(std::string(shipped ? *shipped : "0")) + 1);
}

// The shipped table under another version. Its rates stay, because the examples' paychecks are calculated with them.
ChannelPackage PayrollPackage(const std::string& version) {
    const std::string page = "TaxTable" + version + ".htm";
    const SettingsText status(SettingsText(ShippedFile("PAYSTAT.DAT")).With("Tax Table", "Version", version));
    const std::string folder = "Components\\Payroll\\";
    return {"Payroll",
            version,
            {{folder + "Staging\\TaxTable.ini",
              SettingsText(ShippedFile("TaxTable.ini")).With("Table", "Version", version)},
             {folder + page, "<html>\n<body>\n<h1>Tax table " + version +
                                 "</h1>\n<p>It has the rates and limits of the shipped table.</p>\n</body>\n</html>\n"},
             {folder + "PAYSTAT.DAT", status.With("Tax Table", "DisplayPage", "Components/Payroll/" + page)}}};
}

// Channel and edition, then path and content of each file.
ChannelPackage PackageOf(const std::vector<std::string>& tokens) {
    ChannelPackage package{tokens.at(1), tokens.at(2), {}};
    for (std::size_t at = 3; at < tokens.size(); at += 2) package.files.push_back({tokens[at], tokens.at(at + 1)});
    return package;
}

std::string Output(const std::string& value) { return fields::Join({"value", value}) + '\n'; }

} // namespace

EVP_PKEY* Channels::Key() {
    if (m_key) return m_key.get();
    if (!fs::exists(m_keyFile)) MakeKey(m_keyFile);
    std::string key = ReadWholeFile(fs::absolute(m_keyFile).c_str()).value_or("");
    m_key.reset(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, Bytes(key), key.size()));
    if (!m_key) throw std::runtime_error(m_keyFile.string() + " is damaged. Delete it, and a new key is made.");
    return m_key.get();
}

std::string Channels::PublicKey() {
    std::string key(keySize, '\0');
    std::size_t size = key.size();
    if (EVP_PKEY_get_raw_public_key(Key(), Bytes(key), &size) != 1)
        throw std::runtime_error("The key for updates has no public half.");
    return key;
}

std::string Channels::Sign(const ChannelPackage& package) {
    std::string text = "channel=" + package.channel + "\nedition=" + package.edition + "\n\n";
    for (const PackageFile& file : package.files)
        text += std::to_string(file.content.size()) + ' ' + file.path + '\n' + file.content;
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    std::string signature(signatureSize, '\0');
    std::size_t size = signature.size();
    if (!digest || EVP_DigestSignInit(digest.get(), nullptr, nullptr, nullptr, Key()) != 1 ||
        EVP_DigestSign(digest.get(), Bytes(signature), &size, Bytes(text), text.size()) != 1) {
        throw std::runtime_error("The update could not be signed.");
    }
    return "CHANNEL PACKAGE 1\n" + Hex(signature) + '\n' + text;
}

WebReply Channels::Respond(const WebRequest& request) {
    const std::string installed = CArguments(request.query).GetString("edition");
    const std::lock_guard lock(m_mutex);
    const auto found = m_published.find(request.path.substr(request.path.rfind('/') + 1));
    WebReply reply;
    reply.mediaType = "application/octet-stream";
    if (found == m_published.end() || found->second.edition <= installed) {
        reply.status = HttpStatusNoContent;
    } else {
        reply.body = found->second.bytes;
        reply.delivery = found->second.delivery;
    }
    return reply;
}

std::optional<std::string> Channels::RunCommand(const std::vector<std::string>& tokens) {
    const std::string& command = tokens.front();
    if (command == "public key") return Output(PublicKey());
    if (command == "newest tax table") return Output(NewestVersion());
    if (command == "payroll package") return Output(Sign(PayrollPackage(tokens.at(1))));
    if (command == "sign package") return Output(Sign(PackageOf(tokens)));
    if (command == "update disk") {
        WriteUpdateDisk(tokens.at(1), Sign(PayrollPackage(tokens.at(2))), tokens.at(2), tokens.at(3));
        return "";
    }
    if (command != "publish") return std::nullopt;
    const auto delivery = tokens.at(4) == "cut" ? WebReply::Delivery::Cut : WebReply::Delivery::Whole;
    const std::lock_guard lock(m_mutex);
    m_published[tokens.at(1)] = {tokens.at(2), tokens.at(3), delivery};
    return "";
}
