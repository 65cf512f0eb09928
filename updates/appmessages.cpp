#include "updates/appmessages.h"

#include "foundation/companyfileid.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/folders.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostshell/application.h"
#include "host/hostshell/permissions.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/filemgr.h"
#include "host/wagecalc/filepayupdate.h"
#include "resources/messages.h"
#include "service/behaviours.h"
#include "service/cloudbridge.h"
#include "service/derozurirav.h"
#include "service/featurestatuschange.h"
#include "service/identityuserrole.h"
#include "service/putils.h"
#include "service/servicesguide.h"
#include "service/validate.h"
#include "updates/plansetup.h"
#include "updates/upgraderpagemsg.h"

// --- the payroll channels

Util::TString GetPayrollChannelsCheckFilename() {
    using Util::ReDirectFile;
    return ReDirectFile::GetReDirectFileInstance().GetDirectoryFromId(ReDirectFile::Components).str() +
           "Components\\Payroll\\VXPayrollData.ini";
}

Util::TString GetPayrollChannelsCheckINISectionName() { return "PayrollChannelBGDownload-" + CompanyFileId(); }

Util::TString GetPayrollChannelsCheckINIDataId() { return "HasTurnedOnPayrollChannels"; }

void SetPayrollChannelsForBGDownload() {
    const ReadWatch reads;
    const bool withStateForms = IsStateFormsAvailable();
    const std::int32_t subtype = AgreementSubtype();
    if (reads.Failed() || !SwitchPayrollChannelsOn(withStateForms) || SubtypeSetUp()) return;
    SetSubtypeSetUp(subtype);
}

bool DelayedLaunchCheckPayrollSubAndDownloadChannels::HasCheckedChannelStatus() const {
    return AreChannelsSwitchedOn();
}

std::int32_t DelayedLaunchCheckPayrollSubAndDownloadChannels::ProcessMsg() {
    DBMgr::IDBFileMgr* const file = DBMgr::DBManager::GetActiveFileMgr();
    if (!PayrollIsIntegrated() || !file || !file->IsUsable()) return 0;
    const ReadWatch reads;
    const std::int32_t subtype = AgreementSubtype();
    if (reads.Failed()) return 0; // the next opening tries again
    if (const std::int32_t last = SubtypeSetUp().value_or(subtype); last != subtype) FollowPlanChange(last);
    else if (!HasCheckedChannelStatus() || DoWaitingChannelsGetUpdates()) SetPayrollChannelsForBGDownload();
    else if (!SubtypeSetUp()) SetSubtypeSetUp(subtype);
    return 0;
}

// --- the feature sync

namespace {

constexpr char syncSection[] = "FeaturesSync";

std::string SyncSetting(const char* key) { return EmployeeManagement::ServicesGuide::GetFeatureType(syncSection, key); }

bool WorkersCompAllowsSync(const ClassicPayrollService& record) {
    const std::int32_t status = record.GetFeatureStatus(record.GetIndexByFeatureCode("PAYGOWC"));
    if (status == ESG_FS_ACTIVE) return SyncSetting("FeaturesSync_WC_Active") == "Y";
    return status == ESG_FS_INACTIVE && SyncSetting("FeaturesSync_WC_None") == "Y";
}

} // namespace

std::int32_t FeaturesSync::ProcessMsg() {
    const bool offered = SyncSetting("Available") == "Y";
    const bool permitted = FeaturePermissionAvailable(ProgramFeature::Payroll, 0, false);
    if (!SystemIsOpen() || IsCompanySample() || !permitted ||
        !EmployeeManagement::SubscriptionDrivenBehaviors().HasSupportedSubscriptionType() || !offered) {
        return 0;
    }
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    if (record && WorkersCompAllowsSync(*record)) LoadBridgeDLL();
    return 0;
}

void FeaturesSync::LoadBridgeDLL() {
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    if (!record) return;
    std::string text;
    FeaturesSyncMgr::GetParams(record->GetServiceLevel(), syncSection, "FeaturesSyncParam", text);
    Util::TString url = SyncSetting("FeaturesSyncUrl");
    Util::TString parameters = text;
    Util::TString minutes = SyncSetting("FeaturesSync_Timer_Duration_Mins");
    const LibraryCall call = CallBridge<void(Util::TString&, Util::TString&, Util::TString&)>(
        "SetHttpWebRequestParams", [&](const auto& entry) { entry(url, parameters, minutes); });
    if (call == LibraryCall::NoEntry) Log::Error("pFuncPtrSyncFromPSP pointer is null");
}

// --- electronic filing and payment

std::int32_t DelayedLaunchFilePayMissingTxnMsg::ProcessMsg() {
    VXActionMessageO({HERE}, message::FilingsWithoutReply);
    return 0;
}

std::int32_t RefreshFilePayComponents::ProcessMsg() {
    if (HasNewFilePayUpdate(true)) DoFilePayUpdate(true, false);
    return 0;
}
