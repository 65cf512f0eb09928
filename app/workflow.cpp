#include "app/commands.h"

#include "app/host/paycheckquery.h"
#include "app/host/paydates.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/dialogkit/txlist.h"
#include "host/filingbridge/blobs.h"
#include "host/storehost/failedreads.h"
#include "updates/codelists.h"
#include "updates/companymessages.h"
#include "updates/employeelist.h"
#include "updates/paystubstore.h"

#include <algorithm>
#include <iostream>

namespace {

// Paychecks that the user has never saved, such as those of a new example company, have no message yet.
void RebuildNewestPaystubs() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Line});
    query.SetStatement(Col::Date, SelectOp::Equal, host::NewestPayDate());
    std::vector<FOTxlTag::Row> paychecks;
    for (bool more = rows::Run(query); more; more = query.Next()) paychecks.push_back({query.GetInt(0), true});
    if (paychecks.empty()) return;

    std::cerr << "No paystub messages are stored, so those of the newest payroll are built.\n";
    const std::uint64_t savesBefore = BlobUnprotectedStorage::SaveCount();
    FOTxlTag list(paychecks);
    SvcMsgRebuildPaystubs(&list);
    if (BlobUnprotectedStorage::SaveCount() - savesBefore < paychecks.size())
        throw std::runtime_error("Not all paystub messages could be stored in the company file. See the log.");
}

// Returns all stored messages inside one element, which makes them one document. They stay stored.
Util::TString StoredPaystubs() {
    const ReadWatch reads;
    if (!SvcMsgIsPaystubToSend() && !reads.Failed()) RebuildNewestPaystubs();
    std::vector<Util::TString> ids;
    SvcMsgGetPaystubIDList().Tokenize(",", ids);
    std::string all = "<Paystubs>\n";
    for (const Util::TString& id : ids) {
        Util::TString message;
        if (!SvcMsgReadThisMessage(std::stoi(id.str()), message)) throw ReadFailure("A paystub message");
        all += message.str();
        if (!all.ends_with('\n')) all += '\n';
    }
    return all + "</Paystubs>";
}

struct Message {
    const char* name;
    Util::TString (*build)();
};

constexpr Message messages[] = {
    {"company", SvcMsgGetCoInfoXML},
    {"employees", SvcMsgGetEeListXML},
    {"paystubs", StoredPaystubs},
    {"items", SvcMsgGetPayrollItemList},
    {"item-types", SvcMsgGetPITypeList},
    {"special-item-types", SvcMsgGetSpecialPITypeList},
    {"detail-types", SvcMsgGetPIDetailTypeList},
    {"tax-tracking-types", SvcMsgGetTTTList},
    {"filing-statuses", SvcMsgGetFilingStatusCodeList},
    {"service", SvcMsgGetPayrollServiceInfoXML},
    {"product", SvcMsgGetProductInfoXML},
    {"launcher-options", SvcMsgGetLauncherOptionsXML},
};

const Message& FindMessage(const Arguments& arguments) {
    const std::string name = arguments.size() == 1 ? arguments.front() : "";
    const auto found = std::ranges::find(messages, name, &Message::name);
    if (found != std::end(messages)) return *found;
    std::string usage = "workflow takes the name of a message, and one company at most. The messages are:";
    for (const Message& message : messages) usage += std::string("\n  ") + message.name;
    throw UsageError(usage);
}

} // namespace

int PrintWorkflowMessage(const Arguments& arguments, const std::string& company) {
    const Message& message = FindMessage(arguments);
    const state::Session session(company);
    const ReadWatch reads;
    const std::string xml = message.build();
    if (reads.Failed()) throw ReadFailure("The data of this message");
    Terminal().EndLine();
    std::cout << xml << (xml.ends_with('\n') ? "" : "\n");
    return 0;
}
