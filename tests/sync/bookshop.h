#pragma once
// The bookshop with the shipped switches, a signed-in user and the local payroll service. It is 03/04/2025.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "app/host/signin.h"
#include "host/commandhub/runner.h"
#include "host/corekit/remoteconfig.h"
#include "host/storehost/statement.h"
#include "host/windows/clock.h"
#include "host/windows/machine.h"
#include "sync/nonddstatehelper.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

using Numbers = std::vector<std::int64_t>;

inline Numbers NumbersOf(const std::string& query) {
    Numbers numbers;
    for (Statement rows(query); rows.Step();) numbers.push_back(rows.Int(0));
    return numbers;
}

// Record numbers, in ascending order.
inline Numbers Paychecks(const std::string& condition = "1") {
    return NumbersOf("SELECT rec FROM trans WHERE view = 20 AND " + condition + " ORDER BY rec");
}

inline Numbers WaitingPaychecks() { return Paychecks("onlineState = 1"); }

// Gives each of these paychecks a deposit in place of its last tax.
inline void PayByDeposit(const Numbers& paychecks) {
    for (const std::int64_t paycheck : paychecks) {
        RunSql("UPDATE line SET payItem = (SELECT rec FROM pay_item WHERE name = 'Direct Deposit'), "
               "ddAccountNumber = '401', ddRoutingNumber = '021000021' WHERE position = 3 AND trans = ?",
               paycheck);
    }
}

class BookshopTest : public PayrollTest {
public:
    static constexpr example::Size small{.employees = 6, .payDates = 6, .newest = {}};
    static constexpr char header[] = "Authorization: Bearer 0815";

    BookshopTest() : service((Folder() / "service").string()) {
        host::Start({.folder = Folder().string(), .fresh = true});
        StopClockAt({3, 4, 2025});
        service.SetClock(Clock::Seconds());
        service.SetServices(userId, host::LocalService::Status::No, host::LocalService::Status::No);
        service.SetRealm(userId, example::bookshopSubscription.realm);
        service.SignIn(header);
        for (const char* section : {"DirectDeposit", "DDPayrollService"})
            SetCatalogue(section, "DDEmpPayUrl", service.Address());
        SetConnected(true);
    }

    void Open() {
        host::CloseCompany();
        host::OpenCompany(path, "Rosa");
        host::SignIn(header);
    }

    void Make(const example::Size& size = small) {
        example::MakeBookshop(path, size);
        example::GiveServices();
        Open();
    }

    static void SetBatches(std::int32_t employees, std::int32_t paychecks) {
        FileSystem::SetRemoteValue({"NonDD", "EmployeeMarkingThreshold"}, std::to_string(employees));
        FileSystem::SetRemoteValue({"NonDD", "PaycheckMarkingThreshold"}, std::to_string(paychecks));
    }

    static bool RunCommand(const char* arguments = "") {
        Clock::Stop(Clock::Seconds() + 1);
        return ExecuteCommand({"vxw:process_payroll_nondd_data", arguments}) == 0;
    }

    static NonDDState State() { return NonDDStateHelper::GetInstance().GetNonDDState(); }

    // Repeats the command, each time after `before`.
    static void RunUntil(
        NonDDState state, const std::function<void()>& before = [] {}) {
        for (std::int32_t runsLeft = 40; State() != state; --runsLeft) {
            ASSERT_GT(runsLeft, 0) << "The state is still " << State();
            before();
            ASSERT_TRUE(RunCommand());
        }
    }

    const std::string userId = example::bookshopSubscription.userId;
    const std::string path = (Folder() / "bookshop.company").string();
    host::LocalService service;
};
