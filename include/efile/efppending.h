#pragma once
// A payment or filing that had the status "VXSent" when an exchange with the e-file engine began.
#include "api.h"
#include "host/postings/liability.h"
#include "host/wagecalc/taxforms.h"

#include <cstdint>
#include <memory>
#include <utility>

namespace EFP {

class PAYROLL_API IEFPPendingTransaction {
public:
    virtual ~IEFPPendingTransaction() = default;

    // Deletes the record only if it is still unanswered: another user may have received the response meanwhile.
    virtual HRESULT DeleteTransaction() = 0;
    void SetMatched(bool matched) { m_matched = matched; }
    bool IsMatched() const { return m_matched; } // the engine has responded to it
    virtual std::uint32_t GetFilingId() const = 0;
    virtual Util::TString GetName() const = 0;

private:
    bool m_matched = false;
};

class PAYROLL_API EFPPendingPayment : public IEFPPendingTransaction {
public:
    EFPPendingPayment(std::uint32_t record, std::uint32_t filingId, DateType32 date)
        : m_record(record), m_filingId(filingId), m_date(date) {}

    // Loads the check. A payment whose check is not loaded is neither listed nor deleted.
    bool CreateLiabilityCheck();
    HRESULT DeleteTransaction() override;
    std::uint32_t GetFilingId() const override { return m_filingId; }
    Util::TString GetName() const override;
    DateType32 GetDate() const { return m_date; }
    BalType GetAmount() const; // as booked

private:
    std::uint32_t m_record;
    std::uint32_t m_filingId;
    DateType32 m_date;
    std::unique_ptr<CLiabilityCheck> m_check;
};

class PAYROLL_API EFPPendingFiling : public IEFPPendingTransaction {
public:
    explicit EFPPendingFiling(VXPayrollTaxForm form) : m_form(std::move(form)) {}

    HRESULT DeleteTransaction() override;
    std::uint32_t GetFilingId() const override { return static_cast<std::uint32_t>(m_form.GetEfpServerId()); }
    Util::TString GetName() const override { return m_form.GetDescription(); }
    Util::TString GetPeriodText() const;

private:
    VXPayrollTaxForm m_form;
};

} // namespace EFP
