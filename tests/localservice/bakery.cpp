// Whole example companies, as the library converts them, are taken by the local service to the cent.
#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/payrolllevelhandler.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/journalengine/transtag.h"
#include "host/journalengine/views.h"
#include "host/postings/paycheck.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "mapping/cvxtoofx.h"
#include "mapping/pscpemp.h"
#include "mapping/pscpitem.h"
#include "mapping/pscptx.h"
#include "service/psids.h"
#include "service/psmark.h"
#include "tests/fixture/fixture.h"
#include "tests/localservice/company.h"

#include <algorithm>

namespace {

using Levels = CPayrollLevelHandler;

OEPayCheck* Converted(std::uint32_t record, std::int64_t view) {
    std::unique_ptr<CPaycheck> paycheck;
    std::unique_ptr<CBeginBal> balance;
    if (view == TVIEW_PAYCHECK) CPaycheck::Create(record, std::make_unique<TXNConfirm>(), paycheck);
    else CBeginBal::Create(record, std::make_unique<TXNConfirm>(), balance);
    CCalcPayrollTransaction* trans = paycheck.get();
    if (!trans) trans = balance.get();
    auto* const check = new OEPayCheck;
    std::int32_t status = 0;
    std::unique_ptr<CVXTransToOfxPayCheck> converter;
    CreateVXTransToOfxPayCheckConverter(check, trans, converter, DefaultTransfer, false, &status);
    EXPECT_EQ(converter->Convert(false), 0);
    return check;
}

// Everything that the open company has, and what it paid.
OEPayrollRq* EverythingOf(Levels::PayrollLevel uploadLevel, std::int64_t& net) {
    const UploadLevel level{Levels(uploadLevel)};
    auto* const data = new OEPayrollRq;
    CPayrollEmployee employee;
    EdListViewIter people(GetNameListPtr(), EmployeeView, ShowInactive);
    for (people.First(employee); employee.IsValid(); people.Next(employee))
        data->AppendEmployee(VXEmployeeToOfxEmployee(employee).release());
    CCPayItem item;
    EdListViewIter items(GetPayItemListPtr(), AllRecordsView, ShowInactive);
    for (items.First(item); item.IsValid(); items.Next(item))
        data->AppendPayrollItem(VXPayrollItemToOfxPayrollItem(item).release());
    auto* const run = new OEPayrollRun;
    run->SetDatePayChecks(sample::Day(1));
    data->AppendPayrollRun(run);
    Statement all("SELECT t.rec, t.view, l.amount FROM trans t JOIN line l ON l.trans = t.rec AND l.position = 0 "
                  "WHERE t.view IN (20, 22) ORDER BY t.rec");
    while (all.Step()) {
        run->AppendPayCheck(Converted(static_cast<std::uint32_t>(all.Int(0)), all.Int(1)));
        net += all.Int(1) == TVIEW_PAYCHECK ? -all.Int(2) : all.Int(2);
    }
    Statement others("SELECT rec, view FROM trans WHERE view IN (21, 23, 28, 30, 31, 32)");
    const TransHolder trans(NewTrans());
    while (others.Step()) {
        const auto record = static_cast<std::uint32_t>(others.Int(0));
        EXPECT_TRUE(TransTag::ReadTrans(record, trans.get(), nullptr, 0, static_cast<TViewType>(others.Int(1)), 0));
        data->AppendPayrollTx(VXTransToOfxPayrollTx(trans.get()).release());
    }
    return data;
}

void SendEverything(Levels::PayrollLevel level) {
    ASSERT_TRUE(PayrollItemAssignPSIDs(false, false));
    ASSERT_TRUE(EmployeeAssignPSIDs(false, false));
    ASSERT_TRUE(MarkPayrollServiceTxs({1, 1, 2000}, nullptr, false, true, ClearEverSent));
    const ServiceFolder folder;
    const LocalService service(folder.path);
    Company company(service);
    company.Update();
    std::int64_t net = 0;
    OEPayrollRq* const wrong = EverythingOf(level, net);
    OEPayrollRun& run = *wrong->GetPayrollRun(0);
    OEPayCheck& last = *run.GetPayCheck(run.GetNumPayCheck() - 1);
    OEPayrollAmount amount = last.GetAmount();
    amount.Add(sample::Dollars(1));
    last.SetAmount(amount);
    EXPECT_EQ(company.SendData(wrong).Data().GetCode(), OEStatusGeneralError) << "a cent too much";

    net = 0;
    OEPayrollRq* const data = EverythingOf(level, net);
    const std::uint32_t transactions = data->GetNumPayrollTx();
    const Reply reply = company.SendData(data);
    ASSERT_EQ(reply.web.status, 200) << reply.web.message;
    ASSERT_EQ(reply.Data().GetSeverity(), OESeverityInfo) << reply.Data().GetMessage().GetText();
    const ServiceHoldings holdings = service.Holdings(company.userId);
    EXPECT_GT(holdings.paychecks.size(), 10u);
    EXPECT_EQ(holdings.NetPay(), net);
    // The service's withdrawals, which have no unique ID, are not counted.
    EXPECT_EQ(std::ranges::count_if(holdings.transactions, [](const auto& one) { return !one.uniqueId.empty(); }),
              transactions);
    const std::int16_t next = GetPPayrollDynPrefs()->GetLocalNextEmployeeID();
    EXPECT_EQ(reply.Update().GetEmployeeNextID().GetText(), std::to_string(next));
}

} // namespace

TEST_F(BakeryTest, TheLocalServiceTakesTheWholeBakery) {
    example::GiveServices();
    SendEverything(Levels::OstrelLevel);
}

TEST_F(GarageTest, TheLocalServiceTakesTheWholeGarage) {
    example::GiveServices();
    SendEverything(Levels::CloudLevel);
}
