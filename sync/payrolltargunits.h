#pragma once
// Changes to a transaction's marks and service ID. Each runs under a lock that the caller holds:
//
//     CTargChange::ExecuteChangeUnit(lock, std::make_unique<MarkPayrollTargEverSentUnit>(true)) == 0
#include "host/journalengine/change.h"

#include <cstdint>

// Records that the service has accepted or refused the transaction. A refusal proves nothing about earlier posts whose
// replies were lost: such a paycheck keeps its mark, unless it is `surelyNew`.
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

// Assigns another service ID; 0 takes the next free one.
class SetPayrollTargServiceIDUnit : public CTargChange::TargChangeUnit {
public:
    SetPayrollTargServiceIDUnit(bool isPaycheck, std::uint32_t id) : m_isPaycheck(isPaycheck), m_id(id) {}
    bool Execute(TargType* line) override; // false if no ID could be assigned

private:
    bool m_isPaycheck;
    std::uint32_t m_id;
};
