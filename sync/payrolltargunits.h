#pragma once
// What the payroll service's replies change on a transaction. Each is run under the lock that the upload holds:
//
//     CTargChange::ExecuteChangeUnit(lock, std::make_unique<MarkPayrollTargEverSentUnit>(true)) == 0
#include "host/journalengine/change.h"

#include <cstdint>

// The service has accepted the transaction, or refused it. A refusal says nothing of earlier posts whose replies were
// lost: such a paycheck keeps its mark, unless it is `surelyNew`.
class MarkPayrollTargAsSentUnit : public CTargChange::TargChangeUnit {
public:
    explicit MarkPayrollTargAsSentUnit(bool accepted, bool surelyNew = false)
        : m_accepted(accepted), m_surelyNew(surelyNew) {}
    bool Execute(TargType* line) override;

private:
    bool m_accepted;
    bool m_surelyNew;
};

class MarkPayrollTargEverSentUnit : public CTargChange::TargChangeUnit {
public:
    explicit MarkPayrollTargEverSentUnit(bool everSent) : m_everSent(everSent) {}
    bool Execute(TargType* line) override;

private:
    bool m_everSent;
};

// A paycheck is about to be posted. `surelyNew` = the service has it from no earlier post.
class MarkPaycheckPostedUnit : public CTargChange::TargChangeUnit {
public:
    explicit MarkPaycheckPostedUnit(bool& surelyNew) : m_surelyNew(surelyNew) {}
    bool Execute(TargType* line) override;

private:
    bool& m_surelyNew;
};

// Another number at the service; 0 = the next one.
class SetPayrollTargServiceIDUnit : public CTargChange::TargChangeUnit {
public:
    SetPayrollTargServiceIDUnit(bool isPaycheck, std::uint32_t id) : m_isPaycheck(isPaycheck), m_id(id) {}
    bool Execute(TargType* line) override; // false = no number could be given

private:
    bool m_isPaycheck;
    std::uint32_t m_id;
};
