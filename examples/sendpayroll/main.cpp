// Sends the payroll that waits in a company file, and prints the payroll service's confirmation:
//
//     sendpayroll FILES COMPANY SERVER AUTHORITY <PIN_FILE
//
// FILES is the installed folder share/payroll, AUTHORITY the certificate that vouches for the service's. A last message
// says that no payroll update was fetched: that takes the address and the public key of their publisher.
//
// `./run reset` and `./run update` make state/bakery.company, with a payroll that waits, and state/pin. Then
// `build/run/app/payroll-service state/service` serves it until its input ends, and prints its port and AUTHORITY.
// SERVER is https://localhost:PORT.
//
// A host that also writes payroll must keep the dates of the paychecks that an update lists as missing in the file, as
// app/host/unrecordedpayroll.cpp does. Otherwise it pays their period again after a restored backup.
#include "exchange/onlinepayroll.h"
#include "foundation/moduleinit.h"
#include "host/desk/desk.h"
#include "host/filingbridge/payrolllock.h"
#include "host/storehost/companyfile.h"
#include "host/wagecalc/taxtablefile.h"
#include "host/windows/http.h"
#include "host/windows/paths.h"
#include "service/signedfile.h"

#include <filesystem>
#include <fstream>
#include <iostream>
#include <stdexcept>
#include <string>
#include <string_view>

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

// Fills the application's folder, but keeps the files that are there: payroll updates replace some of them, such as the
// tax table. The services catalogue is made anew, since it holds the server's address.
void PlaceFiles(const fs::path& files, const fs::path& folder, const std::string& server) {
    constexpr std::string_view shippedServer = "https://localhost:8443";
    fs::copy(files / "files", folder, fs::copy_options::recursive | fs::copy_options::skip_existing);
    std::string catalogue = ReadWholeFile((files / "catalogue.ini").c_str()).value();
    for (std::size_t at = 0; (at = catalogue.find(shippedServer, at)) != catalogue.npos; at += server.size())
        catalogue.replace(at, shippedServer.size(), server);
    std::ofstream file(folder / "Components/Payroll/DEROzurirav.dat");
    if (!(file << signedfile::Sign(catalogue)).flush())
        throw std::runtime_error("The services catalogue could not be written.");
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
    if (count != 5) return std::cerr << "usage: sendpayroll FILES COMPANY SERVER AUTHORITY <PIN_FILE\n", 2;
    PlaceFiles(fs::absolute(arguments[1]), fs::absolute("application"), arguments[3]);
    if (!LoadTaxTable()) { // without it, the payroll would lack the tax law of most taxes
        throw std::runtime_error("The tax table is damaged. Delete application/Components/Payroll/TaxTable.ini and try "
                                 "again.");
    }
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
