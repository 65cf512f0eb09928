// Paystub messages: their contents, their store, and the edits that replace them.
#include "app/host/edits.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/ops.h"
#include "host/dialogkit/txlist.h"
#include "host/filingbridge/blobs.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/money.h"
#include "host/hostbase/query.h"
#include "host/hostbase/working.h"
#include "host/ledgerentries/name.h"
#include "host/postings/paycheck.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/payprinthelper.h"
#include "resources/forms.h"
#include "service/dumppayrollsubscription.h"
#include "tests/updates/workflow.h"
#include "updates/paystubmessage.h"
#include "updates/paystubstore.h"

#include <gmock/gmock.h>

#include <functional>

namespace {

class Paystubs : public WorkflowTest {
public:
    static std::unique_ptr<CPaycheck> Open(std::int32_t record) {
        std::unique_ptr<CPaycheck> paycheck;
        EXPECT_EQ(CPaycheck::Create(static_cast<std::uint32_t>(record), nullptr, paycheck), 0);
        return paycheck;
    }
    static std::string Stored(std::int32_t record) {
        Util::TString message = "none";
        SvcMsgReadThisMessage(record, message);
        return message;
    }
    static std::vector<std::int32_t> Numbers(const std::string& sql) {
        std::vector<std::int32_t> numbers;
        for (Statement rows(sql); rows.Step();) numbers.push_back(static_cast<std::int32_t>(rows.Int(0)));
        return numbers;
    }

    const std::string paychecks = " FROM trans WHERE view = " + std::to_string(TVIEW_PAYCHECK);
    const std::int32_t oldest = Number("SELECT min(rec)" + paychecks);
    const std::int32_t byDeposit = Number("SELECT max(trans) FROM line WHERE ddAccountNumber <> ''");
};

TEST_F(Paystubs, FiguresEqualThePaychecksAndTheYearSoFar) {
    const std::string earnings = "(i.type IN (0, 1, 2, 12) OR i.type = 3 AND length(i.affected_taxes) > 0)";
    const std::string net = "(i.type IN (0, 1, 2, 3, 4, 12) OR i.type BETWEEN 6 AND 10 AND i.employee_paid)";
    const std::string taxes = "(i.type BETWEEN 6 AND 10 AND i.employee_paid)";
    for (const std::int32_t record : Numbers("SELECT rec" + paychecks)) {
        const auto paycheck = Open(record);
        const auto sum = [&](const std::string& items, const std::string& transactions) {
            return Money2Str(BalFromCents(Number("SELECT total(l.amount) FROM line l JOIN trans t ON t.rec = l.trans "
                                                 "JOIN pay_item i ON i.rec = l.payItem WHERE l.minor = 0 AND " +
                                                 items + " AND " + transactions)));
        };
        const std::string own = "t.rec = " + std::to_string(record);
        const std::string year =
            "t.view IN " + InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_CARRYOVER}) +
            " AND l.employee = " + std::to_string(paycheck->GetPayee().GetRecNum()) + " AND t.payrollDate BETWEEN " +
            std::to_string(BeginningOfYear(paycheck->GetDate()).Raw()) + " AND " +
            std::to_string(paycheck->GetDate().Raw());
        SvcMsgSaveMaster(PaycheckCreated, record);
        const std::string message = Stored(record);
        for (const auto& [name, items] : {std::pair("GrossPay", earnings), {"NetPay", net}, {"Taxes", taxes}}) {
            EXPECT_EQ(At(message, std::string("/Paystub/") + name), sum(items, own)) << name << record;
            EXPECT_EQ(At(message, std::string("/Paystub/YTD") + name), sum(items, year)) << name << record;
        }
        EXPECT_EQ(At(message, "//PayDate"), DateToString(paycheck->GetDate(), FourDigitYear));
    }
}

