#pragma once
// An example company on disk, its local payroll service with the staff, and a user who confirms every form.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "app/host/sendcenter.h"
#include "app/host/staff.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/paycheck.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/windows/clock.h"
#include "host/windows/machine.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <set>

namespace withservice {

using Texts = std::multiset<std::string>;

inline Texts Rows(const std::string& query) {
    Texts rows;
    for (Statement all(query); all.Step();) rows.emplace(all.Text(0));
    return rows;
}

inline std::int64_t Number(const std::string& query) { return std::stoll(*Rows(query).begin()); }

enum class Plan : std::uint8_t { TaxService, DirectDeposit, UploadsOnly };

// It is 03/04/2025. The company has not sent anything yet, and its payroll of 03/11/2025 waits.
class WithLocalService : public PayrollTest {
public:
    explicit WithLocalService(Plan which = Plan::TaxService, const example::Size& bakery = {})
        : plan(which),
          userId((plan == Plan::UploadsOnly ? example::garageSubscription : example::bakerySubscription).userId),
          service((Folder() / "service").string()),
          staff(service, userId) {
        using enum host::LocalService::Status;
        SetDay({3, 4, 2025});
        SetCatalogue("DirectDeposit", "DDEmpPayUrl", service.Address());
        service.SetServices(userId, plan == Plan::UploadsOnly ? No : Active, plan == Plan::TaxService ? Active : No);
        PlayTheUser();
        if (plan == Plan::UploadsOnly) example::MakeGarage(Path("first"));
        else example::MakeBakery(Path("first"), bakery);
        example::GiveServices();
        if (plan == Plan::DirectDeposit) { // such a company does not send its checks
            SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
            RunSql("UPDATE trans SET payrollServiceID = 0, onlineState = 0, onService = 0 "
                   "WHERE rec NOT IN (SELECT trans FROM line WHERE ddAccountNumber <> '')");
        }
        Open("first");
    }

    // --- time and files
    void SetDay(DateType32 day) {
        StopClockAt(day);
        service.SetClock(Clock::Seconds());
    }
    std::string Path(const std::string& copy) const { return (Folder() / (copy + ".company")).string(); }
    std::string AccountPath(const std::string& folder = "service") const {
        return (Folder() / folder / (userId + ".account")).string();
    }
    void Open(const std::string& copy) {
        host::CloseCompany();
        std::filesystem::remove_all(Folder() / "SharedInfo"); // each copy is on a computer of its own
        Clock::Stop(Clock::Seconds() + 1); // list IDs contain the second in which a record was created
        host::OpenCompany(Path(copy), "Rosa");
        host::RunMessages();
    }
    void MakeSecondCopy() {
        host::CloseCompany();
        std::filesystem::copy_file(Path("first"), Path("second"));
        Open("first");
    }

    // --- exchanges
    host::SendReport Send() {
        desk.boxes.clear();
        return host::SendPayroll();
    }
    host::SendReport Update() {
        desk.boxes.clear();
        return host::GetUpdate();
    }
    void SendInVain(const char* fault) {
        service.Misbehave(fault, 1, host::LocalService::Pass::Data);
        EXPECT_FALSE(Send().sent);
    }
    bool WasWarnedOfAddedTransactions() const {
        return std::ranges::count(desk.boxes, text::TransactionsRecreated.entry, &Box::entry) != 0;
    }

