#include "rules/latepayments.h"

#include "foundation/modalform.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/dialogkit/objects.h"
#include "host/dialogkit/waiting.h"
#include "host/hostbase/texts.h"
#include "host/wageassets/resources.h"
#include "host/windows/alertstore.h"
#include "host/windows/paths.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "service/putils.h"
#include "service/serviceutils.h"

#include <initializer_list>
#include <string>

namespace {

std::string FundingText() { return Util::FormatText("%d federal banking day(s)", GetFundingModelFromDB()); }

void EnableOk(FormWinTag* window, bool on) {
    on ? ObjEnable({window, FormButton::Ok}) : ObjDisable({window, FormButton::Ok});
}

// --- the late-payroll form

struct LatePayrollData {
    bool taxes = false;
    bool directDeposit = false;
    std::string date;
    std::uint8_t understood = 0;
};

void ShowObjects(FormWinTag* window, std::initializer_list<std::int16_t> objects) {
    for (const std::int16_t object : objects) ObjShow({window, object});
}

void FillDateAndFunding(FormWinTag* window, const std::string& date) {
    using namespace form::LatePayroll;
    const auto fill = [&](std::int16_t object, const std::string& funding) {
        ObjSetText({window, object}, Util::FormatText(ObjText({window, object}).c_str(), date, funding));
    };
    const std::string funding = FundingText();
    fill(DepositIntro, funding);
    fill(PayrollIntro, std::string(funding).insert(funding.rfind(' '), "<BR>"));
    for (const std::int16_t object : {Date, DepositDate, PayrollDate}) GetAndSetObjTitle(window, object, date.c_str());
    GetAndSetObjTitle(window, TimeNeeded, funding.c_str());
}

void ShowLateTaxes(FormWinTag* window, bool directDepositToo) {
    using namespace form::LatePayroll;
    const std::int16_t feeObject = directDepositToo ? FeeForBoth : FeeForTaxes;
    ShowObjects(window, {PayrollHeading, PayrollIntro, ChargeNotice, feeObject, PayrollDate, TimeNeeded, Charge,
                         Penalty, PayrollAdvice});
    if (directDepositToo) ObjShow({window, BothPaidLate});
    GetAndSetObjTitle(window, FormButton::Ok, "Send Late Payroll");
    Util::TString charge, fee;
    GetPCLateCharge_And_AdditionalFee(charge, fee);
    GetAndSetObjTitle(window, ChargeNotice, charge);
    GetAndSetObjTitle(window, Charge, charge);
    GetAndSetObjTitle(window, feeObject, fee);
}

void ShowLateDirectDeposit(FormWinTag* window) {
    using namespace form::LatePayroll;
    ShowObjects(window, {DepositHeading, DepositIntro, EmployeesPaidLate, DepositDate, MoneyArrives, DepositAdvice,
                         TellEmployees});
    GetAndSetObjTitle(window, FormButton::Ok, "Send Late Direct Deposit");
}

std::int64_t SendLatePayrollConfirmFormProc(FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t object,
                                            std::int64_t, std::int64_t) {
    const auto& data = *static_cast<const LatePayrollData*>(FormWinGetRefCon(window));
    if (event == FormEvent::Build) {
        FillDateAndFunding(window, data.date);
        if (data.taxes) ShowLateTaxes(window, data.directDeposit);
        else if (data.directDeposit) ShowLateDirectDeposit(window);
        EnableOk(window, !data.taxes && !data.directDeposit);
    }
    if (event == FormEvent::FieldChanged && object == form::LatePayroll::Understood) EnableOk(window, data.understood);
    if (event == FormEvent::Center) FormWinCenterWindow(window);
    return 0;
}

// --- the forms for a void and for late vendor payments

static_assert(form::ConfirmVoid::Message == form::LateVendorPayment::Message &&
              form::ConfirmVoid::FirstHeading == form::LateVendorPayment::FirstHeading &&
              form::ConfirmVoid::SecondHeading == form::LateVendorPayment::SecondHeading);

struct RestrictionData {
    std::int16_t form = 0;
    std::int32_t list = 0;
    std::int32_t entry = 0;
    const DateType32* date = nullptr;
    std::uint8_t understood = 0;
};

std::string RestrictionText(const RestrictionData& data) {
    constexpr std::size_t maxLength = 2000;
    const Util::TString message = ResourceText(GetVXPInstance(), data.list, data.entry);
    const std::string date = data.date ? DateToString(*data.date, FourDigitYear).str() : " ";
    if (data.form == form::ConfirmVoid::Id) {
        return TruncateToBytes(Util::FormatText(message.c_str(), date, FundingText()), maxLength);
    }
    return TruncateToBytes(ParamString(message, date, FundingText()), maxLength);
}

std::int64_t RestrictionConfirmFormProc(FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t object,
                                        std::int64_t, std::int64_t) {
    using namespace form::ConfirmVoid;
    const auto& data = *static_cast<const RestrictionData*>(FormWinGetRefCon(window));
    if (event == FormEvent::Build) {
        ObjSetText({window, Message}, RestrictionText(data));
        for (const std::int16_t heading : {FirstHeading, SecondHeading})
            ObjSetFont({window, heading}, GetKolvaFontBold());
        EnableOk(window, data.form != Id);
    }
    if (event == FormEvent::FieldChanged && object == Understood) EnableOk(window, data.understood);
    if (event == FormEvent::Center) FormWinCenterWindow(window);
    return 0;
}

} // namespace

