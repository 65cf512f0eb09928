#include "rules/elemphrcomponent.h"

#include "host/recordstore/component.h"
#include "host/wagecalc/employee.h"
#include "tests/fixture/fixture.h"

#include <algorithm>
#include <cstring>

namespace {

// The host has registered the component when it started.
class HrComponent : public GarageTest {
public:
    static bool IsHr(const std::unique_ptr<CElComponent>& one) { return one->Dictionary() == 5 && one->Type() == 5; }
    void SetUp() override {
        ASSERT_EQ(std::ranges::count_if(ElDictComponents(), IsHr), 1);
        hr = std::ranges::find_if(ElDictComponents(), IsHr)->get();
        ASSERT_EQ(hr->Entries().size(), 34u);
    }
    ElEntry Entry(const char* name) const {
        const auto entries = hr->Entries();
        const auto found = std::ranges::find(entries, name, &ElEntry::name);
        return found == entries.end() ? ElEntry() : *found;
    }

    CElComponent* hr = nullptr;
};

TEST_F(HrComponent, RegistersFieldsThatFitTheBlockWithoutOverlapping) {
    EXPECT_EQ(hr->List(), GetNameListPtr());
    EXPECT_EQ(hr->Entries().front().choiceList, 1331);
    EXPECT_EQ(hr->Entries().front().presentation, 5);
    EXPECT_EQ(hr->Entries().back().name, "Severance Description");
    EXPECT_EQ(Entry("Last Day Worked").source, 1);
    EXPECT_EQ(Entry("Last Day Worked").sourceField, 66);
    EXPECT_EQ(Entry("Supervisor").presentation, 6);
    EXPECT_EQ(Entry("Supervisor").dictionary, 2);
    std::vector<ElEntry> entries(hr->Entries().begin(), hr->Entries().end());
    std::ranges::sort(entries, {}, &ElEntry::position);
    std::int32_t end = 0;
    for (const ElEntry& entry : entries) {
        EXPECT_GE(entry.position, end) << entry.name;
        end = entry.position + entry.size;
    }
    EXPECT_EQ(end, std::int32_t{sizeof(HrData)});
    EXPECT_FALSE(hr->InitEntries()); // the dictionary refuses an entry that it already has
}

TEST_F(HrComponent, ItsPositionsAreThoseOfTheEmployeeRecord) {
    CPayrollEmployee employee;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    char* const block = static_cast<char*>(hr->GetDataBlock(&employee));
    std::strcpy(block + Entry("Job Title").position, "Mechanic");
    std::strcpy(block + Entry("Emergency Phone (2)").position, "555-0102");
    ASSERT_TRUE(employee.Save());
    const CPayrollEmployee stored(employee.GetRecNum());
    EXPECT_EQ(stored.GetHrJobTitle(), "Mechanic");
    EXPECT_EQ(stored.GetHrEmergencyPhoneNumber2(), "555-0102");
    EXPECT_EQ(hr->GetDataBlock(nullptr), nullptr);
}

} // namespace
