#include "updates/paystubstore.h"

#include "host/dialogkit/txlist.h"
#include "host/entryeditor/tedit.h"
#include "host/filingbridge/blobs.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/payloads.h"
#include "host/hostbase/query.h"
#include "host/hostbase/working.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "resources/texts/mainworking.h"
#include "updates/paystubmessage.h"
#include "updates/workflowxml.h"

#include <charconv>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace {

constexpr std::string_view paystubPrefix = "SvcMsg_Paystub_";

std::string BlobName(std::int32_t paycheck) { return std::string(paystubPrefix) + std::to_string(paycheck); }

bool SvcMsgSavePaystubBlob(std::int32_t paycheck, const Util::TString& message) {
    const auto size = static_cast<std::int32_t>(message.GetLength());
    return BlobUnprotectedStorage::Save(BlobName(paycheck), size, message.c_str()) >= 0;
}

bool SvcMsgReadPaystubBlob(std::int32_t paycheck, Util::TString& message) {
    std::uint64_t size = 0;
    if (BlobUnprotectedStorage::GetSize(BlobName(paycheck), size) < 0) return false;
    // Another user may replace the message between the two calls. The spare byte shows that it has grown.
    for (std::string text; size > 0; size *= 2) {
        text.assign(++size, '\0');
        if (BlobUnprotectedStorage::GetData(BlobName(paycheck), size, text.data()) < 0) return false;
        if (size == text.size()) continue;
        if (size > 0) message = text.c_str();
        break;
    }
    return true;
}

void SvcMsgDeletePaystubBlob(std::int32_t paycheck) { BlobUnprotectedStorage::Delete(BlobName(paycheck)); }

DQEWrapper QueryOfBlobs(std::string_view prefix) {
    constexpr ColumnId name = Col::BlobName.Of(RowKind::Blobs);
    DQEWrapper query;
    query.SetSelect(name);
    query.SetStatement(name, SelectOp::BeginsWith, prefix);
    return query;
}

// Returns the number that follows the prefix in each matching name; 0 where there is none.
std::vector<std::int32_t> BlobIds(std::string_view prefix) {
    DQEWrapper query = QueryOfBlobs(prefix);
    std::vector<std::int32_t> ids;
    for (bool row = query.DoQuery().Succeeded() && query.First(); row; row = query.Next()) {
        const std::string tail = query.GetText(0).str().substr(prefix.size());
        std::from_chars(tail.data(), tail.data() + tail.size(), ids.emplace_back(0));
    }
    return ids;
}

bool SvcMsgPaystubBlobsExist(std::string_view prefix) {
    DQEWrapper query = QueryOfBlobs(prefix);
    query.SetExistsOnly();
    return query.DoQuery().Succeeded() && query.ResultExists();
}

std::size_t HashOf(std::string_view message) { return std::hash<std::string_view>()(message); }

// Returns nullopt if the message cannot be read.
std::optional<std::size_t> HashOfMessage(std::int32_t paycheck) {
    Util::TString message;
    if (!SvcMsgReadPaystubBlob(paycheck, message)) return std::nullopt;
    return HashOf(message);
}

// The messages that this process has collected from the open company: those of its last list, each as it was when it
// was listed or last read. An empty list counts as none.
using CollectedMessages = std::map<std::int32_t, std::size_t>;
std::optional<CollectedMessages> collected;

class CollectionCloseHandler : public CNotify<CNotifyDataSystemClosed> {
public:
    void OnNotify(const CNotifyDataSystemClosed*) override { collected.reset(); }
};
const CollectionCloseHandler closeHandler;

// Whether the message is still the collected one. Without a list every message counts as collected.
bool IsCollected(std::int32_t paycheck) {
    if (!collected) return true;
    const auto known = collected->find(paycheck);
    return known != collected->end() && HashOfMessage(paycheck) == known->second;
}

} // namespace

