#include "sync/unsentdeposits.h"

#include "host/journalengine/transtag.h"
#include "sync/downloadindex.h"

UnsentDeposits FindUnsentDeposits(const OEPayrollUpdateData* data) {
    const OEPayrollUpdateData none;
    const DownloadIndex<OEPayCheckMod> download(data ? *data : none);
    UnsentDeposits unsent;
    for (const std::uint32_t line : WaitingLines(/*paychecks=*/true)) {
        TargType own;
        TransTag paycheck;
        // A failed first upload leaves deposits that were paid before the service.
        if (!own.Read(line) || !own.GetOnService() ||
            !TransTag::ReadTrans(own.GetMasterRecNum(), &paycheck, nullptr, 0, own.GetView()) ||
            !HasDirectDepositTarget(paycheck)) {
            continue;
        }
        const std::uint8_t mark = own.GetPayrollEverSent();
        const OEPayCheckMod* const atService = FindInDownload(download, own).same;
        if (!own.Head().isVoid) unsent.payments |= mark != EverSent && !atService;
        else unsent.voids |= atService ? !atService->GetVoid() : mark != NeverSent;
    }
    return unsent;
}
