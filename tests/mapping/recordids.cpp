#include "mapping/recordids.h"

#include "host/hostbase/query.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/string.h"
#include "host/recordstore/lists.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/employee.h"
#include "tests/fixture/fixture.h"

namespace {

class RecordIds : public BakeryTest {
protected:
    // Gives the first two records of the list the IDs 30005 and 0, and looks them up.
    template <class Record>
    void Check(EdListViewIter all, bool (*find)(Record&, const OEString&)) {
        Record numbered, unnumbered, found;
        all.First(numbered);
        all.Next(unnumbered);
        numbered.SetPayrollServiceID(30005);
        unnumbered.SetPayrollServiceID(0);
        ASSERT_TRUE(numbered.WriteToDisk(WriteChanged) && unnumbered.WriteToDisk(WriteChanged));

        // Truncated to 16 bits, 95541 and -35531 are 30005, and 65536 is 0.
        for (const char* unknownId : {"0", "^@~*", "text", "95541", "-35531", "65536", "4294997301", "30006"}) {
            EXPECT_TRUE(find(found, "30005"));
            EXPECT_EQ(found.GetRecNum(), numbered.GetRecNum());
            EXPECT_TRUE(find(found, unknownId)) << unknownId;
            EXPECT_FALSE(found.IsValid()) << unknownId;
        }

        FailQuery(QueryFailure::Fails);
        EXPECT_FALSE(find(found, "30005"));
        Refuse(StoreOperation::Read, {.record = static_cast<std::uint32_t>(numbered.GetRecNum())});
        EXPECT_FALSE(find(found, "30005"));
    }
};

TEST_F(RecordIds, OfEmployees) {
    Check<CPayrollEmployee>(EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive), VXWendraEmpIDToEmp);
}

TEST_F(RecordIds, OfPayrollItems) {
    Check<CCPayItem>(EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive), VXWendraPayItemIDToPayItem);
}

} // namespace
