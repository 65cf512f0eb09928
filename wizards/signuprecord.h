#pragma once
// Keeps the sign-up wizard's answers in the company file.
#include "wizards/applywizarddata.h"

#include <cstdint>
#include <optional>
#include <span>

namespace SignUpRecord {

inline constexpr std::int32_t file = 6;
inline constexpr std::uint32_t number = 65;
inline constexpr std::int32_t version = 18;

applyWizardData New();
// Returns nullopt for a record of another version. Every text of the result ends within its field.
std::optional<applyWizardData> Decode(std::span<const std::uint8_t> bytes);

// Returns the answers with which a run starts: the stored ones, or new ones. Returns nullopt if the read fails.
std::optional<applyWizardData> Resume();
bool Write(const applyWizardData& data);

} // namespace SignUpRecord
