// The confirmation that the Send Center shows for a payroll data send.
#include "exchange/payrolldataresponseformatter.h"

#include "app/example/services.h"
#include "exchange/onlinesendmanager.h"
#include "exchange/payrolldataresponsesummary.h"
#include "host/ledgerentries/account.h"
#include "host/ofxmodel/objects.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

class Confirmation : public BakeryTest {
public:
    Confirmation() {
        example::GiveServices();
        response.AppendPayrollTx(transaction);
    }

    void AddLine(const char* account, const char* amount, bool directDeposit = false) {
        auto* line = new OETxLine;
        line->SetAccountName(account);
        line->SetAmount(*OEPayrollAmount::Read(amount));
        if (directDeposit) line->SetIsDirectDeposit(true);
        transaction->AppendTxLine(line);
    }
    std::string Report(std::int32_t item = COnlineSendManager::PayrollData, std::int32_t index = 0) {
        CPayrollDataResponseFormatter formatter(nullptr);
        formatter.SetSummary(summary);
        return formatter.GetResponseDetail(item, index);
    }

    OEPayrollRs response;
    OEPayrollTx* transaction = new OEPayrollTx; // owned by the response
    std::shared_ptr<CPayrollDataResponseSummary> summary = std::make_shared<CPayrollDataResponseSummary>();
};

TEST_F(Confirmation, ListsTheFundsToBeWithdrawn) {
    const std::string fees = CAccnt::FindSpecial(PayrollExpenses).GetQualifiedNameNoANum().str();
    AddLine("", "1200.5", true);
    AddLine(fees.c_str(), "12.25");
    transaction->SetAccountName("Checking");
    summary->SetResponse(&response, nullptr, nullptr);
    EXPECT_EQ(Report(),
              "Actual funds to be withdrawn:\n"
              "Payroll service fee                    12.25\n"
              "Direct Deposit                       1200.50\n"
              "Taxes                                   0.00\n"
              "                                 -----------\n"
              "Total payment                        1212.75\n"
              "\n"
              "to be withdrawn from Checking.\n\n");
    AddLine("Penalties", "7.5");
    summary = std::make_shared<CPayrollDataResponseSummary>();
    summary->SetResponse(&response, nullptr, nullptr);
    EXPECT_THAT(Report(), HasSubstr("Other charges                           7.50\n"
                                    "                                 -----------\n"
                                    "Total payment                        1220.25\n"));
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    EXPECT_EQ(Report().find("Taxes"), std::string::npos);
    EXPECT_EQ(Report(COnlineSendManager::PayrollData, 1), "");
    EXPECT_EQ(Report(COnlineSendManager::TaxServiceStatus), "");
    EXPECT_EQ(Report(COnlineSendManager::ServerWarning), "");
}

TEST_F(Confirmation, ExplainsTheStatusOfEachService) {
    OEPayrollDateTime day;
    day.SetDate(2024, 4, 1);
    OETaxServiceStatus tax;
    OEDirectDepositStatus deposits;
    summary->SetResponse(nullptr, &tax, &deposits);

    tax.SetTaxServiceMode(OEModeActive);
    tax.SetDateActive(day);
    EXPECT_EQ(Report(COnlineSendManager::TaxServiceStatus), "Tax service active date: 04/01/2024\n");

    auto* const termination = new OETaxServiceTermination;
    termination->SetDateTermination(day);
    termination->SetFundsDisbursed(true);
    tax.SetTermination(termination);
    tax.SetTaxServiceMode(OEModeTerminated);
    tax.SetReason("At your request");
    EXPECT_EQ(Report(COnlineSendManager::TaxServiceStatus),
              "Server message:\nAt your request\n"
              "Tax service was terminated as of 04/01/2024\n"
              "Halvern payroll service will disburse funds collected for tax payments.\n"
              "Halvern payroll service will NOT file your tax forms at end of this year.\n");

    deposits.SetLimit(*OEPayrollAmount::Read("50000"));
    EXPECT_EQ(Report(COnlineSendManager::DirectDepositStatus), "Direct deposit limit: 50000.00\n");
}

} // namespace
