/*
 * Checks how notifications and approvals reach their handlers. A handler registers by being
 * constructed and leaves by being destroyed, with CNotify keeping the live ones in a static list
 * for each payload type. The difficult cases are those in which this list changes while NotifyAll
 * walks it.
 */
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
    explicit Listener(std::function<void(int)> callback) : m_callback(std::move(callback)) {}
    void OnNotify(const News* news) override { m_callback(news->number); }

private:
    std::function<void(int)> m_callback;
};

void Announce(int number) {
    const News news{number};
    CNotify<News>::NotifyAll(&news);
}

TEST(Notify, ReachesHandlersWhileTheyLive) {
    Announce(1);
    EXPECT_EQ(CNotify<News>::s_pNotifyList, nullptr);
    int sum = 0;
    {
        Listener a([&](int n) { sum += n; }), b([&](int n) { sum += 10 * n; });
        Announce(2);
        // 2 from the first handler and 20 from the second.
        EXPECT_EQ(sum, 22);
    }
    EXPECT_EQ(CNotify<News>::s_pNotifyList, nullptr);
    Announce(3);
    Listener again([&](int n) { sum += n; });
    Announce(4);
    // 22 + 4: the 3 was announced while nobody listened.
    EXPECT_EQ(sum, 26);
}

TEST(Notify, HandlersMayBeAddedAndRemovedDuringANotification) {
    std::unique_ptr<Listener> first, second, third;
    std::string received;
    first = std::make_unique<Listener>([&](int) {
        received += 'a';
        // The second handler is removed before its turn and must not be called. The third joins
        // during the round and first hears the next one.
        second.reset();
        third = std::make_unique<Listener>([&](int) { received += 'c'; });
    });
    second = std::make_unique<Listener>([&](int) { received += 'b'; });
    Announce(1);
    EXPECT_EQ(received, "a");
    first.reset();
    Announce(2);
    EXPECT_EQ(received, "ac");
}

TEST(Notify, TheLastHandlerMayDeleteItselfDuringANotification) {
    std::unique_ptr<Listener> only;
    int received = 0;
    only = std::make_unique<Listener>([&](int) {
        ++received;
        // The handler is destroyed when this block ends, while its own OnNotify is still running.
        // NotifyAll must therefore not read the link to the next handler from it afterwards.
        auto leaving = std::move(only);
    });
    Announce(1);
    Announce(2);
    EXPECT_EQ(received, 1);
    EXPECT_EQ(CNotify<News>::s_pNotifyList, nullptr);
}

class Objector : public Approve<ApproveFileOpenBeforeUpdate> {
public:
    void OnApprove(Util::Status& result, const ApproveFileOpenBeforeUpdate& file) override {
        // Silence is consent: only an objection touches the result.
        if (file.GetMajorVersion() < 20) result.SetCode(-1);
    }
};

TEST(Approve, HandlersObjectThroughTheResult) {
    const Objector objector;
    Util::Status result;
    Approve<ApproveFileOpenBeforeUpdate>::ApproveAll(result, ApproveFileOpenBeforeUpdate(21));
    EXPECT_TRUE(result.Succeeded());
    Approve<ApproveFileOpenBeforeUpdate>::ApproveAll(result, ApproveFileOpenBeforeUpdate(19));
    EXPECT_FALSE(result.Succeeded());
}

} // namespace
