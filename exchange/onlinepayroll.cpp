#include "exchange/onlinepayroll.h"

#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/product.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/application.h"
#include "host/wageassets/resources.h"
#include "exchange/formatterfactory.h"
#include "exchange/olsuimessagehandler.h"
#include "exchange/psqitems.h"
#include "exchange/summarytextformatter.h"
#include "foundation/performancemonitor.h"

namespace {

constexpr std::int16_t serviceTexts = 10175;

Util::TString NothingToShow() { return GetIndStringC(GetVXPInstance(), serviceTexts, 102); }

std::shared_ptr<COnlineSendManager> StartManager(COLSMessageHandler* handler) {
    Util::Ops::Message(Util::LogDetail, 5, {HERE})("PAYROLL_LEVEL: Constructing COnlinePayroll");
    auto manager = std::make_shared<COnlineSendManager>(handler, DefaultTransfer);
    for (const std::int32_t type : {1, 2}) manager->AddItemType(static_cast<COnlineSendManager::ItemType>(type));
    return manager;
}

COfxPayrollQueueItem* PayrollItem(const COnlineSendManager& manager, COnlineSendManager::ItemType type) {
    return static_cast<COfxPayrollQueueItem*>(manager.GetItemOfType(type)); // a payroll queue has no others
}

} // namespace

COnlinePayroll::COnlinePayroll()
    : ownHandler_(std::make_shared<COLSUIMessageHandler>(this)), sendManager_(StartManager(ownHandler_.get())) {}

COnlinePayroll::COnlinePayroll(COLSMessageHandler* handler) : sendManager_(StartManager(handler)) {}

COnlinePayroll::COnlinePayroll(const COnlinePayroll& other) = default;
COnlinePayroll& COnlinePayroll::operator=(const COnlinePayroll& other) = default;

COnlinePayroll::~COnlinePayroll() {
    if (ownHandler_) ownHandler_->ForgetOwner(this); // a copy may live on
}

bool COnlinePayroll::Init(std::uint8_t stopBeforeFundingQuestions) {
    const StepTiming timing("OpeningSendCenter_Ofx");
    return sendManager_->Init(stopBeforeFundingQuestions, true);
}

bool COnlinePayroll::GoOnline() {
    log_.Clear();
    return sendManager_->GoOnline(log_);
}

bool COnlinePayroll::AddQueueItems(CPayrollDataRequestSummary*) { return sendManager_->AddQueueItems(); }
void COnlinePayroll::ClearQueue() { sendManager_->ClearAndInitQueue(); }
void COnlinePayroll::DeleteQueue() { sendManager_->DeleteQueue(); }
bool COnlinePayroll::CreateCompanyAdjustmentTxns() { return sendManager_->CreateCompanyAdjustmentTxns(); }
void COnlinePayroll::EnableRequest(ItemType type, bool enable) { sendManager_->EnableRequest(type, enable); }
DateType32 COnlinePayroll::GetAccessDate() const { return sendManager_->GetAccessDate(); }
COfxQueueItem* COnlinePayroll::GetItemOfType(ItemType type) const { return sendManager_->GetItemOfType(type); }
bool COnlinePayroll::IsThereNothingToSend() const { return sendManager_->IsThereNothingToSend(); }

void COnlinePayroll::ReInitRequestSummary(ItemType type) {
    if (COfxPayrollQueueItem* const item = PayrollItem(*sendManager_, type)) item->ReInitRequestSummary();
}

void COnlinePayroll::ReInitResponseSummary(ItemType type) {
    if (COfxPayrollQueueItem* const item = PayrollItem(*sendManager_, type)) item->ReInitResponseSummary();
}

// --- texts

const char* COnlinePayroll::GetRequestSummary(ItemType type) {
    CWendraDataFormatter* const formatter = GetFormatterFor(sendManager_->GetRequestSummary(type));
    summaryText_ = formatter ? Util::TString(formatter->GetSummary()) : NothingToShow();
    return summaryText_.c_str();
}

const char* COnlinePayroll::GetRequestSummary(ItemType type, SummaryLineType line) {
    CWendraDataFormatter* const formatter = GetFormatterFor(sendManager_->GetRequestSummary(type));
    if (formatter) summaryText_ = formatter->GetSummary(line);
    else summaryText_ = line == SummaryLinePaychecks ? NothingToShow() : Util::TString();
    return summaryText_.c_str();
}

const char* COnlinePayroll::GetRequestDetail(ItemType type) {
    CWendraDataFormatter* const formatter = GetFormatterFor(sendManager_->GetRequestSummary(type));
    detailText_ = formatter ? Util::TString(formatter->GetDetail()) : NothingToShow();
    return detailText_.c_str();
}

const char* COnlinePayroll::GetResponseSummary(ItemType type, ItemType detail, std::int16_t index) {
    CWendraDataFormatter* const formatter = GetFormatterFor(sendManager_->GetResponseSummary(type));
    summaryText_ = formatter ? formatter->GetResponseSummary(detail, index) : "GetResponseSummary(?)";
    return summaryText_.c_str();
}

const char* COnlinePayroll::GetResponseDetail(ItemType type, ItemType detail, std::int16_t index) {
    CWendraDataFormatter* const formatter = GetFormatterFor(sendManager_->GetResponseSummary(type));
    detailText_ = formatter ? formatter->GetResponseDetail(detail, index) : "GetResponseDetail(?)";
    return detailText_.c_str();
}

const char* COnlinePayroll::GetVendorResponseSummary() const { return "Vendor Payment Confirmation Report..."; }

// --- patches

bool COnlinePayroll::CheckForPatches(PatchAction action) {
    if (Util::CompareStrings(ReadIniString(9901, 2, "Y"), "N", Util::CaseIgnored) == 0) return false;
    switch (action) {
    case AskForPatch: return CheckForPatch(1, 0, 0);
    case TellOfPatch:
        if (!CheckForPatch(1, 0, 0)) return false;
        MessageContextContainer({HERE}).InfoMsgO(GetVXPInstance(), serviceTexts, 142);
        return true;
    case InstallPatch: return CheckForPatch(1, 1, 0) && VxQuit() == 1;
    default: return false;
    }
}
