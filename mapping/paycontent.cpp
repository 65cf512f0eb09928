#include "mapping/paycontent.h"

#include "host/hostbase/query.h"
#include "host/journalengine/targtype.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "service/firstuploadmarks.h"

#include <utility>

namespace {

PayByItem WithoutZeros(PayByItem pay) {
    std::erase_if(pay, [](const auto& item) { return item.second == 0; });
    return pay;
}

} // namespace

PayByItem PayOf(const OEPayCheck& paycheck) {
    PayByItem pay;
    const auto add = [&](std::uint32_t count, auto lineAt) {
        for (std::uint32_t i = 0; i < count; ++i) {
            const auto& line = *lineAt(i);
            pay[OfxStringToLong(line.GetPayrollItemID())] += OfxPayrollAmountToVXBalType(line.GetAmount()).value;
        }
    };
    add(paycheck.GetNumSalaryLine(), [&](auto i) { return paycheck.GetSalaryLine(i); });
    add(paycheck.GetNumHourlyWageLine(), [&](auto i) { return paycheck.GetHourlyWageLine(i); });
    add(paycheck.GetNumAdjustmentLine(), [&](auto i) { return paycheck.GetAdjustmentLine(i); });
    add(paycheck.GetNumTaxLine(), [&](auto i) { return paycheck.GetTaxLine(i); });
    add(paycheck.GetNumDirectDepositLine(), [&](auto i) { return paycheck.GetDirectDepositLine(i); });
    return WithoutZeros(std::move(pay));
}

PayByItem PayOf(const OEPayrollTx& payment) {
    PayByItem pay;
    for (std::uint32_t i = 0; i < payment.GetNumTxLine(); ++i) {
        const OETxLine& line = *payment.GetTxLine(i);
        pay[OfxStringToLong(line.GetPayrollItemID())] += OfxPayrollAmountToVXBalType(line.GetAmount()).value;
    }
    return WithoutZeros(std::move(pay));
}

PayByItem PayOf(const TransTag& transaction) {
    PayByItem pay;
    for (std::int32_t i = 1; i <= transaction.GetNumTargets(); ++i) {
        const TargType& line = *transaction.GetTarget(i);
        if (!line.Fields().minor && line.GetHasPayItem())
            pay[line.GetPayItem().GetPayrollServiceID()] += line.GetAmount().value;
    }
    return WithoutZeros(std::move(pay));
}

bool PaysTheSame(const TargType& own, const OEPayCheck& paycheck) {
    TransTag whole;
    return TransTag::ReadTrans(own.GetMasterRecNum(), &whole, nullptr, 0, own.GetView()) &&
           PayOf(whole) == PayOf(paycheck) && OfxPayrollDateTimeToVXDate(paycheck.GetDateTx()) == own.GetDate();
}

bool HasLostItsID(const TargType& transaction) {
    return transaction.GetPayrollServiceID() == 0 || IsUnsentHistory(transaction);
}

bool ReadPaycheckWithoutID(const OEPayCheck& paycheck, TargType& own) {
    CPayrollEmployee employee;
    if (!VXWendraEmpIDToEmp(employee, paycheck.GetEmployeeID()) || !employee.IsValid()) return false;
    const DateType32 periodEnd = OfxPayrollDateTimeToVXDate(paycheck.GetDatePayPeriodEnd());
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::Transaction);
    query.SetStatement(Col::Date, SelectOp::Equal, OfxPayrollDateTimeToVXDate(paycheck.GetDateTx()));
    query.SetStatement(Col::Employee, SelectOp::Equal, employee.GetRecNum());
    const bool ran = query.DoQuery().Succeeded();
    for (bool row = ran && query.First(); row; row = query.Next()) {
        if (own.ReadFromMaster(query.GetTransPtrType(0)) && own.Head().payPeriodEnd == periodEnd && HasLostItsID(own) &&
            PaysTheSame(own, paycheck))
            return true;
    }
    return false;
}
