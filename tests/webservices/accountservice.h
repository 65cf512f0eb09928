#pragma once
// The bakery with a realm and its signed-in administrator, and an account service whose replies the test chooses.
#include "app/example/services.h"
#include "host/corekit/remoteconfig.h"
#include "host/small/cloudgate.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/filemgr.h"
#include "host/windows/http.h"
#include "tests/fixture/fixture.h"
#include "tests/windows/httpsserver.h"

#include <gmock/gmock.h>

#include <mutex>

inline constexpr char codeWithData[] = "1"; // a reply with any other code than this and "0" has no content

// The values are XML text.
struct AccountAtService {
    std::string queryCode = "0", updateCode = "0", addCode = "0"; // "" = the service fails with status 500
    std::string realm;
    std::string pinExists = "true";
    std::string status = "No";
    std::string addedStatus = "Active";
    std::string lastName = "Albers";
    std::string address = "<AddressLine1>9 Dock St</AddressLine1><City>Troy</City><State>NY</State><Zip>12180</Zip>";
};

class AccountServiceTest : public BakeryTest {
public:
    static constexpr char realm[] = "R-77a";
    static constexpr char token[] = "giraffe0815";

    AccountServiceTest() {
        example::GiveServices();
        HttpClient::TrustAuthority(HttpsServer::AuthorityFile());
        const std::string url = m_server.Url("");
        WriteFile("VXData.ini", "[Addresses]\nAccountServiceHost=" + url.substr(url.find("localhost")) + "\n");
        for (const char* key : {"Enabled", "Menu"}) FileSystem::SetRemoteValue({"PayrollAutoEnableCrewlane", key}, "1");
        CloudGate::Register();
        CloudGate::User().userId = "ann";
        CloudGate::User().header = std::string("Authorization: Bearer ") + token;
        JoinRealm(realm);
    }

    static void JoinRealm(const std::string& id) {
        DBMgr::SetRealmId(id);
        CloudGate::User().roles[id] = RealmCompanyAdmin;
    }

    void SetAccount(const AccountAtService& account) {
        const std::lock_guard lock(m_mutex);
        m_account = account;
    }

    // Returns the requests since the last call.
    std::vector<HttpsServer::Request> NewRequests() {
        const std::vector<HttpsServer::Request> all = m_server.Requests();
        return {all.begin() + std::exchange(m_seen, std::ssize(all)), all.end()};
    }
    // The same as "Query Update Add ".
    std::string NewOperations() {
        std::string names;
        for (const HttpsServer::Request& request : NewRequests()) names += OperationOf(request) + " ";
        return names;
    }

    static std::string Tracked() {
        std::string lines;
        for (const TrackingLine& line : TrackingLines::All()) lines += line.text + "\n";
        return lines;
    }

private:
    static std::string OperationOf(const HttpsServer::Request& request) {
        const std::size_t start = request.body.find("<ns2:") + 5;
        return request.body.substr(start, request.body.find('_', start) - start);
    }

    static std::string Reply(const std::string& verb, const std::string& noun, const std::string& code,
                             const std::string& content) {
        if (code.empty()) return HttpsServer::Response(500, "");
        const std::string outer = "ns2:" + verb + "_" + noun + "Response", inner = verb + noun + "Response";
        return HttpsServer::Response(
            200, "<S:Envelope><S:Body><" + outer + "><" + inner + "><ResponseStatus><Code>" + code +
                     "</Code></ResponseStatus>" + (code == "0" || code == codeWithData ? content : "") + "</" + inner +
                     "></" + outer + "></S:Body></S:Envelope>");
    }

    static std::string Statuses(const std::string& status) {
        return "<ServicesResponse><StubrookResponse><Status>" + status + "</Status></StubrookResponse>" +
               "<CloudV2Response><Status>Active</Status></CloudV2Response></ServicesResponse>";
    }

    std::string Respond(const std::string& operation) {
        const std::lock_guard lock(m_mutex);
        const AccountAtService& its = m_account;
        if (operation == "Update") return Reply(operation, "Account", its.updateCode, "");
        if (operation == "Add") return Reply(operation, "Service", its.addCode, Statuses(its.addedStatus));
        return Reply(operation, "Account", its.queryCode,
                     "<CompanyResponse><RealmId>" + its.realm + "</RealmId><PinExists>" + its.pinExists +
                         "</PinExists><PayrollAdmin><FirstName>Rosa</FirstName><LastName>" + its.lastName +
                         "</LastName></PayrollAdmin><MailingAddress>" + its.address +
                         "</MailingAddress><PrimaryPrincipal><EMail>r@x.test</EMail></PrimaryPrincipal>"
                         "</CompanyResponse>" +
                         Statuses(its.status));
    }

    std::mutex m_mutex;
    AccountAtService m_account;
    std::ptrdiff_t m_seen = 0;
    HttpsServer m_server{[this](const HttpsServer::Request& request, HttpsServer::Wire& wire) {
        wire.Send(Respond(OperationOf(request)));
    }};
};
