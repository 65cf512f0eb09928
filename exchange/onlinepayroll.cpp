#include "exchange/onlinepayroll.h"

#include "exchange/formatterfactory.h"
#include "exchange/olsuimessagehandler.h"
#include "exchange/performancemonitor.h"
#include "exchange/psqitems.h"
#include "exchange/summarytextformatter.h"
#include "exchange/vendordataresponseformatter.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/product.h"
#include "host/hostshell/application.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"

namespace {

Util::TString NothingToShow() { return ResourceText(text::NothingToShow); }

std::shared_ptr<COnlineSendManager> StartManager(COLSMessageHandler* handler) {
    Log::Detail("PAYROLL_LEVEL: Constructing COnlinePayroll");
    auto manager = std::make_shared<COnlineSendManager>(handler, DefaultTransfer);
    manager->AddItemType(COnlineSendManager::PayrollUpdate);
    manager->AddItemType(COnlineSendManager::PayrollData);
    return manager;
}

COfxPayrollQueueItem* PayrollItem(const COnlineSendManager& manager, COnlineSendManager::ItemType type) {
    return static_cast<COfxPayrollQueueItem*>(manager.GetItemOfType(type)); // a payroll queue has no others
}

} // namespace

COnlinePayroll::COnlinePayroll()
    : m_ownHandler(std::make_shared<COLSUIMessageHandler>(this)), m_sendManager(StartManager(m_ownHandler.get())) {}

COnlinePayroll::COnlinePayroll(COLSMessageHandler* handler) : m_sendManager(StartManager(handler)) {}

COnlinePayroll::COnlinePayroll(const COnlinePayroll& other) = default;
COnlinePayroll& COnlinePayroll::operator=(const COnlinePayroll& other) = default;

COnlinePayroll::~COnlinePayroll() {
    if (m_ownHandler) m_ownHandler->ForgetOwner(this); // a copy may still use the handler
}

bool COnlinePayroll::Init(std::uint8_t stopBeforeFundingQuestions) {
    const StepTiming timing("OpeningSendCenter_Ofx");
    return m_sendManager->Init(stopBeforeFundingQuestions, true);
}

bool COnlinePayroll::GoOnline() {
    m_log.Clear();
    return m_sendManager->GoOnline(m_log);
}

bool COnlinePayroll::AddQueueItems(CPayrollDataRequestSummary*) {
    if (!m_sendManager->AddQueueItems()) return false;
    // Init asks the questions that precede an upload.
    if (!m_sendManager->HavePassedWarnings()) EnableRequest(COnlineSendManager::PayrollData, false);
    return true;
}
void COnlinePayroll::ClearQueue() { m_sendManager->ClearAndInitQueue(); }
void COnlinePayroll::DeleteQueue() { m_sendManager->DeleteQueue(); }
bool COnlinePayroll::CreateCompanyAdjustmentTxns() { return m_sendManager->CreateCompanyAdjustmentTxns(); }
void COnlinePayroll::EnableRequest(ItemType type, bool enable) { m_sendManager->EnableRequest(type, enable); }
DateType32 COnlinePayroll::GetAccessDate() const { return m_sendManager->GetAccessDate(); }
COfxQueueItem* COnlinePayroll::GetItemOfType(ItemType type) const { return m_sendManager->GetItemOfType(type); }
bool COnlinePayroll::IsThereNothingToSend() const { return m_sendManager->IsThereNothingToSend(); }

void COnlinePayroll::ReInitRequestSummary(ItemType type) {
    if (COfxPayrollQueueItem* const item = PayrollItem(*m_sendManager, type)) item->ReInitRequestSummary();
}

void COnlinePayroll::ReInitResponseSummary(ItemType type) {
    if (COfxPayrollQueueItem* const item = PayrollItem(*m_sendManager, type)) item->ReInitResponseSummary();
}

// --- texts

const char* COnlinePayroll::GetRequestSummary(ItemType type) {
    CWendraDataFormatter* const formatter = GetFormatterFor(m_sendManager->GetRequestSummary(type));
    m_summaryText = formatter ? Util::TString(formatter->GetSummary()) : NothingToShow();
    return m_summaryText.c_str();
}

const char* COnlinePayroll::GetRequestSummary(ItemType type, SummaryLineType line) {
    CWendraDataFormatter* const formatter = GetFormatterFor(m_sendManager->GetRequestSummary(type));
    if (formatter) m_summaryText = formatter->GetSummary(line);
    else m_summaryText = line == SummaryLinePaychecks ? NothingToShow() : Util::TString();
    return m_summaryText.c_str();
}

const char* COnlinePayroll::GetRequestDetail(ItemType type) {
    CWendraDataFormatter* const formatter = GetFormatterFor(m_sendManager->GetRequestSummary(type));
    m_detailText = formatter ? Util::TString(formatter->GetDetail()) : NothingToShow();
    return m_detailText.c_str();
}

const char* COnlinePayroll::GetResponseSummary(ItemType type, ItemType detail, std::int16_t index) {
    CWendraDataFormatter* const formatter = GetFormatterFor(m_sendManager->GetResponseSummary(type));
    m_summaryText = formatter ? formatter->GetResponseSummary(detail, index) : "GetResponseSummary(?)";
    return m_summaryText.c_str();
}

const char* COnlinePayroll::GetResponseDetail(ItemType type, ItemType detail, std::int16_t index) {
    CWendraDataFormatter* const formatter = GetFormatterFor(m_sendManager->GetResponseSummary(type));
    m_detailText = formatter ? formatter->GetResponseDetail(detail, index) : "GetResponseDetail(?)";
    return m_detailText.c_str();
}

const char* COnlinePayroll::GetVendorResponseSummary() const {
    return VendorDataResponseFormatter::GetVendorReportTitle();
}

// --- patches

bool COnlinePayroll::CheckForPatches(PatchAction action) {
    if (Util::CompareStrings(ReadIniString(IniPayrollList, IniCheckForPatches, "Y"), "N", Util::CaseIgnored) == 0)
        return false;
    switch (action) {
    case AskForPatch: return CheckForPatch(1, PatchQuery, 0);
    case AnnouncePatch:
        if (!CheckForPatch(1, PatchQuery, 0)) return false;
        MessageContextContainer({HERE}).InfoMsgO(text::UpdateIsReady);
        return true;
    case InstallPatch: return CheckForPatch(1, PatchInstall, 0) && VxQuit() == 1;
    default: return false;
    }
}
