#pragma once
// Marks the payroll data of a company without direct deposit, stage by stage.

class NonDDProxyEntitiesProcessor {
public:
    void UpdateState() {} // after a send: the next stage may follow
};
