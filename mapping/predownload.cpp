#include "mapping/predownload.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/texts.h"
#include "host/ledgerentries/account.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "mapping/namedictionaries.h"
#include "mapping/pscptxdownload.h"
#include "mapping/pscutil.h"
#include "resources/texts/restrictions.h"
#include "service/psidqueries.h"
#include "service/psverify.h"

namespace {

// Reserved names that refer to accounts of the company, whatever those are called in the company file.
constexpr const char* payrollExpenses = "Payroll Expenses";
constexpr const char* serviceCustomerAsset = "Payroll Service Customer Asset";

template <class Object>
void UseSpecialAccount(Object& object, const char* reserved, std::int16_t special) {
    if (object.GetAccountName() == reserved) object.SetAccountName(VXAccountToOfxName(CAccnt::FindSpecial(special)));
}

bool IsOfType(const OEPayrollTx& transaction, OEPayrollTxType type) {
    return transaction.ValidateTag(OE_ID_HALVPS_PAYROLLTXTYPE) && transaction.GetPayrollTxType() == type;
}

template <class Item>
bool ResolveAgency(CPreDownloadDataManager& names, const Item& item) {
    return names.UpdateDictOfxNameToVXName(item.GetLiabilityAgency().GetText(), CPreDownloadDataManager::PayeeName);
}

template <class Item>
bool ResolveExpenseAccount(CPreDownloadDataManager& names, const Item& item) {
    return names.UpdateDictOfxAccountNameToVXAccnt(
        item.GetExpenseAccount().GetText(), CPreDownloadDataManager::ItemExpenseAccount);
}

template <class Item>
bool ResolveLiabilityAccount(CPreDownloadDataManager& names, const Item& item,
                             CPreDownloadDataManager::PickAccntType kind) {
    return names.UpdateDictOfxAccountNameToVXAccnt(item.GetLiabilityAccount().GetText(), kind);
}

bool IsNew(const OEPayCheck& paycheck) { return PayCheckTargFromID(OfxTransactionID(paycheck.GetPayCheckID())) == 0; }

bool IsNew(const OEPayrollTx& transaction) {
    const auto stored = FindPayrollTxs(transaction);
    return stored && stored->empty();
}

// A new paycheck or payment whose account was not found is booked on the one that the service draws from. Warns if
// there is none.
template <class Transaction>
bool HasAccount(const Transaction& from) {
    const ReadWatch reads;
    CAccnt account;
    OfxNameToVXAccnt(account, from.GetAccountName());
    const bool hasAccount = account.IsValid() || WithdrawalAccount().IsValid() || !IsNew(from);
    if (hasAccount || reads.Failed()) return !reads.Failed();
    const Util::TString name = ReadOfxText(from.GetAccountName()).GetText();
    VXWarnMsgO({HERE}, ParamString(ResourceText(text::BankAccountMissing), name).str());
    return false;
}

template <class Line>
bool ProcessPayLine(CPreDownloadDataManager& names, const Line& line) {
    return names.UpdateDictOfxNameToVXName(line.GetJobName().GetText(), CPreDownloadDataManager::JobName) &&
           names.UpdateDictOfxClassNameToVXClass(line.GetClass().GetText()) &&
           names.UpdateDictOfxItemNameToVXItem(line.GetServiceItem().GetText()) &&
           names.UpdateDictOfxWCCodeNameToVXWCItem(line.GetWCCodeName().GetText());
}

} // namespace

bool IsOnServicePayrollTx(const OEDataObj* object) {
    if (!object || object->GetType() != OE_ID_HALVPS_PAYROLLTX) return false;
    const auto& transaction = static_cast<const OEPayrollTx&>(*object);
    return IsOfType(transaction, OELiabilityCheckTx) && transaction.GetOnService();
}

bool CPreDownloadDataManager::ProcessOfxSalaryItem(const OESalaryItem* item) {
    return ResolveExpenseAccount(*this, *item);
}

bool CPreDownloadDataManager::ProcessOfxSalaryItem(const OEHourlyItem* item) {
    return ResolveExpenseAccount(*this, *item);
}

bool CPreDownloadDataManager::ProcessOfxBonusItem(const OEBonusItem* item) {
    return ResolveExpenseAccount(*this, *item);
}

bool CPreDownloadDataManager::ProcessOfxAdditionItem(const OEAdditionItem* item) {
    return ResolveExpenseAccount(*this, *item);
}

bool CPreDownloadDataManager::ProcessOfxCommissionItem(const OECommissionItem* item) {
    return ResolveExpenseAccount(*this, *item);
}

bool CPreDownloadDataManager::ProcessOfxDeductionItem(const OEDeductionItem* item) {
    return ResolveAgency(*this, *item) && ResolveLiabilityAccount(*this, *item, ItemLiabilityAccount);
}

bool CPreDownloadDataManager::ProcessOfxContributionItem(const OEContributionItem* item) {
    return ResolveAgency(*this, *item) && ResolveExpenseAccount(*this, *item) &&
           ResolveLiabilityAccount(*this, *item, ItemLiabilityAccount);
}

bool CPreDownloadDataManager::ProcessOfxTaxItem(const OETaxItem* item) {
    return ResolveAgency(*this, *item) && ResolveExpenseAccount(*this, *item) &&
           ResolveLiabilityAccount(*this, *item, ItemLiabilityAccount);
}

