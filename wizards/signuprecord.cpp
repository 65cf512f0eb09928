#include "wizards/signuprecord.h"

#include "host/companysettings/prefs.h"
#include "host/hostbase/rawrecord.h"
#include "host/storehost/failedreads.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <vector>

static_assert(std::endian::native == std::endian::little, "the record is stored as it lies in memory");

namespace {

constexpr std::int16_t firstFilingMethod = 1;

template <std::size_t... Sizes>
void Terminate(char (&... fields)[Sizes]) {
    ((fields[Sizes - 1] = '\0'), ...);
}

void TerminateTexts(applyWizardData& data) {
    Terminate(data.legalName, data.legalZip, data.mailZip, data.streetZip);
    for (applyWizardData::Address* address : {&data.legalAddress, &data.mailAddress, &data.streetAddress})
        Terminate(address->line1, address->line2, address->city);
    Terminate(
        data.principalName, data.principalFirstName, data.principalLastName, data.principalMidIni, data.principalTitle);
    AContact& contact = data.contact;
    Terminate(contact.text, contact.firstName, contact.lastName, contact.title, contact.midIni, contact.phone,
              contact.fax, contact.eMail);
}

} // namespace

applyWizardData SignUpRecord::New() {
    constexpr std::int16_t semiweekly = 2;
    applyWizardData data{};
    data.version = version;
    data.taxPaymentFrequency = semiweekly;
    data.depositSchedule = UINT16_MAX;
    data.filingMethod = firstFilingMethod;
    data.askAboutDispatch = 1;
    data.checkupPasses = 1;
    data.streetChoice = StreetSameAsMailing;
    return data;
}

std::optional<applyWizardData> SignUpRecord::Decode(std::span<const std::uint8_t> bytes) {
    std::array<std::uint8_t, sizeof(applyWizardData)> image;
    if (bytes.size() < image.size()) return std::nullopt;
    std::copy_n(bytes.begin(), image.size(), image.begin());
    auto data = std::bit_cast<applyWizardData>(image);
    if (data.version != version) return std::nullopt;
    TerminateTexts(data);
    return data;
}

std::optional<applyWizardData> SignUpRecord::Resume() {
    const ReadWatch reads;
    const DBRecord record(file, number);
    std::vector<std::uint8_t> bytes(std::min<std::size_t>(record.GetSize(), sizeof(applyWizardData)));
    const bool read = bytes.empty() || record.Read(bytes.data(), static_cast<std::uint32_t>(bytes.size())) == dbFound;
    if (!read || reads.Failed()) return std::nullopt;
    std::optional<applyWizardData> data = Decode(bytes);
    if (!data) return New();
    // These three are asked again in every run.
    data->taxPaymentFrequency = 0;
    data->filingMethod = firstFilingMethod;
    data->futaCredit = 0;
    return data;
}

bool SignUpRecord::Write(const applyWizardData& data) { return DBRecord(file, number).Write(&data, sizeof data); }
