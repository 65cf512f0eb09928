// Converts the header of a downloaded paycheck and stores the transaction. The lines are in cofxtovxlines.cpp.
#include "mapping/cofxtovx.h"

#include "foundation/checkedreads.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/ledgerentries/account.h"
#include "host/ofxmodel/objects.h"
#include "host/postings/paycheck.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "host/windows/results.h"
#include "mapping/namedictionaries.h"
#include "mapping/pscpchk.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "mapping/uploadlevel.h"
#include "service/psverify.h"

#include <initializer_list>
#include <limits>
#include <optional>

namespace {

using Trans = CCalcPayrollTransaction;

template <class Kind>
std::shared_ptr<Trans> Open(std::uint32_t record) {
    std::unique_ptr<Kind> trans;
    Kind::Create(record, std::make_unique<TXNConfirm>(), trans);
    return trans;
}

bool IsNew(const Trans& trans) { return trans.GetEditState() == CTransaction::NeverRecorded; }

// For setters, which change only the object: those after a failed one do no harm.
std::int32_t FirstFailure(std::initializer_list<std::int32_t> results) {
    for (const std::int32_t result : results)
        if (result < 0) return result;
    return 0;
}

bool HasMandatory(const OEPayCheck& from, OETagID element, const char* name) {
    if (from.ValidateTag(element)) return true;
    Log::CheckFailed(Util::FormatText("m_pOfxPayCheck->ValidateTag (OE_ID_HALVPS_%s)", name).c_str());
    return false;
}

CAccnt AccountOf(const OEPayCheck& from) {
    CAccnt account;
    OfxNameToVXAccnt(account, from.GetAccountName());
    return account;
}

// The service pays from the company's own bank account, whatever that was called when the paycheck was sent.
CAccnt AccountOrDefault(const OEPayCheck& from) {
    const CAccnt account = AccountOf(from);
    return account.IsValid() || from.GetPayCheckType() != OERegularPayCheck ? account : WithdrawalAccount();
}

CClass ClassOf(const OEPayCheck& from) {
    CClass payClass;
    OfxNameToVXClass(payClass, from.GetClass());
    return payClass;
}

std::int32_t LoadPayee(const OEPayCheck& from, Trans& trans) {
    if (!HasMandatory(from, OE_ID_HALVPS_EMPID, "EMPID")) return E_FAIL;
    CPayrollEmployee employee; // holds its lock until it is destroyed
    VXWendraEmpIDToEmp(employee, from.GetEmployeeID());
    return employee.IsValid() && employee.LockEmployee() ? trans.SetPayee(employee) : E_FAIL;
}

std::int32_t SetCarriedPayPeriod(const OEPayCheck& from, Trans& trans) {
    const bool hasBegin = from.ValidateTag(OE_ID_HALVPS_DTPAYPDBEGIN);
    const bool hasEnd = from.ValidateTag(OE_ID_HALVPS_DTPAYPDEND);
    return FirstFailure(
        {hasBegin ? trans.SetPayPeriodBegin(OfxPayrollDateTimeToVXDate(from.GetDatePayPeriodBegin())) : 0,
         hasEnd ? trans.SetPayPeriodEnd(OfxPayrollDateTimeToVXDate(from.GetDatePayPeriodEnd())) : 0});
}

std::int32_t LoadDates(const OEPayCheck& from, Trans& trans) {
    if (!HasMandatory(from, OE_ID_HALVPS_DTTX, "DTTX")) return E_FAIL;
    const DateType32 date = OfxPayrollDateTimeToVXDate(from.GetDateTx());
    if (date.IsZero()) return E_FAIL; // the pay would count in no quarter
    if (const std::int32_t result = trans.SetDate(date); result < 0) return result;
    if (from.ValidateTag(OE_ID_HALVPS_DTPAYPDBEGIN)) {
        if (!HasMandatory(from, OE_ID_HALVPS_DTPAYPDEND, "DTPAYPDEND")) return E_FAIL;
        if (const std::int32_t result = SetCarriedPayPeriod(from, trans); result < 0) return result;
    }
    if (!trans.GetPayPeriodBegin().IsZero()) return 0;
    DateType32 begin, end;
    CPayrollEmployee(trans.GetPayee()).CalcPayPeriodBegin(trans.GetPayPeriodEnd(), begin, end);
    return FirstFailure({trans.SetPayPeriodBegin(begin), trans.SetPayPeriodEnd(end)});
}

std::int32_t FillNew(const OEPayCheck& from, Trans& trans) {
    const bool hasID = from.ValidateTag(OE_ID_HALVPS_PAYCHKID);
    return FirstFailure({from.ValidateTag(OE_ID_HALVPS_ONSERVICE) ? trans.SetOnService(from.GetOnService()) : 0,
                         hasID ? trans.SetPayrollServiceID(OfxTransactionID(from.GetPayCheckID())) : 0,
                         SetCarriedPayPeriod(from, trans)});
}

// The class is removed only if an upload would have carried it.
bool ReplacesClass(const OEPayCheck& from, const CClass& found, Trans& trans) {
    return from.ValidateTag(OE_ID_HALVPS_CLASS) && ReplacesRecord(found, from.GetClass()) &&
           (found.IsValid() || CommonClass(trans).IsValid());
}

// The paycheck keeps its bank account if the downloaded name matches none.
std::int32_t FillStored(const OEPayCheck& from, Trans& trans) {
    const CAccnt account = trans.GetAccount().IsValid() ? AccountOf(from) : AccountOrDefault(from);
    const CClass payClass = ClassOf(from);
    const bool hasClass = ReplacesClass(from, payClass, trans);
    return FirstFailure({hasClass ? trans.SetClass(payClass) : 0, account.IsValid() ? trans.SetAccount(account) : 0});
}

// A paycheck that got no reply, or whose void is still to be sent, must stay in the next upload.
bool MustStillBeSent(const Trans& trans) {
    return trans.GetPayrollEverSent() == SentUnanswered || (trans.IsVoid() && trans.GetOnlineState() == ONLINE_TO_SEND);
}

std::int32_t MarkAsSent(Trans& trans) {
    return FirstFailure({trans.SetOnlineState(ONLINE_SENT), trans.SetPayrollEverSent(EverSent)});
}

bool AmountAgrees(const OEPayCheck& from, Trans& trans) {
    return OfxPayrollAmountToVXBalType(from.GetAmount()) == trans.GetNetAmount();
}

// A stored paycheck is saved with its own amounts: it may have been changed here, and must not block every download.
std::int32_t ReportOtherAmount(const Trans& trans) {
    if (IsNew(trans)) {
        Log::Trace("PS_ERROR: Failed to download paycheck because the source target amount is not consistent with sum "
                   "calculated from targets.\n");
        return E_FAIL;
    }
    Log::Trace("PS_ERROR: Failed to download paycheck because the existing paycheck does not match the downloaded "
               "paycheck.\n");
    return 0;
}

bool RaiseNextPaycheckID(std::uint32_t id) {
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    if (id == std::numeric_limits<std::uint32_t>::max()) return false;
    return counters.GetLocalNextPayCheckID() > id || counters.SetLocalNextPayCheckID(id + 1);
}

} // namespace

