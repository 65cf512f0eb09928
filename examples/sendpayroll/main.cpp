// Sends the payroll that waits in a company file, and prints the payroll service's confirmation:
//
//     sendpayroll FILES COMPANY ADDRESS AUTHORITY <PIN_FILE
//
// FILES is the installed folder share/payroll, AUTHORITY the certificate that vouches for the service's. A last message
// says that no payroll update was fetched: that takes the address and the public key of their publisher.
//
// `./run reset` and `./run update` make state/bakery.company, with a payroll that waits, and state/pin. Then
// `build/run/app/payroll-service state/service` serves it until its input ends, and prints its port and AUTHORITY.
// ADDRESS is https://localhost:PORT/payroll/payrollwebexchange.dll.
#include "exchange/onlinepayroll.h"
#include "foundation/moduleinit.h"
#include "host/corekit/settingstext.h"
#include "host/desk/desk.h"
#include "host/filingbridge/payrolllock.h"
#include "host/storehost/companyfile.h"
#include "host/windows/http.h"
#include "host/windows/paths.h"
#include "service/signedfile.h"

#include <filesystem>
#include <fstream>
#include <iostream>

namespace fs = std::filesystem;

// Prints the messages, presses their default buttons, and enters the PIN.
class User : public Desk {
    std::int32_t Message(const Box& box) override { return std::cout << box.text << "\n", box.defaultButton; }
    void Form(FormDriver& form) override { form.CloseBox(); }
    void Wizard(WizardDriver& wizard) override { wizard.Cancel(); }
    void Page(PageDriver& page) override { page.Close(); }
    bool Dialog(const std::string& name, Values& values) override {
        return name == "pin" && std::getline(std::cin, values["pin"]);
    }
};

class SendCenter : public COnlinePayroll {
    bool OnResponseDataChanged(ItemType group, ItemType detail, std::int16_t index) override {
        if (!*GetResponseSummary(group, detail, index)) return false; // there are no more
        std::cout << GetResponseDetail(group, detail, index);
        return true;
    }
    void OnVendorResponse(const Util::TString&, const Util::TString& report) override { std::cout << report.str(); }
};

// Fills the application's folder. The services catalogue names the address of the service.
void PlaceFiles(const fs::path& files, const fs::path& folder, const std::string& address) {
    fs::copy(files / "files", folder, fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    const SettingsText catalogue(ReadWholeFile((files / "catalogue.ini").c_str()).value());
    std::ofstream(folder / "Components/Payroll/DEROzurirav.dat")
        << signedfile::Sign(catalogue.With("DirectDeposit", "DDEmpPayUrl", address));
    SetAppFolder(folder);
}

bool Send() {
    VXPLock lock; // no other user may send meanwhile
    if (!lock.LockFeature(nullptr, /*warnUser=*/true)) return false;
    SendCenter center;
    if (center.Init(false)) center.GoOnline(); // its result also depends on vendor payments
    // A request that was answered is no longer there.
    const bool sent = PSStatusLog::IsStatusOK(center.GetStatusLog().GetErrorCode()) &&
                      !center.GetItemOfType(COnlineSendManager::PayrollData);
    center.DeleteQueue(); // unlocks the records
    return sent;
}

int main(int count, char** arguments) try {
    if (count != 5) return std::cerr << "usage: sendpayroll FILES COMPANY ADDRESS AUTHORITY <PIN_FILE\n", 2;
    PlaceFiles(fs::absolute(arguments[1]), fs::absolute("application"), arguments[3]);
    HttpClient::TrustAuthority(arguments[4]);
    User user;
    const DeskInUse used(user);
    VXPSInitModule();
    CompanyFile::Open(arguments[2], "Rosa");
    const bool sent = Send();
    CompanyFile::Close();
    UnloadHelper::UnloadAll();
    return sent ? 0 : 1;
} catch (const std::exception& error) {
    return std::cerr << error.what() << "\n", 1;
}
