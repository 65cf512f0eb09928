#include "efile/dd4vfeemanager.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/hostbase/money.h"
#include "host/hostbase/query.h"
#include "host/hostbase/texts.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/postings/check.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"
#include "service/psrecords.h"
#include "service/psverify.h"

namespace {

enum Line : std::int32_t { feeLine = 1, salesTaxLine = 2 };

std::string FeeLineText(BalType amount, DD4VFeeManager::FeeType type, std::int16_t deposits) {
    constexpr std::int32_t atLeastTwoDecimals = 3;
    if (type != FileAndPayFeeTypes::PerDeposit) return "Miscellaneous Fee";
    if (deposits < 1) return "Adjusted for void(s)";
    char each[100] = {};
    Float2String(static_cast<float>(Bal2Double(amount) / deposits), each, atLeastTwoDecimals);
    return ParamString("Fee for %1 direct deposit(s) at $%2 each", std::to_string(deposits), each);
}

std::string CreatedToday() {
    return ParamString("Created by Direct Deposit Service on %1", DateToString(GetSystemDate(), FourDigitYear));
}

// `target` is a check or one of its lines.
template <class Target>
void SetFeeClass(Target& target) {
    const CClass feeClass = GetPPayrollDynPrefs()->GetClassForPSFees();
    if (feeClass.IsValid()) target.SetClass(feeClass);
}

// The list records that a fee check refers to.
struct Parties {
    CAccnt bank;
    CAccnt expenses;
    CName service;

    bool AreValid() const { return bank.IsValid() && expenses.IsValid() && service.IsValid(); }
};

// Creates the service's vendor if it is missing. Returns false if a read or a write failed.
bool FindParties(Parties& parties) {
    const ReadWatch reads;
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    parties.bank = WithdrawalAccount();
    parties.expenses = prefs.GetServiceFeesAccnt();
    if (reads.Failed()) return false;
    if (!parties.expenses.IsValid()) parties.expenses = CAccnt::FindSpecial(PayrollExpenses);

    const Util::TString name = ResourceText(text::ServiceVendorName);
    if (!parties.service.StringToItem(name) && !reads.Failed()) {
        if (!CreatePayrollServiceVendor()) return false;
        parties.service.StringToItem(name);
    }
    return !reads.Failed();
}

HRESULT SetHeader(CCheck& check, const std::string& reference, DateType32 date, const Parties& parties) {
    // Without flag and status the check would not be found again, or would be sent as a payment.
    HRESULT result = check.SetVendorDirectDeposit(true);
    if (result >= 0) result = check.SetDirectDepositStatus(VendorDepositFeeCheck);
    if (result >= 0) result = check.SetDate(date);
    if (result >= 0) result = check.SetDirectDepositGuid(reference.c_str());
    if (result >= 0) result = check.SetAccount(parties.bank);
    if (result >= 0) result = check.SetPayee(parties.service);
    if (result >= 0) result = check.SetMemo(CreatedToday().c_str());
    return result;
}

HRESULT AddLine(CCheck& check, BalType amount, const CAccnt& account, const std::string& memo) {
    TargType* const line = check.AddLine();
    if (!line) return E_FAIL;
    HRESULT result = line->SetAllAmounts(amount);
    if (result >= 0) result = line->SetAccount(account);
    line->SetStrMemo(memo.c_str());
    SetFeeClass(*line);
    return result;
}

} // namespace

HRESULT DD4VFeeManager::RecordFeeTxn(const std::string& reference, DateType32 date, BalType amount, BalType salesTax,
                                     FeeType type, std::int16_t deposits) {
    const ReadWatch reads;
    const std::unique_ptr<CCheck> check = FindMatchingFeeTxn(reference);
    if (reads.Failed()) return E_FAIL; // a new check could book the fee twice
    if (check) return AdjustFeeTxnForVoids(check.get(), amount, salesTax, type, deposits);
    return CreateNewFeeTxn(reference, date, amount, salesTax, type, deposits);
}