COFXPayCheckToVXTrans::~COFXPayCheckToVXTrans() = default;

std::int32_t COFXPayCheckToVXTrans::Convert() try {
    if (!m_pTrans || !m_pTrans->AcquireWriteLock()) return E_FAIL;
    const ReadWatch reads; // a name or payroll item that could not be read would be left out
    if (const std::int32_t filled = FillVXTrans(); filled < 0) return filled;
    RollbackOnExit transaction;
    if (!transaction) return E_FAIL;
    const std::int32_t saved = m_pTrans->Save();
    if (saved < 0) return saved;
    const bool stored = RaiseNextPaycheckID(m_pTrans->GetPayrollServiceID()) && !reads.Failed() && transaction.Commit();
    return stored ? saved : E_FAIL;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return E_FAIL;
}

std::int32_t COFXPayCheckToVXTrans::FillVXTrans() {
    const OEPayCheck& from = *m_pOfxPayCheck;
    Trans& trans = *m_pTrans;
    const bool isNew = IsNew(trans);
    if (isNew) {
        if (!HasMandatory(from, OE_ID_HALVPS_PAYCHKTYPE, "PAYCHKTYPE")) return E_FAIL;
        if (const std::int32_t loaded = LoadVXTrans(); loaded < 0) return loaded;
    }
    const std::int32_t filled =
        FirstFailure({OfxPayCheckInfoFillVXTrans(), isNew ? FillNew(from, trans) : FillStored(from, trans),
                      from.ValidateTag(OE_ID_HALVPS_MEMO) ? trans.SetMemo(ReadOfxText(from.GetMemo()).GetText()) : 0});
    if (filled < 0) return filled;
    if (from.GetVoid()) return FirstFailure({trans.Void(), MarkAsSent(trans)});

    const bool hasAmount = from.ValidateTag(OE_ID_HALVPS_AMT);
    if (hasAmount && !AmountAgrees(from, trans)) return ReportOtherAmount(trans);
    return FirstFailure({MustStillBeSent(trans) ? 0 : MarkAsSent(trans), isNew || hasAmount ? VerifyOFXAmount() : 0});
}

