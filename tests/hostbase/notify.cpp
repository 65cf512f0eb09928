#include "host/hostbase/payloads.h"

#include "host/corekit/status.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>

namespace {

struct News {
    int number = 0;
};

class Listener : public CNotify<News> {
public:
    explicit Listener(std::function<void(int)> hear) : m_hear(std::move(hear)) {}
    void OnNotify(const News* news) override { m_hear(news->number); }

private:
    std::function<void(int)> m_hear;
};

void Tell(int number) {
    const News news{number};
    CNotify<News>::NotifyAll(&news);
}

TEST(Notify, ReachesHandlersWhileTheyLive) {
    Tell(1);
    EXPECT_EQ(CNotify<News>::s_pNotifyList, nullptr);
    int sum = 0;
    {
        Listener a([&](int n) { sum += n; }), b([&](int n) { sum += 10 * n; });
        Tell(2);
        EXPECT_EQ(sum, 22);
    }
    EXPECT_EQ(CNotify<News>::s_pNotifyList, nullptr);
    Tell(3);
    Listener again([&](int n) { sum += n; });
    Tell(4);
    EXPECT_EQ(sum, 26);
}

TEST(Notify, HandlersMayComeAndGoDuringAPass) {
    std::unique_ptr<Listener> first, second, third;
    std::string heard;
    first = std::make_unique<Listener>([&](int) {
        heard += 'a';
        second.reset();
        third = std::make_unique<Listener>([&](int) { heard += 'c'; });
    });
    second = std::make_unique<Listener>([&](int) { heard += 'b'; });
    Tell(1);
    EXPECT_EQ(heard, "a");
    first.reset();
    Tell(2);
    EXPECT_EQ(heard, "ac");
}

TEST(Notify, TheLastHandlerMayEndItselfDuringAPass) {
    std::unique_ptr<Listener> only;
    int heard = 0;
    only = std::make_unique<Listener>([&](int) {
        ++heard;
        auto leaving = std::move(only);
    });
    Tell(1);
    Tell(2);
    EXPECT_EQ(heard, 1);
    EXPECT_EQ(CNotify<News>::s_pNotifyList, nullptr);
}

class Objector : public Approve<ApproveFileOpenBeforeUpdate> {
public:
    void OnApprove(Util::Status& result, const ApproveFileOpenBeforeUpdate& file) override {
        if (file.GetMajorVersion() < 20) result.SetCode(-1);
    }
};

TEST(Approve, HandlersAnswerInTheResult) {
    const Objector objector;
    Util::Status result;
    Approve<ApproveFileOpenBeforeUpdate>::ApproveAll(result, ApproveFileOpenBeforeUpdate(21));
    EXPECT_TRUE(result.Succeeded());
    Approve<ApproveFileOpenBeforeUpdate>::ApproveAll(result, ApproveFileOpenBeforeUpdate(19));
    EXPECT_FALSE(result.Succeeded());
}

} // namespace
