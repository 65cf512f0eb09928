// Files from outside may contain anything. These tests mutate valid files with fixed seeds and call everything that
// reads them: nothing may crash, overrun a buffer or trust an unsigned file.
#include "app/host/catalogue.h"
#include "foundation/accesslock.h"
#include "foundation/addresses.h"
#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/hostbase/switches.h"
#include "host/windows/paths.h"
#include "resources/messages.h"
#include "service/payrollstatus.h"
#include "service/servicesguide.h"
#include "service/servicesguidefile.h"
#include "service/signedfile.h"
#include "tests/fixture/fixture.h"

#include <algorithm>
#include <iterator>
#include <random>
#include <string>
#include <string_view>
#include <vector>

namespace {

using namespace std::literals;
using EmployeeManagement::ServiceLevel;
using EmployeeManagement::ServicesGuide;

class Mutator {
public:
    explicit Mutator(std::uint32_t seed) : m_random(seed) {}

    std::string operator()(std::string text) {
        for (std::size_t changes = 1 + Below(8); changes > 0; --changes) Change(text);
        return text;
    }

private:
    std::size_t Below(std::size_t limit) { return limit ? m_random() % limit : 0; }

    void Change(std::string& text) {
        static constexpr std::string_view pieces[] = {
            "\n"sv,
            "\r"sv,
            "\0"sv,
            "\xFF"sv,
            "="sv,
            "["sv,
            "]"sv,
            "\""sv,
            ","sv,
            ":"sv,
            ";"sv,
            "%s%n%d"sv,
            "-"sv,
            "99999999999999999999"sv,
            "-2147483648"sv,
            "\xEF\xBB\xBF"sv,
            "[Feature_]\n"sv,
            "[ServiceType4_1]\n"sv};
        const std::size_t at = Below(text.size() + 1);
        const std::size_t length = Below(std::min<std::size_t>(text.size() - at, 1 + Below(300)) + 1);
        switch (Below(7)) {
        case 0: text.erase(at, length); break;
        case 1: text.insert(at, std::string(text, at, length)); break;
        case 2: text.insert(at, pieces[Below(std::size(pieces))]); break;
        case 3: text.replace(at, length, pieces[Below(std::size(pieces))]); break;
        case 4: text.insert(at, std::string(Below(3000), static_cast<char>(m_random()))); break;
        case 5: text.resize(at); break;
        default:
            if (at < text.size()) text[at] = static_cast<char>(m_random());
        }
    }

    std::mt19937 m_random;
};

class Mutations : public PayrollTest {
protected:
    static constexpr std::uint32_t rounds = 200;

