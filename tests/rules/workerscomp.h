#pragma once
// The fixture of the workers compensation tests: the bakery with its services, which include workers compensation.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "host/commandhub/runner.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/ratehistory.h"
#include "host/storehost/refuse.h"
#include "resources/forms.h"
#include "resources/texts/service.h"
#include "resources/texts/warnings.h"
#include "rules/workerscompmanager.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

class WorkersCompTest : public PayrollTest {
public:
    static constexpr DateType32 today{3, 4, 2025};

    WorkersCompTest() {
        StopClockAt(today);
        OpenBakery();
        WatchCommands(&commands);
    }
    ~WorkersCompTest() override {
        EXPECT_THAT(HeldLocks(), testing::IsEmpty());
        WatchCommands(nullptr);
    }

    static void OpenBakery() {
        example::MakeBakery(":memory:", {8, 1, {}});
        example::GiveServices();
        host::CompanyIsOpen();
    }
    static WorkersCompManager& Manager() { return *WorkersCompManager::GetInstance(); }
    static CCPayItem Item() { return CCPayItem().FindSpecialPayItem(WorkersComp); }
    static BalType Percent(std::int64_t whole) { return QntyCreate(true, whole, 0, true); }

    // The entered factors in the company file, such as "95 from 01/01/2025, 90 from 07/01/2025".
    static std::string StoredFactors() {
        RateHistory history(RateHistory::companyFactor);
        EXPECT_TRUE(history.ReadFromDisk(0));
        EffectiveRate* entries = nullptr;
        const std::int16_t count = history.DupRateHistory(entries);
        const std::unique_ptr<EffectiveRate[]> owned(entries);
        std::string text;
        for (const auto& [rate, start] : std::span(entries, static_cast<std::size_t>(count))) {
            EXPECT_TRUE(rate.IsPercentage());
            if (start == LowDate) continue;
            text += (text.empty() ? "" : ", ") + std::to_string(rate.value / Percent(1).value) + " from " +
                    DateToString(start, FourDigitYear).str();
        }
        return text;
    }

    std::vector<CommandRun> commands;
};
