// The forms in which the user chooses the accounts that the payroll service books to.
#include "service/psverify.h"

#include "foundation/modalform.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/dialogkit/accountfilter.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/objects.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/texts/warnings.h"

namespace {

bool UsesSeveralCurrencies() { return PrefGetPrefHandle()->GetUseMultiCurrency() != 0; }

void InstallCurrencyFilter(FormWinTag* window, std::int16_t object) {
    if (!UsesSeveralCurrencies()) return;
    FormObjTag* const field = FormWinGetObjHandle(window, object);
    FOEditRemoveFilter(
        field, StandardAccountFilter::Kind, StandardAccountFilter::Number, StandardAccountFilter::Option);
    FOEditAddFilter(field, HomeOrForeignCurrencyAccountFilter());
}

// The events that both forms with a liability account handle alike.
std::int64_t RequireAccount(FormWinTag* window, FormEventType event, const CAccnt& account, std::int64_t b) {
    if (event == FormEvent::Ok && !IsValidServiceAccount(&account)) {
        FormWinWarnMsg(GetVXPInstance(), window, form::LiabilityAccount::Choice, text::AccountNotValid.list,
                       text::AccountNotValid.entry);
        return FormReply::StayOpen;
    }
    if (event == FormEvent::CloseBox) return FormReply::HasChanges;
    return event == FormEvent::Accepting && b == 0;
}

bool RefusesCurrency(const CAccnt& chosen, bool byUser) {
    if (!chosen.IsValid() || !chosen.IsForeignCurrency() || !UsesSeveralCurrencies() || !IsHomeCurrencyUSD())
        return false;
    if (byUser) VXWarnMsgO({HERE}, message::AccountNotInDollars);
    return true;
}

struct ServiceAccounts {
    CAccnt liability;
    CAccnt fees;
    CClass feesClass;
};

bool Store(const ServiceAccounts& accounts) {
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    RollbackOnExit transaction;
    if (!transaction) return false;
    CAccnt before;
    prefs.GetServiceLiabAccnt(before);
    // Storing the liability account clears the name by which the service knows it.
    const bool same = before.GetRecNum() == accounts.liability.GetRecNum();
    return (same || StoreWithdrawalAccount(accounts.liability)) && prefs.SetServiceFeesAccnt(accounts.fees) &&
           prefs.SetClassForPSFees(accounts.feesClass) && transaction.Commit();
}

} // namespace

bool PSPromptForLiability(CAccnt* account) {
    if (!account) return false;
    const auto procedure = [&](FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                               std::int64_t b) { return RequireAccount(window, event, *account, b); };
    return ShowModalForm(form::LiabilityAccount::Id, procedure,
                         {{form::LiabilityAccount::Choice, account, ListFilter::BankAccounts}}) &&
           IsValidServiceAccount(account);
}

bool PSPromptForLiabilityWithMissing(CAccnt* account, const char* missing) {
    if (!account) return false;
    const auto procedure = [&](FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t object,
                               std::int64_t a, std::int64_t b) -> std::int64_t {
        switch (event) {
        case FormEvent::Build:
            if (missing) ObjSetText({window, form::ChooseAccount::Label}, missing);
            InstallCurrencyFilter(window, form::ChooseAccount::Choice);
            return 0;
        case FormEvent::FieldLeft:
            return object == form::ChooseAccount::Choice &&
                   RefusesCurrency(*reinterpret_cast<const CAccnt*>(a), b != 0);
        case FormEvent::Press:
        case FormEvent::Ok: return !IsValidServiceAccount(account);
        case FormEvent::CloseBox: return FormReply::HasChanges;
        case FormEvent::Accepting: return IsValidServiceAccount(account) ? 0 : std::int64_t{FormReply::DoNotAccept};
        default: return 0;
        }
    };
    return ShowModalForm(form::ChooseAccount::Id, procedure,
                         {{form::ChooseAccount::Choice, account, ListFilter::BankAccounts}}) &&
           IsValidServiceAccount(account);
}

bool DoPayrollServicesPreferences() {
    namespace accountsForm = form::ServiceAccounts;
    const CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    const ReadWatch reads;
    ServiceAccounts accounts{CAccnt(), prefs.GetServiceFeesAccnt(), prefs.GetClassForPSFees()};
    prefs.GetServiceLiabAccnt(accounts.liability);
    if (reads.Failed()) return false;
    const auto procedure =
        [&](FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t, std::int64_t, std::int64_t b) {
            if (event == FormEvent::Build) InstallCurrencyFilter(window, accountsForm::LiabilityAccount);
            const std::int64_t reply = RequireAccount(window, event, accounts.liability, b);
            if (event == FormEvent::Ok && reply == FormReply::StayOpen)
                ObjSelect({window, accountsForm::LiabilityAccount});
            return reply;
        };
    const bool accepted = ShowModalForm(
        accountsForm::Id, procedure,
        {{accountsForm::LiabilityAccount, &accounts.liability, ListFilter::BankAccounts},
         {accountsForm::FeesAccount, &accounts.fees},
         {accountsForm::FeesClass, &accounts.feesClass}});
    return !accepted || Store(accounts);
}

bool IsValidServiceAccount(const CAccnt* account) {
    return account && account->IsValid() && account->DoAccntTypesMatch(BankAccount);
}

CAccnt WithdrawalAccount() {
    CAccnt account;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
    return IsValidServiceAccount(&account) ? account : CAccnt();
}

bool StoreWithdrawalAccount(const CAccnt& account) {
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    RollbackOnExit transaction;
    return transaction && prefs.SetServiceLiabAccnt(account, nullptr) && prefs.SetWendraSendCompanyInfo(1) &&
           transaction.Commit();
}