std::int32_t COFXPayCheckToVXTrans::LoadVXTrans() {
    const OEPayCheck& from = *m_pOfxPayCheck;
    Trans& trans = *m_pTrans;
    if (const std::int32_t result = LoadPayee(from, trans); result < 0) return result;
    if (!HasMandatory(from, OE_ID_HALVPS_ACCTNAME, "ACCTNAME")) return E_FAIL;
    const std::int32_t result =
        FirstFailure({trans.SetAccount(AccountOrDefault(from)), LoadDates(from, trans), trans.SetClass(ClassOf(from))});
    return result < 0 ? result : FillInOfxPayItem();
}

std::int32_t COFXPayCheckToVXTrans::OfxPayCheckInfoFillVXTrans() {
    const OEPayCheckInfo* const info = m_pOfxPayCheck->GetPayCheckInfo();
    if (!info || !info->ValidateTag(OE_ID_HALVPS_CHKNUM)) return 0;
    const bool toPrint = info->GetCheckNumber() == ofxToBePrinted;
    return FirstFailure({m_pTrans->SetToBePrinted(toPrint),
                         m_pTrans->SetDocument(toPrint ? "" : ReadOfxText(info->GetCheckNumber()).GetText())});
}

std::int32_t COFXPayCheckToVXTrans::VerifyOFXAmount() { return AmountAgrees(*m_pOfxPayCheck, *m_pTrans) ? 0 : E_FAIL; }

// --- paychecks

COFXPayCheckToCPaycheck::COFXPayCheckToCPaycheck(const OEPayCheck* payCheck, std::uint32_t record)
    : COFXPayCheckToVXTrans(payCheck) {
    m_pTrans = Open<CPaycheck>(record);
}

std::int32_t COFXPayCheckToCPaycheck::Convert() {
    if (m_pTrans && IsNew(*m_pTrans)) {
        const auto takesNone = UnlessReadFails([] {
            return std::optional(UploadLevel().Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCNONEWPAYCHKS));
        });
        if (!takesNone) return E_FAIL;
        if (*takesNone) return 0;
    }
    return COFXPayCheckToVXTrans::Convert();
}

std::int32_t COFXPayCheckToCPaycheck::LoadVXTrans() {
    if (const std::int32_t result = COFXPayCheckToVXTrans::LoadVXTrans(); result < 0) return result;
    auto& paycheck = static_cast<CPaycheck&>(*m_pTrans);
    const OEPayCheckInfo* const info = m_pOfxPayCheck->GetPayCheckInfo();
    if (!info) return paycheck.SetToBePrinted(true);
    return FirstFailure({paycheck.SetSickHoursAccrued(OfxPayrollAmountToVXTime(info->GetSickHoursAccrued())),
                         paycheck.SetVacationHoursAccrued(OfxPayrollAmountToVXTime(info->GetVacationHoursAccrued())),
                         paycheck.SetToBePrinted(true)});
}

// --- opening balances

COFXPayCheckToCBeginBal::COFXPayCheckToCBeginBal(const OEPayCheck* payCheck, std::uint32_t record)
    : COFXPayCheckToVXTrans(payCheck) {
    m_pTrans = Open<CBeginBal>(record);
}

std::int32_t COFXPayCheckToCBeginBal::LoadVXTrans() {
    if (const std::int32_t result = COFXPayCheckToVXTrans::LoadVXTrans(); result < 0) return result;
    auto& balance = static_cast<CBeginBal&>(*m_pTrans);
    CAccnt account = balance.GetAccount();
    if (account.IsSpecial(OpeningBalances)) account = CAccnt::FindSpecial(OpeningBalances);
    return FirstFailure({balance.SetAccountNotFound(!account.IsValid()), balance.SetAccount(account)});
}
