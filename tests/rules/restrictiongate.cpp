#include "rules/restrictiongate.h"

#include "foundation/accesslock.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/inifile.h"
#include "host/entryeditor/tedit.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/product.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/payrolltransaction.h"
#include "host/windows/crypto.h"
#include "resources/forms.h"
#include "service/featurestatuschange.h"
#include "service/fsfeatures.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <cstdlib>
#include <optional>
#include <string>

namespace {

using Manager = PSRestrictionsPasswordManager;

class Restrictions : public BakeryTest {
public:
    ~Restrictions() override {
        Manager::Unsuspend();
        Manager::UnsuspendLimitedRestrictions();
        SetRandomBytes({});
    }

    void SetStates(std::int32_t taxService, std::int32_t directDeposit) {
        desk.AllowBoxes(); // activating the tax service may show a message
        PSOnStatusChange(FeatureTFP, taxService, 0);
        PSOnStatusChange(FeatureDD, directDeposit, 0);
    }

    // The user reads the challenge and types what `answer` returns for it.
    template <class Answer>
    void OnChallenge(std::int16_t form, std::int16_t title, std::int16_t field, Answer answer) {
        desk.OnForm(form, [=, this](FormDriver& driver) {
            shown = driver.Text(title);
            const std::size_t number = shown.find_first_of("0123456789");
            ASSERT_NE(number, shown.npos);
            driver.Type(field, answer(static_cast<std::uint32_t>(std::atoi(shown.c_str() + number))));
            driver.Press(FormButton::Ok);
        });
    }
    std::string shown;
};

std::string Right(std::uint32_t challenge) { return std::to_string(PSComputeAccessResponse(challenge)); }
std::string Wrong(std::uint32_t challenge) { return std::to_string(PSComputeAccessResponse(challenge) + 1); }

TEST_F(Restrictions, ApplyByServiceState) {
    const struct {
        std::int32_t taxService, directDeposit;
        std::string masks; // the RestrictionMask values that apply; "w" is RestrictIfActive with orDirectDeposit
    } cases[] = {
        {ESG_FS_INACTIVE, ESG_FS_INACTIVE, "8 "},         {ESG_FS_ACTIVE, ESG_FS_INACTIVE, "1 3 5 w"},
        {ESG_FS_INACTIVE, ESG_FS_ACTIVE, "5 16 w"},       {ESG_FS_APPLIED_FOR, ESG_FS_TERMINATED, "2 3 6 "},
        {ESG_FS_TERMINATED, ESG_FS_APPLIED_FOR, "6 16 "}, {ESG_FS_ACTIVE, ESG_FS_ACTIVE, "1 3 5 w"},
        {ESG_FS_VERIFIED, ESG_FS_INACTIVE, "2 3 6 "},
    };
    for (const auto& [taxService, directDeposit, masks] : cases) {
        SetStates(taxService, directDeposit);
        std::string found;
        for (const std::int16_t mask : {1, 2, 3, 4, 5, 6, 8, 16})
            if (DoRestrictionsApply(mask, false)) found += std::to_string(mask) + " ";
        if (DoRestrictionsApply(RestrictIfActive, true)) found += "w";
        EXPECT_EQ(found, masks) << taxService << " " << directDeposit;
        EXPECT_EQ(IsFederalEmployerIDRestricted() != 0, masks != "8 ");
    }
}

TEST_F(Restrictions, DoNotApplyDuringADownload) {
    SetStates(ESG_FS_ACTIVE, ESG_FS_ACTIVE);
    {
        const Download download;
        EXPECT_FALSE(DoRestrictionsApply(RestrictIfActive, false));
    }
    EXPECT_TRUE(DoRestrictionsApply(RestrictIfActive, false));
}

TEST_F(Restrictions, ApplyToSentPaychecks) {
    const auto read = [](bool directDeposit) { // the first such paycheck
        TEditHolder edit(AllocTEdit());
        for (std::uint32_t number = 1; FillTEditBuffer(number, edit.get(), TEditTag::existingTrans); ++number)
            if (edit->GetView() == TVIEW_PAYCHECK && IsDirectDepositPaycheck(edit.get()) == directDeposit) break;
        return edit;
    };
    const TEditHolder deposit = read(true), check = read(false), fresh(AllocTEdit());
    const auto changeable = [&] {
        std::string found;
        if (CanTransactionBeChangedWithoutRestrictions(deposit.get())) found += "deposit ";
        if (CanTransactionBeChangedWithoutRestrictions(check.get())) found += "check ";
        if (CanTransactionBeChangedWithoutRestrictions(fresh.get())) found += "fresh";
        return found;
    };
    SetStates(ESG_FS_ACTIVE, ESG_FS_INACTIVE);
    for (TEditTag* edit : {deposit.get(), check.get()}) {
        ASSERT_NE(edit->GetRecNum(), 0u);
        edit->GetTrans()->GetTarget(0)->SetPayrollEverSent(NeverSent);
    }
    EXPECT_EQ(changeable(), "deposit check fresh");
    for (TEditTag* edit : {deposit.get(), check.get(), fresh.get()})
        edit->GetTrans()->GetTarget(0)->SetPayrollEverSent(EverSent);
    EXPECT_EQ(changeable(), "fresh");
    SetStates(ESG_FS_TERMINATED, ESG_FS_ACTIVE);
    EXPECT_EQ(changeable(), "check fresh");
    TransTag& edited = *deposit->GetTrans();
    for (std::int32_t i = edited.GetNumTargets(); i > 0; --i)
        if (edited.GetTarget(i)->GetPayItem().IsDirDep()) edited.DeleteOne(i);
    EXPECT_EQ(changeable(), "check fresh"); // the service pays the stored one
}

TEST_F(Restrictions, AreSuspendedByTheRightAnswerOnly) {
    SetStates(ESG_FS_ACTIVE, ESG_FS_ACTIVE);
    ASSERT_TRUE(DoRestrictionsApply(RestrictIfActive, false));
    OnChallenge(
        form::SuspendRestrictions::Id, form::SuspendRestrictions::Challenge, form::SuspendRestrictions::Answer, Right);
    SetRandomBytes(std::string("\x07\0\0\0", 4));
    Manager::AttemptSuspension();
    EXPECT_EQ(shown, "Enter the answer for 7:");
    EXPECT_TRUE(Manager::IsSuspended());
    EXPECT_FALSE(Manager::IsSuspendedLimitedRestrictions());
    EXPECT_FALSE(DoRestrictionsApply(RestrictIfActive, false));
    EXPECT_FALSE(IsFederalEmployerIDRestricted());

    OnChallenge(
        form::SuspendRestrictions::Id, form::SuspendRestrictions::Challenge, form::SuspendRestrictions::Answer, Wrong);
    Manager::AttemptSuspension();
    EXPECT_FALSE(Manager::IsSuspended());

    OnChallenge(
        form::SuspendRestrictions::Id, form::SuspendRestrictions::Challenge, form::SuspendRestrictions::Answer, Right);
    Manager::AttemptSuspensionLimitedRestrictions();
    EXPECT_TRUE(Manager::IsSuspendedLimitedRestrictions());
    EXPECT_TRUE(DoRestrictionsApply(RestrictIfActive, false));
    desk.OnForm(form::SuspendRestrictions::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    Manager::AttemptSuspensionLimitedRestrictions();
    EXPECT_FALSE(Manager::IsSuspendedLimitedRestrictions());
}

TEST_F(Restrictions, CannotBeSuspendedWithInvalidLockSettings) {
    const std::string settings = GetVXDataIniFileName();
    EXPECT_LT(PSComputeAccessResponse(9999), 10'000'000u);
    constexpr std::pair<const char*, const char*> unusable[] = {
        {"Modulus", "10000001"}, {"Modulus", "0"}, {"Modulus", "12x"}, {"Addend", ""}};
    for (const auto& [key, value] : unusable) {
        WriteFile("VXData.ini", "[AccessLock]\nMultiplier=3\nAddend=4\nModulus=100\n");
        EXPECT_EQ(PSComputeAccessResponse(40), 24u);
        ASSERT_TRUE(_UtilWritePrivateProfileString("AccessLock", key, value, settings.c_str(), "", 0));
        EXPECT_EQ(PSComputeAccessResponse(40), 0xFFFFFFFFu) << key << "=" << value;
    }
    OnChallenge(form::SuspendRestrictions::Id, form::SuspendRestrictions::Challenge, form::SuspendRestrictions::Answer,
                [](std::uint32_t) { return std::string("-1"); });
    Manager::AttemptSuspension();
    EXPECT_FALSE(Manager::IsSuspended());
}

TEST_F(Restrictions, ASupportAgentsLoginIsRecorded) {
    const auto kept = [] { return GetPreferences()->ReadDBPreferences("AGENT.AUDIT.REPORTING.LOGIN").str(); };
    OnChallenge(form::AuditLogin::Id, form::AuditLogin::Challenge, form::AuditLogin::Answer, Wrong);
    desk.AnswerText("The answer is wrong.");
    PSAuditPasswordManager::LoginToAuditReporting();
    EXPECT_EQ(desk.boxes.back().caption, "Incorrect Password");

    OnChallenge(form::AuditLogin::Id, form::AuditLogin::Challenge, form::AuditLogin::Answer, Right);
    desk.OnForm(form::AgentData::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    PSAuditPasswordManager::LoginToAuditReporting();
    EXPECT_EQ(kept(), "");

    StopClockAt({3, 1, 2027});
    desk.OnForm(form::AgentData::Id, [](FormDriver& form) {
        form.Type(form::AgentData::Agent, "100%s");
        form.Type(form::AgentData::Case, std::string(60, '7'));
        form.Press(FormButton::Ok);
    });
    PSAuditPasswordManager::LoginToAuditReporting();
    const std::string record =
        "100%s:" + std::string(39, '7') + "|" + DateAndTimeToString(GetVXRealSystemTime(), FourDigitYear).str();
    EXPECT_EQ(kept(), record);
    EXPECT_TRUE(log.Has("AGENT.AUDIT.REPORTING.LOGIN : " + record));

    Refuse(StoreOperation::Write, {.table = "preference"});
    EXPECT_NO_THROW(PSAuditPasswordManager::LoginToAuditReporting());
    EXPECT_TRUE(log.Has("LoginToAuditReporting: Unexpected Error."));
}

} // namespace