    std::string Read(const std::string& name) { return ReadWholeFile((AppFolder() + name).c_str()).value(); }
    // Runs `use` on each mutation of the file.
    template <class Use>
    void ForEach(const std::string& name, const std::string& valid, Use use) {
        for (std::uint32_t seed = 1; seed <= rounds && !HasFailure(); ++seed) {
            SCOPED_TRACE("seed " + std::to_string(seed));
            const std::string content = Mutator(seed)(valid);
            WriteFile(name, content);
            use(content);
        }
    }
};

template <std::size_t size>
struct Buffer { // on the heap, where the sanitizer detects an overrun
    std::vector<char> bytes = std::vector<char>(size);
    operator char*() { return bytes.data(); }
};

void QueryLevel(const ServiceLevel& level) {
    Buffer<1000> out;
    std::uint8_t excluded = 0;
    ServicesGuide::GetESGServiceName(level, out);
    ServicesGuide::GetESGServiceFamilyName(level, out);
    ServicesGuide::GetESGBrandName(level, out);
    ServicesGuide::GetESGServiceType(level, out);
    ServicesGuide::GetESGServiceDescription(level, out);
    ServicesGuide::GetESGServiceCategory(level);
    ServicesGuide::IsESGServiceExcluded(level, {CWendraAppNum::SERVICE_7, 0}, excluded);
    for (std::int32_t request = 0; request <= 16; ++request) {
        ServicesGuide::GetESGRequestURL(level, static_cast<FSRequest>(request), out);
        ServicesGuide::GetESGRequestParams(level, static_cast<FSRequest>(request));
    }
}

void QueryAll() {
    QueryLevel({CWendraAppNum::SERVICE_4, 1});
    Buffer<1000> out;
    for (const Util::TString& code : ServicesGuide::GetDefinedFeatures()) {
        std::int32_t status = 0;
        ServicesGuide::GetESGFeatureDefaultStatus(code, status);
        ServicesGuide::GetESGFeatureType(code, out);
        ServicesGuide::GetESGFeatureInfoLink(GetFeatureFromCode(code), out);
    }
    for (std::int32_t type = 0; type <= 4; ++type) {
        ServicesGuide::GetESGBeyondPayrollUrl(static_cast<BPUrlType>(type), out);
        ServicesGuide::GetESGBeyondPayrollParams(static_cast<BPUrlType>(type));
    }
    Buffer<1024> url;
    ServicesGuide::GetDDepositEmpUrl(url);
    ServicesGuide::GetDDeposit4VendorUrl(url);
    ServicesGuide::GetESGNonDDFrequency();
}

constexpr char catalogue[] = "Components/Payroll/DEROzurirav.dat";

TEST_F(Mutations, ACatalogueIsTrustedOnlyWhileItIsSigned) {
    desk.AnswerMessage(message::CatalogueNotGenuine, "", -1);
    const std::string valid = Read(catalogue);
    ForEach(catalogue, valid, [&](const std::string& content) {
        ServicesGuideFileMonitor::Instance().FileChanged("");
        const bool isSame = signedfile::Body(content) == signedfile::Body(valid);
        Buffer<1000> out;
        const std::int32_t code = ServicesGuide::GetESGServiceName({CWendraAppNum::SERVICE_4, 1}, out);
        EXPECT_TRUE(isSame || code == EmployeeManagement::CatalogueUnsigned) << code;
        if (code != EmployeeManagement::CatalogueUnsigned) QueryAll();
    });
}

TEST_F(Mutations, ASignedCatalogueMayHoldAnything) {
    desk.AnswerMessage(message::CatalogueNotGenuine, "", -1); // a mutation may add bytes that cannot be signed
    const std::string valid(signedfile::Body(Read(catalogue)).value());
    ForEach("Components/Payroll/text", valid, [&](const std::string& content) {
        host::WriteCatalogue(Folder().string(), content);
        ServicesGuideFileMonitor::Instance().FileChanged("");
        QueryAll();
    });
}

TEST_F(Mutations, APayrollStatusFileMayHoldAnything) {
    constexpr char name[] = "Components/Payroll/PAYSTAT.DAT";
    std::string valid = Read(name) + "\n[Timeouts]\nDataXferTimeoutInSeconds=120\nSignonTimeoutInSeconds=60\n";
    for (const char* section : {"PayCard", "SRK", "W2", "UploadThreshold", "Location"})
        valid += "["s + section + "]\nNumOfMask=2\nGeneralAvailabilityFlag=Y\nThreshold=20\nEmailOption=1\n";
    ForEach(name, valid, [](const std::string&) {
        PayrollStatus::GetPayCardGeneralAvailabilityFlag();
        PayrollStatus::GetShouldUseUploadThreshold();
        PayrollStatus::IsPayrollAuthEnabled();
        PayrollStatus::GetDataXferTimeoutInSeconds();
        PayrollStatus::GetSignonTimeoutInSeconds();
        PayrollStatus::GetUsageDataXferTimeoutInSeconds();
        PayrollStatus::GetPayrollTaxEngineLogVerbosity();
        PayrollStatus::GetEmailOptionForOnlineW2();
        PayrollStatus::GetUploadThreshold();
        PayrollStatus::GetNumOfPayCardAccounts();
        PayrollStatus::GetVXPayrollSupportBaseURL();
        PayrollStatus::GetPayCardNBankName(1);
        std::int32_t version = 0;
        PayrollStatus::GetPaystatValue("Tax Table", "Version", version);
        Util::TString text;
        PayrollStatus::GetPaystatString("Tax Table", "DisplayPage", text);
    });
}

TEST_F(Mutations, ASettingsFileMayHoldAnything) {
    const std::string valid =
        Read("VXData.ini") + "[PayrollService]\nCheckForPatches=1\nDebugTimeout=30\n"
                             "[Addresses]\nKYBHost=localhost\n[Payroll]\nEnableNextDayPayroll=1\n";
    ForEach("VXData.ini", valid, [](const std::string&) {
        const std::string path = GetVXDataIniFileName();
        EXPECT_TRUE(PSComputeAccessResponse(9999) < 10'000'000 || PSComputeAccessResponse(9999) == 0xFFFFFFFF);
        AddressSetting("KYBHost");
        ReadIniString(9901, 2, "");
        KillSwitchHelper::getInstance().IsFeatureEnabled("Payroll", "EnableNextDayPayroll");
        _UtilGetPrivateProfileInt("PayrollService", "DebugTimeout", 1, path.c_str());
        for (const std::uint32_t size : {0u, 1u, 2u, 7u, 100u}) {
            std::vector<char> out(size);
            GetPrivateProfileStringA(nullptr, nullptr, "none", out.data(), size, path.c_str());
            GetPrivateProfileStringA("PayrollService", nullptr, "none", out.data(), size, path.c_str());
            GetPrivateProfileStringA("PayrollService", "DebugTimeout", "none", out.data(), size, path.c_str());
        }
        // Whatever else the file contains, a written value can be read back.
        ASSERT_TRUE(_UtilWritePrivateProfileString("PayrollService", "DebugTimeout", "45", path.c_str(), "", 0));
        EXPECT_EQ(ReadSetting(path, "PayrollService", "DebugTimeout"), "45");
    });
}

} // namespace
