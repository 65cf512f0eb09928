#include "service/flexsubs.h"

#include "host/bankdetails/keypermissions.h"
#include "host/commandhub/desktop.h"
#include "host/companysettings/users.h"
#include "host/corekit/log.h"
#include "host/hostbase/select.h"
#include "host/small/statereset.h"
#include "service/derozurirav.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"
#include "service/servicestates.h"

#include <memory>

namespace {

std::unique_ptr<CNotifyFlexSubsSvcStatusChangeHandler> statusHandler;

void ClearPinResetKey(std::uint32_t number) {
    DMKeyPermissions::IDBKeyPermissions permission;
    const Util::Status loaded = permission.Load(number);
    if (!loaded.Succeeded() || loaded.GetCode() == Util::Status::NotStored) return;
    permission.SetPinResetKey("");
    permission.Update();
}

} // namespace

std::uint8_t IsDirectDepositActive(std::uint8_t acceptApplied) {
    const std::int32_t status = GetFeatureActivationStatus(FeatureDD);
    return status == ESG_FS_ACTIVE || (status == ESG_FS_APPLIED_FOR && acceptApplied != 0);
}

std::uint8_t IsDirectDepositApplied() {
    return !TaxServiceIsInUse() && GetFeatureActivationStatus(FeatureDD) == ESG_FS_APPLIED_FOR;
}

std::uint8_t IsDD4VActive() { return GetFeatureActivationStatus(FeatureDD4V) == ESG_FS_ACTIVE; }
std::uint8_t IsDD4VOffered() { return IsFeatureIncluded(FeatureDD4V); }
std::uint8_t IsDD4VPayBillsActive() {
    return IsFeatureAvailable(FeatureDD4V) && PayrollStatus::GetDD4VPayBillsGeneralAvailabilityFlag();
}

bool IsActiveEFileAndPay() { return IsFeatureAvailable(FeatureFP) || IsActiveAccountantUser() != 0; }
std::int32_t IsActiveAccountantUser() {
    return IsFeatureActivated(FeatureTRACCT) || IsFeatureActivated(FeatureTRACCTDSK);
}
std::int32_t IsAccountantUser() { return IsFeatureIncluded(FeatureTRACCT) || IsFeatureIncluded(FeatureTRACCTDSK); }

void CleanUpServiceObjects() { ESGService::ResetServicesCache(); }

void CNotifyFlexSubsSvcStatusChangeHandler::Create() {
    if (!statusHandler) statusHandler = std::make_unique<CNotifyFlexSubsSvcStatusChangeHandler>();
}

void CNotifyFlexSubsSvcStatusChangeHandler::Delete() { statusHandler.reset(); }

void CNotifyFlexSubsSvcStatusChangeHandler::OnNotify(const CNotifyFlexSubsSvcStatusChange* change) {
    if (change) ResetIPMDialogDisplayFlag(false, "XSell");
}

void ClearPinResetKeys(bool fromQuery) {
    if (!fromQuery) {
        for (CUserIterator users; users.Next();) ClearPinResetKey(users.GetID());
        return;
    }
    DQEWrapper stored = DQE::Select({RowKind::KeyPermissions}, {Col::KeyPermission});
    if (!stored.DoQuery().Succeeded()) return;
    for (bool row = stored.First(); row; row = stored.Next()) {
        if (stored.HasValue(0)) ClearPinResetKey(stored.GetUnsignedLong(0));
    }
}

void HandleAdminPasswordReset() { ClearPinResetKeys(true); }

std::uint8_t HasEverAddedVendorBankInfo() {
    DQEWrapper accounts;
    if (!accounts.SetSelect(DQE::EDLVbaVendor_bank_account_id).Succeeded()) {
        Log::CheckFailed("dqe.SetSelect(DQE::EDLVbaVendor_bank_account_id).Succeeded()");
        return false;
    }
    accounts.SetExistsOnly();
    return accounts.DoQuery().Succeeded() && accounts.ResultExists();
}

const StateReset stateReset(CNotifyFlexSubsSvcStatusChangeHandler::Delete, StateReset::DestroyObjects);