std::unique_ptr<CCheck> DD4VFeeManager::FindMatchingFeeTxn(const std::string& reference) {
    DQEWrapper query;
    if (!query.SetSelect(DQE::TXNCheTransaction_id).Succeeded())
        Log::CheckFailed("dqe.SetSelect(DQE::TXNCheTransaction_id).Succeeded()");
    query.SetStatement(Col::VendorDepositGuid, SelectOp::Equal, reference.c_str());
    query.SetStatement(Col::IsVendorDeposit, SelectOp::Equal, true);
    query.SetStatement(Col::VendorDepositStatus, SelectOp::Equal, VendorDepositFeeCheck);
    std::unique_ptr<CCheck> check;
    if (!query.DoQuery().Succeeded() ||
        (query.First() && CCheck::Create(query.GetTransPtrType(0), std::make_unique<TXNConfirm>(), check) < 0)) {
        ReportFailedRead();
    }
    return check;
}

bool DD4VFeeManager::AskForMissingAccount() {
    if (!CompanyFile::Active() || IsInTransaction()) return true;
    const ReadWatch reads;
    CAccnt account;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
    if (reads.Failed()) return false;
    return IsValidServiceAccount(&account) || !PSPromptForLiability(&account) || StoreWithdrawalAccount(account);
}

HRESULT DD4VFeeManager::CreateNewFeeTxn(const std::string& reference, DateType32 date, BalType amount, BalType salesTax,
                                        FeeType type, std::int16_t deposits) {
    if (!AskForMissingAccount()) return E_FAIL;
    RollbackOnExit transaction;
    if (!transaction) return E_FAIL;
    std::unique_ptr<CCheck> check;
    HRESULT result = CCheck::Create(0, std::make_unique<TXNConfirm>(), check);
    if (result < 0 || !check) {
        Log::CheckFailed("SUCCEEDED ( hRet ) && pCheck != NULL");
        return result < 0 ? result : E_FAIL;
    }
    Parties parties;
    if (!FindParties(parties)) return E_FAIL;
    if (!parties.AreValid()) {
        Log::Error("A fee for direct deposits to vendors was not booked: its account or payee is missing.");
        return transaction.Commit() ? S_FALSE : E_FAIL;
    }

    result = SetHeader(*check, reference, date, parties);
    if (result >= 0) result = AddLine(*check, amount, parties.expenses, FeeLineText(amount, type, deposits));
    if (result >= 0 && salesTax.IsNonZero()) result = AddLine(*check, salesTax, parties.expenses, "Sales Tax");
    if (result < 0) return result;
    SetFeeClass(*check);
    result = check->Save();
    if (result < 0) {
        Log::CheckFailed("SUCCEEDED(hRet)");
        return result;
    }
    return transaction.Commit() ? S_OK : E_FAIL;
}

HRESULT DD4VFeeManager::AdjustFeeTxnForVoids(CCheck* check, BalType amount, BalType salesTax, FeeType type,
                                             std::int16_t deposits) {
    if (!check) return E_FAIL;
    const WriteLockGuard lock(*check);
    RollbackOnExit transaction;
    if (!lock || !transaction) return E_FAIL;
    if (check->IsVoid()) return S_OK; // by the user, and Save would refuse the amounts
    check->SetMemo(("Adjusted for voids, " + CreatedToday()).c_str());
    SetFeeClass(*check);
    HRESULT result = S_OK;
    if (TargType* const line = check->GetLine(feeLine)) {
        SetFeeClass(*line);
        result = line->SetAllAmounts(amount);
        line->SetStrMemo(FeeLineText(amount, type, deposits).c_str());
    }
    if (TargType* const line = check->GetLine(salesTaxLine); line && result >= 0) {
        SetFeeClass(*line);
        result = line->SetAllAmounts(salesTax);
    }
    if (result >= 0) result = check->Save();
    return result < 0 || transaction.Commit() ? result : E_FAIL;
}
