#pragma once
// Marks the payroll data of a company without direct deposit, stage by stage: payroll items, employees, then new and
// historical paychecks. A run is MarkPayrollEntities, a send and, if that succeeded, UpdateState.
#include <memory>
#include <vector>

class NonDDBaseEntityMarker;

class NonDDEntitiesProcessor {
public:
    virtual bool MarkPayrollEntities() const = 0; // returns whether a send should follow
    virtual void UpdateState() const = 0;

protected:
    ~NonDDEntitiesProcessor() = default;
};

// Runs all markers in their order.
class NonDDRealEntitiesProcessor final : public NonDDEntitiesProcessor {
public:
    NonDDRealEntitiesProcessor();
    bool MarkPayrollEntities() const override;
    void UpdateState() const override; // may advance by several stages

private:
    std::vector<std::shared_ptr<NonDDBaseEntityMarker>> m_markers;
};

// The processor that callers use. It starts over when the clock was set back, also asks for a send when records wait
// from an earlier run, and throws nothing.
class NonDDProxyEntitiesProcessor final : public NonDDEntitiesProcessor {
public:
    NonDDProxyEntitiesProcessor();
    bool MarkPayrollEntities() const override;
    void UpdateState() const override;

private:
    bool m_useRealProcessor; // false once the history is sent: only new paychecks are left
    NonDDRealEntitiesProcessor m_realProcessor;
    std::shared_ptr<NonDDBaseEntityMarker> m_newPaychecksMarker;
};
