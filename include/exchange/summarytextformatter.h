#pragma once
// Builds the Send Center's texts from a summary: summary lines and a detailed report. This base class formats the
// counts; each kind of summary has its own formatter for the rest.
//
// The report is built once and cached, so a formatter serves one exchange (see formatterfactory.h).
#include "api.h"
#include "exchange/reporttext.h"
#include "exchange/summarylinetype.h"

#include <cstdint>
#include <memory>
#include <string>

class CWendraSummaryData;
class OEDirectDepositStatus;
class OETaxServiceStatus;

class PAYROLL_API CWendraDataFormatter {
public:
    explicit CWendraDataFormatter(std::shared_ptr<CWendraSummaryData> summary = {});
    virtual ~CWendraDataFormatter();
    CWendraDataFormatter(const CWendraDataFormatter&) = delete;
    CWendraDataFormatter& operator=(const CWendraDataFormatter&) = delete;

    virtual void SetSummary(std::shared_ptr<CWendraSummaryData> summary);

    // All return "" without a summary.
    virtual std::string GetVendorDetail();
    virtual std::string GetDetail();
    virtual std::string GetSummary(SummaryLineType line);
    virtual std::string GetSummary(); // the line built last, or else the default line
    // The texts of a response. `item` is a COnlineSendManager::ItemType.
    virtual std::string GetResponseDetail(std::int32_t /*item*/, std::int32_t /*index*/) { return {}; }
    virtual std::string GetResponseSummary(std::int32_t /*item*/, std::int32_t /*index*/) { return {}; }

    std::string GetPayrollDetail() const { return m_payrollDetail.Text(); } // the report without vendor payments

protected:
    // Each returns whether the next section may follow.
    virtual bool BuildSummaryLine(SummaryLineType /*line*/) { return false; }
    virtual bool BuildDefaultSummaryLine();
    virtual bool BuildPayrollDataLine();
    virtual bool EnsureDetail();
    virtual bool BuildDetail();
    virtual bool AddPayrollRunSummary(ReportText& text, bool directDepositOnly);
    virtual bool AddDeletedEmployeeLines();
    virtual bool AddPaycheckTableHeading();
    virtual bool AddDeletedPayrollItemLines();
    virtual bool AddAddedTransactionLines();
    virtual bool AddModifiedTransactionLines();
    virtual bool AddDeletedTransactionLines();
    virtual bool AddDeletedPaycheckLines();
    virtual bool AddCompanyInfoLine();
    virtual bool AddBlankLines(std::int32_t count);
    virtual bool AddSeparator();
    virtual bool AddTaxAdjustmentDetail() { return false; }
    virtual bool BuildPaycheckLine() { return false; }
    virtual bool AddFundsToWithdraw() { return false; }
    virtual bool IsRequestFormatter() const { return false; }
    virtual bool AddEmployeeAddAndModLines() { return false; }
    virtual bool AddPayrollItemAddAndModLines() { return false; }
    virtual bool AddVendorPaymentRunSummary(ReportText& /*text*/) { return false; }
    virtual bool AddVoidedVendorPaymentLines(ReportText& /*text*/) { return false; }
    virtual bool AddPaycheckDetail() { return false; }

    bool HasChanges() const;                                                // besides new paychecks
    virtual bool MayShowEmployee(std::uint32_t /*record*/) { return true; } // otherwise the name is left out

    // The texts of the service statuses in a response. `status` may be null. Each returns "" if there is nothing to
    // show.
    static std::string BuildDirectDepositStatusDetail(const OEDirectDepositStatus* status);
    static std::string BuildDirectDepositStatusLine(const OEDirectDepositStatus* status);
    static std::string BuildTaxServiceStatusDetail(const OETaxServiceStatus* status);
    static std::string BuildTaxServiceStatusLine(const OETaxServiceStatus* status);

    std::shared_ptr<CWendraSummaryData> m_summary;
    static constexpr std::size_t detailLimit = ReportText::defaultLimit - 2000; // the header comes before it
    ReportText m_header;                                                        // the money that will be withdrawn
    ReportText m_detail{detailLimit};
    ReportText m_payrollDetail{detailLimit};
    ReportText m_vendor;
    std::string m_line;
};

// "3 paychecks": the count, and the noun with an "s" unless it is one.
std::string Counted(std::uint32_t count, const std::string& noun);
