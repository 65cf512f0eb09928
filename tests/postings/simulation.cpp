// Two users and a failing disk: objects on the same few paychecks are changed, saved, voided and deleted in any order,
// while locks, reads and writes are refused. Whatever happens, every stored paycheck sums to zero, pairs stay pairs,
// and what failed changed nothing.
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "tests/journalengine/company.h"

#include <map>
#include <random>

namespace {
class Simulation : public Company {
public:
    void Run(std::uint32_t seed) {
        m_random.seed(seed);
        m_items = {salary, federalTax, companyTax, pension, deposit};
        for (auto& object : m_objects) {
            ASSERT_GE(CPaycheck::Create(0, nullptr, object), 0);
            Fill(*object);
        }
        for (std::int32_t step = 0; step < 250; ++step) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step));
            Step(m_objects[Pick(m_objects.size())]);
            ClearRefusals();
            Check();
            if (HasFailure()) return;
        }
        for (auto& object : m_objects) object.reset();
    }

private:
    std::size_t Pick(std::size_t count) { return m_random() % count; }

    void Fill(CPaycheck& check) {
        check.SetPayee(CName(static_cast<std::int32_t>(employee)));
        check.SetAccount(CAccnt(static_cast<std::int32_t>(bank)));
        check.SetDate(DateType32(1, static_cast<std::int32_t>(1 + Pick(28)), 2025));
        for (std::int32_t i = 0; i < 3; ++i) Change(*check.NewPayLine(CPaycheck::otherLines));
    }

    void Change(CCalcPayItem& line) {
        if (line.GetRecNum() == 0 || Pick(4) == 0) {
            line.SetPayItem(CCPayItem(static_cast<std::int32_t>(m_items[Pick(m_items.size())])));
        }
        line.amount = BalFromCents(static_cast<std::int64_t>(Pick(100'000)) - 50'000);
    }

    void RefuseSomething() {
        static constexpr StoreOperation operations[] = {
            StoreOperation::Lock, StoreOperation::Read, StoreOperation::Write, StoreOperation::Begin,
            StoreOperation::End};
        Refuse(operations[Pick(5)], {}, 1, 3, static_cast<std::int32_t>(Pick(12)));
    }

    std::map<std::uint32_t, LineRecord> Rows() {
        std::map<std::uint32_t, LineRecord> rows;
        LineRecord line;
        for (std::uint32_t at = 0; (at = LineTable().LoadNext(at, line)) != 0;) rows[at] = line;
        return rows;
    }

    void Step(std::unique_ptr<CPaycheck>& object) {
        static constexpr std::int32_t kinds[] = {
            CPaycheck::salaryLines, CPaycheck::taxLines, CPaycheck::depositLines, CPaycheck::otherLines};
        const std::int32_t kind = kinds[Pick(4)];
        switch (Pick(12)) {
        case 0: object->SetMemo(std::to_string(Pick(100)).c_str()); break;
        case 1: object->SetPayrollServiceID(static_cast<std::uint32_t>(Pick(100))); break;
        case 2: object->AcquireWriteLock(); break;
        case 3: object->ReleaseWriteLock(); break;
        case 4: Change(*object->NewPayLine(kind)); break;
        case 5:
            if (Pick(5) == 0) object->Void();
            break;
        case 6: Reopen(object); break;
        case 7:
        case 8:
        case 9:
            if (CCalcPayItem* line = object->GetPayLine(kind, 0)) Change(*line);
            break;
        default:
            if (Pick(4) == 0) SaveAndRollBack(*object);
            else Write(*object);
        }
    }

    // Opens another user's paycheck or starts a new one.
    void Reopen(std::unique_ptr<CPaycheck>& object) {
        const std::uint32_t number = m_objects[Pick(m_objects.size())]->GetRecNum();
        std::unique_ptr<CPaycheck> other;
        if (CPaycheck::Create(Pick(5) == 0 ? 0 : number, nullptr, other) < 0) return;
        if (other->GetRecNum() == 0) Fill(*other);
        object = std::move(other);
    }

    void SaveAndRollBack(CPaycheck& object) {
        const RollbackOnExit aborted;
        m_objects[Pick(m_objects.size())]->Save();
        object.Save();
    }

    void Write(CPaycheck& object) {
        const std::map<std::uint32_t, LineRecord> before = Rows();
        if (Pick(3) == 0) RefuseSomething();
        const bool done = (Pick(8) == 0 ? object.Delete() : object.Save()) == 0;
        ClearRefusals();
        if (done) return;
        const std::map<std::uint32_t, LineRecord> after = Rows();
        EXPECT_TRUE(std::equal(
            before.begin(), before.end(), after.begin(), after.end(),
            [](const auto& a, const auto& b) { return a.first == b.first && LineTable().Equal(a.second, b.second); }));
    }

    void Check() {
        std::map<std::uint32_t, std::int64_t> sums, pairs;
        for (const auto& [number, line] : Rows()) {
            TransRecord head;
            EXPECT_TRUE(TransTable().Load(line.trans, head));
            EXPECT_FALSE(head.isVoid && line.amount.IsNonZero()) << "transaction " << line.trans;
            sums[line.trans] += line.amount.value;
            const bool paired = line.payItem == companyTax || line.payItem == pension;
            EXPECT_EQ(line.major + line.minor, paired ? 1 : 0);
            pairs[line.trans] += line.major - line.minor;
        }
        for (const auto& [trans, sum] : sums) EXPECT_EQ(sum, 0) << "transaction " << trans;
        for (const auto& [trans, odd] : pairs) EXPECT_EQ(odd, 0) << "transaction " << trans;
        EXPECT_EQ(TransTable().Count(), sums.size());
        EXPECT_EQ(CompanyFile::Active()->Depth(), 0);
    }

    std::mt19937 m_random;
    std::vector<std::uint32_t> m_items;
    std::array<std::unique_ptr<CPaycheck>, 4> m_objects;
};

TEST_F(Simulation, EveryStoredPaycheckStaysConsistent) {
    for (std::uint32_t seed = 1; seed <= 8 && !HasFailure(); ++seed) Run(seed);
}
} // namespace
