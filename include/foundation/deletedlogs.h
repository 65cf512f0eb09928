#pragma once
// Logs of data that the payroll service needs but that is no longer in the company's lists and transactions: records
// that were deleted after they were sent, and the tax lines of voided paychecks. Both logs are stored in the company
// file until an upload is confirmed. The objects are cheap views, each with its own cursor.
// Iteration also ends at an entry that cannot be read, so a caller that needs all entries must use a ReadWatch.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/rawrecord.h"

#include <cstdint>
#include <map>

inline constexpr std::int32_t deletedItemsTable = 325;
inline constexpr std::int32_t voidedPaychecksTable = 326;

enum DeletedItemTypeType : std::int32_t {
    DELETED_PAYROLLTX = 1,
    DELETED_PAYITEM = 2,
    DELETED_EMPLOYEE = 3,
    DELETED_PAYCHECK = 4,
};

namespace EmployeeManagement {

// A log of service IDs. First... and Next... return 0 at the end. All four kinds share one cursor, so iterate over one
// kind at a time.
class PAYROLL_API IDeletedItemsLog {
public:
    virtual ~IDeletedItemsLog() = default;
    // These return false if the write fails. An ID that is 0 or already logged needs no entry.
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

    // Use LastEntry with ClearUpTo to remove only what was sent: later deletions by other users stay for the next
    // upload.
    std::uint32_t LastEntry() const { return m_key.GetLastRecNum().value_or(0); }
    bool ClearUpTo(std::uint32_t entry); // returns false and changes nothing on failure
    // Removes the entry of a record that exists again. Returns true if the ID is no longer logged.
    bool Remove(std::int32_t id, DeletedItemTypeType kind);

private:
    static bool ElementExists(std::int32_t id, DeletedItemTypeType kind);
    bool Append(std::int32_t id, DeletedItemTypeType kind);
    std::int32_t First(DeletedItemTypeType kind) { return Find(m_key.First(), kind); }
    std::int32_t Next(DeletedItemTypeType kind) { return Find(m_key.Next(), kind); }
    std::int32_t Find(std::int32_t state, DeletedItemTypeType kind);

    DBKey m_key{deletedItemsTable};
};

// A tax line of a voided paycheck, with the amounts that the void reversed.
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
    bool Append(WendraPaycheckTaxLineTag* line); // returns false if the write fails
    // These return null at the end. The line is valid until the next call.
    WendraPaycheckTaxLineTag* First() { return Read(m_key.First()); }
    WendraPaycheckTaxLineTag* Next() { return Read(m_key.Next()); }
    void ClearAll();
    std::uint32_t LastEntry() const { return m_key.GetLastRecNum().value_or(0); }
    bool ClearUpTo(std::uint32_t entry); // returns false and changes nothing on failure

    // Follows payroll items whose service IDs have changed, from old to new. Returns false and changes nothing on
    // failure.
    bool RenumberPayItems(const std::map<std::int16_t, std::int16_t>& ids);

    // Converts the log of an older data version to the current format. Returns false and changes nothing on failure.
    bool UpdateData(std::uint32_t dataVersion);

private:
    WendraPaycheckTaxLineTag* Read(std::int32_t state);

    DBKey m_key{voidedPaychecksTable};
    WendraPaycheckTaxLineTag m_line;
};
