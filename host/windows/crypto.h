#pragma once
// Random bytes, sealed texts and signatures.
#include <cstdint>
#include <optional>
#include <string>

#pragma GCC visibility push(default)

std::string RandomBytes(std::uint32_t count); // from the system's random source
// For tests: RandomBytes cycles through these bytes; nullopt restores the real source.
void SetRandomBytes(std::optional<std::string> bytes);

// AES-256-GCM with a new nonce each time. The key may have any length. Unseal returns nullopt for a wrong key or
// modified data.
std::string Seal(const std::string& key, const std::string& plain);
std::optional<std::string> Unseal(const std::string& key, const std::string& sealed);

// Ed25519. The key is 32 bytes, or the text of a PEM file; the signature has 64 bytes.
bool SignatureGood(const std::string& publicKey, const std::string& content, const std::string& signature);

#pragma GCC visibility pop
