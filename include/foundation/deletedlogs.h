#pragma once
// What the payroll service must hear of and the company file no longer shows: records that were deleted after the
// service learned of them, and the tax lines of voided paychecks. Both logs stand in the company file until an upload
// was confirmed. The objects are cheap views of them, each with a place of its own.
// A walk also ends at an entry that cannot be read; whoever needs all entries walks under a ReadWatch.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/rawrecord.h"

#include <cstdint>

enum DeletedItemTypeType : std::int32_t {
    DELETED_PAYROLLTX = 1,
    DELETED_PAYITEM = 2,
    DELETED_EMPLOYEE = 3,
    DELETED_PAYCHECK = 4,
};

namespace EmployeeManagement {

// Of payroll-service IDs. First... and Next... answer 0 at the end. There is one place for all four kinds: walk one
// kind at a time.
class PAYROLL_API IDeletedItemsLog {
public:
    virtual ~IDeletedItemsLog() = default;
    // False = not written. What is there already, or has no ID, needs no entry.
    virtual bool AppendPayItem(std::int16_t id) = 0;
    virtual bool AppendPayrollTx(std::uint32_t id) = 0;
    virtual bool AppendEmp(std::int16_t id) = 0;
    virtual bool AppendPaycheck(std::uint32_t id) = 0;
    virtual std::int16_t FirstPayItem() = 0;
    virtual std::int16_t NextPayItem() = 0;
    virtual std::uint32_t FirstPayrollTx() = 0;
    virtual std::uint32_t NextPayrollTx() = 0;
    virtual std::int16_t FirstEmp() = 0;
    virtual std::int16_t NextEmp() = 0;
    virtual std::uint32_t FirstPaycheck() = 0;
    virtual std::uint32_t NextPaycheck() = 0;
    virtual void ClearAll() = 0;
};

} // namespace EmployeeManagement

class PAYROLL_API CWendraDeletedItemsLog : public EmployeeManagement::IDeletedItemsLog {
public:
    bool AppendPayItem(std::int16_t id) override;
    bool AppendPayrollTx(std::uint32_t id) override;
    bool AppendEmp(std::int16_t id) override;
    bool AppendPaycheck(std::uint32_t id) override;
    std::int16_t FirstPayItem() override;
    std::int16_t NextPayItem() override;
    std::uint32_t FirstPayrollTx() override;
    std::uint32_t NextPayrollTx() override;
    std::int16_t FirstEmp() override;
    std::int16_t NextEmp() override;
    std::uint32_t FirstPaycheck() override;
    std::uint32_t NextPaycheck() override;
    void ClearAll() override;

    // What the service has been told goes; what others have deleted since stays for the next upload.
    std::uint32_t LastEntry() const { return m_key.GetLastRecNum().value_or(0); }
    bool ClearUpTo(std::uint32_t entry); // false = the log is as it was

private:
    bool ElementExists(std::int32_t id, DeletedItemTypeType kind) const;
    bool Append(std::int32_t id, DeletedItemTypeType kind);
    std::int32_t First(DeletedItemTypeType kind) { return Find(m_key.First(), kind); }
    std::int32_t Next(DeletedItemTypeType kind) { return Find(m_key.Next(), kind); }
    std::int32_t Find(std::int32_t state, DeletedItemTypeType kind);

    DBKey m_key{325};
};

// A tax line of a voided paycheck: what the void took back.
struct WendraPaycheckTaxLineTag {
    std::int16_t payItem = 0; // payroll-service ID
    std::uint8_t isVoid = 0;  // these two are not stored
    std::uint8_t isPayment = 0;
    BalType amount;
    BalType wageBase;
    BalType tipsWageBase;
    DateType32 date;
};

class PAYROLL_API CWendraVoidPaycheckLog {
public:
    bool Append(WendraPaycheckTaxLineTag* line); // false = not written
    // Null at the end; the line lives until the next call.
    WendraPaycheckTaxLineTag* First() { return Read(m_key.First()); }
    WendraPaycheckTaxLineTag* Next() { return Read(m_key.Next()); }
    void ClearAll();
    std::uint32_t LastEntry() const { return m_key.GetLastRecNum().value_or(0); }
    bool ClearUpTo(std::uint32_t entry); // false = the log is as it was

    // Brings the log of a company file with an older data version into today's form. False = it stayed as it was.
    bool UpdateData(std::uint32_t dataVersion);

private:
    WendraPaycheckTaxLineTag* Read(std::int32_t state);

    DBKey m_key{326};
    WendraPaycheckTaxLineTag m_line;
};
