// The step that prints workflow messages.
#include "tests/program/program.h"

#include <sstream>

namespace {

class Workflow : public ProgramTest {
public:
    bool IsWellFormed(const std::string& xml) const {
        const std::string path = state + "/message.xml";
        std::ofstream(path) << xml;
        return std::system(("xmllint --noout '" + path + "' 2>/dev/null").c_str()) == 0;
    }
};

TEST_F(Workflow, EveryMessageIsWellFormedWithMarkupAndAccentsInEveryName) {
    const Outcome usage = Run({"workflow"});
    EXPECT_EQ(usage.code, 2);
    ASSERT_EQ(Run({"workflow", "product"}).code, 0);
    const std::string odd = "'<&\"''é' || ";
    Sql("UPDATE name SET name = " + odd + "name, first = " + odd + "first, last = " + odd + "last");
    Sql("UPDATE pay_item SET name = " + odd + "name");
    Sql("UPDATE account SET name = " + odd + "name");
    Sql("UPDATE line SET memo = " + odd + "'', ddAccountName = " + odd + "ddAccountName");
    Sql("UPDATE trans SET document = " + odd + "document");
    Sql("UPDATE preferences SET CompanyName = " + odd + "CompanyName, LegalName = " + odd + "LegalName");
    EXPECT_TRUE(Run({"workflow", "paystubs"}).Has("those of the newest payroll are built"));

    std::istringstream names(usage.text.substr(usage.text.find('\n')));
    Arguments encoded;
    for (std::string name; names >> name;) {
        const Outcome outcome = Run({"workflow", name});
        EXPECT_EQ(outcome.code, 0) << name;
        EXPECT_TRUE(IsWellFormed(outcome.text)) << name;
        if (outcome.Has("Name>&lt;&amp;&quot;&apos;é")) encoded.push_back(name);
    }
    EXPECT_EQ(encoded, (Arguments{"company", "employees", "paystubs", "items"}));
    EXPECT_FALSE(IsWellFormed("<a>&</a>"));
}

TEST_F(Workflow, PaystubsStayStoredAndANewPayrollAddsItsOwn) {
    const std::int32_t rebuilt = Run({"workflow", "paystubs", "garage"}).Count("<Status>updated</Status>");
    EXPECT_GT(rebuilt, 0);
    ASSERT_EQ(Run({"pay", "garage"}).code, 0);
    const Outcome after = Run({"workflow", "paystubs", "garage"});
    EXPECT_EQ(after.Count("<Status>updated</Status>"), rebuilt);
    EXPECT_EQ(after.Count("<Status>created</Status>"), rebuilt);
    EXPECT_EQ(Run({"workflow", "nonsense"}).code, 2);
}

} // namespace
