// Tests of the findings of a data verification.
#include "host/journalengine/checkpoint.h"
#include "host/corekit/tstring.h"
#include "tests/journalengine/company.h"

namespace {
TEST_F(Company, FindingsKeepTextNumberAndPlace) {
    ProblemCheckpoint::ClearFindings();
    const Util::TString name = "Ann";
    ProblemCheckpoint("verify.cpp", 12, "Verify", "bool Verify()").LogProblem("%s has %lu", name, 7u);
    ProblemCheckpoint("verify.cpp", 13, "Verify", "").LogProblem(0x40000089, 3, "five", name);
    ProblemCheckpoint("verify.cpp", 14, "Verify", "").Record(CName(static_cast<std::int32_t>(employee)));
    ProblemCheckpoint("verify.cpp", 15, "Verify", "").ProblemFixed(75, nullptr);
    const auto& findings = ProblemCheckpoint::Findings();
    ASSERT_EQ(findings.size(), 4u);
    EXPECT_EQ(findings[0].text, "Ann has 7");
    EXPECT_EQ(findings[0].file + " " + findings[0].function, "verify.cpp Verify");
    EXPECT_EQ(findings[0].line, 12);
    EXPECT_EQ(findings[1].number, 0x40000089u);
    EXPECT_EQ(findings[1].values, (std::vector<std::string>{"3", "five", "Ann"}));
    EXPECT_EQ(findings[2].record, employee);
    EXPECT_EQ(findings[3].kind, ProblemCheckpoint::Kind::Fixed);
    ProblemCheckpoint("verify.cpp", 16, "Verify", "").LogProblem(274, "12345678901234567890123");
    EXPECT_EQ(findings.back().values, std::vector<std::string>{"0123"});
    ProblemCheckpoint::ClearFindings();
}
} // namespace