std::uint8_t SvcMsgSaveMaster(PAYCHECK_EVENT_TYPE event, std::int32_t paycheck) {
    if (paycheck == 0) return false;
    const CommitOnExit transaction; // no other user may store a newer message between the read and the write
    const ReadWatch reads;
    const TEditHolder edit(AllocTEdit());
    if (!transaction || !edit) return false;
    if (!FillTEditBuffer(static_cast<std::uint32_t>(paycheck), edit.get(), TEditTag::existingTrans)) return false;
    const Util::TString message = PrintXMLPayStub().GetPaystubXML(event, edit.get());
    if (!message.IsEmpty() && !reads.Failed()) SvcMsgSavePaystubBlob(paycheck, message);
    return false;
}

std::uint8_t SvcMsgSaveForExport(PAYCHECK_EVENT_TYPE event, std::int32_t paycheck) {
    return SvcMsgSaveMaster(event, paycheck);
}

std::uint8_t SvcMsgDeleteThisMessage(PAYCHECK_EVENT_TYPE, std::int32_t paycheck, std::int32_t createTime,
                                     std::int32_t modTime) {
    if (paycheck == 0) return false;
    workflow::XmlWriter xml("Paystub", workflow::LineFeeds::None);
    xml.Element("PaycheckID", workflow::RecordId(paycheck));
    xml.Element("ListID", workflow::ListId(paycheck, createTime));
    xml.Element("Status", "deleted");
    xml.Number("CreateTimeStamp", createTime);
    xml.Number("ModTimeStamp", modTime);
    xml.Number("EventTimeStamp", GetVXSystemTime());
    const CommitOnExit transaction;
    SvcMsgDeletePaystubBlob(paycheck);
    SvcMsgSavePaystubBlob(paycheck, xml.Finish());
    return false;
}

std::uint8_t SvcMsgRebuildPaystubs(FOTxlTag* list) {
    const TxList* const rows = FOTxlGetTxListHandle(list);
    if (!rows || rows->count == 0) return false;
    const WorkingDialog working(text::WorkingOneByOne, rows->count);
    for (std::int32_t row = 0; row < rows->count; ++row, Percent(1)) {
        if (!FOTxlGetCheck(list, row)) continue;
        const std::uint32_t paycheck = TargNumToMasterNum(static_cast<std::uint32_t>(FOTxlGetRecNum(list, row)));
        SvcMsgSaveMaster(PaycheckChanged, static_cast<std::int32_t>(paycheck));
    }
    return false;
}

std::uint8_t SvcMsgIsPaystubToSend() { return SvcMsgPaystubBlobsExist(paystubPrefix); }

std::vector<std::int32_t> WaitingPaystubs() { return BlobIds(paystubPrefix); }

bool ReadWaitingPaystub(std::int32_t paycheck, Util::TString& message) {
    return SvcMsgReadPaystubBlob(paycheck, message);
}

Util::TString SvcMsgGetPaystubIDList() {
    const ReadWatch reads;
    collected.emplace();
    std::string list;
    for (const std::int32_t id : WaitingPaystubs()) {
        list += (list.empty() ? "" : ",") + std::to_string(id);
        if (const std::optional<std::size_t> hash = HashOfMessage(id)) collected->emplace(id, *hash);
    }
    if (list.empty() && !reads.Failed()) collected.reset();
    return list;
}

std::uint8_t SvcMsgReadThisMessage(std::int32_t paycheck, Util::TString& message) {
    Util::TString text;
    const bool isRead = SvcMsgReadPaystubBlob(paycheck, text);
    if (collected && isRead) (*collected)[paycheck] = HashOf(text);
    if (collected && !isRead) collected->erase(paycheck);
    if (!isRead) return false;
    if (!text.IsEmpty()) message = text;
    return true;
}

std::uint8_t SvcMsgDeleteAllPaystubIDList() {
    const CommitOnExit batch; // no other user may store a newer message between the comparison and the deletion
    for (const std::int32_t id : WaitingPaystubs()) {
        if (batch && IsCollected(id)) SvcMsgDeletePaystubBlob(id);
    }
    return false;
}

const StateReset stateReset([] { collected.reset(); });