TEST_F(Paystubs, TheMessageHasItsElementsInOrderAndNoFullNumbers) {
    PrefGetPrefHandle()->SetPrintVac(1);
    SetPaystubMessageString("Thanks & goodbye");
    SvcMsgSaveForExport(static_cast<PAYCHECK_EVENT_TYPE>(9), oldest);
    const std::string message = Stored(oldest), shape = Shape(message);
    EXPECT_EQ(shape.substr(0, shape.find("EarningItem")),
              "Paystub:|TransactionID:|PaycheckID:|ListID:|Status:|CreateTimeStamp:|ModTimeStamp:|EventTimeStamp:|"
              "EmployeeInfo:|EmployeeID:|ListID:|FirstName:|LastName:|Address:|Line1:|Line2:|Line3:|Line4:|/|SSN:|"
              "FederalTaxFilingStatus:|FederalTaxFilingStatusCode:|StateTaxFilingStatus:|StateTaxFilingStatusCode:|"
              "FederalAllowances:|StateAllowances:|FederalExtras:|StateExtras:|TaxFilingState:|/|EmployerInfo:|Name:|"
              "Address:|Line1:|Line2:|Line3:|Line4:|Line5:|/|NameAddrFedId:|/|CheckNumber:|PayPeriod:|StartDate:|"
              "EndDate:|PayDate:|/|GrossPay:|YTDGrossPay:|NetPay:|YTDNetPay:|AdjNet:|YTDAdjNet:|Taxes:|YTDTaxes:|"
              "PreTaxDeductions:|YTDPreTaxDeductions:|");
    EXPECT_THAT(shape, testing::ContainsRegex("EarningItem:.*AdjNetPayItem:.*TaxItem:.*DDItem:.*NontaxCompanyItem:.*"
                                              "CompanyMessage:.*TimeOffItem:"));
    EXPECT_EQ(At(message, "//Status"), "");
    EXPECT_EQ(At(message, "//EventTimeStamp"), std::to_string(GetVXSystemTime()));
    EXPECT_EQ(At(message, "//CompanyMessage"), "Thanks & goodbye");
    EXPECT_EQ(At(message, "//EmployeeInfo/Address/Line1"), Open(oldest)->GetPayee().GetAddr(1));
    EXPECT_EQ(At(message, "//EmployerInfo/Address/Line2"), "New York, NY 10013");
    EXPECT_TRUE(At(message, "//SSN").starts_with("XXX-XX-"));
    EXPECT_TRUE(At(message, "//DDItem/AccountNumber").starts_with("X"));
}

