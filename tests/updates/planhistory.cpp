// A company enrols, changes its plan, leaves the service and comes back, by page and by update. One read, write, lock
// or channel fails on the way. The step is repeated or the next opening finishes it, so the company ends as without the
// failure.
#include "exchange/newofx.h"
#include "exchange/psqueue.h"
#include "exchange/queueguard.h"
#include "host/commandhub/arguments.h"
#include "host/companysettings/prefs.h"
#include "host/hostshell/delivery.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/error.h"
#include "host/storehost/refuse.h"
#include "host/windows/paths.h"
#include "mapping/pscprefs.h"
#include "rules/workerscompmanager.h"
#include "service/derozurirav.h"
#include "service/featurestatuschange.h"
#include "sync/psmanage.h"
#include "tests/updates/updatetest.h"
#include "updates/appmessages.h"

#include <functional>
#include <random>

namespace {

namespace fs = std::filesystem;

struct Step {
    std::string name;
    std::function<bool()> run;
};

Step Page(const std::string& pairs) {
    return {"page " + pairs, [pairs] { return ProcessSignupRespArgumentsV2(CArguments(pairs)) == 0; }};
}

Step PlanByUpdate(const char* subtype) {
    return {std::string("update to plan ") + subtype, [subtype] {
                const auto change = NEW_OFX(CompanyInfoMod);
                change->SetSubtype(subtype);
                return OfxCompanyInfoModToVXPrefs(change.get());
            }};
}

Step DepositsByUpdate(std::uint16_t mode) {
    return {"update to direct deposit " + std::to_string(mode), [mode] {
                const QueueGuard queue(DefaultTransfer);
                OEDirectDepositStatus status;
                status.SetDirectDepositMode(mode);
                OEString message;
                return queue &&
                       queue->GetPayrollServiceManager()->UpdateDirectDepositStatus(&status, message) == PSStatSuccess;
            }};
}

Step TaxServiceEndsByUpdate() {
    return {"update ends the tax service", [] {
                const QueueGuard queue(DefaultTransfer);
                OETaxServiceStatus status;
                status.SetTaxServiceMode(OEModeTerminated);
                OEString message;
                return queue &&
                       queue->GetPayrollServiceManager()->UpdateTaxServiceStatus(&status, message) == PSStatSuccess;
            }};
}

// The user starts to track workers compensation, and changes its first setting.
Step TrackWorkersComp() {
    return {"track workers compensation", [] {
                WorkersCompManager& manager = *WorkersCompManager::GetInstance();
                return !manager.IsAvailable() ||
                       (manager.SetTracking(true) == 0 && manager.SetExcludeOvertimePremium(false) == 0);
            }};
}

const std::vector<Step>& Steps() {
    static const std::vector<Step> steps = {
        Page("PSID=100200301&ServiceKey=4NEW&Subtype=1&FeatureStatusDD=APPLIED"),
        Page("FeatureStatusDD=APPLIED"),
        Page("FeatureStatusDD=ACTIVE"),
        Page("Subtype=1"),
        Page("Subtype=3&FeatureStatusTFP=ACTIVE"),
        Page("Subtype=2&FeatureStatusTFP=TERMINATED&FeatureStatusDD=ACTIVE"),
        Page("FeatureStatusDD=NO&FeatureStatusTFP=NO"),
        PlanByUpdate("1"),
        PlanByUpdate("3"),
        DepositsByUpdate(OEModeApplied),
        DepositsByUpdate(OEModeActive),
        TaxServiceEndsByUpdate(),
        TrackWorkersComp(),
    };
    return steps;
}

class PlanHistory : public PayrollTest {
public:
    static constexpr std::size_t length = 8;

    PlanHistory() {
        StopClockAt({3, 4, 2025});
        EXPECT_TRUE(LoadTaxTable());
        desk.AllowBoxes();
        example::MakeBakery((Folder() / "first.company").string(), {1, 2});
        example::GiveServices();
    }

