/*
 * Tests the online helpers of payroll against a scripted user and a local HTTPS server: connection
 * checks, the PIN dialog, the question before test settings, and downloads. The fixture puts its
 * user in place as the desk, so dialogs and boxes end in that object, whose fields also supply the
 * answers. Connection, downloads and addresses are process-wide state, which is reset after each
 * test.
 */
#include "host/small/remotesession.h"

#include "host/corekit/inifile.h"
#include "host/desk/desk.h"
#include "host/hostbase/product.h"
#include "host/hostshell/delivery.h"
#include "host/windows/http.h"
#include "host/windows/machine.h"
#include "tests/hostshell/packages.h"
#include "tests/windows/httpsserver.h"

#include <gtest/gtest.h>

namespace {

// Wraps a system error code as a failed HRESULT: 1223, or 0x4C7, gives 0x800704C7. The sum is
// unsigned, and the cast makes it negative.
constexpr std::int32_t Code(std::uint32_t code) { return static_cast<std::int32_t>(0x80070000u + code); }

class User final : public Desk {
public:
    std::int32_t Message(const Box& box) override {
        boxes.push_back(box);
        return answer;
    }
    void Form(FormDriver&) override {}
    void Wizard(WizardDriver&) override {}
    void Page(PageDriver&) override {}
    bool Working(const Progress&) override { return !cancels; }
    // An empty pin plays the user who cancels the dialog.
    bool Dialog(const std::string& name, Values& values) override {
        if (name == "pin") values["pin"] = pin;
        return !pin.empty();
    }

    std::vector<Box> boxes;
    std::int32_t answer = 0;
    std::string pin;
    bool cancels = false;
};

class RemoteSession : public testing::Test {
public:
    void TearDown() override {
        ResetRemoteSession();
        ResetMachine();
        DeliveryService::Reset();
        HttpClient::Reset();
    }
    User user;
    // Declared after user, so it is destroyed first and never refers to a user that is gone.
    DeskInUse desk{user};
};

TEST_F(RemoteSession, ShowsAMessageWhenDiallingFails) {
    EXPECT_TRUE(OLPayrollCheckICConnection(CheckConnectionOnly));
    SetConnected(false);
    EXPECT_FALSE(OLPayrollCheckICConnection(CheckConnectionOnly));
    EXPECT_TRUE(user.boxes.empty());
    // Only the mode that tries to connect shows a box on failure; the plain check stayed silent.
    EXPECT_FALSE(OLPayrollCheckICConnection(ConnectIfOffline));
    EXPECT_EQ(user.boxes.size(), 1u);
    EXPECT_FALSE(WarnIfNotConnected());
    EXPECT_EQ(user.boxes.size(), 2u);
    SetDialling(true);
    EXPECT_TRUE(OLPayrollCheckICConnection(ConnectIfOffline));
    EXPECT_TRUE(WarnIfNotConnected());
    EXPECT_EQ(user.boxes.size(), 2u);
}

TEST_F(RemoteSession, ReadsAPinOfAtMost25Characters) {
    // Room for 25 characters and the terminating zero. A cancelled dialog leaves the buffer as it
    // was, and 30 digits are cut to 25.
    char pin[26] = "unchanged";
    EXPECT_FALSE(OLPayrollGetPin(pin, 851));
    EXPECT_STREQ(pin, "unchanged");
    user.pin = std::string(30, '7');
    EXPECT_TRUE(OLPayrollGetPin(pin, 851));
    EXPECT_EQ(pin, std::string(25, '7'));
}

TEST_F(RemoteSession, AsksBeforeTestSettings) {
    EXPECT_TRUE(OLPChangeDebugSettingOk("server URL"));
    EXPECT_NE(user.boxes[0].text.find("server URL"), std::string::npos);
    user.answer = 1;
    EXPECT_FALSE(OLPChangeDebugSettingOk("server URL"));
}

TEST_F(RemoteSession, DownloadsAndInstallsWhatIsNew) {
    // The application folder is set up for publisher, so a package from stranger counts as
    // foreign.
    const Publisher publisher, stranger;
    const ApplicationFolder folder(publisher);
    ASSERT_TRUE(HttpClient::TrustAuthority(HttpsServer::AuthorityFile()));
    HttpsServer server([&](const HttpsServer::Request& request, HttpsServer::Wire& wire) {
        const std::string line = request.Line();
        const auto reply = [&](std::int32_t status, const std::string& body = "") {
            wire.Send(HttpsServer::Response(status, body));
        };
        // The space after "edition=" ends the address in the request line, so this matches only a
        // request that names no edition.
        if (line.find("/channels/Payroll?edition= ") != std::string::npos)
            reply(200, publisher.Package("Payroll", "5 b", {{"Components\\Payroll\\a.txt", "fresh"}}));
        else if (line.find("/channels/Payroll?edition=5%20b ") != std::string::npos) reply(204);
        else if (line.find("/channels/efile?") != std::string::npos)
            reply(200, stranger.Package("efile", "5", {{"Components\\b.txt", "foreign"}}));
        else reply(404);
    });
    EXPECT_EQ(DoForegroundDownload("Payroll", "", "", ""), Code(411)); // no address
    const std::string host = server.Url("").substr(8);
    ASSERT_TRUE(_UtilWritePrivateProfileString(
        "Addresses", "UpdateHost", host.c_str(), GetVXDataIniFileName().c_str(), __FILE__, __LINE__));
    // Naming the channel twice makes two requests: the first installs edition "5 b", and the
    // second sends that edition and gets 204, nothing new.
    EXPECT_EQ(DoForegroundDownload("Payroll~Payroll", "", "", ""), 0);
    EXPECT_EQ(server.Requests().size(), 2u);
    EXPECT_EQ(ReadWholeFile("C:\\Components\\Payroll\\a.txt"), "fresh");
    EXPECT_EQ(DeliveryService::KnownEdition("Payroll"), "5 b");
    EXPECT_TRUE(DeliveryService::Pending("").empty());

    EXPECT_EQ(DoForegroundDownload("efile", "", "", ""), DeliveryService::foreignPackage);
    EXPECT_EQ(FileAttributes("C:\\Components\\b.txt"), noAttributes);
    // The server answers 404 for the first name, and the Payroll after it must not hide that
    // failure.
    EXPECT_EQ(DoForegroundDownload("fedforms~Payroll", "", "", ""), Code(411));
    user.cancels = true;
    EXPECT_EQ(DoForegroundDownload("Payroll", "", "", ""), Code(1223));
    SetConnected(false);
    EXPECT_EQ(DoForegroundDownload("Payroll", "", "", ""), Code(12029));
    // A preset result replaces the transfer, so this succeeds even while offline.
    SetDownloadResult(0);
    EXPECT_EQ(DoForegroundDownload("efile", "", "", ""), 0);
    EXPECT_EQ(RequestedDownloads().back(), "efile");
}

} // namespace
