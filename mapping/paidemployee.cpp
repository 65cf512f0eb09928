#include "mapping/paidemployee.h"

#include "host/postings/transaction.h"
#include "host/wagecalc/employee.h"
#include "mapping/uploadlevel.h"

#include <unordered_map>

namespace {

class PaidEmployees {
public:
    PaidEmployee Get(std::uint32_t record) const {
        if (const auto known = m_known.find(record); known != m_known.end()) return known->second;
        const CPayrollEmployee employee(static_cast<std::int32_t>(record));
        PaidEmployee paid{employee.GetPayrollServiceID(), {}, std::string(employee.GetSSNStr())};
        if (!employee.IsValid()) return paid; // not kept, because the read may have failed
        paid.name = std::string(employee.GetQualifiedName());
        return m_known[record] = paid;
    }

private:
    mutable std::unordered_map<std::uint32_t, PaidEmployee> m_known;
};

} // namespace

PaidEmployee PaidEmployeeOf(CTransaction& paycheck) {
    const UploadLevel upload;
    return upload.Shared<PaidEmployees>().Get(paycheck.GetAccountLine().Fields().name);
}