    // Returns how the company ends. The failure comes before the step `failing`; without one that is `length`.
    std::string Live(const std::vector<const Step*>& history, std::size_t failing, const std::function<void()>& fail) {
        StartAnew();
        for (std::size_t i = 0; i < history.size(); ++i) {
            if (i == failing) fail();
            if (const bool done = Succeeds(history[i]->run); !done) {
                EndFailure();
                EXPECT_TRUE(history[i]->run()) << history[i]->name;
            }
            Succeeds([] { return host::RunMessages(), true; });
            EndFailure();
            OpenAgain();
        }
        return State();
    }

private:
    // Like a host, catches what a failed read throws.
    static bool Succeeds(const std::function<bool()>& action) {
        try {
            return action();
        } catch (const StoreError&) {
            return false;
        }
    }

    void StartAnew() {
        DropMessages();
        host::CloseCompany();
        const fs::path copy = Folder() / "copy.company";
        fs::copy_file(Folder() / "first.company", copy, fs::copy_options::overwrite_existing);
        WriteFile("Channels.ini", "");
        fs::remove(NativePath(GetPayrollChannelsCheckFilename().c_str()));
        host::OpenCompany(copy.string(), "Rosa");
        DropMessages();
        OpenAgain();
    }
    static void EndFailure() {
        ClearRefusals();
        DeliveryService::GetScript().failures.clear();
    }
    static void OpenAgain() {
        new DelayedLaunchCheckPayrollSubAndDownloadChannels;
        host::RunMessages();
    }

    static std::string State() {
        const ClassicPayrollService& record = *CachedClassicServiceRecord();
        std::string state =
            std::string("key ") + record.GetEsServiceKey() + ", plan " + std::to_string(record.GetEsAgreementSubType());
        for (const FSFeature feature : {FeatureDD, FeatureTFP})
            state += ", " + GetFeatureStatusText(GetFeatureActivationStatus(feature)).str();
        state += "; channels";
        for (const std::string channel : {"Payroll", "fviewer", "fedforms", "stateforms"})
            state += DeliveryService::Value(channel, "Background") == "1" ? " " + channel : "";
        const WorkersCompManager& manager = *WorkersCompManager::GetInstance();
        for (const bool flag : {PrefGetPrefHandle()->GetWcTrackWorkersComp() != 0, manager.ExcludeOvertimePremium(),
                                manager.WorkersCompHasEverBeenOn(), HasFeatureBeenAvailable(FeatureWC)}) {
            state += flag ? ", yes" : ", no";
        }
        return state;
    }
};

TEST_F(PlanHistory, EndsTheSameWhateverFailsOnce) {
    constexpr std::uint32_t seeds = 25;
    constexpr std::int32_t mostAccesses = 30;
    for (std::uint32_t seed = 1; seed <= seeds; ++seed) {
        std::mt19937 random(seed);
        const auto below = [&random](std::size_t end) { return random() % end; };
        std::vector<const Step*> history;
        std::string story = "seed " + std::to_string(seed);
        for (std::size_t i = 0; i < length; ++i) {
            history.push_back(&Steps()[below(Steps().size())]);
            story += "\n  " + history.back()->name;
        }
        const std::string expected = Live(history, length, {});
        for (const StoreOperation operation : {StoreOperation::Read, StoreOperation::Write, StoreOperation::Lock}) {
            const std::size_t failing = below(length);
            const auto skip = static_cast<std::int32_t>(below(mostAccesses));
            EXPECT_EQ(Live(history, failing, [&] { Refuse(operation, {}, 1, lockHeldElsewhere, skip); }), expected)
                << story << "\noperation " << static_cast<int>(operation) << " after " << skip << " in step "
                << failing;
        }
        const std::size_t failing = below(length);
        const auto failChannel = [] { DeliveryService::GetScript().failures["SetCommitService"] = -1; };
        EXPECT_EQ(Live(history, failing, failChannel), expected) << story << "\nchannel in step " << failing;
    }
}

} // namespace