bool CPreDownloadDataManager::ProcessOfxDirectDepositItem(const OEDirectDepositItem* item) {
    return ResolveAgency(*this, *item) && ResolveLiabilityAccount(*this, *item, DepositLiabilityAccount);
}

bool CPreDownloadDataManager::ProcessOfxSalaryLine(const OESalaryLine* line) { return ProcessPayLine(*this, *line); }
bool CPreDownloadDataManager::ProcessOfxHourlyWageLine(const OEHourlyWageLine* line) {
    return ProcessPayLine(*this, *line);
}

bool CPreDownloadDataManager::ProcessOfxPayCheck(const OEPayCheck* paycheck) {
    // An opening balance that moved no money stays on its own account, instead of asking the user for a bank account.
    const OEString account = paycheck->GetAccountName();
    const bool movedNoMoney = paycheck->GetPayCheckType() == OEOpeningBalancePayCheck &&
                              account == VXAccountToOfxName(CAccnt::FindSpecial(OpeningBalances));
    return UpdateDictOfxAccountNameToVXAccnt(account.GetText(), movedNoMoney ? AnyAccount : PayrollBankAccount) &&
           (paycheck->GetPayCheckType() != OERegularPayCheck || HasAccount(*paycheck)) &&
           UpdateDictOfxClassNameToVXClass(paycheck->GetClass().GetText());
}

bool CPreDownloadDataManager::ProcessOfxPayrollTx(OEPayrollTx* transaction) {
    if (!UpdateDictOfxNameToVXName(transaction->GetName().GetText(), PayeeName)) return false;
    if (!transaction->ValidateTag(OE_ID_HALVPS_ACCTNAME)) return true;
    const ReadWatch reads;
    if (IsOnServicePayrollTx(transaction)) {
        CAccnt account;
        CPayrollDynPrefs& preferences = *GetPPayrollDynPrefs();
        preferences.GetServiceLiabAccnt(account);
        if (IsValidServiceAccount(&account) && !account.GetName().IsEmpty()) {
            transaction->SetAccountName(VXAccountToOfxName(account));
        } else if (account.IsValid() && account.GetName().IsEmpty()) {
            if (!UpdateDictOfxAccountNameToVXAccnt(transaction->GetAccountName().GetText(), PayrollBankAccount))
                return false;
            OfxNameToVXAccnt(account, transaction->GetAccountName());
            if (reads.Failed() || !preferences.SetServiceLiabAccnt(account, nullptr)) return false;
        }
    } else if (IsOfType(*transaction, OETransferTx)) {
        UseSpecialAccount(*transaction, serviceCustomerAsset, ServiceCustomerAsset);
    }
    if (reads.Failed()) return false;
    const bool isPayment = IsOfType(*transaction, OELiabilityCheckTx);
    return UpdateDictOfxAccountNameToVXAccnt(
               transaction->GetAccountName().GetText(), isPayment ? PayrollBankAccount : AnyAccount) &&
           (!isPayment || HasAccount(*transaction));
}

bool CPreDownloadDataManager::ProcessOfxTxLine(OETxLine* line, const OEPayrollTx* transaction) {
    if (line->ValidateTag(OE_ID_HALVPS_ACCTNAME)) {
        const bool isNew = IsOnServicePayrollTx(transaction);
        const bool isChange = transaction->GetType() == OE_ID_HALVPS_PAYROLLTXMOD &&
                              IsOfType(*transaction, OELiabilityCheckTx) && transaction->GetOnService();
        const ReadWatch reads;
        if (isNew) UseSpecialAccount(*line, payrollExpenses, PayrollExpenses);
        if (isNew || isChange) UseSpecialAccount(*line, serviceCustomerAsset, ServiceCustomerAsset);
        if (reads.Failed() || !UpdateDictOfxAccountNameToVXAccnt(line->GetAccountName().GetText(), AnyAccount))
            return false;
    }
    return UpdateDictOfxClassNameToVXClass(line->GetClass().GetText());
}

bool CPreDownloadDataManager::ProcessWithLines(const OEPayCheck& paycheck) {
    bool good = ProcessOfxPayCheck(&paycheck);
    for (std::uint32_t i = 0; good && i < paycheck.GetNumSalaryLine(); ++i)
        good = ProcessOfxSalaryLine(paycheck.GetSalaryLine(i));
    for (std::uint32_t i = 0; good && i < paycheck.GetNumHourlyWageLine(); ++i)
        good = ProcessOfxHourlyWageLine(paycheck.GetHourlyWageLine(i));
    return good;
}

bool CPreDownloadDataManager::ProcessWithLines(OEPayrollTx& transaction) {
    bool good = ProcessOfxPayrollTx(&transaction);
    for (std::uint32_t i = 0; good && i < transaction.GetNumTxLine(); ++i)
        good = ProcessOfxTxLine(transaction.GetTxLine(i), &transaction);
    return good;
}

bool CPreDownloadDataManager::ProcessOfxPayrollRs(OEPayrollRs* response) {
    bool good = true;
    for (std::uint32_t i = 0; good && response && i < response->GetNumPayrollTx(); ++i)
        good = ProcessWithLines(*response->GetPayrollTx(i));
    for (std::uint32_t i = 0; good && response && i < response->GetNumPayCheckMod(); ++i)
        good = ProcessWithLines(*response->GetPayCheckMod(i));
    for (std::uint32_t i = 0; good && response && i < response->GetNumPayrollTxMod(); ++i)
        good = ProcessWithLines(*response->GetPayrollTxMod(i));
    return good;
}