std::int32_t WarnAboutLatePayroll(std::uint8_t taxes, std::uint8_t directDeposit, const DateType32* date) {
    LatePayrollData data{taxes != 0, directDeposit != 0, date ? DateToString(*date, FourDigitYear).str() : ""};
    const bool accepted = ShowModalForm(form::LatePayroll::Id, SendLatePayrollConfirmFormProc,
                                        {{form::LatePayroll::Understood, &data.understood}}, &data);
    return accepted && data.understood ? S_OK : E_FAIL;
}

std::int32_t WarnAboutLateVendorPayment(const DateType32* date, std::int32_t entry) {
    constexpr std::int64_t maxAnswerLength = 7;
    RestrictionData data{form::LateVendorPayment::Id, textlist::Restrictions.number, entry, date};
    std::string answer;
    const bool accepted = ShowModalForm(
        data.form, RestrictionConfirmFormProc, {{form::LateVendorPayment::Answer, &answer, maxAnswerLength}}, &data);
    return accepted && _stricmp(answer.c_str(), "yes") == 0 ? S_OK : E_FAIL;
}

std::uint8_t ShowRestrictionConfirmForm(std::int16_t form, std::int32_t list, std::int32_t entry, DateType32 date) {
    if (form != form::ConfirmVoid::Id) return 1;
    RestrictionData data{form, list, entry, &date};
    return ShowModalForm(form, RestrictionConfirmFormProc, {{form::ConfirmVoid::Understood, &data.understood}}, &data);
}

void GetAndSetObjTitle(FormWinTag* window, std::int16_t object, const Util::TString& value) {
    constexpr std::int32_t maxLength = 1024;
    FormWinSetObjTitle(window, object, Util::FormatText(FormWinGetObjTitle(window, object, maxLength).c_str(), value));
}

void GetPCLateCharge_And_AdditionalFee(Util::TString& lateCharge, Util::TString& additionalFee) {
    constexpr std::int32_t priceItemOptions = 258; // only the host knows what this selects
    try {
        const std::vector<std::string> items =
            AlertStore::Items(payrollAlertProfile, "CheckLateCharge", "PAYROLL_CHECK", "", priceItemOptions);
        if (items.empty()) {
            lateCharge = "100";
            additionalFee = "500";
            return;
        }
        ValuePairs prices;
        if (!AlertStore::ConditionEvaluatorFound() || !SetValuePairsFromXML(prices, WideText(items.front()).c_str()))
            return;
        lateCharge = GetValueFromValuePairs(prices, "LateCharge", Util::CaseIgnored);
        additionalFee = GetValueFromValuePairs(prices, "AdditionalFee", Util::CaseIgnored);
    } catch (const _com_error& error) {
        Log::Error("CatchError: Unrecoverable Error: COM Error in psrestr file, GetPCLateCharge_And_AdditionalFee "
                   "function, GetLastError:%d, ErrorCode:%08lx, Msg:%s",
                   GetLastError(), error.Error(), error.ErrorMessage());
    } catch (...) {
        Log::Error("CatchError: Unrecoverable Error: Error in psrestr file, GetPCLateCharge_And_AdditionalFee "
                   "function, GetLastError - %d",
                   GetLastError());
    }
}
