// An online session and its progress form.
#include "exchange/payprogd.h"

#include "host/dialogkit/objects.h"
#include "host/dialogkit/openform.h"
#include "host/ofxmodel/network.h"
#include "host/ofxmodel/testhooks.h"
#include "host/small/animctl.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"
#include "host/windows/clock.h"
#include "resources/forms.h"
#include "tests/fixture/fixture.h"

#include <functional>
#include <stdexcept>

namespace {

class Session : public PSSessionBase {
public:
    explicit Session(std::function<bool(Session&)> run = {}) : m_run(std::move(run)) {}
    bool RunSession() override { return m_run(*this); }

    const PSConnectionFormData& Data() const {
        return *static_cast<PSConnectionFormData*>(FormWinGetRefCon(GetFormWin()));
    }
    std::string Label() const { return ObjText({GetFormWin(), form::ExchangeProgress::Description}); }
    bool Bar() const { return ObjIsShown({GetFormWin(), form::ExchangeProgress::Bar}); }

private:
    std::function<bool(Session&)> m_run;
};

class ProgressTest : public BakeryTest {};

TEST_F(ProgressTest, TheExchangeRunsInTheForm) {
    std::int32_t runs = 0;
    Session session([&](Session& s) {
        ++runs;
        PSConnectionFormProc(s.GetFormWin(), FormEvent::Idle, nullptr, 0, 0, 0); // posts no second start
        s.SetTransactionDesc(std::string(250, 'a').c_str());
        EXPECT_EQ(s.Label(), std::string(199, 'a') + "...");
        return true;
    });
    EXPECT_TRUE(session.StartStatusDialog(false));
    EXPECT_EQ(runs, 1);
    EXPECT_TRUE(OpenForms().empty());
    EXPECT_EQ(session.GetFormWin(), nullptr);
    EXPECT_EQ(AnimationStates(), (std::vector<std::int32_t>{AnimationStart, AnimationEnded}));
}

TEST_F(ProgressTest, FailuresLeaveNoFormOpen) {
    Session throwing([](Session& s) -> bool {
        s.SetStatus(PSStepReadReply, PSKindNetwork, PSStatSuccess); // the reply has come
        throw std::runtime_error("out of luck");
    });
    EXPECT_FALSE(throwing.StartStatusDialog(false));
    EXPECT_TRUE(OpenForms().empty());
    EXPECT_TRUE(log.Has("out of luck"));
    EXPECT_EQ(throwing.GetPayStatusObj().GetErrorCode(), PSStatNotProcessed);

    RefuseForm(form::ExchangeProgress::Id);
    Session without([](Session&) { return true; });
    EXPECT_FALSE(without.StartStatusDialog(false));
    EXPECT_EQ(without.GetPayStatusObj().GetErrorCode(), PSStatStarted);
}

TEST_F(ProgressTest, Percentages) {
    Session session([](Session& s) {
        const auto percent = [&](std::int64_t soFar, std::int64_t total) {
            s.SetBytesSoFar(soFar, total, true);
            return s.Data().lastPercent;
        };
        EXPECT_EQ(percent(0, 0), 0);
        EXPECT_FALSE(s.Bar()); // only from 1 % on
        EXPECT_EQ(percent(5, 0), 99);
        EXPECT_TRUE(s.Bar());
        EXPECT_EQ(percent(50, 200), 25);
        EXPECT_EQ(percent(3'000'000'000, 4'000'000'000), 75);
        return true;
    });
    session.StartStatusDialog(false);
}

TEST_F(ProgressTest, TheWholeWindowIsDrawnAtEverySecondStep) {
    Session session([this](Session& s) {
        s.ShowProcessingPercent("Work", 1);
        const auto drawn = [&](std::int32_t percent) {
            const std::size_t before = desk.placed.size();
            s.ShowProcessingPercent("Work", percent);
            return desk.placed.size() - before;
        };
        EXPECT_EQ(drawn(20), 1u);
        EXPECT_EQ(drawn(20), 0u);
        EXPECT_EQ(drawn(21), 0u);
        EXPECT_EQ(drawn(22), 1u);
        EXPECT_EQ(drawn(25), 1u);
        return true;
    });
    session.StartStatusDialog(false);
}

TEST_F(ProgressTest, AHiddenFormAppearsWhenItTakesLong) {
    Clock::Stop(1'750'000'000);
    Session session([](Session& s) {
        EXPECT_FALSE(ObjIsEnabled({s.GetFormWin(), FormButton::Cancel}));
        Clock::Stop(1'750'000'010);
        s.SetFormTitle("Still hidden");
        EXPECT_TRUE(s.GetProgressDialogHidden());
        EXPECT_FALSE(s.GetFormWin()->visible);
        Clock::Stop(1'750'000'011);
        s.SetBytesSoFar(1, 100, false);
        EXPECT_FALSE(s.GetProgressDialogHidden());
        EXPECT_TRUE(s.GetFormWin()->visible);
        return true;
    });
    session.SetProgressDialogHidden(true);
    session.SetDelayWaitTime(10);
    EXPECT_TRUE(session.StartStatusDialog(false));
}

TEST_F(ProgressTest, Cancel) {
    Session early;
    EXPECT_FALSE(early.AbortRequest());
    EXPECT_EQ(early.GetPayStatusObj().GetErrorCode(), PSStatAborted);
    EXPECT_EQ(early.InitConnection(), nullptr);
    EXPECT_FALSE(early.DisableCancel());

    Session session([](Session& s) {
        s.InitConnection();
        OENetRequest* const request = s.NewNetRequest();
        EXPECT_EQ(s.NewNetRequest(), request);
        EXPECT_TRUE(s.AbortRequest());
        EXPECT_EQ(s.GetPayStatusObj().GetErrorCode(), PSStatSuccess);
        OEBuffer nothing;
        EXPECT_EQ(request->Post("https://here", &nothing), OENetAborted);
        EXPECT_EQ(s.NewNetRequest(), nullptr);
        return false;
    });
    EXPECT_FALSE(session.StartStatusDialog(false));
}

TEST_F(ProgressTest, NothingIsSentOverAnUnsafeConnection) {
    for (bool OETestHooks::*hook : {&OETestHooks::notSecure, &OETestHooks::notVerifying, &OETestHooks::noNetRequest}) {
        OETestHooks::Get().*hook = true;
        Session session;
        EXPECT_NE(session.InitConnection(), nullptr);
        EXPECT_EQ(session.NewNetRequest(), nullptr);
        EXPECT_EQ(session.GetPayStatusObj().GetErrorCode(), PSStatStarted);
        EXPECT_EQ(OETestHooks::LiveRequests(), 0);
        OETestHooks::Get().*hook = false;
    }
    OETestHooks::Get().init = OENetNoConnection;
    Session session;
    EXPECT_EQ(session.InitConnection(), nullptr);
    EXPECT_EQ(session.GetPayStatusObj().GetErrorCode(), PSStatNoConnection);
}

TEST_F(ProgressTest, ACopyOwnsNothing) {
    Session session;
    session.InitConnection();
    session.NewNetRequest();
    {
        const Session copy(session);
        EXPECT_EQ(PSSessionBase::_pSessionBase, &session);
    }
    EXPECT_EQ(PSSessionBase::_pSessionBase, &session);
    EXPECT_EQ(OETestHooks::LiveRequests(), 1);
}

TEST_F(ProgressTest, OldPaychecksAreSentOnce) {
    const auto after = [](PSStatErrCode code, const char* before) {
        DBPreferences::SetCompanyDBPreference("CLOUDDATA_MARKEDANDSENT", before);
        Session session([code](Session& s) { return s.SetStatus(PSStepProcessResponses, PSKindResponses, code); });
        session.StartStatusDialog(false);
        std::string stored;
        DBPreferences::GetCompanyDBPreference("CLOUDDATA_MARKEDANDSENT", stored);
        return stored;
    };
    Refuse(StoreOperation::Write, {.table = "preference"}, 1, lockHeldElsewhere, 1);
    EXPECT_EQ(after(PSStatSuccess, "FALSE"), "FALSE");
    EXPECT_FALSE(log.Has("Historical Paychecks sent successfully"));
    EXPECT_EQ(after(PSStatSuccess, "FALSE"), "TRUE");
    EXPECT_TRUE(log.Has("Historical Paychecks sent successfully"));
    EXPECT_EQ(after(PSStatNotProcessed, "FALSE"), "FALSE");
    EXPECT_EQ(after(PSStatSuccess, "LATER"), "LATER");
}

TEST_F(ProgressTest, PhaseTextsFitTheirBuffer) {
    Session session;
    char text[100] = "before";
    EXPECT_TRUE(session.GetSendingString(text, 1));
    EXPECT_STREQ(text, "");
    session.GetProcessingString(text, sizeof text);
    EXPECT_STREQ(text, "Processing data");
}

} // namespace