TEST_F(Paystubs, EveryEditLeavesOneMessageWithTheSameIdsAndAFailedEditLeavesTheOldOne) {
    desk.OnForm(form::ConfirmVoid::Id, [](FormDriver& form) {
        form.Tick(form::ConfirmVoid::Understood, true);
        form.Press(FormButton::Ok);
    });
    desk.OnForm(form::SendAfterVoid::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
    RunSql("UPDATE trans SET onlineState = ?, payrollEverSent = ? WHERE onlineState = ?", ONLINE_SENT, EverSent,
           ONLINE_TO_SEND);
    GetPPayrollDynPrefs()->SetServerNextPayCheckID(GetPPayrollDynPrefs()->GetLocalNextPayCheckID());
    std::int32_t record = 0;
    const std::pair<const char*, std::function<host::EditResult()>> edits[] = {
        {"created",
         [&] {
             const auto copy = host::CopyPaycheck(static_cast<std::uint32_t>(byDeposit));
             copy->SetDate({3, 26, 2026});
             const host::EditResult result = host::SaveTransaction(*copy);
             record = static_cast<std::int32_t>(copy->GetRecNum());
             return result;
         }},
        {"updated",
         [&] {
             const auto paycheck = Open(record);
             paycheck->SetMemo("Well done");
             return host::SaveTransaction(*paycheck);
         }},
        {"voided", [&] { return host::VoidTransaction(*Open(record)); }},
        {"deleted", [&] { return host::DeleteTransaction(*Open(record)); }},
    };
    std::string firstIds;
    std::int32_t day = 12;
    for (const auto& [status, edit] : edits) {
        SCOPED_TRACE(status);
        const std::string before = Stored(record), list = SvcMsgGetPaystubIDList();
        for (const char* table : {"blob", "trans"}) {
            Refuse(StoreOperation::Write, {.table = table}, -1);
            EXPECT_EQ(edit().outcome, host::EditOutcome::Failed) << table;
            ClearRefusals();
            EXPECT_EQ(SvcMsgGetPaystubIDList(), list);
            EXPECT_EQ(Stored(record), before);
        }
        ASSERT_TRUE(edit());
        EXPECT_EQ(SvcMsgGetPaystubIDList(), std::to_string(record));
        EXPECT_EQ(At(Stored(record), "/Paystub/Status"), status);
        const std::string ids = At(Stored(record), "concat(/*/PaycheckID, ' ', /*/ListID, ' ', /*/CreateTimeStamp)");
        if (firstIds.empty()) firstIds = ids;
        EXPECT_EQ(ids, firstIds);
        StopClockAt({3, ++day, 2026});
    }
}

TEST_F(Paystubs, APaycheckThatCannotBeReadKeepsItsMessage) {
    SvcMsgSaveMaster(PaycheckCreated, oldest);
    const std::string good = Stored(oldest);
    for (const char* table : {"trans", "name", "pay_item"}) {
        Refuse(StoreOperation::Read, {.table = table}, -1);
        SvcMsgSaveMaster(PaycheckChanged, oldest);
        ClearRefusals();
        EXPECT_EQ(Stored(oldest), good) << table;
    }
    const std::int32_t noPaycheck =
        Number("SELECT min(rec) FROM trans WHERE view <> " + std::to_string(TVIEW_PAYCHECK));
    for (const std::int32_t record : {0, -5, 999'999, noPaycheck}) SvcMsgSaveMaster(PaycheckCreated, record);
    EXPECT_EQ(SvcMsgGetPaystubIDList(), std::to_string(oldest));
}

TEST_F(Paystubs, TheStoreListsReadsAndDeletesOnlyPaystubMessages) {
    EXPECT_FALSE(SvcMsgIsPaystubToSend());
    for (const std::int32_t record : {26, 0, -5}) SvcMsgDeleteThisMessage(PaycheckDeleted, record, 1000, 2000);
    BlobUnprotectedStorage::Save("SvcMsg_Paystub_40", 0, nullptr);
    BlobUnprotectedStorage::Save("SvcMsg_Other_7", 1, "x");
    EXPECT_TRUE(SvcMsgIsPaystubToSend());
    EXPECT_EQ(SvcMsgGetPaystubIDList(), "26,-5,40");
    EXPECT_EQ(Stored(26), "<Paystub><PaycheckID>0000001A</PaycheckID><ListID>1A-1000</ListID><Status>deleted</Status>"
                          "<CreateTimeStamp>1000</CreateTimeStamp><ModTimeStamp>2000</ModTimeStamp><EventTimeStamp>" +
                              std::to_string(GetVXSystemTime()) + "</EventTimeStamp></Paystub>");
    Util::TString message = "unchanged";
    EXPECT_TRUE(SvcMsgReadThisMessage(40, message));
    EXPECT_FALSE(SvcMsgReadThisMessage(41, message));
    EXPECT_EQ(message, "unchanged");

    SvcMsgDeleteAllPaystubIDList();
    EXPECT_EQ(SvcMsgGetPaystubIDList(), "");
    EXPECT_EQ(Number("SELECT count(*) FROM blob WHERE name LIKE 'SvcMsg%'"), 1);
}

TEST_F(Paystubs, OnlyTheCollectedMessagesAreDeleted) {
    const auto store = [](std::int32_t paycheck, const std::string& text) {
        BlobUnprotectedStorage::Save(
            "SvcMsg_Paystub_" + std::to_string(paycheck), static_cast<std::int32_t>(text.size()), text.data());
    };
    for (const std::int32_t paycheck : {1, 2, 3}) store(paycheck, "old");
    ASSERT_EQ(SvcMsgGetPaystubIDList(), "1,2,3");
    store(2, "changed before it is read");
    for (const std::int32_t paycheck : {1, 2, 3}) Stored(paycheck);
    store(3, "changed since");
    store(4, "new");
    DumpPayrollSubscription(); // collects nothing
    SvcMsgDeleteAllPaystubIDList();
    EXPECT_EQ(SvcMsgGetPaystubIDList(), "3,4");
    for (const bool isRead : {false, true}) {
        if (!isRead) Refuse(StoreOperation::Read, {.table = "blob"});
        EXPECT_EQ(Stored(3), isRead ? "changed since" : "none");
        SvcMsgDeleteAllPaystubIDList();
        EXPECT_EQ(Number("SELECT count(*) FROM blob WHERE name = 'SvcMsg_Paystub_3'"), isRead ? 0 : 1);
    }
    for (const bool isListed : {false, true}) { // an empty list counts as none, but not one that could not be read
        if (!isListed) FailQuery(QueryFailure::Fails);
        EXPECT_EQ(SvcMsgGetPaystubIDList(), "");
        store(5, "new");
        SvcMsgDeleteAllPaystubIDList();
        EXPECT_EQ(SvcMsgIsPaystubToSend(), !isListed);
        BlobUnprotectedStorage::Delete("SvcMsg_Paystub_5");
    }
}

TEST_F(Paystubs, RebuildingStoresTheCheckedRows) {
    const auto lineOf = [](std::int32_t record) {
        return static_cast<std::int32_t>(Open(record)->GetAccountLine().GetRecNum());
    };
    FOTxlTag empty, list({{lineOf(oldest), true}, {lineOf(oldest + 1), false}, {lineOf(byDeposit), true}});
    std::vector<WorkingShown> dialogs;
    WatchWorkingDialogs(&dialogs);
    for (FOTxlTag* const rows : {static_cast<FOTxlTag*>(nullptr), &empty, &list}) SvcMsgRebuildPaystubs(rows);
    WatchWorkingDialogs(nullptr);
    EXPECT_EQ(SvcMsgGetPaystubIDList(), std::to_string(oldest) + "," + std::to_string(byDeposit));
    EXPECT_EQ(At(Stored(oldest), "//Status"), "updated");
    ASSERT_EQ(dialogs.size(), 1u);
    EXPECT_EQ(dialogs[0].steps, 3);
}

TEST_F(Paystubs, TheDumpMasksTheSsnAndEveryDeposit) {
    const std::string odd = "<SSN>123</SSN>\r\n100%s<DDItem>a\nb</DDItem><DDItem>c</DDItem><DDItem>cut";
    BlobUnprotectedStorage::Save("SvcMsg_Paystub_999999", static_cast<std::int32_t>(odd.size()), odd.data());
    SvcMsgSaveMaster(PaycheckCreated, byDeposit);
    ASSERT_NE(Stored(byDeposit).find("<RoutingNumber>"), std::string::npos);

    std::string dump;
    const Util::LogSink reader([&](const Util::LogLine& line) { dump += line.text + "\n"; });
    DumpPayrollSubscription();
    EXPECT_NE(
        dump.find(": <SSN>***</SSN>  100%s<DDItem>***</DDItem><DDItem>*</DDItem><DDItem>***\n"), std::string::npos);
    EXPECT_NE(dump.find("<SSN>***********</SSN> <FederalTaxFilingStatus>"), std::string::npos);
    EXPECT_NE(dump.find("<NameAddrFedId>****"), std::string::npos); // it ends with the employer's tax ID
    EXPECT_NE(dump.find("</Paystub>"), std::string::npos);
    EXPECT_EQ(dump.find("<RoutingNumber>"), std::string::npos);
}

TEST_F(Paystubs, PrintedRowsMoveToTheOverflowTableAndKeepLongTexts) {
    const std::string longMessage(3000, 'x');
    SetPaystubMessageString(longMessage);
    const auto paycheck = Open(byDeposit);
    PrintXMLPayStub paystub;
    const std::string message = paystub.GetPaystubXML(PaycheckCreated, paycheck->GetTEditHandle());
    EXPECT_EQ(paystub.GetPaystubXML(PaycheckCreated, nullptr), message);

    PrintState state;
    ASSERT_TRUE(paystub.BuildTableDataToPrint(1, state));
    EXPECT_EQ(state.rows[EarningsTable].at(0).at(16), At(message, "//EarningItem/Name"));
    EXPECT_EQ(state.rows[EarningsTable].at(0).at(17), At(message, "//EarningItem/Amount"));
    EXPECT_EQ(state.rows[OtherItemsTable].back(), (PrintRecord{{16, longMessage}}));
    EXPECT_TRUE(state.rows[OverflowTable].empty());

    for (std::int32_t i = 0; i < 2 * CTablePrintInfo::capacity; ++i) paystub.BuildTableDataToPrint(1, state);
    for (const std::int16_t table : {EarningsTable, TaxesTable, OtherItemsTable, OverflowTable})
        EXPECT_EQ(std::ssize(state.rows[table]), CTablePrintInfo::capacity) << table;
}

} // namespace