    // --- edits
    static std::uint32_t Paycheck(std::int64_t id) {
        return static_cast<std::uint32_t>(
            Number("SELECT rec FROM trans WHERE view = 20 AND payrollServiceID = " + std::to_string(id)));
    }
    // The ID of a paycheck with a direct deposit.
    static std::int64_t Deposit() {
        return Number("SELECT min(payrollServiceID) FROM trans JOIN line ON line.trans = trans.rec "
                      "WHERE view = 20 AND payrollServiceID > 0 AND ddAccountNumber <> ''");
    }
    static std::unique_ptr<CPaycheck> Read(std::uint32_t record) {
        std::unique_ptr<CPaycheck> paycheck;
        CPaycheck::Create(record, std::make_unique<TXNConfirmUI>(), paycheck);
        return paycheck;
    }
    static void PayAgain(std::int64_t id, DateType32 day) {
        const std::unique_ptr<CPaycheck> paycheck = host::CopyPaycheck(Paycheck(id));
        paycheck->SetDate(day);
        ASSERT_TRUE(host::SaveTransaction(*paycheck));
    }
    static void Hire(const std::string& last) {
        const CPayrollEmployee model(static_cast<std::int32_t>(Number("SELECT min(rec) FROM employee")));
        CPayrollEmployee employee(CAbstractEdListElement::newRecord);
        employee.SetName("Ida " + last);
        employee.SetFirst("Ida");
        employee.SetLast(last);
        employee.SetTaxID("123-45-678" + std::to_string(last.size()));
        employee.UpdateAddress("1 Mill Street", "", "New York", model.GetStateLived(), "10013");
        employee.SetStateLived(model.GetStateLived());
        employee.SetStateWorked(model.GetStateWorked());
        employee.SetPayPeriod(26);
        employee.SetHireDate(GetSystemDate());
        ASSERT_TRUE(host::SaveEmployee(employee));
    }
    static void AddItem(const std::string& name) {
        const CCPayItem model(static_cast<std::int32_t>(
            Number("SELECT min(rec) FROM pay_item WHERE type = " + std::to_string(HourlyItem))));
        CCPayItem item(CAbstractEdListElement::newRecord);
        item.SetName(name);
        item.SetPayItemType(HourlyItem);
        item.SetW2Tracking(1);
        item.SetExpenseAccount(model.GetExpenseAccount());
        ASSERT_TRUE(host::SavePayItem(item));
    }

    // --- what both sides hold, by service ID
    static Texts PaychecksInFile() {
        return Rows("SELECT printf('paycheck %d of %d, %d-%02d-%02d, %d', t.payrollServiceID, e.PayrollServiceID, "
                    "date >> 16, date >> 8 & 255, date & 255, CASE WHEN isVoid THEN -1 ELSE -amount END) FROM trans t "
                    "JOIN line l ON l.trans = t.rec AND position = 0 JOIN employee e ON e.rec = l.name "
                    "WHERE view = 20 AND t.payrollServiceID > 0");
    }
    static Texts AllInFile() {
        Texts all = PaychecksInFile();
        all.merge(Rows("SELECT 'person ' || PayrollServiceID || ' ' || name FROM name JOIN employee USING (rec) "
                       "WHERE NOT deleted"));
        all.merge(Rows("SELECT 'item ' || service_id || ' ' || name FROM pay_item WHERE NOT deleted"));
        all.merge(Rows("SELECT 'transaction ' || payrollServiceID FROM trans WHERE view <> 20 AND payrollServiceID"));
        return all;
    }
    Texts PaychecksAtService() const {
        Texts all;
        for (const auto& one : service.Holdings(userId).paychecks) {
            all.insert("paycheck " + std::to_string(one.id) + " of " + std::to_string(one.person) + ", " + one.date +
                       ", " + std::to_string(one.voided ? -1 : one.cents));
        }
        return all;
    }
    Texts AllAtService() const {
        Texts all = PaychecksAtService();
        const host::ServiceHoldings held = service.Holdings(userId);
        for (const auto& one : held.people) all.insert("person " + std::to_string(one.id) + " " + one.name);
        for (const auto& one : held.items) all.insert("item " + std::to_string(one.id) + " " + one.name);
        for (const auto& one : held.transactions) all.insert("transaction " + std::to_string(one.id));
        return all;
    }
    std::int64_t Withdrawn() const {
        std::int64_t cents = 0;
        for (const auto& one : service.Holdings(userId).transactions) cents -= one.cents;
        return cents;
    }
    static Texts WaitingMarks() {
        return Rows("SELECT payrollEverSent FROM trans WHERE view = 20 AND onlineState = 1");
    }

    const Plan plan;
    const std::string userId;
    host::LocalService service;
    host::Staff staff;

private:
    void PlayTheUser() {
        SetConnected(true);
        desk.AllowBoxes();
        desk.OnDialog("pin", [](Values& values) {
            values["pin"] = "4711";
            return true;
        });
        desk.OnForm(form::ConfirmVoid::Id, [](FormDriver& form) {
            form.Tick(form::ConfirmVoid::Understood, true);
            form.Press(FormButton::Ok);
        });
        desk.OnForm(form::LatePayroll::Id, [](FormDriver& form) {
            form.Tick(form::LatePayroll::Understood, true);
            form.Press(FormButton::Ok);
        });
        desk.OnForm(form::SendAfterVoid::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
        desk.OnForm(form::PaymentsTooOld::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
        desk.OnPage([](PageDriver& page) { page.Close(); });
    }
};

} // namespace withservice
