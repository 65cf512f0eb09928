#include "sync/payrolltargunits.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "service/psidqueries.h"

bool MarkPayrollTargAsSentUnit::Execute(TargType* line) {
    if (m_accepted) {
        line->SetOnlineState(ONLINE_SENT);
        line->SetPayrollEverSent(EverSent);
        return true;
    }
    if (WendraTargEverAcked(line) || (line->GetPayrollEverSent() == SentUnanswered && !m_surelyNew)) return true;
    line->SetPayrollEverSent(NeverSent);
    Log::Error(
        "PS_INFO: Reversing txn (src targ num = %d) ever-sent state to FALSE after receiving server error status.\n",
        line->GetSourceTargNum());
    return true;
}

bool MarkPayrollTargEverSentUnit::Execute(TargType* line) {
    line->SetPayrollEverSent(m_everSent);
    return true;
}

bool SetPayrollTargServiceIDUnit::Execute(TargType* line) {
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    const std::uint32_t id =
        m_id != 0      ? m_id
        : m_isPaycheck ? counters.IncLocalNextPayCheckID()
                       : counters.IncLocalNextPayrollTxID();
    if (id != 0) line->SetPayrollServiceID(id);
    return id != 0;
}
