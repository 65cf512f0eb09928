#include "host/windows/crypto.h"

#include "host/small/statereset.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <memory>
#include <stdexcept>

namespace {

constexpr std::size_t nonceSize = 12;
constexpr std::size_t tagSize = 16;
constexpr std::size_t cipherKeySize = 32;
constexpr std::size_t rawPublicKeySize = 32;

using Context = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;
using Digest = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;
using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using Buffer = std::unique_ptr<BIO, decltype(&BIO_free)>;

struct Chosen {
    std::optional<std::string> bytes;
    std::size_t next = 0;
};
Chosen& ChosenBytes() {
    static Chosen chosen;
    return chosen;
}

const unsigned char* Bytes(const std::string& text) { return reinterpret_cast<const unsigned char*>(text.data()); }

unsigned char* Bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

void Require(bool done) {
    if (!done) throw std::runtime_error("The system's cryptography failed.");
}

// Hashes a key of any length to the size that the cipher needs.
std::string CipherKey(const std::string& key) {
    std::string digest(cipherKeySize, '\0');
    Require(EVP_Digest(key.data(), key.size(), Bytes(digest), nullptr, EVP_sha256(), nullptr) == 1);
    return digest;
}

std::string SystemRandomBytes(std::size_t count) {
    std::string bytes(count, '\0');
    Require(RAND_bytes(Bytes(bytes), static_cast<int>(count)) == 1);
    return bytes;
}

Key PublicKey(const std::string& text) {
    if (text.size() == rawPublicKeySize)
        return {EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, Bytes(text), text.size()), EVP_PKEY_free};
    const Buffer buffer(BIO_new_mem_buf(text.data(), static_cast<int>(text.size())), BIO_free);
    return {buffer ? PEM_read_bio_PUBKEY(buffer.get(), nullptr, nullptr, nullptr) : nullptr, EVP_PKEY_free};
}

} // namespace

std::string RandomBytes(std::uint32_t count) {
    Chosen& chosen = ChosenBytes();
    if (!chosen.bytes || chosen.bytes->empty()) return SystemRandomBytes(count);
    std::string bytes(count, '\0');
    for (char& byte : bytes) byte = (*chosen.bytes)[chosen.next++ % chosen.bytes->size()];
    return bytes;
}

void SetRandomBytes(std::optional<std::string> bytes) { ChosenBytes() = {std::move(bytes), 0}; }

std::string Seal(const std::string& key, const std::string& plain) {
    const std::string cipherKey = CipherKey(key);
    const std::string nonce = SystemRandomBytes(nonceSize); // ignores SetRandomBytes: a nonce must never repeat
    const Context context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    std::string sealed(plain.size(), '\0');
    std::string tag(tagSize, '\0');
    int size = 0;
    Require(context && EVP_EncryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, Bytes(cipherKey), Bytes(nonce)) &&
            EVP_EncryptUpdate(context.get(), Bytes(sealed), &size, Bytes(plain), static_cast<int>(plain.size())) &&
            EVP_EncryptFinal_ex(context.get(), Bytes(sealed) + size, &size) &&
            EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, tagSize, tag.data()));
    return nonce + sealed + tag;
}

std::optional<std::string> Unseal(const std::string& key, const std::string& sealed) {
    if (sealed.size() < nonceSize + tagSize) return {};
    const std::string cipherKey = CipherKey(key);
    std::string tag = sealed.substr(sealed.size() - tagSize);
    const int inside = static_cast<int>(sealed.size() - nonceSize - tagSize);
    const Context context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    std::string plain(static_cast<std::size_t>(inside), '\0');
    int size = 0;
    Require(context && EVP_DecryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, Bytes(cipherKey), Bytes(sealed)) &&
            EVP_DecryptUpdate(context.get(), Bytes(plain), &size, Bytes(sealed) + nonceSize, inside) &&
            EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, tagSize, tag.data()));
    if (EVP_DecryptFinal_ex(context.get(), Bytes(plain) + size, &size) != 1) return {};
    return plain;
}

bool SignatureGood(const std::string& publicKey, const std::string& content, const std::string& signature) {
    const Key key = PublicKey(publicKey);
    const Digest digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return key && digest && EVP_PKEY_get_id(key.get()) == EVP_PKEY_ED25519 &&
           EVP_DigestVerifyInit(digest.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(digest.get(), Bytes(signature), signature.size(), Bytes(content), content.size()) == 1;
}

const StateReset stateReset([] { ChosenBytes() = {}; });
