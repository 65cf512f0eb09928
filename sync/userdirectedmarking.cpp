#include "sync/userdirectedmarking.h"

#include "host/dialogkit/txlist.h"
#include "host/hostbase/working.h"
#include "host/journalengine/targtype.h"
#include "resources/texts/mainworking.h"
#include "service/payrollstatus.h"
#include "service/servicestates.h"
#include "sync/cloudmarkinghandler.h"
#include "sync/markingrules.h"
#include "sync/paycheckchange.h"
#include "sync/paycheckmarking.h"

namespace EmployeeManagement {

using Util::Status;

namespace {

using Operation = Status (CloudMarkingHandler::*)(IPayrollTransaction&);
using Exemption = bool (*)(const CPaycheck& paycheck, const IPayrollTransaction& proxy);

// The service doesn't know such a deposit. Marked, it would be paid, or hold back all payroll as too old.
bool MustNotBeMarked(const CPaycheck&, const IPayrollTransaction& proxy) {
    return IsNewPaycheck(proxy) && proxy.HasDirectDepositTarget();
}

// Unmarked, the deposit or the taxes would never be paid.
bool MustStayMarked(const CPaycheck& paycheck, const IPayrollTransaction& proxy) {
    return IsUnacknowledgedDeposit(proxy) || (paycheck.GetOnService() && TaxServiceIsActive());
}

// Paychecks for which `isExempt` returns true stay as they are.
Status ProcessCheckedPaychecks(FOTxlTag* list, Operation operation, Exemption isExempt) {
    Status result = Status::GetSucceeded();
    const TxList* const rows = FOTxlGetTxListHandle(list);
    const std::int32_t count = rows ? rows->count : 0;
    if (count == 0) return result;
    const std::unique_ptr<CloudMarkingHandler> handler = CreateCloudMarkingHandler(false);
    const WorkingDialog dialog(text::WorkingOneByOne, count);
    for (std::int32_t row = 0; row < count; ++row, Percent(1, false)) {
        if (!FOTxlGetCheck(list, row)) continue;
        const std::uint32_t record = TargNumToMasterNum(static_cast<std::uint32_t>(FOTxlGetRecNum(list, row)));
        Status decision;
        const PaycheckChange change = ChangePaycheck(record, [&](CPaycheck& paycheck) {
            PayrollTransactionProxy proxy(paycheck);
            if (isExempt(paycheck, proxy)) return true;
            decision = ((*handler).*operation)(proxy);
            return decision.Succeeded();
        });
        if (change == PaycheckChange::NotLoaded) return PaycheckNotLoaded(record);
        if (change == PaycheckChange::Declined) result = decision;
        else if (change != PaycheckChange::Done) result = PaycheckNotSaved(record);
    }
    return result;
}

} // namespace

Status UserDirectedPaycheckMarking::ProcessCheckedPaychecksForCloudUpload(FOTxlTag* list) {
    return ProcessCheckedPaychecks(list, &CloudMarkingHandler::ProcessSavedPaycheck, MustNotBeMarked);
}

Status UserDirectedPaycheckMarking::ProcessCheckedPaychecksForUnMarking(FOTxlTag* list) {
    return ProcessCheckedPaychecks(list, &CloudMarkingHandler::UnmarkSavedPaycheck, MustStayMarked);
}

PaystubUploadThreshold CreatePaystubUploadThreshold() {
    return {PayrollStatus::GetShouldUseUploadThreshold(), PayrollStatus::GetUploadThreshold()};
}

} // namespace EmployeeManagement
